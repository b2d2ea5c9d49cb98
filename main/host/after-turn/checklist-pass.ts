/** After a turn: holds its documents against the checklists of the skills that made them. */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { GeneratedFileEntry } from "../../../bridge/records";
import { errorCode } from "../../../shared/reports";
import { findFilingSets } from "../../legal/paper-checks/filing-set/find-filing-sets";
import { type ParsedFiling, parseFiling } from "../../legal/paper-checks/filing-set/read-filing-head";
import { MAX_SET_PAPERS } from "../../legal/paper-checks/filing-set/read-papers";
import { buildQuarantinedReaderRegistry } from "../../tools/reader/reader-tools";
import { classifyTurnError } from "../failure-classes";
import { applicableItems, parseChecklist, runAutoChecks } from "./checklist";
import COVERAGE_PROMPT from "./checklist-pass.txt?raw";
import { RESOLUTION_EXTENSIONS, RESOLUTION_MAX_FILES_PER_TURN } from "./citation-pass";
import { runHeadless } from "./headless-run";
import type { PassServices, ReviewedTurn } from "./pass-services";
import { appendAudit } from "./review-log";

const COVERAGE_TEXT_CAP = 45_000;
const COVERAGE_TIMEOUT_MS = 3 * 60_000;
const MAX_OUTPUT_TOKENS = 4000;
const MAX_GAP_CHARS = 300;
/** A document's opening tells more of what it covers than its end. */
const OPENING_TENTHS = 7;
const ELISION = "\n\n[… middle of document elided for review length — the document continues uninterrupted …]\n\n";

/**
 * Checks the changed documents one after another. Each has its own try, so a document that fails
 * is reported and the next still gets its turn. Reading the papers lies outside that try: if it
 * fails, the whole pass rejects.
 */
export async function runCoveragePass(turn: ReviewedTurn, services: PassServices): Promise<void> {
  const { matterId, changed } = turn;
  const files = await services.listGenerated(matterId, {
    paths: new Set(changed),
    extensions: RESOLUTION_EXTENSIONS,
    gate: "none",
  });
  // Read under the limit MAX_SET_PAPERS, not the loop's own, because a paper that is not checked
  // itself can still hold what a filing-wide item asks of another.
  const papers = await readPapers(files, turn, services);
  const sets = findFilingSets(papers);
  for (const file of files.slice(0, RESOLUTION_MAX_FILES_PER_TURN)) {
    if (turn.stop.aborted) return;
    try {
      const paper = papers.find(({ name }) => name === file.relativePath);
      // A paper that belongs to no set stands as a filing of one. `includes` compares by identity,
      // so the sets must hold the very objects in `papers`; copies would turn every paper into a
      // filing of its own.
      const filing = paper && (sets.find((set) => set.includes(paper)) ?? [paper]);
      if (paper) await coverFile(file, { ...paper, filing: filing?.map(wholeText).join("\n") ?? "" }, turn, services);
    } catch (error) {
      console.warn(`[coverage] pass failed for ${file.relativePath}:`, error);
      services.reportError("coverage-pass", error);
    }
  }
}

async function readPapers(
  files: readonly GeneratedFileEntry[],
  { matterId }: ReviewedTurn,
  { matterRoot, checks }: PassServices,
): Promise<ParsedFiling[]> {
  // Gives an array of one paper or none, so that `flat` drops documents without text. Such a
  // document is then not found in `papers` and is skipped by the loop.
  const read = files.slice(0, MAX_SET_PAPERS).map(async ({ relativePath }) => {
    const { units = [] } = await checks.scanDeliverableFile(join(matterRoot(matterId), relativePath));
    return units.length > 0 ? [parseFiling({ name: relativePath, paragraphs: units })] : [];
  });
  return (await Promise.all(read)).flat();
}

const wholeText = ({ paragraphs }: ParsedFiling) => paragraphs.join("\n");

/**
 * Finds the checklist of the skill behind the document, keeps the items that apply, tests the
 * automatic ones by pattern and leaves the rest to the model. The audit line gets all gaps found;
 * the user's note gets the ones not told before.
 */
async function coverFile(
  file: GeneratedFileEntry,
  paper: ParsedFiling & { /** The text of all papers filed together. */ filing: string },
  turn: ReviewedTurn,
  services: PassServices,
): Promise<void> {
  const { relativePath, fileName } = file;
  const { matterId, anchorMs } = turn;
  const { matterRoot, skillFor, skillFolders, toldGaps, asUser, reportCaught, reportError } = services;
  const root = matterRoot(matterId);
  const skill = await skillFor(matterId, relativePath);
  const checklist = skill && (await checklistForSkill(skill, skillFolders(root)));
  if (!checklist) return;
  const document = clipForCoverage(wholeText(paper));
  const sections = parseChecklist(checklist, (error) => reportCaught("deliverable-checklist", errorCode(error)));
  // A checklist whose conditions all fail leaves no items, and then there is neither a model call
  // nor an audit line.
  const items = applicableItems(sections, { title: paper.title, text: document });
  if (items.length === 0) return;
  const { missing, review } = runAutoChecks(items, { text: document, filing: paper.filing });
  // Three results must stay apart: no review items gives an empty list without a model call, a
  // judged document gives its gaps, and `undefined` means that the model could not judge.
  const judged = review.length > 0 ? await judge(review, relativePath, document, turn, services) : [];
  const gaps = [...missing, ...(judged ?? [])];

  const line = JSON.stringify({
    at: new Date().toISOString(),
    file: relativePath,
    skill,
    itemsChecked: items.length,
    gaps,
  });
  // A failed write is reported and goes no further, so the user still gets the note.
  await appendAudit(root, "coverage-passes.jsonl", line).catch((error) => reportError("coverage-audit", error));
  console.log(`[coverage] ${line}`);
  // When the model could not judge, its items go in as unjudged. Otherwise a gap told last turn
  // would count as closed because this turn's call timed out, and the next turn would tell it
  // again as new.
  const { news, noteTold } = toldGaps.findNews(`${matterId}:${relativePath}`, gaps, items, judged ? [] : review);
  if (news.length === 0 || turn.stop.aborted) return;
  try {
    await asUser((client) =>
      client.mutation(api.chats.appendCoverageGapNote, {
        matterId: matterId as Id<"projects">,
        filename: fileName,
        gaps: news,
        anchorMs,
      }),
    );
    // Comes after the mutation has succeeded. If the note fails, the gaps stay untold and count as
    // news in the next pass.
    noteTold();
  } catch (error) {
    console.warn("[coverage] gap note failed (audit stands):", error);
    reportError("coverage-gap-note", error);
  }
}

/** The gaps that a model finds; nothing when it could not judge. */
async function judge(
  items: readonly string[],
  path: string,
  document: string,
  { matterId, effort, reviewExclude, stop }: ReviewedTurn,
  { matterRoot, models, reportCaught, reportError }: PassServices,
): Promise<string[] | undefined> {
  try {
    const { answer, ended, errors } = await runHeadless({
      root: matterRoot(matterId),
      matterId,
      systemPrompt: COVERAGE_PROMPT.trim(),
      stop,
      model: models.reviewModel({ role: "coverage_check", matterId, effort, reviewExclude: () => reviewExclude }),
      toolRegistry: buildQuarantinedReaderRegistry({ reportCaught }),
      maxOutputTokens: MAX_OUTPUT_TOKENS,
      timeoutMs: COVERAGE_TIMEOUT_MS,
      message: [
        "Checklist items:",
        ...items.map((item) => `- ${item}`),
        "",
        `Deliverable (${path}):`,
        "---",
        document,
        "---",
      ].join("\n"),
    });
    if (ended === "timed-out") console.warn(`[coverage] ${path}: judgment pass stopped at its time budget`);
    // An answer that was broken off is not read at all: the gaps it does not name may be items
    // that the model never reached.
    if (ended) return undefined;
    const [error] = errors;
    if (error !== undefined) {
      console.warn(`[coverage] judgment pass failed for ${path}: ${error}`);
      reportCaught("coverage-judgment", `model:${classifyTurnError(error)}`);
      return undefined;
    }
    // An unreadable answer is reported and passed on as `undefined`, so that coverFile treats its
    // items as unjudged and not as closed.
    const gaps = gapsIn(answer);
    if (!gaps) reportCaught("coverage-judgment", "unparseable");
    return gaps;
  } catch (error) {
    console.warn(`[coverage] judgment pass failed for ${path}:`, error);
    reportError("coverage-judgment", error);
    return undefined;
  }
}

/** Nothing when the answer can't be read: it would pass for one without gaps. */
export function gapsIn(answer: string): string[] | undefined {
  // One line that begins with GAP: or COVERED: is enough to make the answer readable. "COVERED:
  // signature block" gives an empty list, while "Everything looks fine" gives `undefined`.
  if (!/^\s*(?:GAP|COVERED):/m.test(answer)) return undefined;
  return answer.split("\n").flatMap((line) => {
    // Needs some text after the colon, so a bare "GAP:" adds nothing. Lines of any other kind are
    // passed over.
    const gap = /^GAP:\s*(\S.*)$/.exec(line.trim())?.[1];
    return gap ? [gap.slice(0, MAX_GAP_CHARS)] : [];
  });
}

/**
 * Keeps the beginning and the end and cuts the middle. With the cap of 45,000, a text of 60,000
 * characters keeps its first 31,500 and its last 13,500. ELISION comes on top, so the result is a
 * little longer than the cap.
 */
export function clipForCoverage(text: string, cap = COVERAGE_TEXT_CAP): string {
  if (text.length <= cap) return text;
  const opening = Math.floor((cap * OPENING_TENTHS) / 10);
  return text.slice(0, opening) + ELISION + text.slice(text.length - (cap - opening));
}

/** The first readable one: the matter's copy of the skill, the user's own, the application's. */
async function checklistForSkill(skill: string, folders: readonly string[]): Promise<string | undefined> {
  for (const folder of folders) {
    // Any read error moves on to the next folder. An empty file counts as read and ends the
    // search, and coverFile then checks nothing; so an empty copy in an earlier folder turns the
    // checklist off.
    const text = await readFile(join(folder, skill, "CHECKLIST.md"), "utf8").catch(() => undefined);
    if (text !== undefined) return text;
  }
  return undefined;
}
