/** An address as its lines, and as the fields of a form. */
export type AddressParts = { street: string; suite: string; city: string; state: string; zip: string };

const CITY_LINE = /^(.*),\s*([A-Za-z]{2})\s+([\d-]{3,10})$/;

export function addressParts(value: string): AddressParts {
  const lines = value.split("\n");
  const [, city = "", state = "", zip = ""] = CITY_LINE.exec(lines.at(-1)?.trim() ?? "") ?? [];
  return {
    street: lines.length >= 2 ? (lines[0] ?? "") : "",
    suite: lines.length >= 3 ? (lines[1] ?? "") : "",
    ...{ city, state, zip },
  };
}

export function addressLines({ street, suite, city, state, zip }: AddressParts): string {
  const cityLine = city || state || zip ? `${city}, ${state.toUpperCase()} ${zip}`.trim() : "";
  return [street, suite, cityLine].filter(Boolean).join("\n");
}
