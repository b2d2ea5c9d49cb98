/** Which documents count as still being read, and which as never read. A case file's progress doesn't wait for its recordings. */

const PAGES = ["pending", "processing", "processing_ocr"] as const;
export const BEING_READ = [...PAGES, "processing_transcribe"] as const;

const beingRead: ReadonlySet<string> = new Set(BEING_READ);
const arriving: ReadonlySet<string> = new Set(PAGES);

export const isBeingRead = ({ status }: { status: string }): boolean => beingRead.has(status);

const NEVER_READ: ReadonlySet<string> = new Set(["ocr_hold", "needs_ocr", "error", "queued", "processing_transcribe"]);

/** What the server notes of files that it only keeps, such as archives, begins like this. */
export const STORED_ONLY = "Stored — ";

/** What the server notes of a file whose words were read without its form, such as a whole mailbox, begins like this. */
export const RAW_TEXT = "Raw text only — ";

/** Documents that no search looks into, for nobody has read them yet. */
export const isUnread = ({ status }: { status: string }): boolean => NEVER_READ.has(status);

/**
 * Files that are there and have no text all the same, such as archives and locked papers. Pictures don't count: whoever
 * wants to know what is on them looks at them.
 */
export const isKeptUnread = (document: {
  status: string;
  statusDetail?: string;
  fileType?: string;
  passwordLocked?: boolean;
}): boolean =>
  document.status === "ready" &&
  (document.passwordLocked === true ||
    (document.fileType !== "image" && document.statusDetail?.startsWith(STORED_ONLY) === true));

/** Without recordings: their transcripts take long, and neither the progress of a case file nor its copy waits for them. */
export const isArriving = ({ status }: { status: string }): boolean => arriving.has(status);
