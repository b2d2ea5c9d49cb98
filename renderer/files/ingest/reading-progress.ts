/** How many documents are being read, have failed or are held back, in the words that screens show. */
import type { Doc, Id } from "../../../backend/_generated/dataModel";
import { isArriving } from "../../../shared/documents/being-read";

type DocumentId = Id<"documents">;
export type IngestDocument = Pick<
  Doc<"documents">,
  "_id" | "filename" | "status" | "statusDetail" | "errorMessage" | "source" | "isReadingDeclined" | "passwordLocked"
> & { createdAt: number };

/** The text of the stage that each document under way is in. */
export type IngestProgressMap = ReadonlyMap<DocumentId, string>;

/**
 * Names shown for one reason before the rest become a number: 5 files give three names and "+2
 * more".
 */
const MAX_NAMED = 3;

/**
 * The live text wins over the one stored with the document, which serves when the map has no
 * entry.
 */
export const detailFor = (
  progress: IngestProgressMap | undefined,
  row: { _id: DocumentId; statusDetail?: string },
): string | undefined => progress?.get(row._id) ?? row.statusDetail;

/**
 * Unrecognized text is a failure unless reading was declined; a declined document ends up under
 * "not read" and is not offered for a retry.
 */
const isFailed = ({ status, isReadingDeclined }: IngestDocument): boolean =>
  status === "error" || (status === "needs_ocr" && !isReadingDeclined);

export type IngestSummary = ReturnType<typeof summarizeIngest>;

/**
 * Sorts the documents into groups and derives the numbers and sentences that the strips show.
 * Uploads are no documents yet: they add to inFlight and to the status line, but not to total or
 * isAllReady.
 */
export function summarizeIngest(
  documents: readonly IngestDocument[],
  uploading: number,
  progress: IngestProgressMap | undefined,
) {
  // Generated documents are left out of each count below.
  const live = documents.filter(({ source }) => source !== "generated");
  const busy = live.filter(isArriving);
  const failed = live.filter(isFailed);
  const held = live.filter(({ status }) => status === "ocr_hold").length;
  const inFlight = busy.length + uploading;
  // It is there, and none of its words are known until somebody gives its password.
  const locked = live.filter(({ status, passwordLocked }) => status === "ready" && passwordLocked).length;
  // Locked documents have the status "ready" too, so they are subtracted: 5 with that status and 2
  // locked leave 3.
  const ready = live.filter(({ status }) => status === "ready").length - locked;
  // stage is the first text found among the busy documents, in the order given. lastAdded is the
  // latest createdAt, or undefined for an empty list.
  return {
    total: live.length,
    isAllReady: ready === live.length,
    inFlight,
    failed,
    held,
    line: statusLine({ live, ready, busy, failed, held, locked, uploading }),
    stage: busy.map((row) => detailFor(progress, row)).find(Boolean),
    failedLine: failed.length > 0 ? nameFailed(failed) : undefined,
    lastAdded: live.reduce((latest, { createdAt }) => Math.max(latest, createdAt), 0) || undefined,
  };
}

function statusLine(found: {
  live: readonly IngestDocument[];
  ready: number;
  busy: readonly IngestDocument[];
  failed: readonly IngestDocument[];
  held: number;
  locked: number;
  uploading: number;
}): string {
  const { live, ready, busy, failed, held, locked, uploading } = found;
  // Recordings are counted from live because they don't count as arriving and so are not in busy.
  const recordings = live.filter(({ status }) => status === "processing_transcribe" || status === "queued").length;
  // What remains after the other groups, which must therefore not overlap. In a list of 5 with one
  // each ready, failed, held and queued, 5 - 1 - 1 - 1 - 1 leaves 1. A status that no group claims
  // would also end up here.
  const declined = live.length - ready - busy.length - failed.length - held - locked - recordings;
  // A part of busy, named separately: 5 busy with 2 in OCR gives "OCR running on 2" and "reading
  // 3".
  const ocr = busy.filter(({ status }) => status === "processing_ocr").length;
  const parts = [
    `${ready} of ${live.length + uploading} documents ready`,
    ...(uploading > 0 ? [`uploading ${uploading}`] : []),
    ...(ocr > 0 ? [`OCR running on ${ocr}`] : []),
    ...(busy.length > ocr ? [`reading ${busy.length - ocr}`] : []),
    ...(recordings > 0 ? [`transcribing ${recordings}`] : []),
    ...(failed.length > 0 ? [`${failed.length} failed`] : []),
    ...(held > 0 ? [`${held} waiting for your OK`] : []),
    ...(locked > 0 ? [`${locked} locked`] : []),
    ...(declined > 0 ? [`${declined} not read`] : []),
  ];
  // Recordings alone don't bring the prefix, since they can be opened while their transcript is
  // being made.
  return `${busy.length + uploading > 0 ? "Processing — " : ""}${parts.join(" · ")}`;
}

/** Each reason with the files that it holds for. */
function nameFailed(failed: readonly IngestDocument[]): string {
  // A Map keeps the order of insertion, so reasons appear in the order of their first file. An
  // error without a message is filed under an empty reason, and its files are named without a
  // dash.
  const names = new Map<string, string[]>();
  for (const { filename, status, errorMessage } of failed) {
    const reason = errorMessage || (status === "needs_ocr" ? "The text of its pages wasn't recognized." : "");
    names.set(reason, [...(names.get(reason) ?? []), filename]);
  }
  const lines = Array.from(names, ([reason, files]) => {
    const more = files.length > MAX_NAMED ? ` +${files.length - MAX_NAMED} more` : "";
    return `${files.slice(0, MAX_NAMED).join(", ")}${more}${reason && ` — ${reason}`}`;
  });
  return lines.join(" ");
}
