/** Ways into a court block's record, and changes along them that leave the record before them as it was. */

export type Path = readonly (string | number)[];

/** One item of a list of texts. */
export type ListPlace = {
  path: Path;
  index: number;
  /** As many items stay when empty ones are removed. */
  min?: number;
  /** The list goes with its last item. */
  dropWhenEmpty?: boolean;
  /** Shown while the record has no list. */
  fallback?: readonly string[];
};

export const keyOf = (path: Path): string => path.join("/");

export function getIn(record: unknown, path: Path): unknown {
  return path.reduce<unknown>(
    (value, segment) =>
      typeof value === "object" && value !== null ? (value as Record<string | number, unknown>)[segment] : undefined,
    record,
  );
}

/** An absent value takes the key away. */
export function setIn<T>(record: T, path: Path, value: unknown): T {
  const [segment, ...rest] = path;
  if (segment === undefined) return value as T;
  const child = rest.length > 0 ? setIn(getIn(record, [segment]) ?? emptyFor(rest[0]), rest, value) : value;
  if (Array.isArray(record)) {
    const list = [...record];
    // A caption's column may end above the cell that is typed into.
    while (list.length < Number(segment)) list.push(typeof child === "string" ? "" : { text: "" });
    list[Number(segment)] = child;
    return list as T;
  }
  const { [segment]: _old, ...others } = record as Record<string | number, unknown>;
  return (child === undefined ? others : { ...(record as object), [segment]: child }) as T;
}

const emptyFor = (segment: string | number | undefined) => (typeof segment === "number" ? [] : {});

export function listOf(record: unknown, { path, fallback = [] }: Pick<ListPlace, "path" | "fallback">): string[] {
  const list = getIn(record, path);
  return Array.isArray(list) ? list : [...fallback];
}

type TextPlace = { path: Path; list?: ListPlace; fallback?: string | undefined };

/** What is shown at a place of the record. */
export function textAt(record: unknown, { path, list, fallback }: TextPlace): string {
  const stored = getIn(record, path);
  if (typeof stored === "string") return stored;
  if (fallback !== undefined) return fallback;
  return list?.fallback && !Array.isArray(getIn(record, list.path)) ? (list.fallback[list.index] ?? "") : "";
}

export const isTexts = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((text) => typeof text === "string");
