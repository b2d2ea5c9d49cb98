/** Numbers the documents that a reply cites, in the order in which it first does. */
import { useMemo } from "react";
import { citeTitle, type DocumentMap } from "./citations";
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

function numberSources({ cited, authorities }: LinkedReply): CiteFootnotes {
  const numbers = new Map<string, number>();
  const entries: SourceEntry[] = [];
  for (const { id, label } of cited) {
    if (numbers.has(id)) continue;
    const n = numbers.size + 1;
    numbers.set(id, n);
    entries.push({ n, docId: id, title: citeTitle(label) });
  }
  return { numbers, entries, authorities };
}
