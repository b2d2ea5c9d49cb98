/**
 * Work that the offline model can show from beginning to end: it reads, drafts and builds with the application's own
 * tools, but from a text that is laid out for one matter of the example firm.
 */
import { DAY_MS } from "../../../../shared/day-ms";
import type { Content } from "../call";
import type { Step } from "../scripted-steps";
import type { Finding } from "./conversation";
import letter from "./demonstrations/letter.json";
import motion from "./demonstrations/motion.json";
import table from "./demonstrations/table.json";

type Demonstration = {
  kind: string;
  matter: string;
  /** The document by which the matter is known. */
  needs: string;
  /** `content` is the text of a file, which may be written as an object. */
  rounds: { say: string; calls: { tool: string; input: object }[] }[];
  answer: string[];
  /** What the letterhead's placeholders stand for, beside those that the letter itself fills. */
  onLetterhead?: Record<string, string>;
};

const DEMONSTRATIONS: Demonstration[] = [letter, motion, table];
const KINDS: Record<string, RegExp> = {
  letter: /\b(letter|reply|respond|response)\b/i,
  motion: /\b(motion|brief)\b/i,
  table: /\b(table|chronology|timeline|spreadsheet)\b/i,
};
const WANTS_WORK = /\b(draft|write|prepare|build|make|create|put together)\b/i;
const SHOWN_FAILURE_CHARACTERS = 300;

/** The kind of paper that somebody asks for. */
export function paperAskedFor(question: string): string | undefined {
  return WANTS_WORK.test(question) ? Object.keys(KINDS).find((kind) => KINDS[kind]?.test(question)) : undefined;
}

export function findDemonstration(kind: string, files: string[]): Demonstration | undefined {
  return DEMONSTRATIONS.find((demonstration) => demonstration.kind === kind && files.includes(demonstration.needs));
}

/** What it writes. */
export function papersOf({ rounds }: Demonstration): string[] {
  return [...new Set(JSON.stringify(rounds).match(/Generated Documents\/[^"\\]+/g))];
}

/** What can be shown where, as sentences to ask. */
export const DEMONSTRATION_LIST = DEMONSTRATIONS.map(({ kind, matter }) => `- in *${matter}*: "Draft a ${kind}"`).join(
  "\n",
);

/** The firm's letterhead in the workspace, when the instructions speak of one. */
export function letterheadIn(instructions: Content | undefined): string | undefined {
  return /`(\.tolvo\/letterhead\/[^`]+\.docx)`/.exec(JSON.stringify(instructions ?? ""))?.[1];
}

/** The next calls, or the answer once all are done. `findings` are those since the files were listed. */
export function continueDemonstration(
  { rounds, answer, onLetterhead }: Demonstration,
  findings: Finding[],
  today: Date,
  letterhead?: string,
): Step[] {
  const failure = findings.map(failureOf).find(Boolean);
  if (failure) return [{ text: `I had to stop: ${failure}` }];
  let calls = 0;
  const next = rounds.find((round) => {
    calls += round.calls.length;
    return findings.length < calls;
  });
  if (!next) return [{ text: withDates(answer.join("\n\n"), today) }];
  const page = letterhead && onLetterhead ? { template: letterhead, values: onLetterhead } : undefined;
  return [
    { text: `${next.say}\n\n` },
    ...next.calls.map(({ tool, input }) => ({
      tool,
      input: JSON.parse(withDates(JSON.stringify(asTexts(input, page)), today)),
    })),
  ];
}

function failureOf({ tool, result, failure }: Finding): string | undefined {
  const code = result?.code;
  const words = failure ?? (typeof code === "number" && code !== 0 ? String(result?.stderr) : undefined);
  return words === undefined ? undefined : `${tool} said "${words.trim().slice(0, SHOWN_FAILURE_CHARACTERS)}"`;
}

/** Files are texts. A letter on letterhead leaves its sender to the page. */
function asTexts(input: object, letterhead: object | undefined): object {
  const texts = Object.entries(input).map(([name, value]) => {
    if (name !== "content" || typeof value === "string") return [name, value];
    const { sender, ...rest } = value;
    return [name, JSON.stringify(letterhead && sender ? { letterhead, ...rest } : value, null, 2)];
  });
  return Object.fromEntries(texts);
}

function withDates(text: string, today: Date): string {
  const inTwoWeeks = new Date(today.getTime() + 14 * DAY_MS);
  const print = (day: Date) => day.toLocaleDateString("en-US", { dateStyle: "long" });
  return text.replaceAll("{{today}}", print(today)).replaceAll("{{inTwoWeeks}}", print(inTwoWeeks));
}
