/**
 * Uploads generated papers and Desk files, each only while it has the content that was announced to the firm's
 * records.
 */
import { readFile, stat } from "node:fs/promises";
import type { HttpResult } from "../../bridge/records";
import { hashBytes, hashFile } from "./file-hash";

/** Larger files are read piece by piece. */
export const MAX_IN_MEMORY_BYTES = 8 * 1024 * 1024;

type Headers = Record<string, string>;
export type Uploads = {
  uploadBytes: (url: string, headers: Headers, bytes: Uint8Array) => Promise<HttpResult>;
  uploadFile: (url: string, headers: Headers, path: string) => Promise<HttpResult>;
};

export class ChangedFileError extends Error {
  override name = "ChangedFileError";
  constructor() {
    super("The file has changed meanwhile");
  }
}

export async function sendFile(
  { uploadBytes, uploadFile }: Uploads,
  file: string,
  hash: string,
  url: string,
  headers: Headers,
): Promise<HttpResult> {
  if ((await stat(file)).size <= MAX_IN_MEMORY_BYTES) {
    const bytes = await readFile(file);
    if (hashBytes(bytes) !== hash) throw new ChangedFileError();
    return uploadBytes(url, headers, bytes);
  }
  await requireHash(file, hash);
  const answer = await uploadFile(url, headers, file);
  await requireHash(file, hash);
  return answer;
}

export async function requireHash(file: string, hash: string): Promise<void> {
  if ((await hashFile(file)) !== hash) throw new ChangedFileError();
}
