/** Numbers the documents that a reply cites, in the order in which it first does. */
import { useMemo } from "react";
import { CITE_LINK_RE, citeTitle, type DocumentMap } from "./citations";
import type { ReplyAuthority } from "./contexts";
import { type LinkedReply, linkReply, useLinkedReply } from "./reply-blocks";

export type SourceEntry = { n: number; docId: string; title: string };
export type CiteFootnotes = {
  numbers: ReadonlyMap<string, number>;
  entries: SourceEntry[];
  authorities: ReplyAuthority[];
};

/** The documents of a reply by number, in order of first citation, and the cases it rests on. */
export const buildCiteFootnotes = (replyText: string, documents: DocumentMap): CiteFootnotes =>
  numberSources(linkReply(replyText, documents));

export function useCiteFootnotes(replyText: string, documents: DocumentMap): CiteFootnotes {
  const reply = useLinkedReply(replyText, documents);
  return useMemo(() => numberSources(reply), [reply]);
}

function numberSources({ blocks, authorities }: LinkedReply): CiteFootnotes {
  const numbers = new Map<string, number>();
  const entries: SourceEntry[] = [];
  for (const block of blocks) {
    for (const [link, label = "", docId = ""] of block.matchAll(CITE_LINK_RE)) {
      if (numbers.has(docId) || link.includes("?as=place")) continue;
      const n = numbers.size + 1;
      numbers.set(docId, n);
      entries.push({ n, docId, title: citeTitle(label) });
    }
  }
  return { numbers, entries, authorities };
}
