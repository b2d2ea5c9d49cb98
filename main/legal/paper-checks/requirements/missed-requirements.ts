/** Holds a finished paper to the requirements of its kind and of its court. */
import { briefContentsFindings } from "../../../../shared/legal/court-rules/brief-findings";
import type { CourtFontRule } from "../../../../shared/legal/court-rules/font-rule";
import type { CourtFormatRecord } from "../../../../shared/legal/court-rules/record";
import { captionCourtText } from "../../../../shared/legal/courts/caption-court";
import { mergeCourtIndex } from "../../../../shared/legal/courts/court-index";
import { courtIdFor } from "../../../../shared/legal/courts/identify-court";
import { isLetterOrMemo } from "../../court/letter-or-memo";
import type { DocxFont } from "../../word/docx-details";
import { namesInMatter } from "../record/cited-sources";
import type { RequirementContext, RequirementFailure } from "../types";
import { type CourtRow, courtRequirementRows } from "./court-requirements";
import { classifyDeliverable } from "./paper-kind";
import { REQUIREMENT_ROWS } from "./required-phrases";
import type { RequirementRow } from "./requirement-row";

/** `text` is the paper's units joined by line feeds. Only few papers need to know what else lies in the matter. */
export async function findMissedRequirements(
  text: string,
  context: RequirementContext,
  sourceNames = () => namesInMatter(context.root),
): Promise<RequirementFailure[]> {
  // Phrases and patterns are written in lower case and need this copy; the caption and the paper's
  // kind are read from the text as it stands.
  const lower = text.toLowerCase();
  const docType = classifyDeliverable(context.fileName, text);
  // The kind is compared before `isMissed` runs, so the names in the matter are not asked for on
  // behalf of a row that doesn't apply.
  const missed = REQUIREMENT_ROWS.filter(
    (row) => (row.docType === "any" || row.docType === docType) && isMissed(row, lower, sourceNames),
  ).map(({ id, severity, message, label }) => ({ id, severity, message, label }));

  // Made once for the paper, so that its caption is read once and not for each row.
  const governs = courtTest(text, lower, context.courtFormats);
  // `add` returns the set, which is truthy: the filter below records a new signature and lets its
  // finding through in one step.
  const known = new Set<string>();
  const ofCourts = courtRequirementRows(context.courtFormats)
    .filter(governs)
    .flatMap((row) => courtFailures(row, text, lower, context.docxFont))
    // Courts that share a rule share the finding.
    .filter(({ signature }) => !known.has(signature) && known.add(signature));
  // The signature serves the comparison above and is dropped here. Findings of a court are all of
  // high severity.
  return [...missed, ...ofCourts.map(({ signature: _, ...failure }) => ({ ...failure, severity: "high" as const }))];
}

/**
 * A row whose conditions don't hold counts as met. `sourceNames` is called just for rows with a
 * `whenSource`.
 */
function isMissed(
  { phrases, isBanned, whenSource, whenText }: RequirementRow,
  text: string,
  sourceNames: () => readonly string[],
) {
  // Names are tested as they come, not lower-cased, so a `whenSource` pattern has to ignore case
  // itself.
  if (whenSource && !sourceNames().some((name) => whenSource.test(name))) return false;
  if (whenText && !whenText(text)) return false;
  // Covers both sorts of row: a banned phrase that is found gives true === true, a required one
  // that is absent gives false === false, and both are missed.
  return phrases.some((phrase) => text.includes(phrase)) === Boolean(isBanned);
}

/** A paper that cites a court's rules early on is taken for one of that court's, unless its caption says otherwise. */
const HEAD_CHARS = 2500;
/**
 * Room to read a citation to its end when it begins just before the limit; one that begins at or
 * after 2500 doesn't count.
 */
const TRIGGER_CHARS = 300;

/**
 * The caption decides first, by the court's id, or by the row's pattern if no id is found. Without
 * a caption the head of the paper is searched, unless it is a letter or memo, which no court
 * governs.
 */
function courtTest(text: string, lower: string, records: readonly CourtFormatRecord[]): (row: CourtRow) => boolean {
  const captionCourt = captionCourtText(text);
  if (captionCourt !== undefined) {
    const live = records.map(({ id, court, jurisdiction, level }) => ({ id, court, jurisdiction, level: level ?? "" }));
    const courtId = courtIdFor({ captionCourt }, mergeCourtIndex(live));
    if (courtId) return ({ court }) => court.ids.includes(courtId);
    return ({ court }) => new RegExp(court.trigger, "i").test(captionCourt);
  }
  const head = lower.slice(0, HEAD_CHARS + TRIGGER_CHARS);
  if (isLetterOrMemo(head)) return () => false;
  return ({ court }) => (new RegExp(court.trigger, "i").exec(head)?.index ?? HEAD_CHARS) < HEAD_CHARS;
}

type CourtFailure = Omit<RequirementFailure, "severity"> & { signature: string };

/**
 * Signatures leave out the row's id, so two courts with the same list or the same font rule give
 * equal ones and the caller keeps the first.
 */
function courtFailures(row: CourtRow, text: string, lower: string, file: DocxFont | undefined): CourtFailure[] {
  const { id, label, message, check } = row;
  switch (check.kind) {
    case "contents":
      return briefContentsFindings(text, check.briefs);
    case "certificate": {
      const signature = `certificate:${check.banned.join("|")}`;
      return check.banned.some((phrase) => isStated(lower, phrase)) ? [{ id, label, message, signature }] : [];
    }
    case "font": {
      // Without font details nothing is reported; details that lack a name or size do fail.
      if (!file || isAllowed(check.font, file)) return [];
      const { allowed, anyFace, minSizePt, maxSizePt } = check.font;
      const signature = `font:${JSON.stringify([allowed, anyFace, minSizePt, maxSizePt])}`;
      // A missing size is left out of the sentence, which then gives the name alone.
      const found = file.name ? `this file is ${[file.name, file.sizePt].filter(Boolean).join(" ")}` : UNREADABLE_FONT;
      return [{ id, label: `${label} — ${found}`, message, signature }];
    }
  }
}

const UNREADABLE_FONT = "this file's font couldn't be read";

function isAllowed(
  { allowed, anyFace, minSizePt, maxSizePt, monospacedMinSizePt }: CourtFontRule,
  file: DocxFont,
): boolean {
  const { sizePt } = file;
  const name = file.name?.toLowerCase();
  // A font that can't be named or measured is not allowed. The upper limit counts only where the
  // rule has one.
  if (!name || sizePt === undefined || (maxSizePt && sizePt > maxSizePt)) return false;
  // A face's own monospaced minimum goes before the general one; with neither, any size will do.
  if (anyFace) return sizePt >= (monospacedMinSizePt?.[name] ?? minSizePt ?? 0);
  // The whole name has to be equal: "arial narrow" is not "arial".
  return allowed.some((face) => face.font === name && sizePt >= face.minSizePt);
}

const SPEAKS_OF_TYPE = /\b(?:fonts?|typefaces?|point)\b/;
const NEAR_CHARS = 100;

/** Papers go by courier, and secretarial work holds a face's name: a face counts where the talk is of type. */
function isStated(text: string, phrase: string): boolean {
  // A size such as "12-point" speaks of type by itself; a face needs a word of type nearby.
  const isSize = /^\d/.test(phrase);
  for (let at = text.indexOf(phrase); at >= 0; at = text.indexOf(phrase, at + phrase.length)) {
    const end = at + phrase.length;
    // The phrase has to stand alone: in "2012 points" the "12 point" follows a digit and is passed
    // over. At the start of the text `charAt(-1)` is empty, which counts as a border.
    if (/[a-z\d]/.test(text.charAt(at - 1)) || /[a-z\d]/.test(text.charAt(end))) continue;
    // `Math.max` is needed because a negative start would make `slice` count from the end of the
    // text.
    if (isSize || SPEAKS_OF_TYPE.test(text.slice(Math.max(0, at - NEAR_CHARS), end + NEAR_CHARS))) return true;
  }
  return false;
}
