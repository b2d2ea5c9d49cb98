/** The firm's address as its record has it, and as the lines that are edited. */
import { addressText } from "../../shared/text/address-text";

type StoredAddress = Parameters<typeof addressText>[0];

const CITY_LINE = /^(.*),\s*([a-z]{2})\s+([\d-]{3,10})$/i;

/** A state that is not written with its two letters can't be edited here: the line is typed anew. */
export function linesOf(address: StoredAddress | null | undefined): string {
  if (!address) return "";
  const { line1, line2, state } = address;
  return addressText(/^[a-z]{2}$/i.test(state ?? "") ? address : { line1, line2 });
}

/** What is stored, once the street and the whole city line are there. */
export function parseAddress(text: string) {
  const lines = text.split("\n").map((line) => line.trim());
  const [, city = "", state = "", postalCode = ""] = CITY_LINE.exec(lines.at(-1) ?? "") ?? [];
  const [line1, line2] = lines;
  if (!state || lines.length < 2 || !line1) return undefined;
  return {
    line1,
    ...(lines.length > 2 && line2 && { line2 }),
    city: city.trim(),
    state: state.toUpperCase(),
    postalCode,
  };
}
