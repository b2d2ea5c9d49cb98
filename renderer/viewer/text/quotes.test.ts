import { expect, test } from "vitest";
import { checkQuote, type QuoteCheck, type QuoteOutcome, quoteNotice } from "./check-quote";
import { locateQuote } from "./quote-place";

const LEASE = `10.1 A notice under this Lease must be in writing and be deliv-
ered by certified mail, return receipt requested. It takes effect when it is received.
Electronic mail is not notice.`;

test.each([
  ["electronic mail is not notice", "exact"],
  ["must be in writing and be delivered by certified mail", "exact"], // parted at the end of a line
  ["notice under this Lease must be in writing and be sent by certified mail", "near"],
  ["notice under this Lease may be given by telephone or in writing by certified mail", undefined],
  ["electronic mail is notice", undefined],
  ["mail notice Lease received", undefined], // its words alone are no quotation
])("“%s” is found: %s", (quote, found) => {
  const place = locateQuote(LEASE, quote);
  expect(place && (place.isExact ? "exact" : "near")).toBe(found);
});

const PAGES = ["First page of the lease.", "", "Rent is due on the first day of", "each month without any notice."];
const readPages = async (start: number, limit: number) =>
  PAGES.map((text, index) => ({ pageNumber: index + 1, text })).slice(start - 1, start - 1 + limit);

test.each<[string, number | undefined, QuoteCheck]>([
  ["first page of the lease", 3, { state: "found", page: 1, isExact: true }],
  ["due on the first day of each month", undefined, { state: "found", page: 3, isExact: true }],
  ["the landlord waived all rent", 1, { state: "absent" }],
])("“%s”, cited from page %s", async (quote, page, check) =>
  expect(await checkQuote(readPages, quote, page)).toEqual(check),
);

test("of a document without words nothing is claimed", async () =>
  expect(await checkQuote(async () => [], "any words")).toEqual({ state: "unread" }));

const exactOn = (page: number): QuoteCheck => ({ state: "found", page, isExact: true });

test.each<[QuoteCheck | undefined, QuoteOutcome | undefined, number | undefined, string | undefined]>([
  [undefined, undefined, 2, undefined],
  [exactOn(2), { found: "exact", page: 2 }, 2, undefined],
  [exactOn(7), { found: "exact", page: 7 }, 2, "The quoted words are on page 7, not on page 2."],
  [{ state: "absent" }, undefined, 2, "The quoted words are not in this document."],
  [exactOn(7), { found: "none" }, 7, "It is a picture of text, so they can't be marked."],
  [exactOn(1), { found: "unmarkable" }, 1, "The quoted words are in this document, but they can't be marked here."],
  [{ state: "found", page: 3, isExact: false }, { found: "near" }, 3, "These exact words are not in this document."],
])("%o, shown %o, cited from page %s: %s", (check, outcome, cited, text) => {
  const notice = quoteNotice(check, outcome, cited);
  expect(notice?.text ?? "").toContain(text ?? "");
  expect(notice === undefined).toBe(text === undefined);
});
