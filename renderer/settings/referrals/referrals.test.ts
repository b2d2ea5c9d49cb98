/*
 * Checks the plain functions behind the referral pages, without rendering anything: which drafts
 * may be sent and what is sent, how stages are counted, how legal paragraphs are split, and how a
 * contact card is tidied, compared and turned into an email.
 */
import { expect, test } from "vitest";
import { cardEmailHtml, formOf, isSaved, telHref, tidyWeb } from "./contact-card";
import { beginningOf, withoutTitleBlock } from "./legal-paragraph";
import { EMPTY, isNamed, referralArgs } from "./referral-draft";
import { totalsOf } from "./referral-stages";

/**
 * The stray spaces show that isNamed accepts them and that referralArgs passes these required
 * texts on untouched. Consent stays false, as in EMPTY, because isNamed does not look at it.
 */
const FULL = { ...EMPTY, firmName: "Cole PLLC ", contactName: "Hannah Cole", contactEmail: " h@cole.example " };

test("a referral needs a firm, a person and an address, and leaves out what is empty", () => {
  expect(isNamed(FULL)).toBe(true);
  // In turn: no dot after the @, nothing after the dot, nothing before the @, and a space that
  // cuts the domain off before its dot.
  for (const contactEmail of ["h@cole", "h@cole.", "@cole.example", "h@co le.example"]) {
    expect(isNamed({ ...FULL, contactEmail })).toBe(false);
  }
  const args = referralArgs({
    ...FULL,
    location: " ",
    howKnown: " Law school ",
    introLine: "Hi",
    introRequested: false,
  });
  // The blank location is gone, howKnown is trimmed, and "Hi" is dropped because no introduction
  // was requested.
  expect(args).toEqual({
    firmName: "Cole PLLC ",
    contactName: "Hannah Cole",
    contactEmail: " h@cole.example ",
    howKnown: "Law school",
    consent: false,
    introRequested: false,
  });
});

test("only firms on the way count as in progress", () => {
  // "with_tolvo" and the unknown stage make the two in progress. "known" and "closed" count only
  // as referred, so the totals need not add up.
  const items = ["with_tolvo", "something new", "known", "closed", "paying"].map((stage) => ({ stage }));
  expect(totalsOf(items)).toEqual({ referred: 5, inProgress: 2, paying: 1 });
});

// Each row holds the text, its lead, the rest and whether it is a subclause. Lead and rest joined
// give back the text, so nothing gets lost in the split. In the fourth row the first sentence is
// too long for a title, so only the number stands out.
test.each([
  ["(iv) the fee", "", "(iv) the fee", true],
  ["4.6 Firm credit. The firm earns it.", "4.6 Firm credit.", " The firm earns it.", false],
  ["1.2.3 Fee means the sum. It is paid.", "1.2.3", " Fee means the sum. It is paid.", false],
  [`4.7 ${"long ".repeat(13)}end. More`, "4.7", ` ${"long ".repeat(13)}end. More`, false],
  ["4 Nothing", "", "4 Nothing", false],
])("%s", (text, lead, rest, isSubclause) => expect(beginningOf(text)).toEqual({ lead, rest, isSubclause }));

test("the title block goes, and a later line like it stays", () => {
  const body = "## 1. Fees\n\nVersion: each one counts.";
  expect(withoutTitleBlock(`# Terms\n\n**Effective date:** May 1\nVersion: 3\n\n${body}`)).toBe(body);
});

const CARD = { name: "Daniel <b>Okafor", mobile: "+1 (202) 555-0114 x12" };

test("the card is tidy, and nothing that somebody typed becomes markup", () => {
  expect(tidyWeb(" HTTPS://www.Firm.Example/About/ ")).toBe("firm.example/About");
  // The extension "x12" is left out of the link, which keeps just the plus sign and the digits
  // before it.
  expect(telHref(CARD.mobile)).toBe("tel:+12025550114");
  const html = cardEmailHtml(
    { ...CARD, office: "202-555-0114 x12", company: `"><script>` },
    { email: "d@firm.example", vcardUrl: `x" onclick="y` },
    "Introduced by",
  );
  expect(html).toContain("Daniel &lt;b&gt;Okafor");
  expect(html).toContain("Add Daniel to contacts");
  // CARD has no website, so the label for one must be missing too.
  expect(html).not.toMatch(/<script|<b>|" onclick|>Web</);
});

test("a new card starts from the defaults, and counts as saved only when it is", () => {
  // There is no stored card, so the defaults fill the form: ten digits gain the country code, the
  // web address loses its scheme and slash, and the missing office becomes an empty text.
  const form = formOf(null, { name: "Ada", mobile: "2025550114", web: "https://firm.example/" });
  expect(form).toMatchObject({ mobile: "+1 (202) 555-0114", web: "firm.example", office: "" });
  expect(isSaved(form, null)).toBe(false);
  const saved = { web: "firm.example", name: "Ada", mobile: "+1 (202) 555-0114" };
  // A title of blanks counts as no title, so the form still equals a card that has none.
  expect(isSaved({ ...form, title: " " }, saved)).toBe(true);
  expect(isSaved({ ...form, title: "Partner" }, saved)).toBe(false);
});
