/** Recognises a case folder that was imported before, wherever it lies by now, by the names and sizes of its oldest files. */
import { hash } from "node:crypto";

export type ScannedFile = { relativePath: string; size: number; mtimeMs: number };
export type FolderIdentity = { fingerprint: string; anchors: string[] };

const FINGERPRINT_VERSION = "fp1";
const FINGERPRINT_ANCHORS = 32;
const ANCHOR_HASH_CHARS = 16;

/** The files that a folder is known by. Those of a folder are among those of its sub-folders. */
export const anchorFiles = (files: readonly ScannedFile[]): ScannedFile[] =>
  files
    .toSorted((a, b) => a.mtimeMs - b.mtimeMs || (a.relativePath < b.relativePath ? -1 : 1))
    .slice(0, FINGERPRINT_ANCHORS);

/** Nothing for an empty folder. */
export function folderIdentity(files: readonly ScannedFile[]): FolderIdentity | undefined {
  if (files.length === 0) return undefined;
  const anchors = anchorFiles(files)
    .map(({ relativePath, size }) => sha256(`${relativePath}\0${size}`).slice(0, ANCHOR_HASH_CHARS))
    .sort();
  return { fingerprint: `${FINGERPRINT_VERSION}:${sha256(anchors.join("\n"))}`, anchors };
}

const sha256 = (text: string) => hash("sha256", text);
