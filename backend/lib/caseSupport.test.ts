/*
 * Checks that a case cited in a tab-separated table is paired with its whole row, cells joined by
 * " | ". Every citation gets a "verified" verdict, yet the opening sentence, the header and the
 * lease row must yield nothing.
 */
import { expect, test } from "vitest";
import { readDraft } from "../../shared/legal/verifier/read-draft";
import { findCaseUses } from "./caseSupport";

test("a case in a table is cited for what its own row says", () => {
  const text = `It was so.
Point\tSay\tAuthority
The tax is void\tIt punishes.\tBailey v. Drexel Furniture Co., 259 U.S. 20 (1922)
Owners may stay\tThey paid in May.\tLease § 4`;
  const { citations } = readDraft(text);
  const verdicts = citations.map(({ citation }) => ({
    ...citation,
    verdict: "verified" as const,
    source: "courtlistener" as const,
  }));
  expect(findCaseUses(text, citations, verdicts).map(({ words }) => words)).toEqual([
    "The tax is void | It punishes. | Bailey v. Drexel Furniture Co., 259 U.S. 20 (1922)",
  ]);
});
