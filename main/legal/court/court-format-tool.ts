/**
 * The assistant's tool that looks up how a court wants its papers: typeface, size, spacing, margins, and limits of
 * pages or words.
 */
import { z } from "zod";
import { briefContentsForDrafting } from "../../../shared/legal/court-rules/brief-contents";
import { builderRecordRelPath, toBuilderRecord } from "../../../shared/legal/court-rules/builder-record";
import { renderWithPreference } from "../../../shared/legal/court-rules/choose-typeface";
import {
  type CourtFileFormats,
  fileFormatRuleForCourtId,
  toolFileFormatsForCourt,
} from "../../../shared/legal/court-rules/file-format-advice";
import {
  type CourtFormatHost,
  listRecords,
  type NotCarried,
  resolveCourt,
} from "../../../shared/legal/court-rules/get-court-rules";
import { courtNotReadyNotice, noticeFor } from "../../../shared/legal/court-rules/missing-rules";
import {
  COURT_ID,
  type CourtFormatRecord,
  canonicalCourtId,
  jurisdictionOf,
  ruleName,
} from "../../../shared/legal/court-rules/record";
import { spacingByPaper } from "../../../shared/legal/court-rules/spacing";
import { courtIndexEntry } from "../../../shared/legal/courts/court-index";
import { errorCode } from "../../../shared/reports";
import { expectedToolFailure } from "../../agent/failure-marks";
import { buildTool } from "../../agent/tool";
import { writeFileInRoot } from "../../workspace/safe-paths";
import { COURT_DESCRIPTION, COURT_FORMAT_PROMPT } from "./court-format-prompt";

/**
 * The caps apply to what the assistant is shown. The record itself and the builders' copy are made
 * without them.
 */
const LIMITS_CAP = 12;
const UNRESOLVED_CAP = 8;
const COURT_NOTE_MAX_CHARS = 12_000;
const TIMEOUT_MS = 30_000;

/**
 * Used twice in an answer, as limitsNote and inside next, so that an empty list is not read as the
 * absence of a limit.
 */
const LIMITS_NOT_CARRIED_NOTE =
  "No page or word limit is carried for this court. That is NOT a statement that none applies — limits may be set by local rule or administrative order the registry does not hold (Florida trial courts: each circuit's administrative orders). Tell the user the limit was not available and must be confirmed before filing; never say there is no limit.";

/** The builders make no captioned paper without a court's format. */
const HOUSE_STYLE =
  'Put "court_format": "custom", "font": "Times New Roman" and "font_size": 12 in the builder spec: that is the house style.';

const input = z.object({
  court: z
    .string()
    .regex(COURT_ID, "A registry court id like us-district-flsd, us-cir11, fl-dca — or a preset name.")
    .optional()
    .describe(COURT_DESCRIPTION),
  jurisdiction: z
    .string()
    .toLowerCase()
    .regex(/^[a-z]{2}$/)
    .optional()
    .describe(
      'Two-letter code ("us" for federal courts, "fl" …). Required when `court` is omitted; inferred from the id otherwise.',
    ),
  level: z
    .enum(["trial", "intermediate-appellate", "supreme", "specialty"])
    .optional()
    .describe("With no `court`: narrow the listing to one level."),
  font: z
    .string()
    .max(60)
    .optional()
    .describe(
      'The typeface the attorney asked for on this filing, for example "Bookman Old Style". Used only where the court allows it; otherwise the firm\'s setting applies, then the default.',
    ),
  size: z
    .number()
    .min(8)
    .max(20)
    .optional()
    .describe(
      "A body point size larger than the court's minimum, when a calendar's or judge's standing order in `courtNote` sets one for the case, for example 13. Never to go below the court's minimum or above its `maxSizePt`.",
    ),
});

/**
 * The type after parsing, in which the jurisdiction is already in lower case.
 */
type CourtRequest = z.output<typeof input>;

export type CourtFormatDeps = CourtFormatHost & {
  /** The firm's typeface. */
  preferredFont?: () => Promise<string | null>;
};

/**
 * Resolves one court, or lists a jurisdiction's courts when none is named. For one court the
 * record passes through the choice of typeface and size, then into the builders' copy, and last
 * into the description, so all three agree on the same render values.
 */
export const createCourtFormatTool = (deps: CourtFormatDeps) =>
  buildTool({
    name: "courtFormat",
    userFacingName: () => "Resolve court format",
    // It leaves a copy of the rules in the workspace.
    isReadOnly: false,
    isConcurrencySafe: true,
    neverSkillGated: true,
    untrustedOutput: true,
    timeout: TIMEOUT_MS,
    prompt: () => COURT_FORMAT_PROMPT,
    inputSchema: () => input,
    async *call(request, { projectPath: root }) {
      // A listing returns here and leaves nothing in the workspace.
      if (!request.court) {
        const listing = await listRecords(deps, request.jurisdiction, request.level);
        // Only a failure is thrown. Any other listing is returned as it is, including one that
        // merely says which argument is wanting.
        if ("failure" in listing) throw expectedToolFailure(listing.failure);
        return listing;
      }
      yield { type: "research", stage: "searching", connector: "court-format" };
      const courtId = canonicalCourtId(request.court);
      // The caller's jurisdiction comes first, then the one read from the id, then "us". For
      // "xx-trial" with no jurisdiction this gives "xx".
      const jurisdiction = request.jurisdiction ?? jurisdictionOf(courtId) ?? "us";
      const resolution = await resolveCourt(deps, jurisdiction, courtId);
      // Without a record there is no typeface to choose and no copy to write, so the answer ends
      // here with advice instead.
      if ("notCarried" in resolution) return describeNotCarried(resolution);

      // A host without the look-up gives undefined, and a look-up that rejects is reported and
      // gives null. Either way the court's format is still answered.
      const firmFace = await deps.preferredFont?.().catch((error) => {
        deps.reportCaught("court-format-firm-font", nameOf(error));
        return null;
      });
      // The order of the list is the order of preference: this request, then the firm.
      const choice = renderWithPreference(resolution.record, [request.font, firmFace], request.size);
      // A new object, so the chosen font and size do not flow back into the record that was
      // resolved. Everything below must use this one, or the certificate text and the builders'
      // copy could name different fonts.
      const record = { ...resolution.record, render: choice.render };
      // Awaited before the description, whose instructions differ when the copy could not be
      // written.
      const builderRecord = await writeBuilderRecord(deps, root, record);
      return {
        ...describeRecord(record, fontChoice(record, choice, request)),
        builderRecord,
        ...(resolution.note && { note: resolution.note }),
        ...describeFiling(record, builderRecord !== null),
      };
    },
  });

function describeNotCarried(resolution: NotCarried) {
  // The name comes from the file format rules or else from the court index, and may stay undefined
  // if neither holds the court.
  const courtName = fileFormatRuleForCourtId(resolution.court)?.court ?? courtIndexEntry(resolution.court)?.court;
  const filingFileFormat = toolFileFormatsForCourt(resolution.court, courtName);
  const newCourt = noticeFor(resolution.court, courtName);
  // The house style goes first because it is what the builder needs; advice that does not exist
  // for this court drops out of the sentence.
  const next = [HOUSE_STYLE, filingFileFormat?.instruction, newCourt.tellUser].filter(Boolean).join(" ");
  return { ...resolution, ...(filingFileFormat && { filingFileFormat }), newCourt, next };
}

/**
 * Lays out the record for the assistant. Fields with nothing to say, such as a null maxSizePt or
 * an empty note, are left out and not sent as null. limitsCarried looks at the full list, so 15
 * limits give true and twelve entries.
 */
function describeRecord(record: CourtFormatRecord, font: object) {
  const byPaper = spacingByPaper(record);
  const { maxSizePt, note, briefContents, limits, staleDetail } = record;
  return {
    court_format: record.id,
    court: record.court,
    level: record.level,
    source: record.source,
    coverage: record.coverage,
    render: record.render,
    fontChoice: font,
    typeface: record.typeface,
    minSizePt: record.minSizePt,
    ...(maxSizePt !== null && { maxSizePt }),
    footnoteMinSizePt: record.footnoteMinSizePt,
    lineSpacing: record.lineSpacing,
    ...(byPaper && { lineSpacingByPaper: byPaper }),
    margins: record.margins,
    paperSize: record.paperSize,
    governingRule: record.governingRule,
    rules: record.rules.map(({ key, display, note: about }) => ({ key, display, ...(about && { note: about }) })),
    basis: record.basis,
    ...(note && { courtNote: note.slice(0, COURT_NOTE_MAX_CHARS) }),
    certificateOfCompliance: record.certificateOfCompliance,
    ...(briefContents?.length && { briefContents: briefContentsForDrafting(briefContents) }),
    limits: limits.slice(0, LIMITS_CAP),
    limitsCarried: limits.length > 0,
    ...(limits.length === 0 && { limitsNote: LIMITS_NOT_CARRIED_NOTE }),
    unresolved: record.unresolved.slice(0, UNRESOLVED_CAP),
    stale: record.stale,
    ...(staleDetail && { staleDetail }),
    effectiveFrom: record.effectiveFrom,
  };
}

/** What to keep to when the paper is filed, and what to do next. */
function describeFiling(record: CourtFormatRecord, hasBuilderRecord: boolean) {
  // Formats that state no coverage are treated as partial.
  const { id, court, render, limits, fileFormats, fileFormatsCoverage = "partial" } = record;
  // Undefined when the record brings no file formats of its own.
  const live = fileFormats && { entries: fileFormats, coverage: fileFormatsCoverage };
  const formats = toolFileFormatsForCourt(id, court, live);
  const newCourt = courtNotReadyNotice(record);
  // Starts with a space because it is set directly behind "builder spec" in the sentence below.
  // Without a copy the builder cannot look the court up by its id, so the assistant is told to
  // pass font and size itself.
  const withoutCopy = hasBuilderRecord
    ? ""
    : ' (the workspace copy could not be written — pass "custom" with the render font and size instead)';
  // The font and size named here are the chosen ones, already in the record. Parts that do not
  // apply are false or undefined and are filtered out before joining.
  const next = [
    `Put "court_format": "${id}" in the builder spec${withoutCopy}. Certify only what render says (${render.font} ${render.sizePt}-point) and cite ${ruleName(record, "the court's rule")} exactly.`,
    limits.length === 0 && LIMITS_NOT_CARRIED_NOTE,
    formats?.instruction,
    newCourt?.tellUser,
  ];
  return {
    ...(formats && { filingFileFormat: withoutCaution(formats) }),
    ...(newCourt && { newCourt }),
    next: next.filter(Boolean).join(" "),
  };
}

/** The caution is for a court whose typography could not be read. */
function withoutCaution({ typographyCaution: _, ...formats }: CourtFileFormats) {
  return formats;
}

/**
 * Says which typeface was applied and whose wish it was, and why another was refused. The reasons
 * are worded for the attorney, who has to learn that a wish was not followed.
 */
function fontChoice(
  record: CourtFormatRecord,
  { applied, notAllowed, sizeNotAllowed }: ReturnType<typeof renderWithPreference>,
  { font = "" }: CourtRequest,
) {
  // Compared without regard to case, so "bookman old style" matches the court's "Bookman Old
  // Style". A missing request becomes the empty string, which does not equal an undefined
  // typeface. If the firm's face is the same as the requested one, the request gets the credit.
  const isRequested = applied?.toLowerCase() === font.trim().toLowerCase();
  const refused = notAllowed.join(", ");
  const rule = ruleName(record, "this court's rule");
  // "default" means that neither wish was applied; null then stands for the typeface, and render
  // still names the font in use.
  return {
    applied: applied ?? null,
    from: applied ? (isRequested ? "this-request" : "firm-setting") : "default",
    ...(refused && {
      notAllowed,
      note: `${refused} is not allowed by ${rule}; ${record.render.font} is used. Tell the attorney.`,
    }),
    ...(sizeNotAllowed && { sizeNote: `${sizeNotAllowed} Tell the attorney.` }),
  };
}

/** The path of the builders' copy, or null when it could not be written. */
async function writeBuilderRecord(
  { reportCaught }: CourtFormatDeps,
  root: string,
  record: CourtFormatRecord,
): Promise<string | null> {
  try {
    // The id becomes part of a file name and may have come from the registry, not from the checked
    // input. Thrown inside the try, so a bad id ends like a failed write: reported, with null as
    // the result.
    if (!COURT_ID.test(record.id)) throw new RangeError("No court id");
    const path = builderRecordRelPath(record.id);
    await writeFileInRoot(root, path, `${JSON.stringify(toBuilderRecord(record), null, 2)}\n`);
    return path;
  } catch (error) {
    // Only the error's name is reported, not its message, which could hold a path of the user's.
    reportCaught("court-format-builder-copy", nameOf(error));
    return null;
  }
}

function nameOf(error: unknown): string {
  // A value that is not an Error, or an Error with an empty name, falls through to errorCode.
  return (error instanceof Error && error.name) || errorCode(error);
}
