/** What an audit entry says beside its action. It is loosely typed: a field of another type counts as missing. */
export type EntryMetadata = Readonly<Record<string, unknown>>;

export function text(metadata: EntryMetadata, field: string): string | undefined {
  const value = metadata[field];
  return typeof value === "string" ? value : undefined;
}

export const spaced = (metadata: EntryMetadata, field: string): string | undefined =>
  text(metadata, field)?.replaceAll("_", " ");

export function number(metadata: EntryMetadata, field: string): number | undefined {
  const value = metadata[field];
  return typeof value === "number" ? value : undefined;
}

export const flag = (metadata: EntryMetadata, field: string): boolean => metadata[field] === true;
