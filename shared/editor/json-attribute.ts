/** The value of an attribute that holds JSON; null when it is missing or broken, as pasted markup may be. */
export function readJsonAttribute(element: { getAttribute(name: string): string | null }, name: string): unknown {
  const text = element.getAttribute(name);
  if (text === null) return null;
  try {
    return JSON.parse(text) ?? null;
  } catch {
    return null;
  }
}

export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);
