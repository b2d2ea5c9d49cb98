/** Federal Register documents as plain text, and the passages of a long one that speak of something. */

export const FR_PART_CHARS = 24_000;
/**
 * Windows start every half of this, at 0, 1,200, 2,400 and so on, so neighbours overlap and a
 * phrase of up to 1,200 characters that one window cuts stands whole in another. Keep it even, or
 * the starts stop being whole numbers.
 */
const FR_PASSAGE_CHARS = 2_400;
const FR_MAX_PASSAGES = 8;
const MAX_FOCUS_TERMS = 12;
const MAX_COUNTED = 20;

const NAMED_REFERENCES: Record<string, string> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'", nbsp: " " };

export function federalRegisterPlainText(body: string): string {
  // From the first opening to the last closing tag, so several blocks count as one stretch.
  // Without such a pair the whole body is taken.
  const start = body.indexOf("<pre>");
  const end = body.lastIndexOf("</pre>");
  // The order matters. Scripts go first, because removing only their tags would leave their code
  // as text. References are decoded after the tags are gone, so that a printed "&lt;b&gt;" ends up
  // as a visible "<b>" and isn't removed as markup.
  return withoutScripts(start >= 0 && end > start ? body.slice(start + "<pre>".length, end) : body)
    .replace(/<[^<>]{1,2000}>/g, "")
    .replace(/&#x([\da-f]{1,6});/gi, (_, code: string) => characterOf(Number.parseInt(code, 16)))
    .replace(/&#(\d{1,7});/g, (_, code: string) => characterOf(Number(code)))
    .replace(/&(amp|lt|gt|quot|apos|nbsp);/gi, (_, name: string) => NAMED_REFERENCES[name.toLowerCase()] ?? "")
    .replace(/\r\n?/g, "\n")
    .replace(/\n{4,}/g, "\n\n\n")
    .trim();
}

/** By searching for the next end only once: a page of unclosed scripts must not take forever. */
function withoutScripts(html: string): string {
  const lower = html.toLowerCase();
  let text = "";
  let from = 0;
  for (let at = lower.indexOf("<script"); at >= 0; at = lower.indexOf("<script", from)) {
    const end = lower.indexOf("</script>", at);
    if (end < 0) break;
    text += html.slice(from, at);
    from = end + "</script>".length;
  }
  return text + html.slice(from);
}

/**
 * Six hex digits reach 0xffffff, and String.fromCodePoint throws above 0x10ffff; such a number,
 * like zero, becomes nothing.
 */
function characterOf(code: number): string {
  return code >= 1 && code <= 0x10ffff ? String.fromCodePoint(code) : "";
}

/** The printed page on which a place stands. */
export function federalRegisterPageAt(text: string, place: number): number | undefined {
  // Looks backwards from the place, and a mark that begins exactly there counts. Before the first
  // mark the page is unknown.
  const mark = text.lastIndexOf("[[Page ", place);
  const page = mark < 0 ? undefined : /^\[\[Page (\d{1,7})\]\]/.exec(text.slice(mark, mark + 20))?.[1];
  return page ? Number(page) : undefined;
}

const FOCUS_STOP = new Set(
  (
    "the and for that with this from are was were not any all its has have may shall will under which what when how " +
    "does into about rule rules"
  ).split(" "),
);

/**
 * "The 42 CFR 418.112 hospice rules" gives "cfr", "418.112" and "hospice": "42" is too short,
 * "the" and "rules" are stop words. Dots and hyphens survive inside a term but not at its ends.
 */
function focusTerms(focus: string): string[] {
  const terms = focus
    .toLowerCase()
    .split(/[^a-z\d.§-]+/)
    .map((term) => term.replace(/^[.-]+|[.-]+$/g, ""))
    .filter((term) => term.length > 2 && !FOCUS_STOP.has(term));
  return [...new Set(terms)].slice(0, MAX_FOCUS_TERMS);
}

export type Passage = { page?: number; part: number; text: string };

/** The passages that hold most of the words, in the order of the document. */
export function federalRegisterPassages(text: string, focus: string): Passage[] {
  const terms = focusTerms(focus);
  if (terms.length === 0) return [];
  const lower = text.toLowerCase();
  const windows: { start: number; distinct: number; hits: number }[] = [];
  for (let start = 0; start < text.length; start += FR_PASSAGE_CHARS / 2) {
    const window = lower.slice(start, start + FR_PASSAGE_CHARS);
    const counts = terms.map((term) => countOf(window, term)).filter((count) => count > 0);
    if (counts.length > 0) {
      windows.push({ start, distinct: counts.length, hits: counts.reduce((sum, count) => sum + count, 0) });
    }
  }
  // Different words outweigh repetition: a window with two terms once each comes before one that
  // has a single term twenty times. Ties go to the earlier window.
  windows.sort((a, b) => b.distinct - a.distinct || b.hits - a.hits || a.start - b.start);

  const chosen: number[] = [];
  for (const { start } of windows) {
    if (chosen.length === FR_MAX_PASSAGES) break;
    // Keeps passages from overlapping. Once 1,200 is chosen, 0 and 2,400 are passed over and 3,600
    // is still possible.
    if (chosen.every((other) => Math.abs(other - start) >= FR_PASSAGE_CHARS)) chosen.push(start);
  }
  return chosen
    .sort((a, b) => a - b)
    .map((start) => {
      // Page and part are those of the passage's first character. One that starts at 22,800
      // belongs to part 1, though it runs on to 25,200 in part 2.
      const page = federalRegisterPageAt(text, start);
      return {
        ...(page !== undefined && { page }),
        part: Math.floor(start / FR_PART_CHARS) + 1,
        text: text.slice(start, start + FR_PASSAGE_CHARS),
      };
    });
}

/**
 * Counts a term inside longer words too, so "cost" is found in "costs". The cap keeps one very
 * common word from deciding the order by its hits.
 */
function countOf(text: string, term: string): number {
  let count = 0;
  for (let at = text.indexOf(term); at >= 0 && count < MAX_COUNTED; at = text.indexOf(term, at + term.length)) count++;
  return count;
}
