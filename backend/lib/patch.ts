/**
 * The change for `db.patch` that a form's fields stand for: a field that is not given keeps its value, and an empty
 * text takes it away.
 */
export function changes<Fields extends Record<string, unknown>>(
  fields: Fields,
): { [Name in keyof Fields]?: Exclude<Fields[Name], "" | null> } {
  const given = Object.entries(fields).filter(([, value]) => value !== undefined);
  return Object.fromEntries(
    given.map(([name, value]) => [name, value === "" || value === null ? undefined : value]),
  ) as ReturnType<typeof changes<Fields>>;
}

/** The same fields with their texts trimmed. */
export function trimmed<Fields extends Record<string, unknown>>(fields: Fields): Fields {
  return Object.fromEntries(
    Object.entries(fields).map(([name, value]) => [name, typeof value === "string" ? value.trim() : value]),
  ) as Fields;
}
