/**
 * Saves an edited paper in the Word file that it came from. What nobody has touched keeps its bytes, and so nobody has
 * to know what is in it.
 */
import type { Node } from "@tiptap/pm/model";
import { applyEdits } from "../../xml-edits";
import { paperSchema } from "../schema";
import type { EditorNode } from "../to-sections";
import { DOCUMENT, type PartText, readWordFile, shownBlocks, type WordFile } from "../word-file";
import { writeBlocks } from "./blocks";
import { carryEdits } from "./carry";
import { flatBlocks } from "./flat";
import { createModels } from "./models";
import { textsIn } from "./old-blocks";

/** The parts of the file that differ, with their new text. */
export type Saved = { ok: true; changed: Map<string, string> } | { ok: false; reason: string };

export function saveInWord(textOf: PartText, document: EditorNode): Saved {
  return saveBlocks(textOf, flatBlocks(document).map(nodeOf));
}

/**
 * Saves a paper that our builder would make anew in the file that somebody has changed in Word. `before` and `after` are
 * what it builds of the text before the edits and behind them.
 */
export function saveEdits(before: PartText, after: PartText, theirs: PartText): Saved {
  const [old, now, current] = [before, after, theirs].map((textOf) => {
    const file = readWordFile(textOf);
    return file && blocksOf(file);
  });
  if (!old || !now || !current) return failed("The Word file can't be read.");
  const [earlier, edited] = current.some(isFrame) ? [old, now] : [withoutFrames(old), withoutFrames(now)];
  const merged = carryEdits(earlier, edited, current);
  // Where only the look was changed in Word, the words are those that were edited here.
  const isSameText = firstDifference(linesOf(old), linesOf(current)) === undefined;
  const lost = isSameText ? firstDifference(linesOf(now), linesOf(merged)) : undefined;
  return lost === undefined ? saveBlocks(theirs, merged) : failed(notSaid(lost));
}

/** Our builder sets a notary's certificate in one cell, which keeps it on one page. Papers built earlier have none. */
const isFrame = (block: Node): boolean =>
  block.type.name === "table" && block.childCount === 1 && block.firstChild?.childCount === 1;

const withoutFrames = (blocks: readonly Node[]): Node[] =>
  blocks.flatMap((block) => (isFrame(block) ? (block.firstChild?.firstChild?.children ?? []) : [block]));

const blocksOf = (file: WordFile): Node[] => flatBlocks({ type: "doc", content: shownBlocks(file) }).map(nodeOf);

function saveBlocks(textOf: PartText, after: readonly Node[]): Saved {
  const file = readWordFile(textOf);
  if (!file) return failed("The Word file can't be read.");
  // Pasted from a paper that our builder makes.
  if (after.some(({ isAtom }) => isAtom)) return failed("It has a caption, signature or certificate of a court paper.");
  const nodes = blocksOf(file);
  const isEmpty = file.blocks.length === 0;
  if (isEmpty && linesOf(after).length === 0) return { ok: true, changed: new Map() };
  if (!isEmpty && nodes.length !== file.blocks.length) return failed("Some of its page breaks can't be told apart.");
  const before = file.blocks.map((block, index) => ({ block, node: nodes[index] as Node }));
  const models = createModels(textOf, file, before.flatMap(textsIn));
  const edits = writeBlocks({ xml: file.xml, models }, before, after, file.body);
  const changed = models.changedParts();
  const xml = applyEdits(file.xml, edits);
  if (xml !== file.xml) changed.set(DOCUMENT, xml);
  if (changed.size > 0) {
    const again = readWordFile((name) => changed.get(name) ?? textOf(name));
    const missing = again ? firstDifference(linesOf(after), linesOf(again.blocks.map(({ node }) => nodeOf(node)))) : "";
    if (missing !== undefined) return failed(notSaid(missing));
  }
  return { ok: true, changed };
}

const failed = (reason: string): Saved => ({ ok: false, reason });

const notSaid = (words: string) => `The new file would not say what you wrote${words && `: “${words}”`}.`;

const nodeOf = (block: EditorNode): Node => paperSchema.nodeFromJSON(block);

/** What is written, without lines that are only there for their height. */
function linesOf(blocks: readonly Node[]): string[] {
  const lines: string[] = [];
  const visit = (node: Node): void => {
    if (node.isTextblock) lines.push(node.textBetween(0, node.content.size, "", "\n").replace(/\f/g, "").trim());
    else node.forEach(visit);
  };
  blocks.forEach(visit);
  return lines.filter(Boolean);
}

const EXCERPT_CHARS = 80;

function firstDifference(wanted: readonly string[], found: readonly string[]): string | undefined {
  const at = wanted.findIndex((line, index) => line !== found[index]);
  if (at === -1 && wanted.length === found.length) return undefined;
  return (wanted[at] ?? found[wanted.length] ?? "").slice(0, EXCERPT_CHARS);
}
