/** The parts that a court's rule wants in each kind of brief. */

export type BriefContents = {
  /** The kind of brief, such as "initial" or "cross-appeal": it names the brief in titles and messages. */
  brief: string;
  ruleKey?: string;
  cite: string;
  quote: string;
  /** The parts have to follow each other as listed. */
  ordered: boolean;
  parts: BriefPart[];
  note?: string;
};

export type BriefPart = {
  key: string;
  heading: string;
  cite: string;
  quote: string;
  ruleKey?: string;
  /** The date from which the part is required. */
  effectiveFrom?: string;
  /** Its elements have to be stated for every issue. */
  perIssue?: true;
  requiredWhen?: string;
  mayOmitWhen?: string;
  elements?: BriefElement[];
  elementsRequired?: "all" | "one";
  note?: string;
};

export type BriefElement = {
  /** Hyphenated words, by which the element is found and named. */
  key: string;
  quote: string;
  detect?: BriefDetect;
};

/** Phrases and citations that show that an element is there. */
export type BriefDetect = { any: string[]; cites: string[] };

/** Reads what the registry sends; whatever lacks a name or has no parts is left out. */
export function normalizeBriefContents(raw: unknown): BriefContents[] {
  return listOf(raw).flatMap((brief) => {
    const name = textOf(brief.brief);
    const cite = textOf(brief.cite) ?? "";
    const parts = listOf(brief.parts).flatMap((part) => normalizePart(part, cite));
    if (!name || parts.length === 0) return [];
    return [
      {
        brief: name,
        ...texts(brief, ["ruleKey"]),
        cite,
        quote: textOf(brief.quote) ?? "",
        ordered: brief.ordered === true,
        parts,
        ...texts(brief, ["note"]),
      },
    ];
  });
}

function normalizePart(raw: Raw, briefCite: string): BriefPart[] {
  const key = textOf(raw.key);
  const heading = textOf(raw.heading);
  if (!key || !heading) return [];
  const elements = listOf(raw.elements).flatMap((element): BriefElement[] => {
    const elementKey = textOf(element.key);
    const detect = normalizeDetect(element.detect);
    return elementKey ? [{ key: elementKey, quote: textOf(element.quote) ?? "", ...(detect && { detect }) }] : [];
  });
  return [
    {
      key,
      heading,
      cite: textOf(raw.cite) ?? briefCite,
      quote: textOf(raw.quote) ?? "",
      ...(raw.perIssue === true && { perIssue: true as const }),
      ...texts(raw, ["ruleKey", "effectiveFrom", "requiredWhen", "mayOmitWhen", "note"]),
      ...(elements.length > 0 && {
        elements,
        elementsRequired: raw.elementsRequired === "one" ? ("one" as const) : ("all" as const),
      }),
    },
  ];
}

export function normalizeDetect(raw: unknown): BriefDetect | undefined {
  if (!isRaw(raw)) return undefined;
  const [any, cites] = [raw.any, raw.cites].map((list) =>
    Array.isArray(list) ? list.flatMap((text) => textOf(text) ?? []) : [],
  );
  return any?.length || cites?.length ? { any: any ?? [], cites: cites ?? [] } : undefined;
}

type Raw = Record<string, unknown>;

function isRaw(value: unknown): value is Raw {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function listOf(value: unknown): Raw[] {
  return Array.isArray(value) ? value.filter(isRaw) : [];
}

function textOf(value: unknown): string | undefined {
  return typeof value === "string" && value.trim() !== "" ? value.trim() : undefined;
}

function texts<Key extends string>(raw: Raw, keys: Key[]): Partial<Record<Key, string>> {
  const found = keys.flatMap((key) => {
    const text = textOf(raw[key]);
    return text ? [[key, text]] : [];
  });
  return Object.fromEntries(found) as Partial<Record<Key, string>>;
}
