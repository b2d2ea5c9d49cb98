/** Turns what a reply cites in brackets into links that open the document at the cited words. */
import { documentHref } from "../../../shared/cite-link";
import { type CitationBracket, citationBrackets, type SourceCitation } from "../../../shared/document-citations";
import { baseName, normalizeFilename } from "../../../shared/file-names";

/** From the normalised file name to the document's id. */
export type DocumentMap = ReadonlyMap<string, string>;

export const MD_LINK_RE = /(!?)\[([^[\]]+)\]\(\s*(?:<([^<>\r\n]*)>|([^\s()<>]+))\s*\)/g;
export const CITE_LINK_RE = /\[([^[\]]*)\]\(tolvo-cite:(?!case[?)])([a-z0-9]+)(?:\?[^)]*)?\)/g;

const QUOTE_BEFORE = /["“]([^"“”\r\n]{12,300})["”][.,;:]?[ \t\u00a0—–-]*$/;
const PAGE_OR_TIME_AT_END = /\s+(?:p\.?p?\.?\s*\d+(?:\s*[-–]\s*\d+)?|@\s*[\d:]+)$/i;
/** Not the space after a list's number, and not before a citation that has its line to itself. */
const SPACE_BEFORE_MARK =
  /(?<=[\p{L}\p{N}.,;:!?"”’')…])(?<!^\s*\d+[.)]) (?=\[[^[\]\n]*\]\(tolvo-cite:(?!case\?)(?![^)]*as=)[^)\s]*\))/gmu;
const PAGE_SECONDS = 300;

export const preprocessCitations = (text: string, documents: DocumentMap): string =>
  linkCitations(text, documents).text;

/** `recording` is the document that a time without a name means: at first an earlier text's, then this text's last. */
export type LinkedText = { text: string; recording?: string };

export function linkCitations(text: string, documents: DocumentMap, earlierRecording?: string): LinkedText {
  const brackets = [...citationBrackets(text)];
  let recording = earlierRecording;
  let linked = "";
  let copiedTo = 0;
  for (const { start, end, citations } of brackets) {
    let document: Cited | undefined;
    const links = citations.map((citation, at) => {
      const { name, time } = citation;
      if (name) document = findCited(name, documents);
      if (name && time && document) recording = document.id;
      if (time) return recordingLink(citation, name ? document?.id : recording);
      return documentLink(citation, document, {
        quoteBefore: at === 0 ? adjacentQuoteBefore(text, start) : undefined,
        isNamed: citeStandsAlone(text, start, brackets),
      });
    });
    // One that names nothing here stays as it was written, beside those that do.
    const isAnyFound = links.some((link) => link !== undefined);
    const shown = links.map((link, at) => link ?? `[${asWritten(citations[at])}]`).join(" ");
    linked += text.slice(copiedTo, start) + (isAnyFound ? shown : text.slice(start, end));
    copiedTo = end;
  }
  linked += text.slice(copiedTo);
  return { text: bindRelativeFileLinks(linked, documents), ...(recording && { recording }) };
}

/** Keeps the mark of a source on the line of the words that it stands behind. */
export const tieMarksToWords = (linked: string): string => linked.replace(SPACE_BEFORE_MARK, "\u2060");

/** A link to a file of the matter opens it and, like one to a file it does not hold, keeps its words. */
export function bindRelativeFileLinks(text: string, documents: DocumentMap): string {
  return text.replace(MD_LINK_RE, (link, image: string, label: string, bracketed?: string, bare?: string) => {
    const target = bracketed ?? bare ?? "";
    if (image || /^(?:[a-z][a-z0-9+.-]*:|\/\/|#)/i.test(target)) return link;
    const documentId = findDocument(decoded(target), documents);
    return documentId ? `[${label}](${documentHref(documentId, { isNamed: true })})` : label;
  });
}

/** What a reader calls the document: "sources/03_Lease-Pier-9.pdf p.4" is "Lease Pier 9". */
export function citeTitle(label: string): string {
  const title = label
    .trim()
    .replace(PAGE_OR_TIME_AT_END, "")
    .replace(/^.*\//, "")
    .replace(/\.[A-Za-z0-9]{2,5}$/, "")
    .replace(/^\d{1,3}[-_.]\s*/, "")
    // The hyphens of dates and of case numbers are part of them.
    .replace(/_+|(?<!\d)-+|-+(?!\d)/g, " ")
    .replace(/ {2,}/g, " ")
    .trim();
  return title || label;
}

type Cited = { id: string; name: string };

function findCited(name: string, documents: DocumentMap): Cited | undefined {
  const id = findDocument(name, documents);
  return id === undefined ? undefined : { id, name: sourceName(name) };
}

function recordingLink({ name, time, quote }: SourceCitation, documentId: string | undefined): string | undefined {
  const [hours = 0, minutes = 0, seconds = 0] = time ?? [];
  if (!documentId || minutes >= 60 || seconds >= 60) return undefined;
  const at = [hours, minutes, seconds].map((part) => String(part).padStart(2, "0")).join(":");
  const page = String(Math.floor((hours * 3600 + minutes * 60 + seconds) / PAGE_SECONDS) + 1);
  return `[${name ? `${sourceName(name)} ` : ""}@ ${at}](${documentHref(documentId, { page, quote: bare(quote) ?? at })})`;
}

function documentLink(
  { page, quote }: SourceCitation,
  document: Cited | undefined,
  { quoteBefore, isNamed }: { quoteBefore: string | undefined; isNamed: boolean },
): string | undefined {
  if (!document) return undefined;
  const href = documentHref(document.id, { page, quote: bare(quote) ?? quoteBefore, isNamed });
  return `[${document.name}${page ? ` p.${page}` : ""}](${href})`;
}

/** Quoted words in which a case was linked before are the document's words all the same. */
const bare = (quote: string | undefined) => quote?.replace(/\[([^[\]]*)\]\(tolvo-cite:[^)]*\)/g, "$1");

function asWritten({ name, page, time, quote }: SourceCitation = {}): string {
  const place = [name, page && `p.${page}`, time && `@ ${time.map((part) => String(part).padStart(2, "0")).join(":")}`];
  return place.filter(Boolean).join(" ") + (quote ? `: "${quote}"` : "");
}

/** The quotation that ends right before a citation is what the citation vouches for. */
export function adjacentQuoteBefore(text: string, offset: number): string | undefined {
  return QUOTE_BEFORE.exec(text.slice(Math.max(0, offset - 320), offset))?.[1];
}

/** Alone on its line a citation is read as a name; inside a sentence it is only a mark. */
function citeStandsAlone(text: string, offset: number, brackets: readonly CitationBracket[]): boolean {
  const start = text.lastIndexOf("\n", offset - 1) + 1;
  const lineEnd = text.indexOf("\n", offset);
  const end = lineEnd < 0 ? text.length : lineEnd;
  let rest = "";
  let from = start;
  for (const bracket of brackets) {
    if (bracket.start < start || bracket.start >= end) continue;
    if (bracket.citations.some(({ time }) => time)) return false;
    rest += text.slice(from, bracket.start);
    from = bracket.end;
  }
  rest += text.slice(from, end);
  return rest.replace(/^\s*(?:[-*+]|\d+[.)])\s+/, "").replace(/[\s*_~`>|;,.:()–—-]/g, "") === "";
}

function findDocument(name: string, documents: DocumentMap): string | undefined {
  return documents.get(normalizeFilename(name)) ?? documents.get(normalizeFilename(baseName(name)));
}

function decoded(target: string): string {
  try {
    return decodeURIComponent(target);
  } catch {
    return target; // not encoded at all: a per cent sign in a file name
  }
}

export const sourceName = (name: string): string => name.trim().replace(/^sources\//, "");
