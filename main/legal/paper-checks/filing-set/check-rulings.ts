/**
 * Finds papers that say the court has decided, while the set says that no order was entered or that only court staff
 * approved.
 */
import type { FilingSet } from "./find-filing-sets";
import type { FilingSetFinding } from "./findings";
import { around } from "./words";

/**
 * Two sorts of wording are mixed in this pattern: that no order was entered, and that a
 * coordinator, an administrator or the clerk's office dealt with the matter. `checkRulings` tells
 * them apart by the word "entered".
 */
const NO_RULING = new RegExp(
  [
    String.raw`not\s+(?:yet\s+)?(?:been\s+)?entered\s+as\s+an?\s+order`,
    String.raw`no\s+order\s+(?:was|has\s+been|had\s+been)\s+entered`,
    String.raw`(?:was|has|had)\s+not\s+(?:yet\s+)?been\s+entered`,
    String.raw`(?:ADA|accessibility|access)\s+coordinator|court\s+administrator`,
    String.raw`clerk(?:['’]s)?(?:\s+office)?\s+(?:approved|granted|confirmed)`,
  ]
    .map((source) => String.raw`\b${source}\b`)
    .join("|"),
  "gi",
);
const DECIDED = new RegExp(
  [
    String.raw`\b(?:the|this)\s+court\s+(?:has|had)\s+already\s+(?:decided|ordered|found|granted|ruled|determined|approved|accepted)\b`,
    String.raw`\balready\s+(?:been\s+)?(?:decided|ordered|granted|approved)\s+by\s+(?:the|this)\s+court\b`,
  ].join("|"),
  "gi",
);
const PAD = 60;
const MAX_FINDINGS = 3;

export function checkRulings(set: FilingSet): FilingSetFinding[] {
  const denials = placesIn(set, NO_RULING);
  // A statement that no order was entered contradicts a ruling more plainly than a mention of
  // staff, so it is preferred wherever it stands in the set. This one denial is then quoted
  // against every claim.
  const denial = denials.find(({ found }) => /\bentered\b/i.test(found)) ?? denials[0];
  if (!denial) return [];
  // The limit is for the whole set, not for each paper; claims are taken in the order of the
  // papers.
  return placesIn(set, DECIDED)
    .slice(0, MAX_FINDINGS)
    .map(({ paper, found, text }) => ({
      code: "procedural_overstatement",
      severity: "review",
      documents: [...new Set([paper, denial.paper])],
      fault: [paper],
      summary: `Says "${found}" but the filing set says "${denial.text}".`,
      message: `"${paper}" says "${text}", but ${denial.paper === paper ? "it" : `"${denial.paper}"`} also says "${denial.text}". If no order was entered, don't tell the Court it already decided — say who approved it (and that no order was entered), or cite the order.`,
    }));
}

/**
 * Reads `body`, so captions and titles don't count. `matchAll` works on a copy of the pattern,
 * which lets the shared `g` constants be used again without a leftover `lastIndex`.
 */
function placesIn(set: FilingSet, pattern: RegExp) {
  return set.flatMap(({ name: paper, body }) =>
    body.flatMap((text) =>
      Array.from(text.matchAll(pattern), ({ index, 0: found }) => ({
        paper,
        found,
        text: around(text, index, found.length, PAD),
      })),
    ),
  );
}
