/** Answers what the backend wants to know of a stored Word file, and writes on a letterhead. */
import { buffer } from "node:stream/consumers";
import { DOCX_MIME } from "../../../../backend/lib/word/wordFile";
import type { Letter } from "../../../../backend/lib/word/wordService";
import type { Objects } from "../../storage/objects";
import { refuse } from "../programs/problems";
import { unlessTooMuch } from "../programs/too-much";
import type { LayoutQuestion } from "./word-work";
import { workOnWord } from "./work-on-word";

export const readAsHtml = (objects: Objects, key: string) =>
  unlessTooMuch(objects, key, "html", async () => workOnWord(key, "html", await bytesOf(objects, key)));

/** `earlierKey`: the version before it that was made here; empty where there is none. */
export const readAsPaper = (objects: Objects, key: string, earlierKey: string, spec: string) =>
  unlessTooMuch(objects, key, "paper", async () => {
    const before = earlierKey ? { file: await bytesOf(objects, earlierKey), spec } : undefined;
    return workOnWord(key, "paper", await bytesOf(objects, key), before);
  });

/** `assistantsKey`: the assistant's own last version; empty where there is none. */
export const checkLayout = (objects: Objects, key: string, assistantsKey: string, question: LayoutQuestion) =>
  unlessTooMuch(objects, key, "layout", async () => {
    const assistants = assistantsKey ? await bytesOf(objects, assistantsKey) : undefined;
    return workOnWord(key, "layout", await bytesOf(objects, key), assistants, question);
  });

/** Stores the file under the target's key as it may be given to others. */
export async function copyWithoutModel(objects: Objects, key: string, targetKey: string) {
  if (await objects.find(targetKey)) return { isCopied: true };
  return unlessTooMuch(objects, key, "copy", async () => {
    const file = await bytesOf(objects, key);
    // Of a matter's thousands few have one, and a guest's computer may fetch them all.
    if (!Buffer.from(file).includes("customXml/")) return { isCopied: false };
    const bytes = await workOnWord(key, "withoutModel", file);
    if (bytes) await objects.put(targetKey, [bytes], DOCX_MIME);
    return { isCopied: bytes !== undefined };
  });
}

/** Stores the letterhead anew when something had to be taken out of it. */
export const takeLetterhead = (objects: Objects, key: string) =>
  unlessTooMuch(objects, key, "letterhead", async () => {
    const taken = await workOnWord(key, "letterhead", await bytesOf(objects, key));
    if ("refused" in taken) return taken;
    const { bytes, ...found } = taken;
    if (bytes) await objects.put(key, [new Uint8Array(bytes)], DOCX_MIME);
    return { ...found, ...(await objects.measure(key)) };
  });

/** Writes a letter on this letterhead, under the target's key. */
export const writeLetter = (objects: Objects, key: string, targetKey: string, letter: string) =>
  unlessTooMuch(objects, key, "letter", async () => {
    const { paragraphs, values }: Letter = JSON.parse(letter);
    const written = await workOnWord(key, "letter", await bytesOf(objects, key), paragraphs, values);
    await objects.put(targetKey, [new Uint8Array(written)], DOCX_MIME);
    return { sizeBytes: written.byteLength };
  });

async function bytesOf(objects: Objects, key: string): Promise<ArrayBuffer> {
  if (!(await objects.find(key))) refuse("not_found");
  return new Uint8Array(await buffer(objects.read(key))).buffer;
}
