/**
 * Finds the blocks of a version of a paper in a draft that still has open proposals: the version may hold what they
 * propose, or have been made without them.
 */
import { Fragment, type Node } from "@tiptap/pm/model";
import { pairBlocks } from "./align-blocks";
import { isSuggestionMark } from "./text-marks";

export type Place = {
  position: number;
  block: Node;
  /** The block as the version has it, without what is open. */
  shown: Node;
};
type Decision = "accepted" | "rejected";

const DROPPED: Record<Decision, string[]> = {
  accepted: ["delete", "suggestionDelete"],
  rejected: ["insert", "suggestionInsert"],
};

/** What would stand there after a decision on all that is open; nothing for a block that would be gone. */
export function decided(node: Node, decision: Decision): Node | undefined {
  const isDropped = (name: string) => DROPPED[decision].includes(name);
  if (isDropped(node.attrs.suggestion) || node.marks.some(({ type }) => isDropped(type.name))) return undefined;
  if (node.isText) return node.mark(node.marks.filter((mark) => !isSuggestionMark(mark)));
  const { attrs } = node;
  const settled = attrs.suggestion ? { ...attrs, suggestion: null, suggestionId: null } : attrs;
  const content = Fragment.from(node.children.flatMap((child) => decided(child, decision) ?? []));
  return node.type.create(settled, content, node.marks);
}

/** `start`: where the first of the present blocks stands. What people have removed has no place. */
export function findPlaces(before: readonly Node[], now: readonly Node[], start: number): Map<Node, Place> {
  const accepted = placesAmong(before, now, start, "accepted");
  const isOpen = now.some((block) => !decided(block, "accepted")?.eq(block));
  const rejected = isOpen ? placesAmong(before, now, start, "rejected") : accepted;
  const places = new Map<Node, Place>();
  const taken = new Set<number>();
  for (const isExact of [true, false]) {
    for (const old of before) {
      // Of two blocks that resemble a present one, the other has gone.
      const place = [accepted, rejected]
        .map((found) => found.get(old))
        .find((each) => each?.isExact === isExact && !taken.has(each.position));
      if (!place || places.has(old)) continue;
      places.set(old, place);
      taken.add(place.position);
    }
  }
  return places;
}

function placesAmong(before: readonly Node[], now: readonly Node[], start: number, decision: Decision) {
  const places = new Map<Node, Place>();
  let position = start;
  for (const block of now) {
    const shown = decided(block, decision);
    if (shown) places.set(shown, { position, block, shown });
    position += block.nodeSize;
  }
  const found = new Map<Node, Place & { isExact: boolean }>();
  const note = (old: Node, shown: Node, place: Place) => found.set(old, { ...place, isExact: shown.eq(old) });
  const pairs = pairBlocks(before, [...places.keys()]);
  for (const { before: old, after: shown } of pairs) {
    const place = shown && places.get(shown);
    if (old && place) note(old, shown, place);
  }
  // What people have made a list or a quotation of since then may be paragraphs in the version, as in a Word file.
  const lost = pairs.flatMap(({ before: old, after }) => (old?.isTextblock && !after ? old : []));
  const frames = pairs.flatMap(({ before: old, after }) => (!old && after && isFrame(after) ? after : []));
  if (lost.length === 0 || frames.length === 0) return found;
  const lines = new Map(frames.flatMap((frame) => linesOf(places.get(frame) as Place, decision)));
  for (const { before: old, after: shown } of pairBlocks(lost, [...lines.keys()])) {
    const place = shown && lines.get(shown);
    if (old && place) note(old, shown, place);
  }
  return found;
}

const isFrame = ({ type }: Node): boolean => ["bulletList", "orderedList", "blockquote"].includes(type.name);

function linesOf({ position, block: frame }: Place, decision: Decision): [Node, Place][] {
  const lines: [Node, Place][] = [];
  frame.descendants((block, offset) => {
    const shown = block.isTextblock ? decided(block, decision) : undefined;
    if (shown) lines.push([shown, { position: position + 1 + offset, block, shown }]);
    return !block.isTextblock;
  });
  return lines;
}
