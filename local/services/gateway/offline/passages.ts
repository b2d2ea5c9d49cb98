/** Finds by words alone: the terms of a question, and the sentences of the documents that hold most of them. */
import { escapeRegExp } from "../../../../shared/text/escape-regexp";

export type Passage = { path: string; page?: number; quote: string };

const MAX_QUOTE_CHARACTERS = 260;
const MIN_QUOTE_CHARACTERS = 30;
const MAX_FROM_ONE_DOCUMENT = 3;
/** A printed line this short ends its paragraph, or is a heading. */
const SHORT_LINE_CHARACTERS = 50;

const IDLE_WORDS = new Set(
  `about after again afternoon all also and any are ask before can case client could did does document documents draft
  file files find for from give good has have hello hey how into its let list look make many matter may more morning
  much must need not now our out please read shall should show some summarise summarize summary tell than thank thanks
  that the their them then there these they this those through time under was were what when where which who whom why
  will with would write you your`.split(/\s+/),
);

/** The words worth looking for, shortened so that "notices" finds "notice" and "terminated" finds "termination". */
export function termsOf(question: string): string[] {
  const words = question.toLowerCase().match(/\p{L}[\p{L}\d'-]+|\d[\d,./-]*\d|\d/gu) ?? [];
  const terms = words
    .map((word) => word.replace(/['’]s$/, ""))
    .filter((word) => word.length > 2 && !IDLE_WORDS.has(word))
    .map(stem);
  return [...new Set(terms)].slice(0, 12);
}

/** The sentences that answer best to the terms, best first. Words that stand everywhere weigh little. */
export function findPassages(documents: { path: string; text: string }[], terms: string[]): Passage[] {
  const passages = documents.flatMap(({ path, text }) =>
    pagesOf(text).flatMap(({ page, text }) => sentencesOf(text).map((quote): Passage => ({ path, page, quote }))),
  );
  const patterns = terms.map((term) => new RegExp(`(^|[^\\p{L}\\d])${escapeRegExp(term)}`, "iu"));
  const weights = patterns.map((pattern) => {
    const hits = passages.filter(({ quote }) => pattern.test(quote)).length;
    return Math.log(1 + passages.length / (1 + hits));
  });
  const rate = (text: string) =>
    patterns.reduce((sum, pattern, i) => sum + (pattern.test(text) ? (weights[i] ?? 0) : 0), 0);

  const taken = new Map<string, number>();
  return passages
    .map((passage) => ({ passage, fit: rate(passage.quote) }))
    .filter(({ fit }) => fit > 0)
    .map(({ passage, fit }) => ({
      passage,
      score: fit + rate(passage.path) / 2 + (/\d/.test(passage.quote) ? 0.5 : 0) - passage.quote.length / 1000,
    }))
    .sort((a, b) => b.score - a.score)
    .flatMap(({ passage }) => {
      const count = (taken.get(passage.path) ?? 0) + 1;
      taken.set(passage.path, count);
      return count <= MAX_FROM_ONE_DOCUMENT ? [passage] : [];
    });
}

function stem(word: string): string {
  if (word.length < 6) return word.replace(/s$/, "");
  return word.replace(/(ations?|ions?|ments?|ings?|ed|es|s|e)$/, "");
}

/** Documents come with a mark such as "[p.3]" before each page. */
function pagesOf(text: string): { page?: number; text: string }[] {
  const marked = text.split(/^\[p\.(\d+)[^\]]*\]/m);
  if (marked.length === 1) return [{ text }];
  const pages = [];
  for (let i = 1; i + 1 < marked.length; i += 2) pages.push({ page: Number(marked[i]), text: marked[i + 1] ?? "" });
  return pages;
}

function sentencesOf(text: string): string[] {
  const paragraphs = text.split("\n").reduce(
    (joined, line) => {
      const last = joined.at(-1) ?? "";
      const startsAnew =
        line.trim() === "" || /^\s*(\d+(\.\d+)*\.? |[-•*] |(Article|Section|Exhibit) \S+\.)/.test(line);
      if (startsAnew || last.slice(last.lastIndexOf("\n") + 1).length < SHORT_LINE_CHARACTERS) joined.push(line);
      else joined[joined.length - 1] = `${last}\n${line}`;
      return joined;
    },
    [""],
  );
  return paragraphs
    .flatMap((paragraph) => joinShort(paragraph.replace(/\s+/g, " ").split(/(?<=[a-z\d)]{2}[.;?!]) (?=[A-Z("“])/)))
    .map(quotable)
    .filter((sentence) => sentence.length >= MIN_QUOTE_CHARACTERS && isProse(sentence));
}

/** "3.3 Security Deposit. Tenant has paid $17,900.00." says little without what follows it. */
function joinShort(sentences: string[]): string[] {
  const joined: string[] = [];
  for (const sentence of sentences) {
    const last = joined.at(-1) ?? "";
    if (last && last.length < SHORT_LINE_CHARACTERS) joined[joined.length - 1] = `${last} ${sentence}`;
    else joined.push(sentence);
  }
  return joined;
}

/** A quotation stands in the text word for word and holds no mark that would end it early. */
function quotable(sentence: string): string {
  const whole = sentence.split(/["“”|[\]]/).reduce((best, part) => (part.length > best.length ? part : best), "");
  const end = whole.length <= MAX_QUOTE_CHARACTERS ? whole.length : whole.lastIndexOf(" ", MAX_QUOTE_CHARACTERS);
  return whole.slice(0, end).replace(/^[\s),.;:]+|[\s(,;:]+$/g, "");
}

/** Addresses and letterheads are mostly names. */
function isProse(sentence: string): boolean {
  const words = sentence.split(" ");
  return words.filter((word) => /^[a-z]/.test(word)).length >= words.length / 2;
}
