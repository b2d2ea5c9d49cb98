/** What the two strips of running uploads say. */
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { blockedKindFor } from "../../../shared/upload-rules";
import { humanBytes } from "../../kit";
import type { IntakeBatch } from "./batches";
import { EMPTY_RUN, isActive, type UploadRow, type UploadRun } from "./queue";

const sum = <T>(items: readonly T[], value: (item: T) => number): number =>
  items.reduce((total, item) => total + value(item), 0);
/**
 * An empty whole gives 0 instead of dividing by zero.
 */
const percent = (part: number, whole: number): number => (whole > 0 ? Math.round((100 * part) / whole) : 0);

/**
 * Both strips sort through this, so they agree on what counts as a file and what as a notice. The
 * ready count covers the batches of every phase, a batch without `prep` adding 0; the hashing
 * counts cover preparing batches alone.
 */
function sortOut(rows: readonly UploadRow[], batches: readonly IntakeBatch[]) {
  // Notices carry the status "error" or "done" too; without this filter a refused file would also
  // count as a failed upload.
  const files = rows.filter((row) => !row.notice);
  const preparing = batches.filter(({ phase }) => phase === "preparing");
  return {
    active: files.filter(isActive),
    failed: files.filter(({ status }) => status === "error"),
    skipped: rows.filter((row) => row.notice && row.info).length,
    refused: rows.filter((row) => row.notice && !row.info),
    preparing,
    awaiting: batches.filter(({ phase }) => phase === "awaiting_confirm"),
    ready: sum(batches, ({ prep }) => prep?.toUpload.length ?? 0),
    hashed: sum(preparing, (batch) => batch.hashed),
    toHash: sum(preparing, (batch) => batch.total),
  };
}

export type StatusStrip = {
  matterId: Id<"projects">;
  /** How many further matters it counts files of. */
  others: number;
  /** The matter's name follows it. */
  label: string;
  /** What a press leads to; nothing where the label already ends in a percentage. */
  right?: string;
  title: string;
  /**
   * Set only while files upload. The strip component draws its bar from it, and takes its absence
   * as one condition for offering to dismiss the files of a matter that is gone.
   */
  percentage?: number;
  tone: "normal" | "bad";
};

const GOES_ON = "Uploads continue in the background. Click to view.";

/** The one line about everything that is under way, in whichever matter. */
export function statusStrip(
  rows: readonly UploadRow[],
  batches: readonly IntakeBatch[],
  runOf: (matterId: Id<"projects">) => UploadRun = () => EMPTY_RUN,
): StatusStrip | undefined {
  const { active, failed, awaiting, preparing, ready, hashed, toHash } = sortOut(rows, batches);
  // The first list that isn't empty decides whose files are told of. Its order has to match the
  // branches below, or the label would speak of one matter and the press lead to another.
  const told = [active, awaiting, preparing, failed].find((each) => each.length > 0) ?? [];
  // A Set drops repeats and keeps insertion order, so the matter of the first row told of is the
  // one led to. With nothing to tell, `matterId` is undefined and the strip stays away.
  const [matterId, ...others] = new Set(told.map((each) => each.matterId));
  if (!matterId) return undefined;
  const strip = { matterId, others: others.length, tone: "normal" as const };
  if (active.length > 0) {
    // What has arrived counts, as on the page.
    const runs = [matterId, ...others].map(runOf);
    // Run totals still include finished files whose rows have left the list. When they add up to
    // 0, as with the default `runOf`, the sizes of the active rows stand in.
    const bytes = sum(runs, (run) => run.totalBytes) || sum(active, (row) => row.sizeBytes);
    const arrived = sum(runs, (run) => run.doneBytes);
    // When no size is known to divide by, as with empty files, the mean progress of the rows is
    // used: two rows at 0.5 and 0 give 25.
    const percentage =
      bytes > 0
        ? percent(arrived + sum(active, (row) => row.sizeBytes * row.progress), bytes)
        : percent(
            sum(active, (row) => row.progress),
            active.length,
          );
    const label = `Uploading ${counted(active.length, "file")} — ${percentage}%`;
    return { ...strip, label, title: GOES_ON, percentage };
  }
  if (awaiting.length > 0 && ready === 0) {
    const title = "Nothing in that drop is new. Click to see why.";
    return { ...strip, label: "Nothing new to upload: see why", right: "Review", title };
  }
  if (awaiting.length > 0) {
    const label = `${counted(ready, "file")} ready to upload — review & confirm`;
    return { ...strip, label, right: "Confirm", title: "Files are ready. Click to review and confirm the upload." };
  }
  if (preparing.length > 0) {
    const label = `Preparing ${counted(toHash, "file")} — ${hashed} checked`;
    // The share checked goes into `right` and not `percentage`, so no bar is drawn for it.
    return { ...strip, label, right: `${percent(hashed, toHash)}%`, title: GOES_ON };
  }
  const label = `${counted(failed.length, "upload")} failed`;
  return { ...strip, label, right: "Review", title: GOES_ON, tone: "bad" };
}

export type BatchStrip = {
  headline: string;
  percentage?: number;
  isBusy: boolean;
  /** For the time estimate; zero while nothing is uploading. */
  activeCount: number;
  bytesDone: number;
  totalBytes: number;
  skipped: number;
  /** Such as "2 not supported"; files that are empty or can't be read are of a kind that is. */
  refused: string | undefined;
  failed: number;
};

/** How far one matter's uploads are; nothing while there is nothing to say beyond the row of a single file. */
export function batchStrip(
  rows: readonly UploadRow[],
  batches: readonly IntakeBatch[],
  run: UploadRun,
): BatchStrip | undefined {
  const found = sortOut(rows, batches);
  const { active, failed, skipped, refused, preparing, ready, hashed, toHash } = found;
  if (active.length + failed.length + skipped + refused.length + batches.length === 0) return undefined;
  // The run's total may be lower than what the rows show, as with an empty run, so the count never
  // falls below the active files plus those done.
  const total = Math.max(run.total, active.length + run.done);
  const isAlone = active.length === 1 && total === 1;
  // A lone file is left to its own row, unless batches, failures or notices give the strip more to
  // say.
  if (isAlone && batches.length + failed.length + skipped + refused.length === 0) return undefined;
  // `every` is true for an empty list, so the length has to be checked before this is used. One
  // file of a kind that isn't blocked changes the wording for all of them to "not added".
  const areUnsupported = refused.every(({ filename }) => blockedKindFor(filename));
  const strip = {
    isBusy: active.length + preparing.length > 0,
    activeCount: active.length,
    bytesDone: run.doneBytes + sum(active, (row) => row.sizeBytes * row.progress),
    totalBytes: run.totalBytes,
    skipped,
    refused: refused.length > 0 ? `${refused.length} not ${areUnsupported ? "supported" : "added"}` : undefined,
    failed: failed.length,
  };
  if (active.length > 0) {
    // Finished files plus one, however many go at once: 2 done of 4 reads "3 of 4".
    const place = `${Math.min(total, run.done + 1)} of ${total}`;
    const headline = `Uploading ${place} · ${humanBytes(Math.round(strip.bytesDone))} of ${humanBytes(run.totalBytes)}`;
    return { ...strip, headline, percentage: percent(strip.bytesDone, run.totalBytes) };
  }
  if (preparing.length > 0) {
    const headline = `Preparing ${counted(toHash, "file")} — ${hashed} checked for duplicates`;
    return { ...strip, headline, percentage: percent(hashed, toHash) };
  }
  if (batches.length > 0) {
    const headline = ready > 0 ? `${counted(ready, "file")} ready to upload — confirm below` : "Nothing new to upload";
    return { ...strip, headline };
  }
  if (failed.length > 0) return { ...strip, headline: `${counted(failed.length, "upload")} failed` };
  // Only notices can lead here, since the check at the top has already returned for a matter with
  // nothing but finished rows.
  return { ...strip, headline: "Upload finished" };
}

export type Sample = { at: number; bytesDone: number };
const SAMPLE_WINDOW_MS = 30_000;
const MIN_SAMPLES_MS = 5000;

/** Adds what has been sent by now to the samples of the last half minute. */
export const nextSamples = (samples: readonly Sample[], now: Sample): Sample[] =>
  [...samples, now].filter(({ at }) => now.at - at <= SAMPLE_WINDOW_MS);

/** The time left at the pace of the samples; nothing when they are too few to tell. */
export function timeLeft(samples: readonly Sample[], totalBytes: number): string | undefined {
  // Samples must be in order of time, as `nextSamples` appends them. A single sample is both first
  // and last, spans 0 ms and so gives no estimate.
  const [first, last] = [samples[0], samples.at(-1)];
  if (!first || !last || last.at - first.at < MIN_SAMPLES_MS) return undefined;
  const bytesPerSecond = ((last.bytesDone - first.bytesDone) * 1000) / (last.at - first.at);
  // Without progress between the two samples there is no pace to divide by, so no time is given.
  return bytesPerSecond > 0 ? humanDuration((totalBytes - last.bytesDone) / bytesPerSecond) : undefined;
}

export function humanDuration(seconds: number): string {
  // Covers a negative rest, as when more was sent than the total says, and NaN or infinity.
  if (!Number.isFinite(seconds) || seconds < 0) return "a moment";
  if (seconds < 45) return "under a minute";
  // Rounding comes before the split into hours, so 3570 s becomes 60 minutes and reads "1 h",
  // never "60 min".
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return `${minutes} min`;
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)} h${rest > 0 ? ` ${rest} min` : ""}`;
}
