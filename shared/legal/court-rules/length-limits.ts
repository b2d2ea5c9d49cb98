/** Finds the length limits of a court's record that bind a paper of which only the title is known. */
import { QUALIFIERS } from "./length-limit-qualifiers";
import { expandAlternatives, type PaperRole, rolesOfPhrase } from "./paper-roles";
import type { CourtFormatRecord, LengthLimit } from "./record";
import { before } from "./spacing-papers";

const DOC_TERMS = [
  "initial brief",
  "answer brief",
  "reply brief",
  "cross-appeal",
  "statement of material facts",
  "summary of the argument",
  "notice of supplemental authority",
  "reconsideration",
  "rehearing",
  "objection",
  "memorandum",
  "petition",
  "response",
  "motion",
  "brief",
  "reply",
  "discovery",
];

/** Papers that are no briefs or motions, though their titles go on to name one. */
const OTHER_PAPERS = /\b(?:order|judgment|declaration|affidavit|certificate of service|stipulation|subpoena|summons)\b/;

/** A motion and its memorandum of law share one limit. */
const ROLE_ALSO: Partial<Record<PaperRole, PaperRole>> = {
  motion: "supporting-memorandum",
  "supporting-memorandum": "motion",
};

type LimitRules = Pick<CourtFormatRecord, "limits" | "noLengthLimit">;

/** What both readings agree on; failing that the broad one, which then has to be confirmed. */
export function effectiveLimitsFor(
  record: LimitRules,
  title: string,
): { limits: LengthLimit[] /** The title doesn't tell which of them applies. */; advisory: boolean } {
  const broad = broadLimitsFor(record, title);
  const precise = limitsFor(record, title);
  const agreed = broad.filter((limit) => precise.includes(limit));
  return agreed.length > 0 ? { limits: agreed, advisory: false } : { limits: broad, advisory: broad.length > 0 };
}

/** The limits that share a paper's name with the title. */
export function broadLimitsFor(record: LimitRules, title: string): LengthLimit[] {
  const terms = documentTermsOf(title);
  if (terms.length === 0 || isExempt(record, title)) return [];
  return record.limits.filter((limit) => termsIn(limit.document).some((term) => terms.includes(term)));
}

/** The limits whose papers play the title's part in the case, the most specific ones. */
export function limitsFor(record: LimitRules, title: string): LengthLimit[] {
  const roles = rolesOfPhrase(title, "title");
  if (roles.size === 0 || isExempt(record, title)) return [];
  const lower = title.toLowerCase().trim();
  const namesNoSubject = headOf(lower).length === lower.length;
  for (const role of Array.from(roles)) roles.add(ROLE_ALSO[role] ?? role);

  const fitting = record.limits.flatMap((limit) => {
    const words = limit.document.toLowerCase().replace(/\s+/g, " ");
    if (!limitRoles(words).some((role) => roles.has(role))) return [];
    // What a parenthesis adds is context; the pinpoint of a rule, as in "12(b)", is not.
    const qualifying = words.replace(/(?<!\d)\([^()]*\)/g, " ");
    const qualifiers = QUALIFIERS.filter((qualifier) => qualifier.limit.test(qualifying));
    const named = qualifiers.filter((qualifier) => qualifier.title.test(lower));
    const isMet = qualifiers.every(
      (qualifier) => named.includes(qualifier) || (qualifier.isMetWithoutSubject && namesNoSubject),
    );
    return isMet ? [{ limit, named: named.length }] : [];
  });
  const most = Math.max(...fitting.map(({ named }) => named));
  return fitting.filter(({ named }) => named === most).map(({ limit }) => limit);
}

function limitRoles(words: string): PaperRole[] {
  const papers = before(words.replace(/[()]/g, " "), / — /).replace(/ +/g, " ");
  return expandAlternatives(papers).flatMap((paper) => [...rolesOfPhrase(paper, "limit")]);
}

/** The names of papers that a text holds. */
export function termsIn(text: string): string[] {
  const lower = text.toLowerCase();
  return DOC_TERMS.filter((term) => lower.includes(term));
}

/** The names that tell what the paper itself is, not what it speaks of. */
export function documentTermsOf(title: string): string[] {
  const lower = title.toLowerCase();
  const terms = termsIn(lower);
  const firstTerm = Math.min(...terms.map((term) => lower.indexOf(term)));
  const otherPaper = lower.search(OTHER_PAPERS);
  if (otherPaper !== -1 && otherPaper < firstTerm) return [];
  const own = termsIn(headOf(lower));
  return own.length > 0 ? own : terms;
}

function headOf(title: string): string {
  return before(title, /\s(?:for|to|in support of|in opposition to|regarding|re:?|concerning)\s/);
}

function isExempt({ noLengthLimit }: LimitRules, title: string): boolean {
  const own = documentTermsOf(title);
  const all = termsIn(title);
  return noLengthLimit.some(({ document }) => {
    const terms = termsIn(document);
    return terms.some((term) => own.includes(term)) && terms.every((term) => all.includes(term));
  });
}

export type WordStatement = { limit?: number; count?: number };

/** Reads what a signature block states of the word limit and the paper's number of words. */
export function parseWordStatement(text: string): WordStatement {
  const limit = numberIn(/word limit\D{0,40}?(\d[\d,]*)/i.exec(text));
  const count = numberIn(
    /(?:words in th(?:is|e) (?:filing|motion|brief|letter|document)|number of words)\D{0,60}?(\d[\d,]*)/i.exec(text),
  );
  return { ...(limit !== undefined && { limit }), ...(count !== undefined && { count }) };
}

function numberIn(match: RegExpExecArray | null): number | undefined {
  return match?.[1] === undefined ? undefined : Number(match[1].replaceAll(",", ""));
}
