/** Reads the records that pasted or saved markup of a paper carries; what is broken counts as missing. */

/** Pasted markup is read in the window only, while these types are known everywhere: they name no page. */
type Markup = {
  getAttribute(name: string): string | null;
  querySelectorAll(selector: string): Iterable<Markup & { textContent: string | null }>;
};

export const readAttribute = (element: unknown, name: string): string | null => (element as Markup).getAttribute(name);

export const childrenOf = (element: unknown, selector: string) => [...(element as Markup).querySelectorAll(selector)];

export const textIn = (element: unknown, selector: string): string =>
  childrenOf(element, selector)[0]?.textContent ?? "";

/** The value of an attribute that holds JSON; null when it is missing or broken, as pasted markup may be. */
export function readJsonAttribute(element: unknown, name: string): unknown {
  const text = readAttribute(element, name);
  if (text === null) return null;
  try {
    return JSON.parse(text) ?? null;
  } catch {
    return null;
  }
}
