/** Puts changed words into a paragraph, as proposals beside the old ones. */
import type { Mark, Node } from "@tiptap/pm/model";
import type { Transform } from "@tiptap/pm/transform";
import { differences, type Hunk } from "./difference";
import { paperSchema } from "./schema";
import { isSuggestionMark } from "./text-marks";

export const addition = (suggestionId: string) => paperSchema.mark("suggestionInsert", { suggestionId });
export const removal = (suggestionId: string) => paperSchema.mark("suggestionDelete", { suggestionId });

/** One letter or leaf of the text, with its look. */
export type Piece = { text: string; size: number; node: Node };

/** Whole words: nobody wants to decide on single letters. */
export function wordsOf(block: Node): Piece[] {
  const pieces: Piece[] = [];
  block.forEach((node) => {
    const words = node.text?.match(/\s+|[\p{L}\p{N}]+|[^\s\p{L}\p{N}]/gu) ?? [""];
    let at = 0;
    for (const text of words) {
      const size = text.length || 1;
      pieces.push({ text, size, node: node.isText ? node.cut(at, at + size) : node });
      at += size;
    }
  });
  return pieces;
}

const lookOf = ({ text, node }: Piece) =>
  `${node.type.name} ${node.marks.flatMap((mark) => (isSuggestionMark(mark) ? [] : mark.type.name))} ${text}`;

/**
 * What has come into the text since, and gone. It may hold one word twice, struck and as it stands: whether the struck
 * ones count shows in which way all the earlier words are found.
 */
function changesSince(old: Piece[], now: Piece[]): Hunk[] {
  const looks = old.map(lookOf);
  for (const apart of ["suggestionDelete", "suggestionInsert"]) {
    const isApart = ({ node }: Piece) => node.marks.some(({ type }) => type.name === apart);
    const hunks = differences(
      looks,
      now.map((piece) => (isApart(piece) ? apart : lookOf(piece))),
    );
    if (hunks.every(({ from, to }) => from === to)) return hunks;
  }
  return differences(looks, now.map(lookOf));
}

/** Without an id the change is made at once, in a text that is itself a proposal: its new words belong to it. */
export function suggestText(
  change: Transform,
  { position, block }: { position: number; block: Node },
  before: Node,
  after: Node,
  nextId: () => string | undefined,
): void {
  const [old, now, wanted] = [before, block, after].map(wordsOf) as [Piece[], Piece[], Piece[]];
  const since = changesSince(old, now);
  const own = block.attrs.suggestion === "insert" ? addition(block.attrs.suggestionId) : undefined;
  const startOf = (index: number) => now.slice(0, index).reduce((sum, { size }) => sum + size, position + 1);
  /** Proposals for words that are now replaced by others. */
  const outdated = new Set<string>();
  const made = new Set<string>();
  for (const { from, to, start, end } of joinNear(differences(old.map(lookOf), wanted.map(lookOf)), old).reverse()) {
    const id = nextId();
    if (id) made.add(id);
    const [first, last] = [placeNow(since, from, false), placeNow(since, to, true)];
    const mark = id ? addition(id) : own;
    const added = wanted.slice(start, end).map(({ node }) => (mark ? node.mark(mark.addToSet(node.marks)) : node));
    if (added.length > 0) change.insert(startOf(last), added);
    if (to === from || last <= first) continue;
    const corrected = since.filter((hunk) => isCorrected(joinedPieces(old.slice(hunk.from, hunk.to)), now, hunk));
    const written = since.filter((hunk) => !corrected.includes(hunk));
    for (const [start, end] of withoutOwnWords(written, first, last).reverse()) {
      for (const { node } of id ? now.slice(start, end) : []) {
        const strike = node.marks.find(({ type }) => type.name === "suggestionDelete");
        if (strike?.attrs.suggestionId) outdated.add(strike.attrs.suggestionId);
      }
      const isUntouched = !corrected.some((hunk) => hunk.start < end && hunk.end > start);
      remove(change, startOf(start), startOf(end), id, isUntouched);
    }
  }
  takeBack(change, position, outdated);
  joinRemovals(change, position, made);
}

/** Removes what these proposals have added, and proposals that put back the very words they remove. */
function takeBack(change: Transform, position: number, outdated: ReadonlySet<string>): void {
  const texts = textsAt(change, position);
  for (const [index, { from, to, node, mark }] of [...texts.entries()].reverse()) {
    if (mark?.type.name !== "suggestionInsert") continue;
    const struck = [texts[index - 1], texts[index + 1]].find(
      (near) => near?.mark?.type.name === "suggestionDelete" && wordsAlone(near.node).eq(wordsAlone(node)),
    );
    if (struck?.mark) change.removeMark(struck.from, struck.to, struck.mark);
    if (struck || outdated.has(mark.attrs.suggestionId)) change.delete(from, to);
  }
}

/** What an earlier proposal has removed, with other words in its place now, is one proposal with these. */
function joinRemovals(change: Transform, position: number, made: ReadonlySet<string>): void {
  const texts = textsAt(change, position);
  const isOf = (type: string, id: string) => (text: (typeof texts)[number] | undefined) =>
    text?.mark?.type.name === type && text.mark.attrs.suggestionId === id;
  for (const id of made) {
    const first = texts.findIndex(isOf("suggestionInsert", id));
    const earlier = texts[first - 1]?.mark?.attrs.suggestionId;
    if (first < 0 || !earlier || earlier === id || texts.some(isOf("suggestionInsert", earlier))) continue;
    for (const { from, to } of texts.filter(isOf("suggestionDelete", earlier))) change.addMark(from, to, removal(id));
  }
}

function textsAt(change: Transform, position: number) {
  const texts: { from: number; to: number; node: Node; mark: Mark | undefined }[] = [];
  change.doc.nodeAt(position)?.forEach((node, offset) => {
    const from = position + 1 + offset;
    texts.push({ from, to: from + node.nodeSize, node, mark: node.marks.find(isSuggestionMark) });
  });
  return texts;
}

const wordsAlone = (node: Node) => node.mark(node.marks.filter((mark) => !isSuggestionMark(mark)));

/** Between the words that the assistant removes, those that people have put there meanwhile stay. */
function withoutOwnWords(added: Hunk[], first: number, last: number): [number, number][] {
  const kept: [number, number][] = [];
  let start = first;
  for (const { start: ownStart, end: ownEnd } of added) {
    if (ownStart < start || ownEnd > last) continue;
    if (ownStart > start) kept.push([start, ownStart]);
    start = ownEnd;
  }
  return start < last ? [...kept, [start, last]] : kept;
}

/** Nothing new, or one word that has kept most of its letters. */
function isCorrected(before: string, now: Piece[], { start, end }: Hunk): boolean {
  const after = joinedPieces(now.slice(start, end));
  if (!/[\p{L}\p{N}]/u.test(after)) return true;
  const kept = after.length - differences(before, after).reduce((sum, hunk) => sum + hunk.end - hunk.start, 0);
  return !/\s/.test(after.trim()) && 2 * kept >= Math.max(before.length, after.length);
}

const joinedPieces = (pieces: Piece[]) => pieces.map(({ text }) => text).join("");

/** What was only proposed goes at once, unless somebody has written in it: marked as removed, it would pass for old text. */
function remove(change: Transform, from: number, to: number, id: string | undefined, isUntouched: boolean): void {
  const proposed: [number, number][] = [];
  change.doc.nodesBetween(from, to, (node, position) => {
    const place: [number, number] = [Math.max(from, position), Math.min(to, position + node.nodeSize)];
    if (!node.isInline) return;
    if (node.marks.some(({ type }) => type.name === "suggestionInsert") || !id) proposed.push(place);
    else change.addMark(...place, removal(id));
  });
  if (isUntouched || !id) for (const place of proposed.reverse()) change.delete(...place);
}

/** Changes that only a blank parts read as one. */
function joinNear(hunks: ReturnType<typeof differences>, old: Piece[]) {
  const joined: typeof hunks = [];
  for (const hunk of hunks) {
    const last = joined.at(-1);
    const between = last && old.slice(last.to, hunk.from);
    if (last && between?.every(({ text }) => text.trim() === "")) Object.assign(last, { to: hunk.to, end: hunk.end });
    else joined.push({ ...hunk });
  }
  return joined;
}

/** Where a place in the old words lies among the present ones. */
function placeNow(hunks: ReturnType<typeof differences>, place: number, isEnd: boolean): number {
  let shift = 0;
  for (const { from, to, start, end } of hunks) {
    if (isEnd ? place <= from : place < from || (place === from && from < to)) break;
    if (place < to) return isEnd ? end : start;
    shift = end - to;
  }
  return place + shift;
}
