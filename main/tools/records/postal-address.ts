/** Reads a postal address from the user's own words, so that the model never has to take one apart. */

export type PostalAddress = { line1: string; line2?: string; city: string; state: string; postalCode: string };

/**
 * Matches a line that holds just city, state and ZIP: "Miami, fl. 33101-1234" gives "Miami", "fl"
 * and "33101-1234". Case and a full stop after the state don't matter.
 */
const LAST_LINE = /^(.+?),\s*([a-z]{2})\.?\s+(\d{5}(?:-\d{4})?)$/i;
/**
 * The greedy first group and a city without commas make the split fall at the last comma before
 * the city: "12 Main St, Suite 4, Miami, FL 33101" gives "12 Main St, Suite 4" and " Miami".
 */
const ONE_LINE = /^(.+),([^,]+),\s*([a-z]{2})\.?\s+(\d{5}(?:-\d{4})?)$/i;

/**
 * Tries JSON first, then separate lines, then a single line, and returns `undefined` when none
 * fits. Text up to the last spaced dash is dropped, so "Office — 12 Main St, Miami, fl 33101"
 * starts at the street.
 */
export function parseAddressString(given: string): PostalAddress | undefined {
  // An answer may carry the label of its question before the address.
  const text = (given.split(" — ").at(-1) ?? "").trim();
  if (text.startsWith("{")) {
    const address = parseJsonAddress(text);
    if (address) return address;
  }
  // Blank lines vanish here, because `flatMap` flattens the empty array to nothing.
  const lines = text.split(/\r?\n/).flatMap((line) => line.trim() || []);
  const last = LAST_LINE.exec(lines.at(-1) ?? "");
  // At least two lines are needed: a one-line address can match `LAST_LINE` too, but the street
  // would then end up in the city.
  if (lines.length >= 2 && last) {
    const [, city = "", state = "", postalCode = ""] = last;
    // The first line is the street, and what lies between it and the last is joined into `line2`.
    // "12 Main St", "Suite 4", "Miami, fl. 33101-1234" gives `line2` "Suite 4"; with two lines it
    // is empty and `toAddress` drops it.
    const [line1 = "", ...between] = lines.slice(0, -1);
    return toAddress({ line1, line2: between.join(", "), city, state: state.toUpperCase(), postalCode });
  }
  const whole = ONE_LINE.exec(text);
  if (!whole) return undefined;
  const [, line1 = "", city = "", state = "", postalCode = ""] = whole;
  return toAddress({ line1: line1.trim(), city: city.trim(), state: state.toUpperCase(), postalCode });
}

/** An address as the model passes it: the user's words, or an object it has filled in. */
export function normalizeAddress(
  value: unknown,
  label: string,
): { ok: true; address: PostalAddress } | { ok: false; error: string } {
  if (typeof value === "string") {
    const address = parseAddressString(value);
    if (address) return { ok: true, address };
    return {
      ok: false,
      error: `Could not parse the ${label} address from that text. Pass the user's address EXACTLY as their answer shows it (all lines, unchanged).`,
    };
  }
  if (typeof value !== "object" || value === null || Array.isArray(value)) {
    return {
      ok: false,
      error: `Unusable ${label} address value. Pass the user's address VERBATIM as one string (keep its line breaks).`,
    };
  }
  const given = value as Record<string, unknown>;
  // A missing part and one that is not a string both read as empty, so the check below reports
  // them alike.
  const field = (name: string) => (typeof given[name] === "string" ? given[name].trim() : "");
  // `line2` is not in the list, as it may be absent. `{ line1: "1 A", city: "B" }` reports "state,
  // postalCode", in the order of this list.
  const missing = ["line1", "city", "state", "postalCode"].filter((name) => field(name) === "");
  if (missing.length > 0) {
    return {
      ok: false,
      error: `The ${label} address is missing ${missing.join(", ")}. Do NOT rebuild the object — pass the user's address VERBATIM as one string (keep its line breaks); it is parsed exactly.`,
    };
  }
  const state = field("state").toUpperCase();
  const [line1, line2, city, postalCode] = [field("line1"), field("line2"), field("city"), field("postalCode")];
  return { ok: true, address: toAddress({ line1, line2, city, state, postalCode }) };
}

function parseJsonAddress(text: string): PostalAddress | undefined {
  try {
    const { line1, line2, city, state, postalCode } = JSON.parse(text);
    // `JSON.parse` gives untyped values, so the four required parts are checked here; a `line2` of
    // another type is just treated as empty.
    const isWhole = [line1, city, state, postalCode].every((part) => typeof part === "string");
    if (!isWhole) return undefined;
    return toAddress({ line1, line2: typeof line2 === "string" ? line2 : "", city, state, postalCode });
  } catch {
    return undefined;
  }
}

/**
 * Leaves the `line2` key out when it is blank, so that an address without a second line has one
 * form, whichever way it was read.
 */
function toAddress({ line1, line2 = "", city, state, postalCode }: PostalAddress): PostalAddress {
  return { line1, ...(line2.trim() && { line2 }), city, state, postalCode };
}
