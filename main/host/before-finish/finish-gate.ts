/** Stands between the assistant's last reply and the end of its turn: what it wrote is checked, and sent back when it fails. */
import { join } from "node:path";
import type { CourtFormatRecord } from "../../../shared/legal/court-rules/record";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import type { CitationVerifierDeps } from "../../../shared/legal/verifier/verify-run";
import type { ReportCaught, ReportError } from "../../../shared/reports";
import { GENERATED_DIR } from "../../../shared/workspace-paths";
import type { FinishGate, FinishGateRequest } from "../../agent/conversation";
import { REMINDER } from "../../agent/loop/turn";
import { courtRuleGateFindings } from "../../legal/citation-check/unrecognized-court-rules";
import { readsAsCourtFiling } from "../../legal/court/docx/court-format-gate";
import { checkWholeRecord, isWaiting } from "../../legal/paper-checks/record/texts-still-coming";
import { AUTHORITY_PLACEHOLDERS, BLANK } from "../../legal/paper-checks/scan/placeholders";
import { isHostScannableDeliverable } from "../../legal/paper-checks/scan/scan-file";
import type { DeliverableChecks, DeliverableScan, UnitKind } from "../../legal/paper-checks/types";
import { withNumbers } from "../../legal/word/docx-numbers";
import type { PaperChange } from "../../tools/paper-record";
import { type Deliverable, filingFactCheck, runCriticPass } from "../after-turn/critic";
import { type CriticOutcome, criticNotReviewedMessage } from "../after-turn/critic-reply";
import type { ConfirmedFilingForm } from "../context/prompt-context";
import type { GateTurn } from "../one-turn-at-a-time";
import { checkAgainstFilingForm } from "../prompts/filing-form";
import type { GatedSession } from "../session";
import type { HostModels } from "../talking-and-reviewing-models";
import { compareOpinionQuotes } from "./compare-opinion-quotes";
import { nearTwinName, workingCopyMarker } from "./near-twins";
import { FAILURES, HEADINGS, notCheckedMessage, REPLY_STAYS, section } from "./sent-back";
import { unnamedBlanks } from "./unnamed-blanks";

export type FinishGateServices = {
  checks: DeliverableChecks;
  models: Pick<HostModels, "reviewModel">;
  /** The host's own records, which no tool of the assistant can write. */
  courtFormats: () => CourtFormatRecord[];
  filingFormOf: (matterId: string) => Promise<ConfirmedFilingForm | undefined>;
  /** Fetches the texts that this computer lacks, and names the documents that are still without. */
  findUnread?: (matterId: string, stop: AbortSignal) => Promise<readonly string[]>;
  draftExclusions: (chatId: string) => string[];
  reportCaught: ReportCaught;
  reportError: ReportError;
};

type Paper = {
  name: string;
  abs: string;
  /** Whether it is judged now, or only belongs to the filing since an earlier pass. */
  isJudged: boolean;
};

/** What is gathered while the files are looked at, in the order in which it is found. */
type Findings = {
  failures: string[];
  /** What may rightly stay as it is once the user knows of it. */
  open: string[];
  /** Authorities that no source could confirm. */
  unchecked: { name: string; citations: string[] }[];
  notChecked: string[];
  deliverables: Deliverable[];
  /** Word files that were judged, and those that only belong to the same filing. */
  filingPapers: Paper[];
  setOnlyPapers: Paper[];
};

/** Where a source is down, each of many citations would wait for it anew. */
const LONGEST_CITATIONS_MS = 60_000;
const CHECKS_FAILED_REASON = "its content checks could not run";
const isCriticOn = () => process.env.TOLVO_CRITIC !== "0";

export function createFinishGate(session: GatedSession, services: FinishGateServices): FinishGate {
  const { root, matterId, chatId, stop, gateTurn } = session;
  const { reportError, models } = services;
  const hasCritic = isCriticOn();
  const setting = `effort=${gateTurn.current.effort}, TOLVO_CRITIC=${process.env.TOLVO_CRITIC ?? "unset"}`;
  console.log(`[critic] ${hasCritic ? "ENABLED" : "disabled"} for this session (${setting})`);
  const review = { matterId, reviewExclude: () => services.draftExclusions(chatId), stop };

  let isReviewerKnownMissing = false;
  const told = new Set<string>();
  const replies: string[] = [];

  /** What the assistant has told the user of needs no further reply, whichever of its papers it builds again. */
  const tellOnce = (lines: readonly string[], during = "") =>
    lines.filter((line) => !told.has(during + line) && told.add(during + line));

  /** That no other model is there to review is said once in a chat: it stays so, and each remark costs a reply. */
  function notReviewedOnce(critic: CriticOutcome): string | undefined {
    const isMissing = !critic.reviewed && critic.reason === "no-independent-model";
    if (isMissing && isReviewerKnownMissing) return undefined;
    isReviewerKnownMissing ||= isMissing;
    return criticNotReviewedMessage(critic);
  }

  async function judge(gate: FinishGateRequest): Promise<string | undefined> {
    const { request: now, effort } = finishGateInputs(gate, gateTurn.current);
    const request = withAnswers(withEarlierRequests(now, session.userMessages()), session.userAnswers());
    const found: Findings = {
      failures: [],
      open: [],
      unchecked: [],
      notChecked: [],
      deliverables: [],
      filingPapers: [],
      setOnlyPapers: [],
    };
    const papers = toPapers(root, session.papers.list(), gate);
    found.failures.push(...checkNames(papers, session.papers.atStart().map(nameOf)));
    const refused = session.papers.notWritten().map((path) => FAILURES.notWritten(nameOf(path)));
    found.failures.push(...tellOnce(refused, `${gate.runStartedAt}`));
    for (const paper of papers) await checkFile(paper, session, services, found);
    replies.push(gate.reply);
    for (const { name, text } of found.deliverables) {
      for (const { blank, around } of unnamedBlanks(text, replies)) {
        found.open.push(FAILURES.placeholder(name, blank, around));
      }
    }

    for (const { name, citations } of found.unchecked) {
      // Each by itself: a paper that has lost one of them asks for no other reply. What the user cites is theirs to know.
      const news = tellOnce(citations.filter((citation) => !request.includes(citation)));
      if (news.length > 0) found.failures.push(FAILURES.uncheckedAuthorities(name, news));
    }

    const { filingPapers, setOnlyPapers, deliverables } = found;
    const filingSet = await services.checks.filingSetGateForRun({
      root,
      files: filingPapers.length > 0 ? [...filingPapers, ...setOnlyPapers] : [],
      complete: isCriticOn() && !isReviewerKnownMissing ? filingFactCheck({ ...review, effort }, models) : undefined,
    });
    const unsaved = await findUnsaved(filingPapers, matterId, filingSet.defects, services.checks);
    const critic =
      hasCritic && deliverables.length > 0
        ? await runCriticPass(
            { ...review, root, effort, request, deliverables, replies, read: session.papers.documentsRead() },
            services,
          )
        : undefined;
    if (stop.aborted) return undefined;
    const sections = [
      section(HEADINGS.deliveryGate, [...found.failures, ...filingSet.defects, ...unsaved, ...tellOnce(found.open)]),
      section(HEADINGS.filingSet, filingSet.review),
      notCheckedMessage(tellOnce(found.notChecked, `${gate.runStartedAt}`)),
      critic && notReviewedOnce(critic),
      section(HEADINGS.reviewingAttorney, critic?.findings.map((finding) => `- ${finding}`) ?? []),
    ];
    const feedback = sections.filter(Boolean);
    return feedback.length > 0 ? [...feedback, REPLY_STAYS].join("\n\n") : undefined;
  }

  return async (gate) => {
    try {
      return await judge(gate);
    } catch (error) {
      // A turn ends with unchecked files rather than never.
      reportError("delivery-gate", error);
      return undefined;
    }
  };
}

/** What the saving will refuse, as far as nothing else has said so: the reply would call the paper ready. */
async function findUnsaved(
  papers: readonly Paper[],
  matterId: string,
  known: readonly string[],
  { filingSetCheckForFile }: Pick<DeliverableChecks, "filingSetCheckForFile">,
): Promise<string[]> {
  const lines = papers.map(async ({ name }) => {
    const detail = (await filingSetCheckForFile(matterId, `${GENERATED_DIR}/${name}`))?.defect?.detail;
    const isKnown = detail && known.some((line) => detail.includes(line.replace(/^- Filing set: /, "")));
    return detail && !isKnown ? [FAILURES.unsaved(name, detail)] : [];
  });
  return (await Promise.all(lines)).flat();
}

/** The user's own words, unless the run answers a note that came after them. */
export function finishGateInputs({ userMessage }: Pick<FinishGateRequest, "userMessage">, turn: GateTurn) {
  const isOwnMessage = userMessage === undefined || userMessage === turn.modelMessage;
  return { request: isOwnMessage ? turn.message : userMessage, effort: turn.effort };
}

const EARLIER_REQUESTS = 5;
const MAX_EARLIER_CHARS = 1500;

/** "Are you sure?" says nothing of what a paper is for: the reviewer is told what was asked before as well. */
export function withEarlierRequests(request: string, messages: readonly string[]): string {
  const earlier = messages
    .map((message) => message.replace(REMINDER, "").trim())
    // The host's own remarks to the model begin so.
    .filter((message) => message !== "" && !message.startsWith("[") && message !== request.trim())
    .slice(-EARLIER_REQUESTS)
    .map((message) => `- ${message.slice(0, MAX_EARLIER_CHARS)}`);
  return earlier.length > 0
    ? `${request}\n\nEarlier in the same conversation the user had asked:\n${earlier.join("\n")}`
    : request;
}

/** "For the client, not the court" may stand on a card alone. */
const withAnswers = (request: string, answers: readonly string[]): string =>
  answers.length > 0
    ? `${request}\n\nOn question cards the user has answered:\n${answers.map((answer) => `- ${answer.slice(0, MAX_EARLIER_CHARS)}`).join("\n")}`
    : request;

const nameOf = (path: string) => path.slice(`${GENERATED_DIR}/`.length);

/** A later pass judges only what has changed since the one before, but still knows the run's other papers. */
function toPapers(
  root: string,
  changes: readonly PaperChange[],
  { changedSince }: Pick<FinishGateRequest, "changedSince">,
): Paper[] {
  return changes
    .map(({ path, at }) => ({ name: nameOf(path), abs: join(root, path), isJudged: at >= changedSince }))
    .sort((one, other) => (one.name < other.name ? -1 : 1));
}

/** Whether a file's content is checked, and what there is to say when it is not. */
export function contentCheckPlan(
  { scanned, emptyBody, units = [] }: Pick<DeliverableScan, "scanned" | "emptyBody" | "units">,
  isHostReadable: boolean,
): { isChecked: boolean; note?: string } {
  if (scanned && !emptyBody && units.length > 0) return { isChecked: true };
  if (!isHostReadable) return { isChecked: false };
  const why = emptyBody ? "it has no text" : scanned ? "it has no readable text" : "the file could not be opened";
  return { isChecked: false, note: `its content was not checked, because ${why}` };
}

/** A paper that was there before is no new one, also when its file was replaced. */
function checkNames(papers: readonly Paper[], older: readonly string[]): string[] {
  return papers
    .filter(({ name, isJudged }) => isJudged && !older.includes(name))
    .flatMap(({ name }) => {
      const twin = nearTwinName(name, older);
      if (twin) return [FAILURES.nearTwin(name, twin)];
      const marker = workingCopyMarker(name);
      return marker ? [FAILURES.workingCopy(name, marker)] : [];
    });
}

async function checkFile(
  paper: Paper,
  { matterId, root, citations, readOpinion, stop }: GatedSession,
  services: FinishGateServices,
  found: Findings,
): Promise<void> {
  const { name, abs } = paper;
  const { checks, reportError } = services;
  const { failures, open, notChecked } = found;
  try {
    const scan = await checks.scanDeliverableFile(abs);
    const plan = contentCheckPlan(scan, isHostScannableDeliverable(name));
    const isWordFile = scan.unitKind === "paragraph";
    if (!paper.isJudged) {
      if (plan.isChecked && isWordFile) found.setOnlyPapers.push(paper);
      return;
    }
    failures.push(...(await checkWhole(paper, scan, matterId, services)));
    const { units = [], numbers, unitKind = "line", docxFont } = scan;
    if (!plan.isChecked) {
      if (plan.note) notChecked.push(`- ${name}: ${plan.note}`);
      return;
    }
    const text = units.join("\n");
    found.deliverables.push({ name, text: withNumbers(units, numbers).join("\n") });
    if (isWordFile) found.filingPapers.push(paper);

    for (const { isOpen, line } of placeholders(name, scan.hits)) (isOpen ? open : failures).push(line);
    const context = { fileName: name.toLowerCase(), root, docxFont, courtFormats: services.courtFormats() };
    for (const { message } of await checks.evaluateRequirements(text, context)) failures.push(`- ${name}: ${message}`);
    const options = { root, audience: "model" as const };
    const deliverableRel = `${GENERATED_DIR}/${name}`;
    const findUnread = async () => (await services.findUnread?.(matterId, stop)) ?? [];
    const quotes = await checkWholeRecord(
      (unread) => checks.proseQuoteReviewItems(units, unitKind, { ...options, deliverableRel, unread }),
      findUnread,
    );
    const absences = await checkWholeRecord(
      (unread) => checks.absenceClaimReviewItems(units, unitKind, { ...options, unread }),
      findUnread,
    );
    for (const hit of [...quotes, ...absences]) {
      (isWaiting(hit) ? notChecked : failures).push(`- ${name}: ${hit.snippet}`);
    }
    if (!citations) return;
    try {
      const rules = await courtRuleGateFindings(units, unitKind, citations);
      for (const { pattern, snippet } of rules) {
        if (UNCONFIRMED.test(pattern)) open.push(FAILURES.unconfirmed(name, snippet));
        else failures.push(`- ${name}: ${snippet}`);
      }
    } catch (error) {
      reportError("delivery-gate-court-rules", error);
      notChecked.push(`- ${name}: its court-rule citations could not be checked`);
    }
    try {
      const { wrong, verdicts } = await checkAuthorities(units, unitKind, citations, checks);
      for (const { match, snippet } of wrong) failures.push(`- ${name}: ${match} — ${snippet}`);
      const unchecked = verdicts.filter(({ verdict, kind }) => verdict === "unverifiable" && kind !== "court_rule");
      found.unchecked.push({ name, citations: unchecked.map(({ raw }) => raw) });
      if (!readOpinion) return;
      const quotes = await orFailWhenLate(compareOpinionQuotes(text, verdicts, readOpinion.readOpinion));
      for (const { caseName, quote } of quotes.invented) failures.push(FAILURES.notInOpinion(name, caseName, quote));
      for (const caseName of quotes.unread) open.push(FAILURES.unreadOpinion(name, caseName));
    } catch (error) {
      reportError("delivery-gate-citations", error);
      notChecked.push(`- ${name}: its citations could not be checked`);
    }
  } catch (error) {
    reportError("delivery-gate", error);
    notChecked.push(`- ${name}: ${CHECKS_FAILED_REASON}`);
  }
}

/** Nothing is known against these rules and quotations: a person has to look at them. */
const UNCONFIRMED = /_(?:unverified|unrecognized|unchecked)$/;

/** Cases and statutes that their sources don't know, or know otherwise. Rules of court have a check of their own. */
async function checkAuthorities(
  units: readonly string[],
  unitKind: UnitKind,
  citations: CitationVerifierDeps,
  checks: Pick<DeliverableChecks, "citationReviewItems">,
) {
  let verdicts: CitationVerdict[] = [];
  const onVerdicts = (found: CitationVerdict[]) => {
    verdicts = found;
  };
  const hits = await orFailWhenLate(checks.citationReviewItems(units, unitKind, { ...citations, onVerdicts }));
  const rules = new Set(verdicts.flatMap(({ kind, raw }) => (kind === "court_rule" ? raw : [])));
  return { wrong: hits.filter(({ match }) => !rules.has(match)), verdicts };
}

async function orFailWhenLate<Result>(work: Promise<Result>): Promise<Result> {
  let limit: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, fail) => {
    limit = setTimeout(() => fail(new Error("The sources take too long")), LONGEST_CITATIONS_MS);
  });
  return Promise.race([work, late]).finally(() => clearTimeout(limit));
}

function placeholders(name: string, hits: DeliverableScan["hits"]): Iterable<{ line: string; isOpen: boolean }> {
  const lines = hits
    // A blank only has to be named in the reply.
    .filter(({ pattern }) => !AUTHORITY_PLACEHOLDERS.has(pattern) && pattern !== BLANK)
    .map(({ pattern, match, snippet }) => {
      const isOpen = pattern !== "live_date_field";
      return { line: isOpen ? FAILURES.placeholder(name, match, snippet) : `- ${name}: ${snippet}`, isOpen };
    });
  return new Map(lines.map((each) => [each.line, each])).values();
}

/** Faults of the file as a whole, which need no reading of its sentences. */
async function checkWhole(
  { name, abs }: Paper,
  scan: DeliverableScan,
  matterId: string,
  { checks, filingFormOf }: FinishGateServices,
): Promise<string[]> {
  const { renderDefect, scanned, emptyBody, units = [] } = scan;
  if (renderDefect?.code === "stand_in_record") return [FAILURES.drawnRecord(name, renderDefect.detail)];
  if (!scanned) return [];
  if (emptyBody) return [FAILURES.emptyBody(name)];
  if (renderDefect) return [FAILURES.broken(name, renderDefect.detail)];
  const { defect } = await checks.courtFormatCheckForFile(matterId, abs, scan);
  const isFiling = /\.docx$/i.test(name) && readsAsCourtFiling(units);
  const confirmed = isFiling ? await filingFormOf(matterId) : undefined;
  return [
    ...(defect ? [FAILURES.courtFormat(name, defect)] : []),
    ...(confirmed
      ? checkAgainstFilingForm(units, confirmed.form).map(({ message }) =>
          FAILURES.filingForm(name, message, confirmed.sourceTitle),
        )
      : []),
  ];
}
