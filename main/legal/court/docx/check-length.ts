/**
 * Whether a court paper keeps its court's limit of pages or words, and states its number of words where the court
 * wants that.
 */
import {
  effectiveLimitsFor,
  parseWordStatement,
  type WordStatement,
} from "../../../../shared/legal/court-rules/length-limits";
import { type LengthLimit, ruleName, wordStatementForm } from "../../../../shared/legal/court-rules/record";
import { type CourtCheck, type CourtDocxFailure, failure, unverifiable } from "./findings";
import { countWordsOfPaper, type MeasuredParagraph } from "./measure";

/** A signature block with its statement lies within the last paragraphs. */
const STATEMENT_PARAGRAPHS = 40;
const CERTIFICATE_PARAGRAPHS = 6;

type LengthFindings = { failures: CourtDocxFailure[]; deferred: LengthLimit[] };

/** The length limits of the paper, and the statement of its words that the court wants. */
export function checkLength(
  paragraphs: readonly MeasuredParagraph[],
  noteWords: ReadonlyMap<string, number>,
  check: CourtCheck,
): LengthFindings {
  const { record, title } = check;
  const { limits, advisory } = effectiveLimitsFor(record, title);
  const form = wordStatementForm(record);
  const statement =
    form === "signature-block" ? parseWordStatement(joined(paragraphs.slice(-STATEMENT_PARAGRAPHS), "\n")) : {};
  const stated = limits.filter(({ words }) => words !== null && words === statement.limit);
  const checkStated = (limit: LengthLimit, count: number): CourtDocxFailure[] => {
    const { words, basis } = limit;
    if (!basis.toLowerCase().includes("words")) return [];
    if (form === "certificate") return checkCertificate(words, count, paragraphs, check);
    return form === "signature-block" && words !== null
      ? checkStatement({ ...limit, words }, count, statement, check)
      : [];
  };
  const findings = (stated.length > 0 ? stated : limits).map((limit): LengthFindings => {
    const count = countWordsOfPaper(paragraphs, noteWords, limit.excludes);
    const length = checkLimit(limit, count, check);
    return { failures: [...length.failures, ...checkStated(limit, count)], deferred: length.deferred };
  });
  const failures = findings.flatMap((each) => each.failures);
  return {
    failures: advisory ? failures.map(toBeConfirmed) : failures,
    deferred: findings.flatMap(({ deferred }) => deferred).sort((a, b) => (a.pages ?? 0) - (b.pages ?? 0)),
  };
}

function checkLimit(limit: LengthLimit, count: number, { record }: CourtCheck): LengthFindings {
  const { document: label, pages, words } = limit;
  const basis = limit.basis.toLowerCase();
  const found = (each: CourtDocxFailure) => ({ failures: [each], deferred: [] });
  const nothing = { failures: [], deferred: [] };
  const deferred = { failures: [], deferred: [limit] };

  if (basis.startsWith("words")) {
    if (words === null) return found(unverifiable("length", `The word limit for this ${label} can't be checked.`));
    const rule = limit.quote ?? ruleName(record, "the court's rule");
    const message = `This ${label} has ${fmt(count)} words; the limit is ${fmt(words)} (${rule}).`;
    return count > words ? found(failure("length", message)) : nothing;
  }
  if (basis === "pages-or-words") {
    if (words !== null && count <= words) return nothing;
    if (pages !== null) return deferred;
    const message =
      words === null
        ? `The length limit for this ${label} can't be checked.`
        : `This ${label} is over the limit — ${fmt(count)} words of ${fmt(words)}.`;
    return found(unverifiable("length", message));
  }
  if (basis === "pages") {
    if (pages !== null) return deferred;
    return found(unverifiable("length", `The page count for this ${label} couldn't be measured.`));
  }
  return found(unverifiable("length", `This ${label}'s length rule ("${limit.basis}") can't be checked mechanically.`));
}

function checkStatement(
  limit: LengthLimit & { words: number },
  count: number,
  stated: WordStatement,
  check: CourtCheck,
): CourtDocxFailure[] {
  const { document: label, words } = limit;
  if (stated.limit === undefined || stated.count === undefined) {
    const wanted = "the signature block to state the word limit and the number of words in the filing";
    return [failure("certificate", `${certificateRule(check)} requires ${wanted}.`)];
  }
  const messages: string[] = [];
  if (stated.limit !== words) {
    const statedLimit = `The signature block states a ${fmt(stated.limit)}-word limit`;
    messages.push(`${statedLimit}; this ${label}'s limit is ${fmt(words)}.`);
  }
  return [...messages, ...wrongCount("signature block", "filing", stated.count, count, words)].map((message) =>
    failure("certificate", message),
  );
}

/** What it says of the paper is true or not, also where the court's limit isn't known (`words` is null). */
function checkCertificate(
  words: number | null,
  count: number,
  paragraphs: readonly MeasuredParagraph[],
  check: CourtCheck,
): CourtDocxFailure[] {
  // A table of contents names it too, and the certificate of service may.
  const heads = paragraphs.findLastIndex(({ text }) => /^\W*certificate of compliance/i.test(text));
  const start = heads >= 0 ? heads : paragraphs.findIndex(({ text }) => /certificate of compliance/i.test(text));
  if (start === -1) {
    if (words === null) return [];
    return [failure("certificate", `${certificateRule(check)} requires a certificate of compliance.`)];
  }
  const text = joined(paragraphs.slice(start, start + CERTIFICATE_PARAGRAPHS), " ");
  const { font, sizePt } = check.render;
  const messages: string[] = [];
  const [, face = "", size] = /\b((?:[A-Z][A-Za-z]+ ){0,3}[A-Z][A-Za-z]+),?\s+(\d{1,2})[- ]point/.exec(text) ?? [];
  if (size && (!face.toLowerCase().includes(font.toLowerCase()) || Number(size) !== sizePt)) {
    messages.push(`The certificate says ${face} ${size}-point, but the document is ${font} ${sizePt}-point.`);
  }
  const stated = /(?<![\d,])(\d[\d,]*)\s+words\b/i.exec(text)?.[1];
  if (stated) {
    messages.push(...wrongCount("certificate", "document", Number(stated.replaceAll(",", "")), count, words));
  }
  return messages.map((message) => failure("certificate", message));
}

function wrongCount(place: string, paper: string, stated: number, count: number, words: number | null): string[] {
  return [
    ...(stated < count ? [`The ${place} states ${fmt(stated)} words; the ${paper} has ${fmt(count)}.`] : []),
    ...(words !== null && stated > words
      ? [`The ${place} states ${fmt(stated)} words, over the ${fmt(words)}-word limit.`]
      : []),
  ];
}

function toBeConfirmed(each: CourtDocxFailure): CourtDocxFailure {
  const { requirement, message } = each;
  if (requirement !== "length" && !/\bword/i.test(message)) return each;
  const question = "(Which limit applies to this paper couldn't be told from its title — confirm it.)";
  return unverifiable(requirement, `${message} ${question}`);
}

function certificateRule({ record }: CourtCheck): string {
  return record.certificateOfCompliance?.rule?.display ?? ruleName(record, "the court's rule");
}

function joined(paragraphs: readonly MeasuredParagraph[], separator: string): string {
  return paragraphs.map(({ text }) => text).join(separator);
}

function fmt(count: number): string {
  return count.toLocaleString("en-US");
}
