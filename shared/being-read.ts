/** Which documents count as still being read. A case file's progress doesn't wait for its recordings. */

const PAGES = ["pending", "processing", "processing_ocr"] as const;
export const BEING_READ = [...PAGES, "processing_transcribe"] as const;

const beingRead: ReadonlySet<string> = new Set(BEING_READ);
const arriving: ReadonlySet<string> = new Set(PAGES);

export const isBeingRead = ({ status }: { status: string }): boolean => beingRead.has(status);

/** Without recordings: their transcripts take long, and neither the progress of a case file nor its copy waits for them. */
export const isArriving = ({ status }: { status: string }): boolean => arriving.has(status);
