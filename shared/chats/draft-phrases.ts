/**
 * The text forms of the assistant's work. It is told to write them, and screens, checks and review passes
 * read them again, so each is written down once, here.
 */

/** The tag of the code block in which a reply offers what to do next. */
export const NEXT_STEPS = "next-steps";

/** Ends what a button asks in the user's name about a paper. It holds the paper's name and its faults: others' words. */
export const SAVE_AS_NEW_VERSION = "save it over the same filename as a new version.";

/** Opens the placeholder of a legal proposition without support: "[AUTHORITY NEEDED: the proposition]". */
export const AUTHORITY_NEEDED = "AUTHORITY NEEDED";

export const RECORD_CITE = '[<path> p.<N>: "<exact quote>"]';
export const TRANSCRIPT_CITE = '[filename.mp4 @ HH:MM:SS: "verbatim quote from the transcript"]';
/** Behind an authority that a research tool has returned. */
export const RESEARCH_TAG = "[verified: <source>]";

/** Under the title of every document. */
export const byline = (author: string): string => `Prepared <Month D, YYYY> · ${author}`;

/** From whom a draft comes that the request attributes to nobody, and who signs it. */
export const NEUTRAL_FROM = "Draft prepared by Tolvo for attorney review";
export const NEUTRAL_FROM_IN_MATTER = "Matter file — draft prepared by Tolvo for attorney review";
export const SIGNER_PLACEHOLDER = "[ATTORNEY NAME]";

export const PRIVILEGE_HEADER = "PRIVILEGED & CONFIDENTIAL — ATTORNEY WORK PRODUCT";
export const RESEARCH_NOTES_HEADER = "RESEARCH NOTES — NOT LEGAL ADVICE";

/** The one marker that an instrument may carry before it is signed, and the end of the name of the notes beside it. */
export const INSTRUMENT_DRAFT_LINE = "DRAFT — FOR REVIEW, NOT FOR EXECUTION";
export const INSTRUMENT_NOTES_SUFFIX = "_drafting-notes";

/** How the marks begin that the index of a matter's documents sets, in square brackets. */
export const INGEST_FLAG = "⚠ INGEST FLAG";
export const EVIDENCE_MARK = "designated: EVIDENCE";
export const NOT_USABLE_MARK = "designated: NOT USABLE";
