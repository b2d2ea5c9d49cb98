/** Holds generated court papers to their court's format, and repairs them in place. */
import { readdirSync } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import { basename, extname, join, posix, relative, sep } from "node:path";
import type { ConformFileResult } from "../../../bridge/records";
import { courtOfCaption } from "../../../shared/legal/citations/parse-citations";
import { renderWithPreference } from "../../../shared/legal/court-rules/choose-typeface";
import { presetCourtFormat } from "../../../shared/legal/court-rules/presets";
import { type CourtFormatRecord, canonicalCourtId, jurisdictionOf } from "../../../shared/legal/court-rules/record";
import { captionCourtText } from "../../../shared/legal/courts/caption-court";
import { isOfOtherJurisdiction } from "../../../shared/legal/courts/identify-court";
import { errorCode } from "../../../shared/reports";
import { isGeneratedDocPath } from "../../../shared/workspace-paths";
import { reportCaught, reportError } from "../../shell/report";
import { writeFileInRoot } from "../../workspace/safe-paths";
import { hit, readsAsCourtFiling } from "../court/docx/court-format-gate";
import { courtOfPaper } from "../word/editor-structure";
import { isWordFile } from "./filing-set/read-papers";
import { aside } from "./hand-to-thread";
import type { CourtFormatCheck, DeliverableChecks, DeliverableScan } from "./types";

/**
 * What the checks need from their host. They call these functions anew for each paper, so a
 * changed record counts from the next check on.
 */
export type CourtFormatPlaces = {
  matterRoot: (matterId: string) => string;
  /** Throws when the path leaves the matter's folder. */
  resolveInWorkspace: (matterId: string, relPath: string) => string;
  /** The host's own records, never the copies that lie open in a matter's folder. */
  courtFormats: () => readonly CourtFormatRecord[];
};

type CourtFormatChecks = Pick<
  DeliverableChecks,
  "courtFormatCheckForFile" | "courtFormatViolationFor" | "conformCourtFormatFile"
>;

const UNCHECKED_NOTE =
  "This filing's format couldn't be checked against the court's rules just now. Check it before filing.";

/**
 * The check and the repair share `readFiling`, so both judge a paper by the same court and the
 * same record. `courtFormatViolationFor` and `conformCourtFormatFile` first pass their path
 * through `resolvePaper`; `courtFormatCheckForFile` takes an absolute path and a scan that the
 * caller has made.
 */
export function createCourtFormatChecks({
  matterRoot,
  resolveInWorkspace,
  courtFormats,
}: CourtFormatPlaces): CourtFormatChecks {
  /** The court whose rules were fetched for the matter's papers, when it is one. */
  function matterCourtId(matterId: string): string | undefined {
    try {
      const names = readdirSync(join(matterRoot(matterId), ".tolvo/court-formats"));
      // Goes by names alone: xx-trial.json gives "xx-trial", while a.json beside b.json gives
      // nothing, since neither can be preferred.
      const [courtId, ...others] = names.filter((name) => name.endsWith(".json"));
      return others.length > 0 ? undefined : courtId?.slice(0, -".json".length);
    } catch (error) {
      const reason = errorCode(error);
      // A matter for which no rules were fetched has no such folder, which is no failure. Other
      // errors are reported, and the court then counts as unknown too.
      if (reason !== "ENOENT") reportCaught("court-format-gate", reason, { matterId });
      return undefined;
    }
  }

  /** The matter's court, unless the caption names one elsewhere: a case is removed, or has a second one beside it. */
  function courtIdOf(matterId: string, text: string): string | undefined {
    const courtId = matterCourtId(matterId);
    const jurisdiction = courtId && jurisdictionOf(canonicalCourtId(courtId));
    // A caption without a readable court is compared as empty text.
    const isElsewhere = jurisdiction && isOfOtherJurisdiction(captionCourtText(text) ?? "", jurisdiction);
    // When the fetched court is missing or lies elsewhere, the caption decides, and may itself
    // yield no court.
    return courtId && !isElsewhere ? courtId : courtOfCaption(text);
  }

  // Reads the bytes once, and hands them on with the court, its rules and the preferred type, so
  // that judging and repairing work on the same state of the file.
  async function readFiling(matterId: string, absPath: string, { units = [], docxFont }: DeliverableScan) {
    const bytes = await readFile(absPath);
    const court = courtOfPaper(bytes);
    // A court recorded in the paper itself settles that it is a filing; otherwise its text has to
    // read like one.
    const isFiling = court !== undefined || readsAsCourtFiling(units);
    // The paper's own court comes before the matter's. What isn't a filing gets no court, and so
    // no record.
    const courtId = court?.id ?? (isFiling ? courtIdOf(matterId, units.join("\n")) : undefined);
    return {
      bytes,
      isFiling,
      title: basename(absPath, extname(absPath)),
      // A court that nobody has asked about is still held to the rules that are built in.
      record: courtId ? (courtFormats().find(({ id }) => id === courtId) ?? presetCourtFormat(courtId)) : undefined,
      preferredFaces: [court?.font, docxFont?.name],
      preferredSizePt: court?.fontSizePt,
    };
  }

  async function courtFormatCheckForFile(
    matterId: string,
    absPath: string,
    scan: DeliverableScan,
  ): Promise<CourtFormatCheck> {
    // Other kinds of files, and papers that the scan couldn't read, get no hits from this check.
    if (!isWordFile(absPath) || !scan.scanned) return { hits: [] };
    try {
      const { bytes, ...filing } = await readFiling(matterId, absPath, scan);
      return filing.isFiling ? await aside.courtFormatGate(bytes, filing) : { hits: [] };
    } catch (error) {
      reportError("court-format-gate", error, { matterId });
      // A check that broke off mustn't look like one that passed, so the person gets a note
      // instead of an empty list.
      return { hits: [hit(UNCHECKED_NOTE)] };
    }
  }

  /** The absolute path of a generated Word file. */
  function resolvePaper(matterId: string, relPath: string): string | undefined {
    // May throw. Callers keep this outside their `try`, so that a path beyond the matter is
    // refused loudly and not reported as a failed check.
    const absPath = resolveInWorkspace(matterId, relPath);
    // Judges the resolved path, not the one that was passed in, and with forward slashes, also on
    // Windows.
    const path = relative(matterRoot(matterId), absPath).replaceAll(sep, posix.sep);
    return isGeneratedDocPath(path) && isWordFile(path) ? absPath : undefined;
  }

  return {
    courtFormatCheckForFile,

    // Null means that there is no violation to show: the paper passes, the path is no generated
    // Word file, or the check didn't come through.
    async courtFormatViolationFor(matterId, relPath) {
      const absPath = resolvePaper(matterId, relPath);
      if (!absPath) return null;
      try {
        const { violation } = await courtFormatCheckForFile(matterId, absPath, await aside.scanFile(absPath));
        return violation ?? null;
      } catch (error) {
        reportCaught("court-format-recheck", errorCode(error), { matterId });
        return null;
      }
    },

    // Works out the repaired bytes in memory and writes them last, so each refusal up to then
    // leaves the file untouched.
    async conformCourtFormatFile(matterId, relPath) {
      const absPath = resolvePaper(matterId, relPath);
      if (!absPath) return refusal("not-a-filing");
      try {
        // Has to come before the reading. Taken afterwards, it would miss a save that fell between
        // the two, and the repair would overwrite it.
        const before = await stat(absPath);
        const filing = await readFiling(matterId, absPath, await aside.scanFile(absPath));
        const { bytes, record, title, preferredFaces, preferredSizePt } = filing;
        if (!filing.isFiling) return refusal("not-a-filing");
        if (!record) return refusal("no-court");
        // The paper's own court font is preferred, then the font that the scan found, along with
        // the paper's size; the record is passed along for the choice.
        const { render } = renderWithPreference(record, preferredFaces, preferredSizePt);
        const conformed = await aside.conformCourtDocx(bytes, record, render, { title });
        const remaining = conformed.remaining.map(({ message }) => message);
        // No new bytes means nothing that could be repaired here. `remaining` may still name what
        // a person has to settle.
        if (!conformed.bytes) return refusal("nothing-to-fix", remaining);
        // Somebody who saved the paper meanwhile keeps what he wrote.
        const now = await stat(absPath);
        // Either difference counts: a save can keep the size, and a coarse clock can keep the
        // time.
        if (now.mtimeMs !== before.mtimeMs || now.size !== before.size) return refusal("file-in-use", remaining);
        try {
          await writeFileInRoot(matterRoot(matterId), relPath, conformed.bytes);
        } catch (error) {
          // The file may be held open although nobody has saved it; the caller can then tell the
          // person to close it. Any other error goes to the outer `catch` and becomes "failed".
          if (IN_USE.has(errorCode(error))) return refusal("file-in-use", remaining);
          throw error;
        }
        return { ok: true, fixed: conformed.fixed.map(({ message }) => message), remaining };
      } catch (error) {
        reportError("court-format-conform", error, { matterId });
        return refusal("failed");
      }
    },
  };
}

/**
 * What the file system may answer when another program, such as Word on Windows, holds the file.
 */
const IN_USE = new Set(["EBUSY", "EPERM", "EACCES"]);

/**
 * Takes the failed variant out of the result, so that `refusal` accepts no reason that the
 * caller's type doesn't know.
 */
type Refusal = Extract<ConformFileResult, { ok: false }>;

const refusal = (reason: Refusal["reason"], remaining: string[] = []): Refusal => ({ ok: false, reason, remaining });
