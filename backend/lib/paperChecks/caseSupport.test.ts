/*
 * Runs small drafts through readDraft and findCaseUses, and checks which words of the paper are
 * taken as citing the case: a whole table row, or the sentences beside it.
 */
import { expect, test } from "vitest";
import { readDraft } from "../../../shared/legal/verifier/read-draft";
import { findCaseUses } from "./caseSupport";

const CASE = "Bailey v. Drexel Furniture Co., 259 U.S. 20 (1922)";

test.each([
  [
    "in a table what its own row says",
    `It was so.
Point\tSay\tAuthority
The tax is void\tIt punishes.\t${CASE}
Owners may stay\tThey paid in May.\tLease § 4`,
    `The tax is void | It punishes. | ${CASE}`,
  ],
  [
    "behind a paragraph's number its own sentence",
    `\t12.\tOwners may stay. They paid in May. The tax is void. ${CASE}. The roof leaks.`,
    `The tax is void. ${CASE}.`,
  ],
])("a case is cited for %s", (_, text, expected) => {
  const { citations } = readDraft(text);
  // findCaseUses passes over cases that aren't verified, so each citation is marked as verified
  // here.
  const verdicts = citations.map(({ citation }) => ({
    ...citation,
    verdict: "verified" as const,
    source: "courtlistener" as const,
  }));
  expect(findCaseUses(text, citations, verdicts).map(({ words }) => words)).toEqual([expected]);
});
