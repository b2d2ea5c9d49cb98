/** Finds declarations that call themselves “this motion”: a declaration only states facts in support of one. */
import type { FilingSet } from "./find-filing-sets";
import type { FilingSetFinding } from "./findings";
import type { ParsedFiling } from "./read-filing-head";
import { around } from "./words";

const MAX_QUOTES = 3;
const QUOTE_PAD = 50;
const THIS_PAPER = /\bthis\s+(?:motion|petition|brief|memorandum|application)\b/gi;
/**
 * The slice tested ends where the phrase begins, so `$` stands for that spot. `^` directly before
 * `$` fits only an empty slice, which means a phrase that opens its paragraph; elsewhere a
 * sentence end with blanks after it must come first.
 */
const SENTENCE_BEFORE = /(?:^|[.!?]["”’]?\s+)$/;
const SPEAKS_AFTER = /^\s+(?:is|was|seeks|requests|asks|moves|prays)\b/i;
/**
 * Serves in both directions: as many characters are looked at after the phrase as before it.
 */
const LOOK_BACK = 40;

export function checkDeclarations(set: FilingSet): FilingSetFinding[] {
  return set.flatMap((paper) => (paper.kind === "declaration" ? checkDeclaration(paper) : []));
}

function checkDeclaration({ name, body }: ParsedFiling): FilingSetFinding[] {
  const hard: string[] = [];
  const soft: string[] = [];
  for (const text of body) {
    for (const { index, 0: found } of text.matchAll(THIS_PAPER)) {
      // One of the two signs is enough. "This motion is supported" opens a sentence and goes to
      // `hard`; "as set out in this motion, the lease" has "in" before it and a comma after it, so
      // it goes to `soft`.
      const isSubject =
        SENTENCE_BEFORE.test(text.slice(Math.max(0, index - LOOK_BACK), index)) ||
        SPEAKS_AFTER.test(text.slice(index + found.length, index + found.length + LOOK_BACK));
      const quotes = isSubject ? hard : soft;
      // The cap holds for each list by itself, so a run of mild mentions can't crowd out a later
      // hard one.
      if (quotes.length < MAX_QUOTES) quotes.push(around(text, index, found.length, QUOTE_PAD));
    }
  }
  // Shared by both findings, since one declaration can earn a defect and a review note at once.
  const about = { documents: [name], fault: [name] };
  const quotesOf = (quotes: string[]) => quotes.map((quote) => `"${quote}"`).join("; ");
  const findings: FilingSetFinding[] = [];
  if (hard.length > 0) {
    findings.push({
      code: "declaration_self_reference",
      severity: "defect",
      ...about,
      summary: `Declaration refers to itself as the motion: "${hard[0]}"`,
      message: `"${name}" is a declaration but refers to itself as the motion: ${quotesOf(hard)}. A declaration states facts under penalty of perjury in support of the motion; it is not the motion. Refer to "the Motion" (or its title) and state only facts.`,
    });
  }
  if (soft.length > 0) {
    findings.push({
      code: "declaration_mentions_this_motion",
      severity: "review",
      ...about,
      summary: `Declaration says "${soft[0]}" — say "the Motion" or name it.`,
      message: `"${name}" (a declaration) says ${quotesOf(soft)} — say "the Motion" or name it; "this motion" reads as the declaration calling itself the motion.`,
    });
  }
  return findings;
}
