/**
 * A reply as the blocks it is drawn in, with its citations linked. A growing reply is cut and linked many times a
 * second, so finished blocks are remembered and only the last one is worked on.
 */
import {
  CITE_LINK_RE,
  citeTitle,
  type DocumentMap,
  type LinkedText,
  linkCitations,
  tieMarksToWords,
} from "./citations";
import { splitMarkdownBlocks } from "./markdown-blocks";

export type SourceEntry = { n: number; docId: string; title: string };
export type CiteFootnotes = { numbers: ReadonlyMap<string, number>; entries: SourceEntry[] };

const MAX_REMEMBERED = 5000;
const remembered = new WeakMap<DocumentMap, Map<string, LinkedText>>();

export function linkedBlocks(text: string, documents: DocumentMap): string[] {
  let recording: string | undefined;
  return splitMarkdownBlocks(text).map((block) => {
    const linked = linkBlock(block, documents, recording);
    recording = linked.recording;
    return linked.text;
  });
}

function linkBlock(block: string, documents: DocumentMap, recording: string | undefined): LinkedText {
  const known = remembered.get(documents) ?? new Map<string, LinkedText>();
  remembered.set(documents, known);
  const key = `${recording ?? ""}\n${block}`;
  const found = known.get(key);
  if (found) return found;
  if (known.size >= MAX_REMEMBERED) known.clear();
  const linked = linkCitations(block, documents, recording);
  const tied = { ...linked, text: tieMarksToWords(linked.text) };
  known.set(key, tied);
  return tied;
}

/** The numbers under which a reply lists its documents, in order of first citation. */
export function buildCiteFootnotes(replyText: string, documents: DocumentMap): CiteFootnotes {
  const numbers = new Map<string, number>();
  const entries: SourceEntry[] = [];
  for (const block of linkedBlocks(replyText, documents)) {
    for (const [, label = "", docId = ""] of block.matchAll(CITE_LINK_RE)) {
      if (numbers.has(docId)) continue;
      const n = numbers.size + 1;
      numbers.set(docId, n);
      entries.push({ n, docId, title: citeTitle(label) });
    }
  }
  return { numbers, entries };
}
