/** Asks a model whether papers say more than was sworn, and keeps of its answer what the papers bear out. */
import { reportCaught } from "../../../shell/report";
import { withNumbers } from "../../word/docx-numbers";
import type { Complete } from "../types";
import FACT_CONSISTENCY_SYSTEM_PROMPT from "./fact-prompt.txt?raw";
import type { SetMember } from "./findings";
import type { FilingDoc, PaperKind } from "./read-filing-head";
import { clip, collapse, normWords } from "./words";

const PAPER_CHARS = 18_000;
const PROMPT_CHARS = 60_000;
const MAX_FINDINGS = 8;
const MAX_OUTPUT_TOKENS = 6_000;
const FACT_CHECK_TIMEOUT_MS = 90_000;
const QUOTE_CHARS = 160;
/**
 * Counted after `normWords`, so a quote of mere punctuation fails. Without this floor an empty
 * string would be found in every paper.
 */
const MIN_QUOTE_CHARS = 3;

export type FactPrompt = { prompt: string; sworn: string[]; papers: string[] };
/** `reason` is "ok", "timeout", "unparseable" or the name of an error. */
export type FactCheck = { ok: boolean; findings: string[]; reason: string };

/**
 * Papers of kinds in neither set, such as notices and certificates, are not shown to the model.
 */
const SWORN: ReadonlySet<PaperKind> = new Set(["declaration", "verification"]);
const RELYING: ReadonlySet<PaperKind> = new Set(["motion", "order", "brief"]);

/** "Okafor Decl. ¶ 2" says nothing to whoever doesn't see the numbers. */
const asPrinted = ({ paragraphs, numbers }: FilingDoc) => withNumbers(paragraphs, numbers);

/** Nothing when the set lacks a sworn paper or one that relies on it. */
export function buildFactPrompt(set: readonly SetMember[], papers: readonly FilingDoc[]): FactPrompt | undefined {
  const sworn = set.filter(({ kind }) => SWORN.has(kind));
  const relying = set.filter(({ kind }) => RELYING.has(kind));
  if (sworn.length === 0 || relying.length === 0) return undefined;
  let left = PROMPT_CHARS;
  // `left` is shared by all sections, so the order of the calls decides who gets the room, and
  // sworn papers come first. With five papers of 18,000 characters, three are shown whole, the
  // fourth gets the remaining 6,000 and the fifth only the truncation mark. Headings and titles
  // are not counted.
  const section =
    (heading: string) =>
    ({ name, title }: SetMember): string => {
      const paper = papers.find((each) => each.name === name);
      const text = (paper ? asPrinted(paper) : []).map(collapse).filter(Boolean).join("\n");
      const cap = Math.min(PAPER_CHARS, left);
      left -= Math.min(cap, text.length);
      const shown = text.length > cap ? `${text.slice(0, cap)}\n[…truncated…]` : text;
      return `### ${heading}: ${name} — ${title}\n${shown}`;
    };
  const prompt = [
    "## SWORN PAPERS (the evidence — what the declarant actually swore to)",
    ...sworn.map(section("SWORN")),
    "",
    "## PAPERS THAT RELY ON THEM",
    ...relying.map(section("PAPER")),
  ].join("\n");
  return { prompt, sworn: sworn.map(({ name }) => name), papers: relying.map(({ name }) => name) };
}

/**
 * A failing model doesn't make this reject: errors, late answers and unreadable ones all come back
 * with `ok: false` and a reason, so the caller can tell "nothing found" from "not checked".
 */
export async function checkFacts(
  complete: Complete,
  { prompt }: FactPrompt,
  papers: readonly FilingDoc[],
  timeoutMs = FACT_CHECK_TIMEOUT_MS,
): Promise<FactCheck> {
  const deadline = new AbortController();
  const timer = setTimeout(() => deadline.abort(), timeoutMs);
  const failed = (reason: string): FactCheck => {
    reportCaught("filing-set-fact-check", reason);
    return { ok: false, findings: [], reason };
  };
  try {
    const reply = await complete({
      system: FACT_CONSISTENCY_SYSTEM_PROMPT,
      prompt,
      maxOutputTokens: MAX_OUTPUT_TOKENS,
      abortSignal: deadline.signal,
    });
    // `complete` may still resolve after the abort if it pays no heed to the signal; such an
    // answer counts as late too.
    if (deadline.signal.aborted) return failed("timeout");
    const findings = readFactFindings(reply, papers);
    return findings ? { ok: true, findings, reason: "ok" } : failed("unparseable");
  } catch (error) {
    console.warn("[filing-set] fact-consistency pass failed:", error);
    // The signal is asked first because an abort can surface as an error of any name.
    return failed(deadline.signal.aborted ? "timeout" : (error instanceof Error && error.name) || "unknown");
  } finally {
    // Runs on each way out; otherwise the timer would stay pending after a quick answer.
    clearTimeout(timer);
  }
}

/** Nothing when the reply can't be read. */
export function readFactFindings(reply: string, papers: readonly FilingDoc[]): string[] | undefined {
  const replied = parseReply(reply);
  if (!replied) return undefined;
  // Normalized text by paper name, so that several quotes from one paper don't normalize it again.
  const texts = new Map<string, string>();
  // Takes unknown values since they come straight from the model: a name that belongs to no paper,
  // or a quote that is no string, is simply not found.
  const isIn = (quote: unknown, name: unknown): quote is string => {
    const paper = papers.find((candidate) => candidate.name === name);
    if (!paper || typeof quote !== "string") return false;
    const text = texts.get(paper.name) ?? normWords(asPrinted(paper).join(" "));
    texts.set(paper.name, text);
    const words = normWords(quote);
    return words.length >= MIN_QUOTE_CHARS && text.includes(words);
  };
  // Findings in a form of the model's own would all be dropped, and pass for none.
  if (replied.length > 0 && !replied.some(isFinding)) return undefined;
  const findings: string[] = [];
  for (const item of replied) {
    // Counts only what was kept, so dropped items don't use up the eight places.
    if (findings.length === MAX_FINDINGS) break;
    // A null item becomes an empty object and then fails the test of `issue` instead of throwing.
    const { document, quote, conflictsWith, conflictQuote, issue } = (item ?? {}) as Record<string, unknown>;
    if (typeof issue !== "string" || issue.trim() === "" || !isIn(quote, document)) continue;
    // The second quote is optional. If it isn't in the paper named, only the comparison is left
    // out and the finding stays.
    const conflict = isIn(conflictQuote, conflictsWith)
      ? ` — compare "${conflictsWith}": "${clip(conflictQuote, QUOTE_CHARS)}"`
      : "";
    findings.push(`"${document}": "${clip(quote, QUOTE_CHARS)}"${conflict}. ${issue.trim()}`);
  }
  return findings;
}

/**
 * Looks at the form alone; whether the quote is real is for `isIn` to say.
 */
const isFinding = (item: unknown) =>
  ["document", "quote", "issue"].every((key) => typeof (item as Record<string, unknown> | null)?.[key] === "string");

function parseReply(reply: string): unknown[] | undefined {
  // Takes what lies between the first "{" and the last "}", so words around the JSON do no harm.
  // Without braces the slice starts at 0 and ends before any "{", and the next line turns it away.
  const json = reply.slice(Math.max(0, reply.indexOf("{")), reply.lastIndexOf("}") + 1);
  if (!json.startsWith("{")) return undefined;
  try {
    const { findings } = JSON.parse(json) as { findings?: unknown };
    return Array.isArray(findings) ? findings : undefined;
  } catch (error) {
    reportCaught("filing-set-critic", (error instanceof Error && error.name) || "unknown");
    return undefined;
  }
}
