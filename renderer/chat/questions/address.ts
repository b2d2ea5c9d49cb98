/** An address as its lines, and as the fields of a form. */
export type AddressParts = { street: string; suite: string; city: string; state: string; zip: string };

/** Also while it is being typed: "Albany," or ", 12207". */
const CITY_LINE = /^(.*),\s*([A-Za-z]{0,2})\s*([\d-]{0,10})$/;

export function addressParts(value: string): AddressParts {
  const lines = value.split("\n").map((line) => line.trim());
  const cityLine = CITY_LINE.exec(lines.at(-1) ?? "");
  const [street = "", suite = ""] = cityLine ? lines.slice(0, -1) : lines;
  const [, city = "", state = "", zip = ""] = cityLine ?? [];
  return { street, suite, city, state, zip };
}

export function addressLines({ street, suite, city, state, zip }: AddressParts): string {
  const cityLine = city || state || zip ? `${city}, ${state.toUpperCase()} ${zip}`.trim() : "";
  return [street, suite, cityLine].filter(Boolean).join("\n");
}
