/**
 * Which files may become documents, how large and how many at once. The window's uploads and the links for outsiders
 * ask here.
 */
import { fileExtension } from "./content-types";
import { cleanRelPath } from "./disk-file-names";
import { baseName, isLeftByPrograms } from "./file-names";

export type BlockedKind = {
  key: "program" | "database" | "system" | "oversize" | "empty";
  /** Words for a summary, of one such file and of many. */
  summary: readonly [one: string, many: string];
  /** What the user reads about one such file. */
  message: string;
  exts: ReadonlySet<string>;
};

const MIB = 1024 ** 2;
export const MAX_UPLOAD_BYTES = 500 * MIB;
const MAX_AV_UPLOAD_BYTES = 20 * 1024 * MIB;
/** Larger files are not hashed before their upload. */
export const MAX_HASH_BYTES = 256 * MIB;
/** Most files of one drop or one chosen folder. */
export const MAX_FOLDER_FILES = 10_000;

/** The limits as they stand where files are dropped. */
export const DOCUMENT_LIMIT = `Max ${MAX_UPLOAD_BYTES / MIB}\u00a0MB each`;
export const UPLOAD_LIMITS = `${DOCUMENT_LIMIT}; video and audio evidence up to ${MAX_AV_UPLOAD_BYTES / 1024 / MIB}\u00a0GB.`;

const AV_EXT_RE = /\.(?:mp4|mov|m4v|avi|mkv|webm|mts|wmv|mp3|wav|m4a|aac|ogg|opus|amr|wma|flac)$/i;

const SYSTEM_FILE: BlockedKind = {
  key: "system",
  summary: ["system file", "system files"],
  message: "System file — not a document; skipped.",
  exts: new Set(".tmp .part .crdownload .ini".split(" ")),
};
/** For their picture Windows signs the user in at whatever server they name, as soon as their folder is seen. */
const SHORTCUT: BlockedKind = {
  ...SYSTEM_FILE,
  exts: new Set(".lnk .url .scf .library-ms .searchconnector-ms".split(" ")),
};

const BLOCKED_KINDS: readonly BlockedKind[] = [
  {
    key: "program",
    summary: ["program / installer", "programs / installers"],
    message:
      "Programs and installers aren't case documents — not uploaded. If this is an evidence player, export to MP4 from the evidence player and upload that.",
    exts: new Set(
      ".exe .msi .msp .msix .dmg .pkg .bat .cmd .com .pif .scr .cpl .dll .sys .iso .apk .jar .hta .vbs .vbe .jse .wsf .wsh .ps1".split(
        " ",
      ),
    ),
  },
  {
    key: "database",
    summary: ["database file", "database files"],
    message: "Database files can't be read as documents — export the records to PDF or CSV and upload that instead.",
    exts: new Set(".db .sqlite .sqlite3 .mdb .accdb .mdf .ldf".split(" ")),
  },
  SHORTCUT,
  SYSTEM_FILE,
];

/** As a computer would name the file: without hidden characters, nor blanks and dots at its end. */
const nameOnDisk = (fileName: string) => baseName(cleanRelPath(fileName.replace(/\p{C}/gu, ""))).replace(/[\s.]+$/, "");

export function blockedKindFor(fileName: string): BlockedKind | undefined {
  const name = nameOnDisk(fileName);
  if (isLeftByPrograms(name)) return SYSTEM_FILE;
  return BLOCKED_KINDS.find(({ exts }) => name.includes(".") && exts.has(`.${fileExtension(name)}`));
}

/** Whether Windows runs the file, or follows what it says as soon as its folder is seen. */
export function isObeyedByWindows(fileName: string): boolean {
  // There a colon ends the name.
  const name = nameOnDisk(fileName).replace(/:.*/, "");
  const kind = blockedKindFor(name);
  return kind?.key === "program" || kind === SHORTCUT || /^desktop\.ini[\s.]*$/i.test(name);
}

export const isAvFile = (fileName: string, mimeType = ""): boolean =>
  AV_EXT_RE.test(fileName) || /^(?:video|audio)\//.test(mimeType);

/** Why a file of this size cannot be taken. */
export function oversizeReasonFor(fileName: string, sizeBytes: number): string | undefined {
  if (sizeBytes <= 0) {
    return "This file is empty (0 bytes). If it lives in OneDrive or Dropbox, open it once or mark it 'Always keep on this device', then upload it again.";
  }
  if (AV_EXT_RE.test(fileName)) {
    if (sizeBytes <= MAX_AV_UPLOAD_BYTES) return undefined;
    return "This video or audio file is too large — the limit is 20 GB per file.";
  }
  if (sizeBytes <= MAX_UPLOAD_BYTES) return undefined;
  return "Too large — the limit is 500 MB per document. (Video and audio evidence can be up to 20 GB.)";
}

/** Why a file is refused; nothing when it may be uploaded. */
export function intakeVerdictFor(fileName: string, sizeBytes: number): BlockedKind | undefined {
  const kind = blockedKindFor(fileName);
  if (kind) return kind;
  const message = oversizeReasonFor(fileName, sizeBytes);
  if (!message) return undefined;
  return sizeBytes <= 0
    ? { key: "empty", summary: ["empty (0-byte) file", "empty (0-byte) files"], message, exts: new Set() }
    : { key: "oversize", summary: ["over the size limit", "over the size limit"], message, exts: new Set() };
}

/** So many files of one batch are sent at once. */
export const UPLOAD_CONNECTIONS = 3;
