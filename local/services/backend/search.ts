/** Full-text search over the rows that a search index's filter fields select; best match first. */
import { compareValues, type JSONValue } from "convex/values";
import { literal } from "./filters";
import { encodeKey, rangeOf } from "./index-keys";
import { idOfKey, valueAt } from "./indexes";
import type { Reads } from "./reads";
import { parseDocument, type Records } from "./records";

export type SearchFilter =
  { type: "Search"; fieldPath: string; value: string } | { type: "Eq"; fieldPath: string; value: JSONValue };

/**
 * Applied after ranking, so what falls away is the weakest matches.
 */
const MAX_RESULTS = 1024;

/**
 * Narrows by index as far as the filters allow, then scores the remaining rows in memory. Each
 * result carries a key that sorts in the order of rank.
 */
export function search(records: Records, reads: Reads, table: string, name: string, filters: SearchFilter[]) {
  const index = records.indexes.find(table, name);
  const equals = new Map(filters.flatMap((filter) => (filter.type === "Eq" ? [[filter.fieldPath, filter.value]] : [])));
  const wanted = filters.find((filter) => filter.type === "Search");
  if (!wanted) throw new Error(`A search in "${index.name}" needs the words to look for.`);

  // Keys are ordered field by field, so the prefix must end at the first field without a value.
  // With fields `book` and `state` and a filter on `state` alone it stays empty, and the whole
  // index is scanned.
  let prefix = "";
  for (const field of index.fields) {
    const value = equals.get(field);
    if (value === undefined) break;
    prefix += encodeKey([literal(value)]);
  }
  const range = rangeOf(prefix);
  // The whole range is noted, not just the hits: another row changing in it can become a hit or
  // alter how rare a word is.
  reads.addRange(index, range);

  const path = wanted.fieldPath.split(".");
  const candidates = [...index.keys(range, "desc")].flatMap((key) => {
    const text = records.readText(idOfKey(key)) ?? "{}";
    const document = parseDocument(text);
    // Filters behind a gap in the prefix have not been applied yet, so every one is compared with
    // the document itself.
    const isMeant = [...equals].every(
      ([field, value]) => compareValues(valueAt(document, field.split(".")), literal(value)) === 0,
    );
    const searched = valueAt(document, path);
    return isMeant && typeof searched === "string" ? [{ text, id: document._id, words: toWords(searched) }] : [];
  });

  return rank(
    candidates.map(({ words }) => words),
    toWords(wanted.value),
  )
    .slice(0, MAX_RESULTS)
    .flatMap(({ position, score }) => {
      const candidate = candidates[position];
      // Counts the texts handed out, not all candidates scanned.
      if (candidate) reads.usage.read(candidate.text);
      // Negated, the best score sorts first; the position keeps equal scores in the order of the
      // scan.
      return candidate ? [{ key: encodeKey([-score, position, candidate.id]), text: candidate.text }] : [];
    });
}

/** Rare words count more than common ones, and a hit in a short text more than one in a long text. */
function rank(texts: string[][], terms: string[]): { position: number; score: number }[] {
  const scores = texts.map(() => 0);
  for (const [at, term] of terms.entries()) {
    // The last word may still be in the making.
    const isHit = at === terms.length - 1 ? (word: string) => word.startsWith(term) : (word: string) => word === term;
    const hits = texts.map((words) => words.filter(isHit).length);
    // Among ten texts, a word found in one weighs ln 6, about 1.79, and a word found in all ten
    // about 0.65.
    const rarity = Math.log(1 + texts.length / (1 + hits.filter(Boolean).length));
    for (const [position, count] of hits.entries()) {
      const length = texts[position]?.length ?? 0;
      // Repeating a word helps less each time. One hit gives 1 / 2.1 of the rarity in a text of 20
      // words and 1 / 4 in one of 400. Terms add up, so a row needs to match only one.
      scores[position] = (scores[position] ?? 0) + (rarity * count) / (count + 1 + length / 200);
    }
  }
  return scores
    .map((score, position) => ({ position, score }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || a.position - b.position);
}

/**
 * Splits at everything but letters and digits of any script: "Don't" becomes "don" and "t". Text
 * without either gives no words, and a search for it finds nothing.
 */
const toWords = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
