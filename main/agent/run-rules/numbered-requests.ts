/**
 * Reminds the assistant of the items of a numbered list that its answers and documents have not visibly dealt with. An
 * answer can take any form, so the user is told only of documents that were asked for and not written.
 */
import { extractDeliverableAsk } from "./deliverable-ask";

export type TaskItem = { text: string; done: boolean };
export type TaskContract = TaskItem[];
export type ContractEvidence = {
  /** Labels of what the run wrote. */
  artifacts: readonly string[];
  /** The documents among it, by their paths: one that was built again counts once. */
  documents: ReadonlySet<string>;
  /** All reply text of the run. */
  answerText: string;
};

const MIN_ITEMS = 2;
const MAX_ITEMS = 20;
const MIN_ITEM_CHARS = 3;
const MAX_ITEM_CHARS = 500;
const MAX_ENUMERATION_CHARS = 1500;
const PREAMBLE = /^\s*please do the following:\s*$/i;
const NUMBERED_LINE = /^\s{0,3}(\d{1,2})[.)]\s+(\S.*)$/;

export const ACCOUNT_CAUSE_BUDGET =
  'I hit my work budget for this task before writing the documents marked ✗. Say "continue" and I\'ll pick up exactly there.';
export const ACCOUNT_CAUSE_NO_PROGRESS =
  "I wasn't able to write the documents marked ✗ — tell me which to take another run at and I'll continue.";

/** The items of a list numbered 1, 2, 3 …, or nothing when the message holds no clean one. */
export function extractTaskItems(message: string): string[] | undefined {
  const lines = message.split("\n");
  const isAnnounced = PREAMBLE.test(lines.find((line) => line.trim() !== "") ?? "");
  if (!isAnnounced && message.length > MAX_ENUMERATION_CHARS) return undefined;

  const items: string[] = [];
  for (const line of lines) {
    const numbered = NUMBERED_LINE.exec(line);
    if (numbered) {
      if (Number(numbered[1]) !== items.length + 1) return undefined;
      items.push((numbered[2] ?? "").trim().slice(0, MAX_ITEM_CHARS));
    } else if (items.length > 0 && line.trim() !== "") {
      items.push(`${items.pop()} ${line.trim()}`.slice(0, MAX_ITEM_CHARS));
    }
  }
  const isList = items.length >= MIN_ITEMS && items.length <= MAX_ITEMS;
  return isList && items.every((item) => item.trim().length >= MIN_ITEM_CHARS) ? items : undefined;
}

export const newContract = (items: readonly string[]): TaskContract => items.map((text) => ({ text, done: false }));

/** Judges the open items again; one that was found done stays done. */
export function assessContract(contract: TaskContract, evidence: ContractEvidence): TaskContract {
  const asked = contract.filter(asksForDocument);
  // A document's name need not resemble the words by which it was asked for.
  const isWritten = (item: TaskItem) => asked.includes(item) && evidence.documents.size >= asked.length;
  return contract.map((item, index) => ({
    text: item.text,
    done: item.done || isWritten(item) || itemAddressed(item.text, evidence, index + 1),
  }));
}

const asksForDocument = ({ text }: TaskItem): boolean => extractDeliverableAsk(text) !== undefined;

export function itemAddressed(item: string, evidence: ContractEvidence, ordinal: number): boolean {
  const words = contentWords(item);
  if (words.size === 0) return false;
  if (evidence.artifacts.some((label) => wordsMatch(words, label))) return true;
  return evidence.answerText
    .split("\n")
    .some(
      (line) =>
        ordinalHeading(line) === ordinal ||
        (!extractDeliverableAsk(item) && Number(NUMBERED_LINE.exec(line)?.[1]) === ordinal) ||
        headings(line).some((heading) => wordsMatch(words, heading)),
    );
}

export function contractNudge(contract: TaskContract): string {
  const open = contract.flatMap(({ text, done }, index) => (done ? [] : [`${index + 1}. ${text}`]));
  return [
    "[System: The user's message lists several items, and these are not visibly dealt with yet:",
    ...open,
    "Deal now with those that your answers have left out, and only with them: produce the document or the answer that each calls for, or say for that item what you lack. Never repeat what you have already written. If nothing is left out, reply with nothing at all.]",
  ].join("\n");
}

/** Names the documents of the list that were not written; nothing when there are none. */
export function missingDocuments(contract: TaskContract, cause: string): string {
  const missing = contract.filter((item) => !item.done && asksForDocument(item));
  if (missing.length === 0) return "";
  const lines = missing.map(({ text }) => `- ✗ Not written — ${text}`);
  return `\n\n---\n**Documents that are still missing:**\n${lines.join("\n")}\n\n${cause}`;
}

const STOPWORDS = new Set(
  `a an and any are as at be by do for from in into is it its of on or our per that the their this to up was we with
  you your draft write prepare create make add produce please also then new brief short quick each all every based
  using about regarding re`.split(/\s+/),
);

export function contentWords(text: string): Set<string> {
  const words = text.toLowerCase().split(/[^a-z0-9§]+/);
  return new Set(words.filter((word) => word.length >= 3 && !STOPWORDS.has(word)));
}

export function wordsMatch(item: ReadonlySet<string>, candidate: string): boolean {
  if (item.size === 0) return false;
  const spoken = contentWords(candidate);
  const shared = [...item].filter((word) => spoken.has(word)).length;
  return item.size <= 2 ? shared === item.size : shared >= 2 && shared >= item.size * 0.4;
}

/** Each gives the text of a heading: "## …", "**…** lead-in", "3. …". */
const HEADING_RES = [/^#{1,4}\s+(.*)$/, /^\s*\*\*([^*]{3,120})\*\*/, /^\s*\d{1,2}[.)]\s+(.*)$/];

/** Each gives the item number that a heading announces: "## 2. …", "**Item 2:**", "2. **…", "Step 2 — …". */
const ORDINAL_HEADING_RES = [
  /^#{1,4}\s+(\d{1,2})[.)]\s+\S/,
  /^\s*\*\*\s*(?:item\s+)?(\d{1,2})[.):]/i,
  /^\s*(\d{1,2})[.)]\s+\*\*/,
  /^\s*(?:item|step)\s+(\d{1,2})\s*[:.—-]/i,
];

const headings = (line: string) => HEADING_RES.flatMap((pattern) => pattern.exec(line)?.[1] ?? []);

export function ordinalHeading(line: string): number | undefined {
  for (const pattern of ORDINAL_HEADING_RES) {
    const number = pattern.exec(line)?.[1];
    if (number !== undefined) return Number(number);
  }
  return undefined;
}
