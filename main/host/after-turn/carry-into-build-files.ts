/**
 * Brings what was written in a paper's placeholder into the build file that the paper is made from: built again without
 * it, the paper would lose it. Other papers may hold the same placeholder, so the words around it decide.
 */
import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { TOLVO_BUILD_DIR } from "../../../shared/workspace-paths";
import { listFilesRel } from "../../workspace/files-on-disk";
import { writeFileInRoot } from "../../workspace/safe-paths";

export type FilledPlace = { paragraph: string; placeholder: string; written: string };

const MAX_BUILD_FILE_BYTES = 4 * 1024 ** 2;
/** What the builder last wrote into each paper. By it, it tells people's changes from its own. */
const AS_BUILT = "as-built/";
const NEAR_LETTERS = 40;
const NEAR_CHARS = 400;

export async function carryIntoBuildFiles(root: string, paper: string, place: FilledPlace): Promise<void> {
  const replace = replacerFor(place);
  const change = async (name: string, written: string): Promise<boolean> => {
    const path = `${TOLVO_BUILD_DIR}/${name}`;
    if ((await stat(join(root, path))).size > MAX_BUILD_FILE_BYTES) return false;
    const text = await readFile(join(root, path), "utf8");
    const changed = /\.json$/i.test(name)
      ? inStrings(text, (words) => replace(words, written))
      : replace(text, written);
    if (changed === text) return false;
    await writeFileInRoot(root, path, changed);
    return true;
  };
  const names = listFilesRel(join(root, TOLVO_BUILD_DIR), () => undefined);
  let isCarried = false;
  for (const name of names) {
    if (name.startsWith(AS_BUILT) || !/\.(?:json|py|md|txt)$/i.test(name)) continue;
    // A plain mark would end the string of a script.
    const written = /\.py$/i.test(name) ? place.written.replace(/'/g, "’").replace(/"/g, "”") : place.written;
    if (await change(name, written)) isCarried = true;
  }
  // Where no build file has it, the builder has to miss it, so that it refuses to drop it.
  const record = `${AS_BUILT}${paper}.json`;
  if (isCarried && names.includes(record)) await change(record, place.written.replaceAll("*", ""));
}

/** Replaces the placeholder where the same words stand around it as in the paper; one that stands alone is any paper's. */
function replacerFor({ paragraph, placeholder }: FilledPlace): (text: string, written: string) => string {
  const asWritten = new RegExp(
    Array.from(placeholder, (letter) => {
      if (/["“”]/.test(letter)) return '(?:\\\\"|["“”])';
      if (/['‘’]/.test(letter)) return "['‘’]";
      return /\s/.test(letter) ? "\\s+" : letter.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
    }).join(""),
    "g",
  );
  const start = paragraph.indexOf(placeholder);
  const before = lettersOf(paragraph.slice(0, start)).slice(-NEAR_LETTERS);
  const after = lettersOf(paragraph.slice(start + placeholder.length)).slice(0, NEAR_LETTERS);
  if (before + after === "") return (text) => text;
  return (text, written) =>
    text.replace(asWritten, (found, at: number) => {
      const end = at + found.length;
      const isHere =
        lettersOf(text.slice(Math.max(0, at - NEAR_CHARS), at)).endsWith(before) &&
        lettersOf(text.slice(end, end + NEAR_CHARS)).startsWith(after);
      return isHere ? written : found;
    });
}

/** Without what only marks the look, or a footnote. */
const lettersOf = (text: string): string => text.replace(/\[\^[^\]]*\]|[^\p{L}\p{N}]+/gu, "");

/** Each string of a JSON text by itself, as it reads. */
function inStrings(json: string, change: (words: string) => string): string {
  return json.replace(/"(?:[^"\\]|\\.)*"/g, (quoted) => {
    try {
      const words = JSON.parse(quoted) as string;
      const changed = change(words);
      return changed === words ? quoted : JSON.stringify(changed);
    } catch {
      return quoted; // No JSON after all: the builder will say so.
    }
  });
}
