/** Finds by words alone: the terms of a question, and the sentences of a text that hold most of them. */

export type Passage = { path: string; page?: number; quote: string; score: number };

const MAX_QUOTE_CHARACTERS = 260;

const IDLE_WORDS = new Set(
  `about after again afternoon all also and any are ask before can case client could did does document documents draft file files
  find for from give good has have hello hey how into its let list look make many matter may more morning much need not now our out please
  read should show some summarise summarize summary tell than thank thanks that the their them then there these they this those
  through under was were what when where which who whom why will with would write you your`.split(/\s+/),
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

/** The passages of a page-marked text that hold most of the terms, best first. */
export function findPassages(path: string, text: string, terms: string[]): Passage[] {
  const marked = text.split(/^\[p\.(\d+)[^\]]*\]/m);
  const pages: { page?: number; text: string }[] = marked.length === 1 ? [{ text }] : pairs(marked.slice(1));
  return pages
    .flatMap(({ page, text }) => sentencesOf(text).map((quote) => ({ path, page, quote, score: rate(quote, terms) })))
    .filter((passage) => passage.score > 0)
    .sort((a, b) => b.score - a.score);
}

function stem(word: string): string {
  if (word.length < 6) return word.replace(/s$/, "");
  return word.replace(/(ations?|ions?|ments?|ings?|ed|es|s|e)$/, "");
}

function pairs(marked: string[]): { page: number; text: string }[] {
  const pages = [];
  for (let i = 0; i + 1 < marked.length; i += 2) pages.push({ page: Number(marked[i]), text: marked[i + 1] ?? "" });
  return pages;
}

function sentencesOf(text: string): string[] {
  return text
    .split(/\n\s*\n/)
    .flatMap((paragraph) => paragraph.replace(/\s+/g, " ").split(/(?<=[a-z\d)][.;:?!]) (?=[A-Z("“])/))
    .map(quotable)
    .filter((sentence) => sentence.length >= 25);
}

/** Quotations must stand in the text word for word, and end where a quotation mark would end them. */
function quotable(sentence: string): string {
  const whole = sentence.split(/["“”|[\]]/).reduce((best, part) => (part.length > best.length ? part : best), "");
  const cut =
    whole.length <= MAX_QUOTE_CHARACTERS ? whole : whole.slice(0, whole.lastIndexOf(" ", MAX_QUOTE_CHARACTERS));
  return cut.trim();
}

function rate(sentence: string, terms: string[]): number {
  const words = sentence.toLowerCase();
  const found = terms.filter((term) => new RegExp(`(^|[^\\p{L}\\d])${quotePattern(term)}`, "u").test(words));
  // A figure or a date is what most questions are after.
  return found.length === 0 ? 0 : found.length + (/\d/.test(words) ? 0.5 : 0) - sentence.length / 2000;
}

/** The text as a pattern that finds it as it stands. */
export function quotePattern(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
}
