/**
 * A reply as the blocks it is drawn in, with everything in it linked that can be opened. A growing reply is cut and
 * linked many times a second, so finished blocks are remembered and only the last one is worked on.
 */
import { useMemo, useRef } from "react";
import { normalizeFilename } from "../../../shared/file-names";
import { linkAuthorities } from "./authorities";
import { type DocumentMap, type LinkedText, linkCitations, tieMarksToWords } from "./citations";
import type { ReplyAuthority } from "./contexts";
import { setCodeAside } from "./inert-code";
import { keepMarks, splitMarkdownBlocks } from "./markdown-blocks";
import { linkReviewNotePlaces } from "./review-notes";

const MAX_REMEMBERED = 5000;
const remembered = new WeakMap<DocumentMap, Map<string, LinkedText>>();

export type LinkedReply = { blocks: string[]; authorities: ReplyAuthority[]; recording?: string };

/** `before` is what stands above the text; its authorities are counted on. */
export function linkReply(text: string, documents: DocumentMap, before?: LinkedReply): LinkedReply {
  const noted = linkReviewNotePlaces(text, (name) => documents.get(normalizeFilename(name)));
  const pieces = splitMarkdownBlocks(noted).map(setCodeAside);
  const { blocks, authorities } = linkAuthorities(
    pieces.map((piece) => piece.text),
    before?.authorities,
  );
  let recording = before?.recording;
  const linked = blocks.map((block, at) => {
    const found = linkBlock(block, documents, recording);
    recording = found.recording;
    return pieces[at]?.putBack(found.text) ?? found.text;
  });
  return { blocks: linked, authorities, recording };
}

/** Links a reply that grows: its finished blocks once, the last one each time. */
export function useLinkedReply(text: string, documents: DocumentMap): LinkedReply {
  const finished = useRef("");
  finished.current = finishedBlocks(text, finished.current);
  const above = finished.current;
  const before = useMemo(() => linkReply(above, documents), [above, documents]);
  return useMemo(() => {
    const last = linkReply(text.slice(above.length), documents, before);
    // A case that only now gets its name is linked by it further up, too.
    const isNamed = last.authorities.some(({ caseName }, i) => caseName !== before.authorities[i]?.caseName);
    return isNamed ? linkReply(text, documents) : { ...last, blocks: [...before.blocks, ...last.blocks] };
  }, [text, above, documents, before]);
}

/** The text up to its last block. `known` is the answer for an earlier state of the same text. */
function finishedBlocks(text: string, known: string): string {
  const from = text.startsWith(known) ? known.length : 0;
  const last = splitMarkdownBlocks(text.slice(from)).at(-1);
  return last === undefined ? text.slice(0, from) : text.slice(0, text.lastIndexOf(last));
}

export const linkedBlocks = (text: string, documents: DocumentMap): string[] => linkReply(text, documents).blocks;

function linkBlock(block: string, documents: DocumentMap, recording: string | undefined): LinkedText {
  const known = remembered.get(documents) ?? new Map<string, LinkedText>();
  remembered.set(documents, known);
  const key = `${recording ?? ""}\n${block}`;
  const found = known.get(key);
  if (found) return found;
  if (known.size >= MAX_REMEMBERED) known.clear();
  const linked = linkCitations(keepMarks(block), documents, recording);
  const tied = { ...linked, text: tieMarksToWords(linked.text) };
  known.set(key, tied);
  return tied;
}
