/**
 * Has Word files read by the service that reads stored files. Anybody may have written them, and one that takes too much
 * is given up there, while everybody else is served here.
 */
import type { wordToPaper } from "../../../shared/editor/word-to-paper";
import type { Doc } from "../../_generated/dataModel";
import { invalid } from "../errors";
import { ask } from "../reading/readingService";
import type { StoredLetterhead } from "./letterheadFile";
import type { Paragraph } from "./wordFile";

/** Nothing when the file would take too much time or memory. */
async function askAboutWord<Result>(
  task: string,
  request: { storageKey: string; [name: string]: unknown },
): Promise<Result | undefined> {
  const { response, answer, code } = await ask(task, request);
  if (response.ok) return answer as Result;
  if (code === "too_large") return undefined;
  throw new Error(`The service that reads Word files answered ${response.status}.`);
}

/** As plain HTML for reading, which is empty where it can't be had. */
export const readAsHtml = async (storageKey: string): Promise<{ html: string; warnings: string[] }> =>
  (await askAboutWord("word-html", { storageKey })) ?? { html: "", warnings: ["This file is too large to show here."] };

/** False when the file has no such model, and nothing was stored under the target's key. */
export async function copyWithoutModel(storageKey: string, targetKey: string): Promise<boolean> {
  const answer = await askAboutWord<{ isCopied: boolean }>("word-without-model", { storageKey, targetKey });
  return answer ? answer.isCopied : invalid("This Word file is too large to be handed out. Ask for a PDF of it.");
}

/** `earlierKey` and `earlierSpec`: the last version that our builder has set; empty where there is none. */
export type FileToRead = { storageKey: string; earlierKey: string; earlierSpec: string };

/** In the form that the editor needs. */
export const readAsPaper = async (file: FileToRead): Promise<ReturnType<typeof wordToPaper>> =>
  (await askAboutWord("word-paper", file)) ?? { ok: false, reasons: ["It is too long."] };

type Question = {
  storageKey: string;
  docType: Doc<"documents">["docType"];
  /** The signature block that an attorney has confirmed. */
  signature: string[];
  /** A person has made this version, so that a signature in it may be their own. */
  isByPerson: boolean;
  /** The assistant's own last version; empty where there is none. */
  earlierKey: string;
};

/** What is wrong with the layout of a paper. Nothing when it can't be read. */
export const checkLayout = async (question: Question): Promise<Doc<"docQuality">["lintVerdict"] | null> =>
  (await askAboutWord("word-layout", question)) ?? null;

/** Takes out of a new letterhead what it would load from elsewhere. */
export const takeLetterhead = async (storageKey: string): Promise<StoredLetterhead | { refused: string }> =>
  (await askAboutWord("letterhead", { storageKey })) ?? { refused: "This file is too large to be a letterhead." };

export type Letter = { paragraphs: readonly Paragraph[]; values: Readonly<Record<string, string>> };

/** Writes a letter on the letterhead, and stores it under the target's key. Nothing when the letterhead takes too much. */
export const writeOnLetterhead = async (
  storageKey: string,
  targetKey: string,
  letter: Letter,
): Promise<{ sizeBytes: number } | undefined> =>
  askAboutWord("letter", { storageKey, targetKey, spec: JSON.stringify(letter) });
