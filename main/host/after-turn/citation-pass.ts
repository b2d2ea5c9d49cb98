/** After a turn: finds and verifies the authorities for which its drafts still hold placeholders. */
import { join } from "node:path";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { GeneratedFileEntry, ReviewHit } from "../../../bridge/records";
import { AUTHORITY_NEEDED } from "../../../shared/chats/draft-phrases";
import type { CitationTransport } from "../../../shared/legal/verifier/transport";
import { AUTHORITY_PLACEHOLDERS } from "../../legal/paper-checks/scan/placeholders";
import { createReadOpinionTool } from "../../tools/law/read-opinion";
import { buildMatterToolRegistry } from "../../tools/registry";
import { fillText } from "../prompts/fill-text";
import { createAuthorityCheck } from "./authority-check";
import { createFillPlaceholderTool, type Filled } from "./fill-placeholder";
import CITATION_RESOLUTION from "./find-missing-authorities.txt?raw";
import { capToolCalls, runHeadless } from "./headless-run";
import type { PassServices, ReviewedTurn } from "./pass-services";
import { appendAudit } from "./review-log";

/**
 * The checklist pass imports this and the next constant, so a change here also changes which
 * documents it checks and how many.
 */
export const RESOLUTION_EXTENSIONS: ReadonlySet<string> = new Set([".md", ".txt", ".docx"]);
export const RESOLUTION_MAX_FILES_PER_TURN = 3;
const RESOLUTION_TIMEOUT_MS = 4 * 60_000;
const RESOLUTION_MAX_VERIFY_CALLS = 4;
const RESOLUTION_MAX_TURNS = 30;
const MAX_OUTPUT_TOKENS = 16_000;

/**
 * The prompt names the same number of calls that capToolCalls enforces in runOn, so the model can
 * plan with the true limit.
 */
const SYSTEM_PROMPT = fillText(CITATION_RESOLUTION, {
  AUTHORITY_NEEDED,
  maxVerifyCalls: String(RESOLUTION_MAX_VERIFY_CALLS),
});

/**
 * Given to capToolCalls as the answer for calls beyond the limit. It tells the model how to
 * finish, so that the citations it has already verified still get into the paper.
 */
const VERIFY_BUDGET_SPENT = {
  summary: `Verification budget for this pass is spent (${RESOLUTION_MAX_VERIFY_CALLS} calls). Do not verify further. Insert only citations already verified above; leave every other placeholder exactly as it is, and finish with your one-line summary.`,
  verdicts: [],
};

/**
 * The default covers files without review flags: they count as having no placeholders.
 */
const placeholdersIn = (hits: readonly ReviewHit[] = []) =>
  hits.filter((hit) => AUTHORITY_PLACEHOLDERS.has(hit.pattern));

/**
 * Searches for placeholders that no earlier complete search has covered. The limit on files is
 * applied after this filter, so papers with nothing new to look for do not use up a place.
 */
export async function runCitationResolutionPass(turn: ReviewedTurn, services: PassServices): Promise<void> {
  const { matterId, changed } = turn;
  const files = await services.listGenerated(matterId, {
    paths: new Set(changed),
    extensions: RESOLUTION_EXTENSIONS,
    gate: "reuse",
  });
  const newIn = ({ relativePath, reviewFlags }: GeneratedFileEntry) =>
    placeholdersIn(reviewFlags?.hits).filter(
      (hit) => !services.soughtAuthorities.has(placeOf(matterId, relativePath, hit)),
    );
  // Whoever has corrected the paper since then goes on with it.
  const targets = files.filter((file) => file.byTurn && newIn(file).length > 0);
  for (const file of targets.slice(0, RESOLUTION_MAX_FILES_PER_TURN)) {
    if (!turn.stop.aborted) await resolveFile(file, newIn(file), turn, services);
  }
}

/** The same placeholder asks for another authority behind other words. */
const placeOf = (matterId: string, path: string, { snippet }: ReviewHit) => JSON.stringify([matterId, path, snippet]);

/**
 * Runs the search and then records what came of it, even when the search has thrown, because
 * authorities filled in before the failure are already in the paper.
 */
async function resolveFile(
  file: GeneratedFileEntry,
  sought: readonly ReviewHit[],
  turn: ReviewedTurn,
  services: PassServices,
): Promise<void> {
  const { relativePath } = file;
  const { reportError } = services;
  // Created here and handed to runOn, which adds to it through the tool's callback. As a return
  // value the list would be lost when runOn throws.
  const filled: Filled[] = [];
  let isSought = false;
  try {
    isSought = await runOn(relativePath, sought, turn, services, filled);
  } catch (error) {
    console.warn(`[citation-resolution] pass failed for ${relativePath}:`, error);
    reportError("citation-resolution", error);
  }
  // After a stop nothing is recorded and no placeholder is marked as sought, so a later pass may
  // look for them again.
  if (turn.stop.aborted) return;
  try {
    await record(file, { filled, isSought }, turn, services);
  } catch (error) {
    reportError("citation-audit", error);
  }
}

/** Whether all was sought: a search that failed is made again. */
async function runOn(
  path: string,
  placeholders: readonly ReviewHit[],
  { matterId, effort, stop }: ReviewedTurn,
  { matterRoot, models, toolDeps, beginCompletion, reportCaught }: PassServices,
  filled: Filled[],
): Promise<boolean> {
  const root = matterRoot(matterId);
  const { hydrate, hydrateText, statutes, readOpinion, papers, ...deps } = await toolDeps(matterId, root, stop);
  // Without the sources nothing could be filled in.
  if (!deps.citations || !readOpinion) return false;
  // Wrapped before anything uses it: the registry's tools and the authority check both get this
  // transport, so a failed lookup by either one counts.
  const sources = noteFailures(deps.citations.transport);
  const citations = { ...deps.citations, transport: sources.transport };
  const toolRegistry = buildMatterToolRegistry({ hydrate, hydrateText, citations, statutes, papers, reportCaught });
  // Taken out so that citations go into the paper through the fill tool registered below, which is
  // bound to this one path and to the authority check.
  for (const name of ["writeFile", "run"]) toolRegistry.unregister(name);
  toolRegistry.register(createReadOpinionTool(readOpinion));
  capToolCalls(toolRegistry, "verifyCitations", RESOLUTION_MAX_VERIFY_CALLS, () => VERIFY_BUDGET_SPENT);
  // A function, so that the judging model is requested when the check needs it and not for every
  // search.
  const judge = () => models.reviewModel({ role: "coverage_check", matterId, effort });
  toolRegistry.register(
    createFillPlaceholderTool({
      root,
      path,
      check: createAuthorityCheck({ citations, ...readOpinion, judge, stop }),
      begin: () => beginCompletion(matterId, path),
      onFilled: (each) => filled.push(each),
    }),
  );
  const { errors, ended } = await runHeadless({
    root,
    matterId,
    toolRegistry,
    systemPrompt: SYSTEM_PROMPT,
    stop,
    model: models.reviewModel({ role: "citation_resolution", matterId, effort }),
    maxOutputTokens: MAX_OUTPUT_TOKENS,
    maxTurns: RESOLUTION_MAX_TURNS,
    timeoutMs: RESOLUTION_TIMEOUT_MS,
    message: [
      `Deliverable: ${path}`,
      "Unresolved citation placeholders:",
      ...placeholders.map(
        ({ unitKind, unit, match, snippet }) => `- ${unitKind === "line" ? `line ${unit}` : `“${snippet}”`}: ${match}`,
      ),
      "Resolve them per your instructions.",
    ].join("\n"),
  });
  for (const error of errors) {
    console.warn(`[citation-resolution] model error for ${path}: ${error}`);
    reportCaught("citation-resolution", "model-error");
  }
  if (ended === "timed-out") console.warn(`[citation-resolution] ${path}: stopped at the 4-minute budget`);
  // A search can end normally and still be incomplete. If the model finishes without errors but
  // one lookup answered with an error, this gives false, and the placeholders that are left stay
  // open for another search.
  return !ended && errors.length === 0 && !sources.hasFailed();
}

/**
 * Wraps the lookups so that an answer with an `error` property is remembered. The answer itself
 * goes through unchanged, and once set the flag stays set for the life of the wrapper, which is
 * one search.
 */
function noteFailures(transport: CitationTransport): { transport: CitationTransport; hasFailed: () => boolean } {
  let hasFailed = false;
  const noting =
    <Asked extends unknown[], Answer extends object>(ask: (...asked: Asked) => Promise<Answer>) =>
    async (...asked: Asked) => {
      const answer = await ask(...asked);
      hasFailed ||= "error" in answer;
      return answer;
    };
  // Taken off the object and called without it, so these functions must not rely on `this`. The
  // last one is optional and is wrapped only where the transport has it.
  const { probe, lookupCaseCitations, resolveCaseByName } = transport;
  return {
    transport: {
      ...transport,
      probe: noting(probe),
      lookupCaseCitations: noting(lookupCaseCitations),
      ...(resolveCaseByName && { resolveCaseByName: noting(resolveCaseByName) }),
    },
    // A function and not the value, because lookups go on setting the flag after this object has
    // been returned.
    hasFailed: () => hasFailed,
  };
}

/** What counts is what the file holds now, not what the model says. */
async function record(
  { relativePath, fileName, reviewFlags }: GeneratedFileEntry,
  { filled, isSought }: { filled: readonly Filled[]; isSought: boolean },
  { matterId, chatId, anchorMs }: ReviewedTurn,
  { matterRoot, soughtAuthorities, tellAssistant, asUser, reportError, checks }: PassServices,
): Promise<void> {
  const root = matterRoot(matterId);
  // The count before comes from the flags that were listed with the file, the count after from a
  // fresh scan of the file on disk.
  const before = placeholdersIn(reviewFlags?.hits).length;
  const left = placeholdersIn((await checks.scanDeliverableFile(join(root, relativePath))).hits);
  // Remembers the placeholders that a complete search could not fill, so that later passes leave
  // them alone. The key contains the snippet: once the words around a placeholder change, it is
  // looked for again.
  if (isSought) for (const hit of left) soughtAuthorities.add(placeOf(matterId, relativePath, hit));
  // The fresh scan can find more than there were before. With 2 before and 3 left this gives 0 and
  // not -1.
  const resolved = Math.max(0, before - left.length);
  const line = JSON.stringify({
    at: new Date().toISOString(),
    file: relativePath,
    placeholdersBefore: before,
    placeholdersAfter: left.length,
    resolved,
  });
  await appendAudit(root, "citation-passes.jsonl", line);
  console.log(`[citation-resolution] ${line}`);
  // A search that filled in nothing leaves its audit line but tells neither the assistant nor the
  // user.
  if (filled.length === 0) return;
  // Done before the user's note and outside its try, so the assistant hears of the new citations
  // even when the note fails.
  tellAssistant(chatId, newsOf(relativePath, filled));
  const remaining = left.map(({ unitKind, unit, match }) => (unitKind === "line" ? `line ${unit}: ${match}` : match));
  try {
    await asUser((client) =>
      client.mutation(api.chats.appendCitationResolutionNote, {
        filename: fileName,
        before,
        remaining,
        filled: filled.map(({ citation }) => citation),
        anchorMs,
        matterId: matterId as Id<"projects">,
      }),
    );
  } catch (error) {
    console.warn("[citation-resolution] note failed (audit stands):", error);
    reportError("citation-resolution-note", error);
  }
}

/** For the next turn: revised from what the assistant remembers, the paper would lose them. */
const newsOf = (path: string, filled: readonly Filled[]): string =>
  [
    `Since your last reply the follow-up citation check has filled in authorities in "${path}" and in its build file. Keep them when you revise it:`,
    ...filled.map(({ placeholder, citation }) => `- ${placeholder} became: ${citation}`),
  ].join("\n");
