/*
 * Checks that findQuote returns a place in the text as it was given, although the search may run
 * on a changed copy. Each found place is cut out of the original and compared, so line breaks,
 * divided words and numbers within it show up in the expected value.
 */
import { expect, test } from "vitest";
import { findQuote } from "./quote-place";

test("cited words are found across the breaks and marks of the page", () => {
  const line = "4.2 Within one hundred twenty days after the end of each year";
  const page = `${line}\nLandlord shall send Tenant’s statement.\n4.3 Costs`;
  const found = (quote: string) => {
    const place = findQuote(page, quote);
    return place && page.slice(place.start, place.end);
  };
  expect(found("each year landlord shall send tenant's")).toBe("each year\nLandlord shall send Tenant’s");
  // "[l]" before a letter is read as that letter, while the dots and "[a]" are gaps, which leaves
  // "landlord" and "statement" to be found in this order.
  expect(found("[l]andlord . . . [a] statement")).toBe("Landlord shall send Tenant’s statement");
  expect(findQuote(page, "— …")).toBeUndefined();
  // Many gaps between words that stand everywhere take no longer than a few.
  const everywhere = "the rent of the flat in the house ".repeat(200);
  // Each piece takes its first place after the one before and is not tried at later ones, so the
  // gaps don't multiply the work.
  expect(findQuote(everywhere, "the … of … the … in … the … of … the … in … sold")).toBeUndefined();
});

test.each<[text: string, quote: string, found: string | undefined]>([
  [
    "It may ask for termi-\nnation of the ﬁrst lease.",
    "termination of the first lease",
    "termi-\nnation of the ﬁrst lease",
  ],
  ["The rent is $1,2005 a year.", "The rent is $1,200", undefined],
  ["They bathe rent-free.", "the rent", undefined],
  ["thereby depriving all tenants of heat", "depriv[ed] all tenants", "depriving all tenants"],
  ["thereby depriving all owners of heat", "depriv[ed] all tenants", undefined],
  ["Voir la pie\u0300ce jo\u200Binte ici", "la pi\u00E8ce jointe", "la pie\u0300ce jo\u200Binte"],
  [
    "It runs with the land12 and binds all.13 Later",
    "the land and binds all later",
    "the land12 and binds all.13 Later",
  ],
  ["It runs with the land.12", "with the land", "with the land"],
  [
    "21 shall repair the\n22 roof and the outer\n23 walls",
    "the roof and the outer walls",
    "the\n22 roof and the outer\n23 walls",
  ],
  ["shall repair the\n\n7\n\nroof at once", "the roof at once", undefined], // one number alone may be a word of the text
  ["a well-\nknown firm", "a well-known firm", "a well-\nknown firm"],
])("%j holds %j: %j", (text, quote, found) => {
  const place = findQuote(text, quote);
  // In the first row the hyphen and break shift later places by 2, and the ligature, typed as two
  // letters, brings that back to 1.
  expect(place && text.slice(place.start, place.end)).toBe(found);
});
