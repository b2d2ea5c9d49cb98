/** What the checks of a draft's layout found, in words for the user and for the assistant that mends it. */
import type { FunctionReturnType } from "convex/server";
import type { api } from "../../../backend/_generated/api";
import { SAVE_AS_NEW_VERSION } from "../../../shared/chats/draft-phrases";
import type { ChipTone } from "./report-chip";

/**
 * Derived from the backend query, so a change to what it returns shows up here as a type error.
 * Null is taken out of the type; `qualityChip` accepts it separately and reads it as not checked
 * yet.
 */
export type DocQuality = NonNullable<FunctionReturnType<typeof api.docQuality.getForDocument>>;

/**
 * Two sorts of id share this table: the rules of the lint verdict and, in camel case, the scores
 * of the page's look. `label` stands in the modal's list, while `phrase` has to read on after
 * "fix" in the reformat request. An id without an entry is shown as it stands.
 */
const CHECKS: Record<string, { label: string; phrase: string }> = {
  "filing-caption": {
    label: "Court caption",
    phrase: "the court caption (caption block first, before any body text)",
  },
  "heading-scale": { label: "Heading size", phrase: "heading sizes" },
  attribution: { label: "Signature attribution", phrase: "the signature attribution" },
  "body-sanity": { label: "Document body", phrase: "the document body layout" },
  "court-format": { label: "The court's formatting rules", phrase: "what the court's formatting rules ask for" },
  "outside-links": { label: "Content from elsewhere", phrase: "the content that it loads from elsewhere" },
  comments: { label: "Comments in Word", phrase: "the comments in it (leave them out)" },
  "hidden-words": { label: "Hidden words", phrase: "the hidden words in it (leave them out)" },
  titleScale: { label: "Title size", phrase: "the title size" },
  captionPlacement: { label: "Caption placement", phrase: "caption placement (court caption block first)" },
  margins: { label: "Margins", phrase: "the margins" },
  whitespace: { label: "Spacing and whitespace", phrase: "spacing and whitespace" },
  overallProfessional: { label: "Overall page appearance", phrase: "overall page-one appearance" },
};
/**
 * These strings are both field names on the vision verdict and keys of `CHECKS`. `as const` keeps
 * them as literals, so that `reviewOf` can index the verdict with them; a new score belongs in
 * both places.
 */
const SCORES = ["titleScale", "captionPlacement", "margins", "whitespace", "overallProfessional"] as const;

/** Its findings are sentences already. */
const IN_WORDS = "court-format";
/**
 * Keys join a rule and its finding with a slash, so the same finding can read differently under
 * two rules, as "not-shown" does for comments and for hidden words.
 */
const LINT_FINDING_WORDS: Record<string, string> = {
  "filing-caption/missing-court-line":
    "The caption has no court line — the court's full name at the top of the first page.",
  "filing-caption/missing-case-number": 'The caption has no case-number line (for example "Case No." or "C.A. No.").',
  "filing-caption/caption-after-body": "The caption isn't at the top of the first page.",
  "heading-scale/filing-carries-display-title": "The filing opens with a large display title instead of the caption.",
  "heading-scale/title-style-exceeds-16pt": "The title is set larger than 16 pt.",
  "attribution/personal-name-signature-without-for-signature":
    "It's signed with a name you didn't ask me to sign it with — the signature stays a placeholder until you approve one.",
  "outside-links/loads-from-elsewhere":
    "When it is opened, it loads a picture or template from elsewhere, or runs something.",
  "comments/not-shown":
    "It has comments, which aren't shown here. Whoever you send the file to can read them: delete them in Word first.",
  "hidden-words/not-shown":
    "It has words that aren't shown here, such as a hidden sheet or a note on a cell. Whoever you send the file to can find them.",
  "body-sanity/no-sections": "The document has no body.",
  "body-sanity/empty-body": "The document body is empty.",
  "body-sanity/wrong-kind": "The file is not of the kind that its name says, and won't open.",
  "body-sanity/oversized-section": "One section is far longer than any real section — likely a drafting error.",
};

/**
 * Returns undefined for a finding without a sentence, and the caller supplies the fallback:
 * "heading-scale" with "tiny-font" has no entry, so `reviewOf` writes "heading-scale: tiny-font".
 */
export const lintFindingWords = (rule: string, finding: string): string | undefined =>
  rule === IN_WORDS ? finding : LINT_FINDING_WORDS[`${rule}/${finding}`];

/**
 * Duplicates are dropped after the translation, so two ids with the same wording would also merge,
 * and the first one keeps its place. For example, margins, margins and an unknown "x" give
 * "Margins" and "x" as labels.
 */
const named = (ids: readonly string[], part: "label" | "phrase"): string[] => [
  ...new Set(ids.map((id) => CHECKS[id]?.[part] ?? id)),
];
/**
 * The modal uses these labels as React keys, which relies on `named` returning each one once.
 */
export const checkLabels = (ids: readonly string[]): string[] => named(ids, "label");

/** Only the signature is in doubt: a question of who signs, not of layout. */
export const isSignatureOnly = (failed: readonly string[]): boolean =>
  failed.length > 0 && failed.every((id) => id === "attribution");

/**
 * What the chip shows for one state. `isOpen` is set on the amber state alone, and `busy` on the
 * two states that wait for a result.
 */
export type QualityChip = {
  tone: ChipTone;
  busy?: true;
  text: string;
  short: string;
  tip: string;
  /** The verdict can be reviewed. */
  isOpen?: true;
};

/**
 * The first matching state wins, so the order of the tests carries the meaning: being reformatted,
 * not checked yet, reformat requested, flagged, edited since, and finally green. Moving a branch
 * changes what the user is told when several hold at once.
 */
export function qualityChip(quality: DocQuality | null): QualityChip {
  // Comes before any verdict is read, because the flag that led to the reformatting may still be
  // on the record.
  if (quality?.healing) {
    return {
      tone: "grey",
      busy: true,
      text: "Formatting it properly…",
      short: "Formatting…",
      tip: "The formatting review flagged this render — it's being reformatted properly now; the new verdict appears here shortly.",
    };
  }
  const vision = quality?.visionVerdict?.status;
  // One finished check is enough to go on: a lint verdict, or a vision status of pass or fail. Any
  // other vision status counts as no result yet, and so does a null record.
  if (!quality?.lintVerdict && vision !== "pass" && vision !== "fail") {
    return {
      tone: "grey",
      busy: true,
      text: "Checking formatting…",
      short: "Checking…",
      tip: "Automatic formatting review is running — the verdict appears here in about a minute.",
    };
  }
  // Compared with false strictly, so that a missing lint verdict isn't taken for a failed one.
  const isFlagged = quality?.lintVerdict?.pass === false || vision === "fail";
  const human = quality?.humanVerdict?.status;
  // A request to reformat counts only while something is flagged. Once the checks pass, an old
  // request on the record no longer holds the chip back from green.
  if (isFlagged && human === "reformat_requested") {
    return {
      tone: "grey",
      text: "Reformat requested",
      short: "Reformatting",
      tip: "You asked Tolvo to reformat this document — the new version gets a fresh formatting verdict when it lands.",
    };
  }
  if (isFlagged && human !== "accepted") {
    // The failed look of the page joins the list under a name of its own, which also keeps
    // `isSignatureOnly` from being true. "attribution" alone reads as a signature matter;
    // "attribution" with "page appearance" reads as formatting.
    const failed = [...failedRules(quality), ...(vision === "fail" ? ["page appearance"] : [])];
    return {
      tone: "amber",
      text: isSignatureOnly(failed) ? "Signature needs review" : "Formatting needs review",
      short: "Review",
      tip: `Automatic formatting checks flagged: ${failed.join(", ")}. Review the document's layout before sending.`,
      isOpen: true,
    };
  }
  // Reached when nothing is flagged or the user has accepted the flag, so an open flag takes
  // precedence over later edits.
  if (quality?.isEditedSince) {
    return {
      tone: "grey",
      text: "Formatting: edited since its check",
      short: "Edited",
      tip: "The formatting was checked before these edits. It is checked again when you save them.",
    };
  }
  // Green covers two cases, told apart in the tip: the checks passed, or they flagged something
  // and the user accepted it. The look of page one is mentioned only if the vision check passed,
  // since lint alone can lead here.
  return {
    tone: "green",
    text: "Formatting checked ✓",
    // Nobody has checked its words.
    short: "Formatting ✓",
    tip: isFlagged
      ? "Formatting approved by you — the automatic flag is overridden."
      : `Automatic formatting checks passed (${vision === "pass" ? "layout and the look of page one" : "layout"}). Its words were not part of this check.`,
  };
}

/**
 * Gives an empty list for a null record or a missing lint verdict, so callers can spread it
 * without a test.
 */
const failedRules = (quality: DocQuality | null): string[] =>
  (quality?.lintVerdict?.rules ?? []).filter(({ pass }) => !pass).map(({ rule }) => rule);

/** What the review asks about: the checks that failed, and what they found. */
export function reviewOf(quality: DocQuality): { failed: string[]; findings: string[] } {
  const { lintVerdict, visionVerdict } = quality;
  // A failed rule without a detail yields no finding here, yet its id still appears in `failed`.
  // The modal can therefore list a check and have nothing more to say about it.
  const findings = (lintVerdict?.rules ?? []).flatMap(({ rule, pass, detail }) =>
    pass || !detail ? [] : [lintFindingWords(rule, detail) ?? `${rule}: ${detail}`],
  );
  if (visionVerdict?.status === "fail" && visionVerdict.reason) findings.push(`On the page: ${visionVerdict.reason}`);
  const scores = SCORES.filter((score) => visionVerdict?.[score] === "fail");
  return { failed: [...failedRules(quality), ...scores], findings };
}

export function buildReformatAsk(filename: string, failed: readonly string[], findings: readonly string[]): string {
  // With no failed checks the join is empty, and the fallback keeps the sentence whole: "fix the
  // page formatting".
  const fixes = named(failed, "phrase").join(", ") || "the page formatting";
  // Findings are mostly sentences with their own full stop. The last one is stripped before the
  // closing stop is added, so "A." and "B." become "A.; B." and not "A.; B..".
  const detail = findings.length > 0 ? ` What the checks found: ${findings.join("; ").replace(/\.$/, "")}.` : "";
  return `Reformat ${filename}: fix ${fixes}.${detail} Set it anew in the firm's house style, or a court paper in its court's format, keep every word of the content identical — formatting only — and ${SAVE_AS_NEW_VERSION}`;
}

/**
 * Asks for the name to be replaced and nothing else, so it takes no list of failed checks. The
 * placeholder is spelled as the review modal shows it to the user.
 */
export const buildAttributionAsk = (filename: string): string =>
  `In ${filename}, the signature / FROM line carries a personal name that was not explicitly requested. Replace that name with the [ATTORNEY NAME] placeholder (and "[FIRM]" if the firm is named there), leave every other word identical, and ${SAVE_AS_NEW_VERSION}`;
