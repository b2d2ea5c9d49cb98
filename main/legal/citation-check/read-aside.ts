/** From which length on a draft's citations are looked for in a thread of their own, to keep the window free. */
import { learnedRuleForms } from "../../../shared/legal/citations/known-rule-forms";
import {
  type DraftReading,
  type DraftReadingOptions,
  type DraftWork,
  readDraft,
} from "../../../shared/legal/verifier/read-draft";
import { runInWorker } from "../../shell/in-worker";
import { reportError } from "../../shell/report";

/** Read within a few milliseconds; anything longer would be felt in the window. */
const SHORT_TEXT_CHARS = 60_000;
const WORKER_FILE = "./draft-worker.js";

/** Reads a long draft in a thread of its own, and a short one at once. */
export async function readDraftAside(
  text: string,
  options: DraftReadingOptions,
  worker = new URL(WORKER_FILE, import.meta.url),
): Promise<DraftReading> {
  if (text.length <= SHORT_TEXT_CHARS) return readDraft(text, options);
  const work: DraftWork = { text, options, learnedForms: learnedRuleForms() };
  try {
    return await runInWorker<DraftReading>(worker, work);
  } catch (error) {
    // Slowly is better than not at all.
    reportError("citations-reader", error);
    return readDraft(text, options);
  }
}
