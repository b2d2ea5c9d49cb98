/** Turns what a reply cites in brackets into links that open the document at the cited words. */
import type { Link, Text } from "mdast";
import { CITE_SCHEME, documentHref, parseCiteHref } from "../../../shared/chats/cite-link";
import {
  type CitationBracket,
  citationBrackets,
  type SourceCitation,
  withoutOwnFolders,
} from "../../../shared/documents/document-citations";
import { baseName, normalizeFilename } from "../../../shared/file-names";
import type { Span } from "../../../shared/legal/citations/citation";
import type { Change, Passage } from "./passage";

/**
 * From the normalised file name to the document's id. `asOf` tells for whom the names stood at an earlier time, `deleted`
 * which of them are gone for good: whoever opens one is told so.
 */
export type DocumentMap = ReadonlyMap<string, string> & {
  asOf?: (time: number) => DocumentMap;
  deleted?: ReadonlySet<string>;
};

const QUOTE_BEFORE = /["“]([^"“”\r\n]{12,300})["”][.,;:]?[ \t\u00a0—–-]*$/;
const PAGE_OR_TIME_AT_END = /\s+(?:p\.?p?\.?\s*\d+(?:\s*[-–]\s*\d+)?|@\s*[\d:]+)$/i;
/** What a mark is tied to, so that it stays on the line of the words that it stands behind. */
const WORD_AND_SPACE = /[\p{L}\p{N}.,;:!?"”’')…] $/u;
const TIE = "\u2060";
/** A link whose target holds a space, such as the name of a file: Markdown reads it as mere text. */
const SPACED_LINK = /\[([^[\]\n]+)\]\(<?(https?:\/\/[^()\n]+|[^()\n]*(?:\([^()\n]*\)[^()\n]*)*\.[A-Za-z0-9]{2,5})>?\)/g;
const PAGE_SECONDS = 300;

const TEXT_OF_FILE = /^(?:\.\/)?\.tolvo\/text\/(.+)\.txt$/;

/** A document that a reply cites, and how the reply calls it. */
export type CitedDocument = { id: string; label: string };
/** `recording` is the document that a time without a name means. */
export type LinkedCitations = { changes: Change[]; cited: CitedDocument[]; recording?: string };

/** `earlierRecording` is the one that was named last further up. */
export function linkCitations(passage: Passage, documents: DocumentMap, earlierRecording?: string): LinkedCitations {
  const { words, code, links: already } = passage;
  const changes: Change[] = linkFiles(passage, documents);
  const taken = [...code, ...already, ...changes];
  const brackets = [...citationBrackets(words, false)].filter(
    ({ start, end }) => !taken.some((each) => each.start <= start && end <= each.end),
  );
  let recording = earlierRecording;
  for (const { start, end, citations } of brackets) {
    let document: Cited | undefined;
    const links = citations.map((citation, at) => {
      const { name, time } = citation;
      if (name) document = findCited(name, documents);
      if (name && time && document) recording = document.id;
      if (time) return recordingLink(citation, name ? document?.id : recording);
      return documentLink(citation, document, {
        quoteBefore: at === 0 ? adjacentQuoteBefore(words, start) : undefined,
        isNamed: !passage.isCell && citeStandsAlone(words, start, brackets),
      });
    });
    const written = words.slice(start, end);
    if (links.some(Boolean)) changes.push(instead(words, { start, end }, links, citations));
    else if (withoutOwnFolders(written) !== written) {
      changes.push({ start, end, instead: [text(withoutOwnFolders(written))] });
    }
  }
  changes.sort((one, other) => one.start - other.start);
  return { changes, cited: changes.flatMap((change) => citedBy(change, words)), ...(recording && { recording }) };
}

function citedBy(change: Change, words: string): CitedDocument[] {
  const documentAt = (url: string | undefined, label: string) =>
    url?.startsWith(CITE_SCHEME) ? [{ id: parseCiteHref(url).documentId, label }] : [];
  if ("relink" in change) return documentAt(change.relink, words.slice(change.start, change.end));
  if (!("instead" in change)) return [];
  return change.instead.flatMap((node) =>
    node.type === "link"
      ? documentAt(node.url, node.children.map((child) => ("value" in child ? child.value : "")).join(""))
      : [],
  );
}

const text = (value: string): Text => ({ type: "text", value });

/** The links of a bracket. One that names nothing here stays as it was written, beside those that do. */
function instead(
  words: string,
  { start, end }: Span,
  links: readonly (Link | undefined)[],
  citations: readonly SourceCitation[],
): Change {
  const isMark = (link: Link | undefined) => link !== undefined && !parseCiteHref(link.url).isNamed;
  const isTied = isMark(links[0]) && WORD_AND_SPACE.test(words.slice(Math.max(0, start - 3), start));
  const nodes = links.flatMap((link, at) => {
    const gap = at === 0 ? (isTied ? TIE : "") : isMark(link) && links[at - 1] ? TIE : " ";
    return [...(gap ? [text(gap)] : []), link ?? text(`[${asWritten(citations[at])}]`)];
  });
  return { start: isTied ? start - 1 : start, end, instead: nodes };
}

/** A link to a file of the matter opens it and, like one to a file it does not hold, keeps its words. */
function linkFiles({ words, links }: Passage, documents: DocumentMap): Change[] {
  const hrefOf = (target: string) => {
    const documentId = findDocument(decoded(target), documents);
    return documentId && documentHref(documentId, { isNamed: true });
  };
  const own = links.filter(({ url }) => !/^(?:[a-z][a-z0-9+.-]*:|\/\/|#)/i.test(url));
  const spaced = Array.from(words.matchAll(SPACED_LINK), ({ 0: whole, 1: label = "", 2: target = "", index }) => {
    const href = /^https?:/.test(target) ? encodeURI(target) : hrefOf(target);
    const isOwn = href ?? withoutOwnFolders(target) !== target;
    const shown = href ? link(href, label) : text(label);
    return isOwn ? [{ start: index, end: index + whole.length, instead: [shown] }] : [];
  }).flat();
  return [...own.map(({ start, end, url }) => ({ start, end, relink: hrefOf(url) })), ...spaced];
}

/** What a reader calls the document: "sources/03_Lease-Pier-9.pdf p.4" is "Lease Pier 9". */
export function citeTitle(label: string): string {
  const name = label
    .trim()
    .replace(PAGE_OR_TIME_AT_END, "")
    .replace(/^.*\//, "")
    .replace(/\.[A-Za-z0-9]{2,5}$/, "")
    .replace(/^\d{1,3}[-_.]\s*/, "");
  // Hyphens stand for blanks only where a name has none, and not in dates and case numbers.
  const blanks = /\s/.test(name) ? /_+/g : /_+|(?<!\d)-+|-+(?!\d)/g;
  const title = name.replace(blanks, " ").replace(/ {2,}/g, " ").trim();
  return title || label;
}

type Cited = { id: string; name: string };

function findCited(name: string, documents: DocumentMap): Cited | undefined {
  const file = name.trim().replace(TEXT_OF_FILE, "$1");
  const id = findDocument(file, documents);
  return id === undefined ? undefined : { id, name: withoutOwnFolders(file) };
}

const link = (url: string, label: string): Link => ({ type: "link", url, children: [text(label)] });

function recordingLink({ name, time, quote }: SourceCitation, documentId: string | undefined): Link | undefined {
  const [hours = 0, minutes = 0, seconds = 0] = time ?? [];
  if (!documentId || minutes >= 60 || seconds >= 60) return undefined;
  const at = [hours, minutes, seconds].map((part) => String(part).padStart(2, "0")).join(":");
  const page = String(Math.floor((hours * 3600 + minutes * 60 + seconds) / PAGE_SECONDS) + 1);
  const label = `${name ? `${sourceName(name)} ` : ""}@ ${at}`;
  return link(documentHref(documentId, { page, quote: quote ?? at }), label);
}

function documentLink(
  { page, quote }: SourceCitation,
  document: Cited | undefined,
  { quoteBefore, isNamed }: { quoteBefore: string | undefined; isNamed: boolean },
): Link | undefined {
  if (!document) return undefined;
  const href = documentHref(document.id, { page, quote: quote ?? quoteBefore, isNamed });
  return link(href, `${document.name}${page ? ` p.${page}` : ""}`);
}

function asWritten({ name, page, time, quote }: SourceCitation = {}): string {
  const place = [
    name && withoutOwnFolders(name),
    page && `p.${page}`,
    time && `@ ${time.map((part) => String(part).padStart(2, "0")).join(":")}`,
  ];
  return place.filter(Boolean).join(" ") + (quote ? `: "${quote}"` : "");
}

/** The quotation that ends right before a citation is what the citation vouches for. */
export function adjacentQuoteBefore(text: string, offset: number): string | undefined {
  return QUOTE_BEFORE.exec(text.slice(Math.max(0, offset - 320), offset))?.[1];
}

/** Alone on its line a citation is read as a name; inside a sentence it is only a mark. */
export function citeStandsAlone(text: string, offset: number, brackets: readonly CitationBracket[]): boolean {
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

/** How a reader knows a file that the assistant calls by its path. */
export const sourceName = (path: string): string => withoutOwnFolders(path.trim());
