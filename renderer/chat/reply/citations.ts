/** Turns what a reply cites in brackets into links that open the document at the cited words. */
import { documentHref } from "../../../shared/cite-link";
import { normalizeFilename } from "../../../shared/file-names";

/** From the normalised file name to the document's id. */
export type DocumentMap = ReadonlyMap<string, string>;

const PAGE_MARK = "p\\.?p?\\.?";
const QUOTE = '(?:\\s*:\\s*"([^"\\r\\n]+)")?';

/** `[sources/Lease.pdf p. 12–14: "words"]` */
export const CITATION_RE = new RegExp(
  `\\[([^[\\]\\r\\n"]+?\\.[A-Za-z0-9]{2,5})(?:\\s+(?:${PAGE_MARK}|pages?)\\s*(\\d+)(?:\\s*[-–]\\s*\\d+)?)?${QUOTE}\\](?!\\()`,
  "g",
);

/** `[Hearing.mp4 @ 01:02: "words"]`, or without the name for the recording named before. */
export const TIMESTAMP_CITE_RE = new RegExp(
  `\\[(?:([^[\\]\\r\\n"@]+?\\.[A-Za-z0-9]{2,5})\\s*)?@\\s*(\\d{1,2}):(\\d{2})(?::(\\d{2}))?\\s*${QUOTE}\\](?!\\()`,
  "g",
);

export const MD_LINK_RE = /(!?)\[([^[\]]+)\]\(\s*(?:<([^<>\r\n]*)>|([^\s()<>]+))\s*\)/g;
export const CITE_LINK_RE = /\[([^[\]]*)\]\(tolvo-cite:(?!case[?)])([a-z0-9]+)(?:\?[^)]*)?\)/g;

const ANY_CITATION = /\[[^[\]\r\n]*(?:\.[A-Za-z0-9]{2,5}|@\s*\d{1,2}:\d{2})[^\]\r\n]*\](?!\()/g;
const QUOTE_BEFORE = /["“]([^"“”\r\n]{12,300})["”][.,;:]?[ \t\u00a0—–-]*$/;
const PAGE_OR_TIME_AT_END = new RegExp(`\\s+(?:${PAGE_MARK}\\s*\\d+(?:\\s*[-–]\\s*\\d+)?|@\\s*[\\d:]+)$`, "i");
/** Not the space after a list's number, and not before a citation that has its line to itself. */
const SPACE_BEFORE_MARK =
  /(?<=[\p{L}\p{N}.,;:!?"”’')…])(?<!^\s*\d+[.)]) (?=\[[^[\]\n]*\]\(tolvo-cite:(?!case\?)(?![^)]*as=)[^)\s]*\))/gmu;
const PAGE_SECONDS = 300;

export const preprocessCitations = (text: string, documents: DocumentMap): string =>
  linkCitations(text, documents).text;

/** `recording` is the document that a time without a name means: at first an earlier text's, then this text's last. */
export type LinkedText = { text: string; recording?: string };

export function linkCitations(text: string, documents: DocumentMap, earlierRecording?: string): LinkedText {
  const timed = linkRecordings(text, documents, earlierRecording);
  return { ...timed, text: bindRelativeFileLinks(linkDocuments(timed.text, documents), documents) };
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
    .replace(/[-_]+/g, " ")
    .replace(/ {2,}/g, " ")
    .trim();
  return title || label;
}

function linkRecordings(text: string, documents: DocumentMap, earlierRecording?: string): LinkedText {
  let recording = earlierRecording;
  const linked = text.replace(
    TIMESTAMP_CITE_RE,
    (asWritten, name: string | undefined, first: string, second: string, third?: string, quote?: string) => {
      const [hours, minutes, seconds] = third ? [+first, +second, +third] : [0, +first, +second];
      if (minutes >= 60 || seconds >= 60) return asWritten;
      if (name) {
        const documentId = findDocument(name, documents);
        if (!documentId) return asWritten;
        recording = documentId;
      }
      if (!recording) return asWritten;
      const time = [hours, minutes, seconds].map((part) => String(part).padStart(2, "0")).join(":");
      const page = Math.floor((hours * 3600 + minutes * 60 + seconds) / PAGE_SECONDS) + 1;
      const label = name ? `${sourceName(name)} @ ${time}` : `@ ${time}`;
      return `[${label}](${documentHref(recording, { page: String(page), quote: quote ?? time })})`;
    },
  );
  return { text: linked, recording };
}

function linkDocuments(text: string, documents: DocumentMap): string {
  return text.replace(
    CITATION_RE,
    (asWritten: string, name: string, page: string | undefined, quote: string | undefined, offset: number) => {
      const documentId = findDocument(name, documents);
      if (!documentId) return asWritten;
      const href = documentHref(documentId, {
        page,
        quote: quote ?? adjacentQuoteBefore(text, offset),
        isNamed: citeStandsAlone(text, offset),
      });
      return `[${sourceName(name)}${page ? ` p.${page}` : ""}](${href})`;
    },
  );
}

/** The quotation that ends right before a citation is what the citation vouches for. */
export function adjacentQuoteBefore(text: string, offset: number): string | undefined {
  return QUOTE_BEFORE.exec(text.slice(Math.max(0, offset - 320), offset))?.[1];
}

/** Alone on its line a citation is read as a name; inside a sentence it is only a mark. */
function citeStandsAlone(text: string, offset: number): boolean {
  const start = text.lastIndexOf("\n", offset - 1) + 1;
  const end = text.indexOf("\n", offset);
  const rest = text
    .slice(start, end < 0 ? undefined : end)
    .replace(ANY_CITATION, "")
    .replace(/^\s*(?:[-*+]|\d+[.)])\s+/, "")
    .replace(/[\s*_~`>|;,.:()–—-]/g, "");
  return rest === "";
}

function findDocument(name: string, documents: DocumentMap): string | undefined {
  return (
    documents.get(normalizeFilename(name)) ?? documents.get(normalizeFilename(name.slice(name.lastIndexOf("/") + 1)))
  );
}

function decoded(target: string): string {
  try {
    return decodeURIComponent(target);
  } catch {
    return target; // not encoded at all: a per cent sign in a file name
  }
}

const sourceName = (name: string): string => name.trim().replace(/^sources\//, "");
