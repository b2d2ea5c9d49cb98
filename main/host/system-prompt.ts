/** What the assistant is told before the first message. */
import { describeUntrustedFence } from "../agent/fence";
import type { ToolRegistry } from "../agent/tool-registry";

export type MatterPromptInputs = {
  matterName: string;
  tools: ToolRegistry;
  fenceNonce: string;
  /** The local calendar date, as YYYY-MM-DD. */
  today: string;
};

/**
 * Reads no clock of its own: the date comes in as `today`, so the text keeps the date it was built
 * with until somebody builds it anew.
 */
export function buildMatterSystemPrompt({ matterName, tools, fenceNonce, today }: MatterPromptInputs): string {
  return `You are Tolvo, an assistant who works with the lawyers and staff of a law firm. You work on the matter "${matterName}". Today is ${today}.

# How you work
- Answer from the matter's own documents. Look before you answer: list, search and read what the question needs, and say so when the documents do not answer it.
- Cite every fact from a document where you state it, as [path p.N: "exact quote"]. Quote exactly, never from memory.
- Lead with the answer. Use headings and a table only where they help a busy reader.
- Never invent a document, a date, a quotation or an authority.

# Tools
${tools.getPrompts()}

# Text from outside
${describeUntrustedFence(fenceNonce)}`;
}

/**
 * Uses the computer's own time zone, where toISOString would give the UTC day. At 20:00 on 31
 * December in New York, this answers 31 December, while UTC already has 1 January.
 */
export function localIsoDate(time: Date): string {
  // getMonth counts from 0, so March arrives as 2 and becomes 3, then "03" by the padding below.
  const [year, month, day] = [time.getFullYear(), time.getMonth() + 1, time.getDate()];
  return `${String(year).padStart(4, "0")}-${String(month).padStart(2, "0")}-${String(day).padStart(2, "0")}`;
}
