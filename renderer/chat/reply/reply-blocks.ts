/**
 * A reply as the blocks it is drawn in, with everything in it linked that can be opened. A growing reply is drawn many
 * times a second, so finished blocks are read once and only the last one is worked on.
 */
import { useMemo, useRef } from "react";
import { normalizeFilename } from "../../../shared/file-names";
import { withLinkedSources } from "../../../shared/looked-up-sources";
import { type ReadMarkdown, readMarkdown } from "../../kit";
import { type CitedCase, findCases, linkCases, linkShortForms, shortForms } from "./authorities";
import { type CitedDocument, type DocumentMap, linkCitations } from "./citations";
import type { ReplyAuthority } from "./contexts";
import { setCodeAside } from "./inert-code";
import { keepMarks, splitMarkdownBlocks } from "./markdown-blocks";
import { type Change, overlaps, type Passage, passagesOf, withChanges } from "./passage";
import { linkReviewNotePlaces } from "./review-notes";

export type LinkedReply = {
  blocks: ReadMarkdown[];
  authorities: ReplyAuthority[];
  /** The documents that it cites, in order, each as often as it is cited. */
  cited: CitedDocument[];
  recording?: string;
  /** The first parties that stand for its cases where they are emphasised. */
  forms: ReadonlyMap<string, number>;
};

type Read = ReadMarkdown & { passages: (Passage & { cases: CitedCase[] })[]; emphasised: string[] };
/** A block knows how it was drawn last, since what stays the same isn't drawn again. */
type Block = Read & { drawn?: { changes: string; as: ReadMarkdown } };

/** A reply with what it was made from, so that more can be added below. */
type Growing = LinkedReply & { read: readonly Block[] };

export const linkReply = (text: string, documents: DocumentMap): LinkedReply =>
  linkBlocks(readBlocks(text, documents), documents);

/** Links a reply that grows: its finished blocks once, the last one each time. */
export function useLinkedReply(text: string, documents: DocumentMap): LinkedReply {
  const known = useRef<Finished>(undefined);
  known.current = finishedPart(text, documents, known.current);
  const finished = known.current;
  return useMemo(() => {
    const last = readBlocks(text.slice(finished.text.length), documents, readBlock);
    return withMore(finished.reply, last, documents);
  }, [text, finished, documents]);
}

type Finished = { text: string; documents: DocumentMap; reply: Growing };

/** The text up to its last block. `known` is the answer for an earlier state of the same text. */
function finishedPart(text: string, documents: DocumentMap, known?: Finished): Finished {
  const above = known?.documents === documents && text.startsWith(known.text) ? known : undefined;
  const from = above?.text.length ?? 0;
  const last = splitMarkdownBlocks(text.slice(from)).at(-1);
  const end = last === undefined ? from : text.lastIndexOf(last);
  if (above && end === from) return above;
  const more = readBlocks(text.slice(from, end), documents);
  const reply = above ? withMore(above.reply, more, documents) : linkBlocks(more, documents);
  return { text: text.slice(0, end), documents, reply };
}

function withMore(above: Growing, blocks: readonly Block[], documents: DocumentMap): Growing {
  const more = linkBlocks(blocks, documents, above);
  const read = [...above.read, ...blocks];
  // A case that only now gets its name is linked by it further up, too.
  const isNew = (form: string) => more.forms.has(form) && !above.forms.has(form);
  if (more.forms.size > above.forms.size && above.read.some(({ emphasised }) => emphasised.some(isNew))) {
    return linkBlocks(read, documents);
  }
  return { ...more, read, blocks: [...above.blocks, ...more.blocks], cited: [...above.cited, ...more.cited] };
}

function readBlocks(text: string, documents: DocumentMap, read: (block: string) => Read = readOnce): Block[] {
  const noted = linkReviewNotePlaces(text, (name) => documents.get(normalizeFilename(name)));
  return splitMarkdownBlocks(noted).map((block) => ({ ...read(block) }));
}

const MAX_REMEMBERED = 300;
const remembered = new Map<string, Read>();

/** The list of sources and the text above it read the same blocks, right after one another. */
function readOnce(block: string): Read {
  const known = remembered.get(block) ?? readBlock(block);
  if (remembered.size >= MAX_REMEMBERED) remembered.clear();
  remembered.set(block, known);
  return known;
}

function readBlock(block: string): Read {
  const { text, putBack } = setCodeAside(block);
  const read = readMarkdown(putBack(keepMarks(withLinkedSources(text))));
  const passages = passagesOf(read.root).map((passage) => ({ ...passage, cases: findCases(passage) }));
  const emphasised = passages.flatMap((each) => each.emphasised.map(({ start, end }) => each.words.slice(start, end)));
  return { ...read, passages, emphasised };
}

/** `before` is what stands above the blocks; its authorities are counted on. */
function linkBlocks(blocks: readonly Block[], documents: DocumentMap, before?: LinkedReply): Growing {
  const authorities = (before?.authorities ?? []).map((authority) => ({ ...authority }));
  const cited: CitedDocument[] = [];
  let recording = before?.recording;
  const found = blocks.map(({ passages }) =>
    passages.map((passage) => {
      const documentLinks = linkCitations(passage, documents, recording);
      recording = documentLinks.recording;
      cited.push(...documentLinks.cited);
      const cases = passage.cases.filter((each) => !documentLinks.changes.some((change) => overlaps(each, change)));
      return [...documentLinks.changes, ...linkCases(cases, authorities)];
    }),
  );
  // A reply may speak of a case by its first party before it names the case in full.
  const forms = shortForms(authorities);
  const drawn = blocks.map((block, at) => {
    const changes = block.passages.map((passage, place) =>
      inOrder([...(found[at]?.[place] ?? []), ...linkShortForms(passage, forms)]),
    );
    return draw(block, changes);
  });
  return { read: blocks, blocks: drawn, authorities, cited, recording, forms };
}

/** From the first to the last. Of two for the same words the one that was found first stays. */
function inOrder(changes: readonly Change[]): Change[] {
  let end = 0;
  return changes
    .toSorted((one, other) => one.start - other.start)
    .filter((change) => {
      if (change.start < end) return false;
      end = change.end;
      return true;
    });
}

function draw(block: Block, changes: readonly Change[][]): ReadMarkdown {
  const written = JSON.stringify(changes);
  if (block.drawn?.changes !== written) {
    block.drawn = {
      changes: written,
      as: { text: block.text, root: withChanges(block.root, changes), ...(block.isPlain && { isPlain: true }) },
    };
  }
  return block.drawn.as;
}
