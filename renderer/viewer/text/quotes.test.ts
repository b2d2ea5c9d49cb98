/*
 * Follows a quotation from the search in one text, through the search over numbered pages, to the
 * sentence shown above the document. The page readers are small arrays that answer as the real one
 * is asked to: from a first page, counted from 1, up to a limit. The last tables feed ready-made
 * checks and outcomes to the notice, so they don't depend on the search.
 */
import { expect, test } from "vitest";
import {
  checkQuote,
  outcomeOnCopy,
  type QuoteCheck,
  type QuoteOutcome,
  quoteNotice,
  withAttachment,
} from "./check-quote";
import { locateQuote } from "./locate-quote";

const LEASE = `10.1 A notice under this Lease must be in writing and be deliv-
ered by certified mail, return receipt requested. It takes effect when it is received.
Electronic mail is not notice.`;

// The "near" quotation has 14 words, of which 12 percent, rounded down, is 1 that may differ:
// "sent" for "delivered". The next has 15 words and may also miss 1, but "may", "given",
// "telephone" and "or" don't occur in the lease. Under six words none may differ, so leaving out
// "not" is enough to fail.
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

/**
 * Page 2 is empty, and the sentence about rent runs from page 3 to page 4. With no page cited,
 * such a quotation is reported on the page where it begins.
 */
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

// The sentence stands on both pages, so a citation of either is confirmed as it is. The last
// quotation joins real words from both pages to others; "is", "due", "landlord", "at" and "once"
// stand on neither, more than the one allowed for 13 words.
test.each([
  // A head, a foot and numbers beside the lines are no words of the sentence.
  ["written notice from the tenant, and that any delay entitles the tenant", 1, 1],
  ["written notice from the tenant, and that any delay entitles the tenant", 2, 2],
  ["written notice and that any rent is due to the landlord at once", 1, undefined],
])("“%s”, over two pages of a pleading, cited from page %s", async (quote, cited, page) => {
  const pleading = [
    "Case 1:24-cv-01 Page 1 of 2\n22 shall repair the roof within thirty\n23 days after it has been asked\n24 by written notice\n1\nMOTION TO DISMISS",
    "Case 1:24-cv-01 Page 2 of 2\n1 from the tenant, and that any\n2 delay entitles\n3 the tenant to abate the rent.\n2\nMOTION TO DISMISS",
  ];
  const read = async (start: number, limit: number) =>
    pleading.map((text, index) => ({ pageNumber: index + 1, text })).slice(start - 1, start - 1 + limit);
  const found = await checkQuote(read, quote, cited);
  expect(found).toEqual(page ? { state: "found", page, isExact: true } : { state: "absent" });
});

test("words that stand in a file attached to an e-mail are said to stand there", async () => {
  // "Thawed." is on page 4, which names no file itself. It belongs to the nearest "Attachment:"
  // line before it, on page 3, and not to the first one, on page 2.
  const mail = [
    "Subject: Logs\n\nSee both.",
    "Attachment: Bay 5.pdf\n\nAll well.",
    "Attachment: Bay 6.pdf\n\nAlarm",
    "Thawed.",
  ];
  const read = async (start: number, limit: number) =>
    mail.map((text, index) => ({ pageNumber: index + 1, text })).slice(start - 1, start - 1 + limit);
  // The outcome has to be "unmarkable", as that is the only branch of `quoteNotice` that names an
  // attachment.
  const noticeOf = async (quote: string) =>
    quoteNotice(await withAttachment(read, await checkQuote(read, quote)), { found: "unmarkable" })?.text;
  expect(await noticeOf("Thawed")).toContain("in the attached file “Bay 6.pdf”");
  expect(await noticeOf("See both")).toContain("in this document");
});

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
  // Every string contains the empty one, so for rows that expect silence this line proves nothing
  // and the next one does the work.
  expect(notice?.text ?? "").toContain(text ?? "");
  expect(notice === undefined).toBe(text === undefined);
});

// The copy's page 12 gives way to page 1 of the text that was read, which is the page cited, so
// nothing is said. "none" becomes "unmarkable", which keeps the notice from calling the page a
// picture.
test.each<[string, QuoteOutcome, number, string | undefined]>([
  ["a Word file without page breaks, cited from its only page", { found: "exact", page: 12 }, 1, undefined],
  [
    "a Word file cited from a wrong page",
    { found: "exact", page: 1 },
    2,
    "The quoted words are on page 1, not on page 2.",
  ],
  ["a comment or an attached file", { found: "none" }, 1, "can't be marked here"],
])("%s", (_, outcome, cited, text) => {
  const notice = quoteNotice(exactOn(1), outcomeOnCopy(outcome, exactOn(1)), cited);
  expect(notice?.text ?? "").toContain(text ?? "");
  expect(notice === undefined).toBe(text === undefined);
});
