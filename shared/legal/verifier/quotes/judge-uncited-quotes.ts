/** Judges quotations that no citation answers for: by the Constitution, whose words are known here, or not at all. */
import { CONSTITUTION } from "../../tables/constitution";
import { shownQuote } from "../laws/statute-verdicts";
import type { CitationVerdict } from "../verdict";
import type { LooseQuotation } from "./quote-claims";

const MOST_SHOWN = 8;

/**
 * A clear quotation gets a verdict of its own. An unclear one that is found in the Constitution
 * yields no verdict at all, and the unclear ones left over share a single verdict, which comes
 * last.
 */
export function judgeLoose(loose: readonly LooseQuotation[]): CitationVerdict[] {
  const judged = loose.map((item) => ({
    ...item,
    standsIn: item.isConstitution ? partWith(item.quotation) : undefined,
  }));
  const clear = judged.filter(({ isClear }) => isClear);
  const unclear = judged.filter(({ isClear, standsIn }) => !isClear && !standsIn);
  return [...clear.map(judgeNamed), ...(unclear.length > 0 ? [uncompared(unclear)] : [])];
}

/**
 * The order of the tests matters: words that were found are verified first, so reaching the second
 * test means that the Constitution was named but the search gave nothing.
 */
function judgeNamed(item: LooseQuotation & { standsIn: string | undefined }): CitationVerdict {
  const { name, quotation, isConstitution, standsIn } = item;
  const cited = { kind: "other" as const, raw: name, source: "none" as const, occurrences: [placeOf(item)] };
  const shown = `“${shownQuote(quotation)}”`;
  if (standsIn)
    return { ...cited, verdict: "verified", detail: `The words ${shown} stand in the Constitution, ${standsIn}.` };
  if (isConstitution) {
    const detail = `The words ${shown} are not in the Constitution. Correct them, or drop the quotation marks.`;
    return { ...cited, verdict: "misquoted", detail };
  }
  return {
    ...cited,
    verdict: "unverifiable",
    quoteUnchecked: true,
    detail: `The quotation ${shown} was NOT checked: the draft cites its source in no form that can be looked up. Cite it in full once, with its code, or compare the words by hand.`,
  };
}

/** One for all of them: they may be anybody's, and a list of doubts hides those that matter. */
function uncompared(items: readonly LooseQuotation[]): CitationVerdict {
  const shown = items.slice(0, MOST_SHOWN).map(({ quotation }) => `“${shownQuote(quotation)}”`);
  // With 10 items, 8 are quoted and the text ends in "and 2 more"; the occurrences still cover all
  // 10.
  const more = items.length - shown.length;
  return {
    kind: "other",
    raw: items.length === 1 ? "A quotation without a source" : `${items.length} quotations without a source`,
    verdict: "unverifiable",
    source: "none",
    quoteUnchecked: true,
    occurrences: items.map(placeOf),
    detail: `NOT checked, for no citation says whose words they are: ${shown.join("; ")}${more > 0 ? `; and ${more} more` : ""}`,
  };
}

const placeOf = ({ start, end }: LooseQuotation) => ({ start, end });

/** Of a quotation only the words count here, for every edition sets its own capitals and commas. */
function partWith(quotation: string): string | undefined {
  // The split must come before plainWords, which would erase the dots and brackets that mark an
  // omission. "No State shall … deny" gives "no state shall" and "deny".
  const pieces = quotation
    .replace(/^\s*>/gm, " ")
    .split(/…|\.(?:\s?\.)+|\[[^\]]*\]/)
    .map((piece) => plainWords(piece).trim())
    .filter(Boolean);
  // This also stops a quotation with no words left: an empty list would pass holdsInOrder and
  // match the first entry.
  if (pieces.join("").length < SHORTEST_CHARS) return undefined;
  // Built on the first call that gets this far, then kept for later ones.
  constitution ??= CONSTITUTION.map(({ name, text }) => ({ name, words: plainWords(text) }));
  return constitution.find(({ words }) => holdsInOrder(words, pieces))?.name;
}

const SHORTEST_CHARS = 8;
let constitution: { name: string; words: string }[] | undefined;

function holdsInOrder(words: string, pieces: readonly string[]): boolean {
  let from = 0;
  // Each search starts where the previous piece ended, so pieces in the wrong order fail. A miss
  // ends the loop before the from computed from -1 is used.
  return pieces.every((piece) => {
    const at = words.indexOf(piece, from);
    from = at + piece.length;
    return at >= 0;
  });
}

/**
 * A new entry also needs its key in the last pattern of plainWords, or it is never looked up.
 */
const MODERN: Record<string, string> = {
  defense: "defence",
  choose: "chuse",
  choosing: "chusing",
  behavior: "behaviour",
};

/**
 * Source and quotation both pass through here, so "defense" and "defence" compare as equal.
 * Apostrophes go before other marks become spaces: "people's" turns into "peoples", not "people
 * s". A soft hyphen is dropped with the space behind it, which rejoins a divided word.
 */
function plainWords(text: string): string {
  return text
    .toLowerCase()
    .replace(/\u00AD\s*|['’]/g, "")
    .replace(/[^a-z\d]+/g, " ")
    .replace(/\b(?:defense|choose|choosing|behavior)\b/g, (word) => MODERN[word] ?? word);
}
