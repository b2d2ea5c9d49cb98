/**
 * Which type and marks a document carries in the case file, such as LOCKED or NO SPEECH, and when it still needs a
 * title.
 */
import { isBeingRead, RAW_TEXT, STORED_ONLY } from "../../../shared/documents/being-read";
import { saysNothing } from "../../../shared/file-names";
import type { StampTone } from "../../kit";
import type { LiteDoc } from "../../platform/matter/lite-docs";

type Facts = Pick<LiteDoc, "status" | "fileType"> & Partial<Pick<LiteDoc, "statusDetail" | "passwordLocked">>;

/** The folder that a document lies in; empty at the top. */
export const folderOf = ({ relativePath = "" }: { relativePath?: string }): string =>
  relativePath.slice(0, Math.max(0, relativePath.lastIndexOf("/")));

const STAMP_VARIANT: Record<string, StampTone> = {
  motion: "navy",
  filing: "navy",
  pleading: "slate",
  order: "green",
  discovery: "bronze",
  deposition: "violet",
  transcript: "violet",
  exhibit: "teal",
  contract: "slate",
  agreement: "slate",
  correspondence: "slate",
  financial: "sage",
  report: "clay",
  memo: "clay",
};

export function typeStamp(
  { fileType }: Pick<LiteDoc, "fileType">,
  documentClass: string | undefined,
): { label: string; tone: StampTone } | undefined {
  if (fileType === "eml" || fileType === "msg") return { label: "email", tone: "slate" };
  const tone = documentClass && Object.hasOwn(STAMP_VARIANT, documentClass) && STAMP_VARIANT[documentClass];
  return tone ? { label: documentClass, tone } : undefined;
}

/** “Lease Pier 9.pdf” is title enough; one that is still being read may yet get its own. */
export const needsTitle = ({ title, status, filename }: Pick<LiteDoc, "title" | "status" | "filename">): boolean =>
  !title && status === "ready" && saysNothing(filename);

export type Note = { tag: string; title: string };

const RECORDING_NOTES: (Note & { begins: string })[] = [
  {
    begins: "no audio track",
    tag: "NO AUDIO",
    title: "This recording has no audio track — visual-only evidence, no transcript.",
  },
  {
    begins: "no speech detected",
    tag: "NO SPEECH",
    title: "No speech was detected — nothing to transcribe; visual-only evidence.",
  },
  { begins: "visual-only", tag: "NO TRANSCRIPT", title: "" },
  {
    begins: "av transcription not enabled",
    tag: "NO TRANSCRIPT",
    title: "Transcription is turned off for this firm — the recording is stored, not transcribed.",
  },
];

/** Why a file that is ready has no words all the same. */
export function mediaNote({ status, statusDetail = "", fileType, passwordLocked }: Facts): Note | undefined {
  if (status !== "ready") return undefined;
  if (passwordLocked || statusDetail.startsWith("Stored — password-protected")) {
    const title =
      "Password-protected. Tolvo stored this file but cannot read it until it is unlocked with its password.";
    return { tag: "LOCKED", title };
  }
  if (fileType !== "audio" && fileType !== "video") {
    if (statusDetail.startsWith(RAW_TEXT)) return { tag: "RAW TEXT", title: statusDetail };
    const isSilent = statusDetail.startsWith(STORED_ONLY) || statusDetail.startsWith("Visual-only");
    return isSilent ? { tag: "NO TEXT", title: statusDetail } : undefined;
  }
  const note = RECORDING_NOTES.find(({ begins }) => statusDetail.toLowerCase().startsWith(begins));
  return note && { tag: note.tag, title: note.title || statusDetail };
}

/** What is happening to a document, or went wrong with it; nothing when it is simply there. */
export function statusNote(
  document: Facts & Pick<LiteDoc, "errorMessage">,
  detail: string | undefined,
): (Note & { isBad?: boolean }) | undefined {
  const { status, statusDetail, errorMessage } = document;
  if (status === "queued") return { tag: "PAUSED", title: "Processing resumes automatically" };
  if (status === "ocr_hold") {
    return { tag: "WAITING FOR OK", title: statusDetail || "Waiting for your OK to read it" };
  }
  if (isBeingRead(document)) return { tag: detail?.toUpperCase() || "PROCESSING…", title: detail || status };
  if (status === "error" || status === "needs_ocr") {
    return { tag: status === "error" ? "FAILED" : "NEEDS OCR", title: errorMessage || status, isBad: true };
  }
  return mediaNote(document);
}
