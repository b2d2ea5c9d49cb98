/**
 * Reads how a text cites the matter's own documents: in square brackets, one or several, each with the page or time
 * and the words it vouches for. Contracts are full of `("Landlord")`, so that a quotation may hold quotation marks.
 */

export type SourceCitation = {
  /** None when it goes on in the document cited before. */
  name?: string;
  page?: string;
  /** Hours, minutes, seconds. */
  time?: [number, number, number];
  quote?: string;
};
export type CitationBracket = { start: number; end: number; citations: SourceCitation[] };

/** No writer leaves more, and a search for any number of spaces takes long where there are many. */
const GAP = "\\s{0,4}";
const PAGE = "(?:at\\s+)?(?:p\\.?p?\\.?|pgs?\\.?|pages?)\\s*(\\d+)(?:\\s*(?:[-–,&]|and)\\s*\\d+(?!\\d))*";
const TIME = "@\\s*(\\d{1,2}):(\\d{2})(?::(\\d{2}))?";
/** "Lease [signed].pdf" */
const NAME = '(?!\\s)(?:[^[\\]\\r\\n"“”@]|\\[[^[\\]\\r\\n"“”]*\\])+?\\.[A-Za-z0-9]{2,5}';
/** Between a citation and its words stands a colon, or what a hurried writer takes for one. */
const TO_QUOTE = `${GAP}[:,;–—-]?${GAP}["“]`;
const CITATION = new RegExp(
  `${GAP}(${NAME})?(?:${GAP},?${GAP}${PAGE})?(?:${GAP}${TIME})?${GAP}(?=[\\]:;,]|${TO_QUOTE})`,
  "y",
);
const BREAK = new RegExp(
  `${GAP}[;,]${GAP}(?:and\\s+)?(?=${PAGE}${GAP}[\\]:;,]|${TIME}|${NAME}${GAP}(?:[\\]:;,]|@|${PAGE}))`,
  "y",
);
const CLOSE = /\s*\]/y;
/** In Markdown a bracket that an address follows is a link. */
const CLOSE_IN_MARKDOWN = /\s*\](?!\()/y;
const QUOTE_OPENS = new RegExp(TO_QUOTE, "y");
/** `"first words" … "last words"`: a viewer can show only one of them. */
const NEXT_QUOTATION = /^([^"“”]+)["”](?:\s|[,;&/.…]|and)+["“]/;
const MAX_QUOTE_CHARS = 2000;

/** `isMarkdown`: whether the text may hold links that nobody has read yet. */
export function* citationBrackets(text: string, isMarkdown = true): Generator<CitationBracket> {
  const close = isMarkdown ? CLOSE_IN_MARKDOWN : CLOSE;
  for (let start = text.indexOf("["); start >= 0; ) {
    const found = readBracket(text, start, close);
    if (found) yield found;
    start = text.indexOf("[", found?.end ?? start + 1);
  }
}

function readBracket(text: string, start: number, ending: RegExp): CitationBracket | undefined {
  const citations: SourceCitation[] = [];
  for (let at = start + 1; ; ) {
    const head = matchAt(CITATION, text, at);
    if (!head) return undefined;
    const [whole, name, page, first, second, third] = head;
    if (!name && !first && !(page && citations.length > 0)) return undefined;
    at += whole.length;
    const quotation = readQuotation(text, at, ending);
    at = quotation?.end ?? at;
    citations.push({
      ...(name && { name: name.trim() }),
      ...(page && { page }),
      ...(first && second && { time: third ? [+first, +second, +third] : [0, +first, +second] }),
      ...(quotation && { quote: quotation.words }),
    });
    const close = matchAt(ending, text, at);
    if (close) return { start, end: at + close[0].length, citations };
    const next = matchAt(BREAK, text, at);
    if (!next) return undefined;
    at += next[0].length;
  }
}

/** The words up to the mark that ends the citation. */
function readQuotation(text: string, at: number, ending: RegExp): { words: string; end: number } | undefined {
  const opening = matchAt(QUOTE_OPENS, text, at);
  if (!opening) return undefined;
  const from = at + opening[0].length;
  const [line = ""] = text.slice(from, from + MAX_QUOTE_CHARS).split(/[\r\n]/, 1);
  let first: number | undefined;
  for (const mark of line.matchAll(/["”]/g)) {
    const end = from + mark.index;
    if (mark.index === 0 || !(matchAt(ending, text, end + 1) || matchAt(BREAK, text, end + 1))) continue;
    first ??= end;
    // `"the ["Tenant"] shall pay"`: a bracket that the quotation opened is closed in it, too.
    if (!isBalanced(line.slice(0, mark.index))) continue;
    first = end;
    break;
  }
  if (first === undefined) return undefined;
  const words = text.slice(from, first);
  return { words: NEXT_QUOTATION.exec(words)?.[1] ?? words, end: first + 1 };
}

const isBalanced = (words: string): boolean => words.split("[").length === words.split("]").length;

function matchAt(pattern: RegExp, text: string, at: number): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

const OWN_FOLDER = /(?<![^\s[;,])(?:\.\/)?(?:\.tolvo\/text\/)?(?:sources|Generated Documents)\/(?=[^\s\])])/g;

/** Leaves out where the assistant finds and puts the matter's documents: a reader knows neither place. */
export const withoutOwnFolders = (text: string): string => text.replace(OWN_FOLDER, "");
