/** The courts that turn some filings away as PDFs, and what to say before one is downloaded so. */
import {
  COURT_MATCHERS,
  FILING_FILE_FORMAT_RULES,
  type FilingFileFormatRule,
  type FilingKind,
  filingKindLabel,
} from "../../../shared/legal/courts/word-only-filings";
import { filingDocKind } from "./filing-kind";

/**
 * captionHead is null when there is no caption text to go by; the matter's court then decides
 * alone.
 */
export type Forum = { courtSystem: string; jurisdiction: string; court: string; captionHead: string | null };
export type WordOnlyNotice = {
  rule: FilingFileFormatRule;
  kind: FilingKind;
  headline: string;
  detail: string;
  afterDownload: string;
  source: string;
};

/**
 * Counted in raw characters, before the whitespace is folded. A court named further down, say in a
 * citation, can't be taken for the caption's.
 */
const CAPTION_HEAD = 1500;
const CAPTION_COURT_RE =
  /\b(?:supreme court|superior court|family court|court of common pleas|court of chancery|chancery court|chancery division|district court|court of appeals?|justice of the peace court|circuit court|county court|bankruptcy court)\b/i;

/**
 * Only the jurisdiction is trimmed and lowercased, so the code has to be given in lower case: " DE
 * " matches "de".
 */
export const isJurisdiction = (jurisdiction: string, code: string): boolean =>
  jurisdiction.trim().toLowerCase() === code;

/** Whether the caption is worth reading. */
export const mayHaveFileFormatRule = (jurisdiction = ""): boolean =>
  !jurisdiction.trim() || FILING_FILE_FORMAT_RULES.some((rule) => isJurisdiction(jurisdiction, rule.jurisdiction));

/** A caption that names a court outweighs what the matter says. */
export function fileFormatRuleForForum(forum: Forum): FilingFileFormatRule | undefined {
  const { courtSystem, jurisdiction, court, captionHead } = forum;
  if (courtSystem === "federal" || courtSystem === "arbitration") return undefined;
  const head = captionHead?.slice(0, CAPTION_HEAD) ?? "";
  // Takes the first court named. Whitespace is folded because a caption may break the line inside
  // "COURT OF CHANCERY", while the pattern expects single spaces.
  const phrase = CAPTION_COURT_RE.exec(head.replace(/\s+/g, " "))?.[0];
  return FILING_FILE_FORMAT_RULES.find((rule) => {
    const state = COURT_MATCHERS.find(({ id }) => id === rule.id)?.statePattern;
    // The state is proven either by the matter's jurisdiction or by the text itself. A rule
    // without a matcher has only the jurisdiction to go by.
    const isIn = (text: string) => isJurisdiction(jurisdiction, rule.jurisdiction) || Boolean(state?.test(text));
    // The court is tested on the phrase alone but the state on the whole head, since the phrase
    // never holds the state: "COURT OF CHANCERY" is matched first, then "DELAWARE" is found around
    // it. Once a phrase is found, the matter's court is no longer consulted.
    return phrase ? rule.captionPattern.test(phrase) && isIn(head) : rule.courtNamePattern.test(court) && isIn(court);
  });
}

export function wordRequiredNotice(title: string, forum: Forum): WordOnlyNotice | undefined {
  const kind = filingDocKind(title);
  const rule = kind && fileFormatRuleForForum(forum);
  // A matching court isn't enough: its rule must also list this kind of paper.
  if (!kind || !rule?.editableWord.includes(kind)) return undefined;
  const { shortName, rejectedBy, basis, source } = rule;
  const [one, many] = [filingKindLabel(kind, false), filingKindLabel(kind)];
  // Prefers the authority for this kind of paper, then the first one listed; with an empty list
  // the notice cites the title of the rule's source.
  const lead = basis.find((entry) => entry.kind === kind) ?? basis[0];
  return {
    rule,
    kind,
    headline: `${shortName} requires ${many} in Word (.docx).`,
    detail: `Download the Word file to file it — ${rejectedBy} rejects a ${one} filed as a PDF.`,
    afterDownload: `File this Word file as it is — ${shortName.replace(/^The /, "the ")} takes ${many} only in Word, not PDF.`,
    source: lead?.cite ?? source.title,
  };
}
