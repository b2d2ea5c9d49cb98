/** Copies a case folder's files into its matter. What the matter holds already is known by its content. */
import type { ConvexReactClient } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { CaseFolderFiles } from "../../../bridge/records";
import { contentTypeFor } from "../../../shared/content-types";
import { baseName } from "../../../shared/file-names";
import { messageOf } from "../../../shared/reports";
import { blockedKindFor, MAX_UPLOAD_BYTES } from "../../../shared/upload-rules";
import { PARTS, storeFile, type UploadCallers, xhrPut } from "../../files/uploads";
import { errName, isUserFacingBackendError, reportCaught } from "../../kit";
import { fetchAllLiteDocs } from "../../platform/matter/lite-docs";

const HASH_CHUNK = 100;
const MAX_REASON = 200;

export type IngestProblem = { relativePath: string; kind: "skipped" | "failed"; reason: string };
export type IngestOutcome = {
  uploaded: number;
  unchanged: number;
  skipped: number;
  failed: number;
  /** The folder holds more files than are read at once. */
  truncated: boolean;
  problems: IngestProblem[];
};

export type CaseFiles = Pick<typeof api.caseImport, "scanFolder" | "hashFiles" | "uploadFile">;
export type BackendCalls = Pick<ConvexReactClient, "query" | "mutation" | "action">;

export type InitialIngestOptions = {
  cases: CaseFiles;
  client: BackendCalls;
  matterId: Id<"projects">;
  folderPath: string;
  /** What stands in the folder, when somebody has just looked. */
  scan?: CaseFolderFiles;
  onProgress?: (done: number, total: number) => void;
  /** Tests use small files. */
  parts?: typeof PARTS;
};

export async function runInitialIngest(options: InitialIngestOptions): Promise<IngestOutcome> {
  const { cases, client, matterId, folderPath, onProgress } = options;
  const scan = options.scan ?? (await readFolder(cases, folderPath));
  const problems: IngestProblem[] = [];
  const skip = (relativePath: string, reason: string) => problems.push({ relativePath, kind: "skipped", reason });

  const candidates = scan.files.filter(({ relativePath, size }) => {
    const reason =
      blockedKindFor(baseName(relativePath))?.message ??
      (size > MAX_UPLOAD_BYTES ? "larger than 500 MB" : size === 0 ? "empty file" : undefined);
    if (reason) skip(relativePath, reason);
    return !reason;
  });
  const hashes: Record<string, string> = {};
  for (let start = 0; start < candidates.length; start += HASH_CHUNK) {
    const chunk = candidates.slice(start, start + HASH_CHUNK).map(({ relativePath }) => relativePath);
    Object.assign(hashes, await cases.hashFiles(folderPath, chunk));
  }
  const unread = candidates.filter(({ relativePath }) => !hashes[relativePath]);
  // One locked file is skipped; a disk that was pulled out must not pass for a folder of locked files.
  if (unread.length > 0) await readFolder(cases, folderPath);
  for (const { relativePath } of unread) skip(relativePath, "couldn't read the file");
  for (const path of scan.unreadable)
    skip(path, path.endsWith("/") ? "couldn't read the folder" : "couldn't read the file");
  for (const path of scan.links) skip(path, "a link to another place, which isn't followed");

  const documents = await fetchAllLiteDocs(client, matterId);
  const known = new Set(
    documents.flatMap(({ status, contentHash, lockedHash }) => (status === "deleted" ? [] : [contentHash, lockedHash])),
  );
  const selected = candidates.filter(({ relativePath }) => {
    const hash = hashes[relativePath];
    if (!hash || known.has(hash)) return false;
    known.add(hash);
    return true;
  });

  const skipped = problems.length;
  let uploaded = 0;
  onProgress?.(0, selected.length);
  for (const [place, { relativePath, size: sizeBytes }] of selected.entries()) {
    try {
      const filename = baseName(relativePath);
      const stored = await storeCaseFile(options, relativePath, sizeBytes);
      const contentHash = hashes[relativePath];
      const document = { matterId, filename, sizeBytes, ...stored, relativePath, contentHash };
      await client.mutation(backend.documents.create, document);
      uploaded++;
    } catch (error) {
      // A refusal by the firm's records says nothing about the disk.
      if (!isUserFacingBackendError(error)) await readFolder(cases, folderPath);
      reportCaught("case-import-ingest", errName(error), { matterId });
      problems.push({ relativePath, kind: "failed", reason: humanUploadError(error) });
    }
    onProgress?.(place + 1, selected.length);
  }
  return {
    uploaded,
    unchanged: candidates.length - unread.length - selected.length,
    skipped,
    failed: problems.length - skipped,
    truncated: scan.truncated,
    problems,
  };
}

/** The road of every upload, large files in parts; but here only the desktop process reads the disk. */
function storeCaseFile(options: InitialIngestOptions, relativePath: string, fileSize: number) {
  const { cases, client, folderPath, matterId, parts = PARTS } = options;
  const name = baseName(relativePath);
  const callers: UploadCallers = {
    requestUpload: (args) => client.action(backend.storage.requestUploadUrl, args),
    startMultipart: (args) => client.action(backend.storage.startMultipartUpload, args),
    signPart: (args) => client.action(backend.storage.signUploadPart, args),
    completeMultipart: (args) => client.action(backend.storage.completeMultipartUpload, args),
    abortMultipart: (args) => client.action(backend.storage.abortMultipartUpload, args),
    createDocument: (args) => client.mutation(backend.documents.create, args),
    nativePut: async ({ url, headers, start, end }) => {
      const part = { fileSize, ...(start !== undefined && end !== undefined && { start, end }) };
      const { ok, status, etag = null } = await cases.uploadFile(folderPath, relativePath, url, headers, part);
      if (!ok) throw new Error(`upload rejected (HTTP ${status})`);
      return { ok, status, etag };
    },
  };
  const transfer = {
    matterId,
    file: { native: true, absPath: relativePath, name, size: fileSize, type: "" } as const,
    contentType: contentTypeFor(name) ?? "application/octet-stream",
    callers,
    onFraction: () => undefined,
    put: xhrPut,
    wait: (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms)),
    partBytes: parts.sizeBytes,
  };
  return storeFile(transfer, parts.thresholdBytes, () => undefined);
}

/** The folder as a whole can't be read, mostly because its disk has gone. */
export class UnreadableFolder extends Error {}

export async function readFolder(cases: CaseFiles, folderPath: string): Promise<CaseFolderFiles> {
  const scan = await cases.scanFolder(folderPath);
  if (!scan) throw new UnreadableFolder("couldn't read the case folder");
  return scan;
}

/** Why one file didn't arrive, without what programs write around it. */
export function humanUploadError(error: unknown): string {
  if (isUserFacingBackendError(error)) return error.data.message.slice(0, MAX_REASON);
  const raw = messageOf(error);
  if (/stalled \(no data for/i.test(raw)) {
    return "upload took too long — the connection stopped responding; re-run the import to retry";
  }
  if (/failed after \d+ attempt/i.test(raw)) return "upload took too long — re-run the import to retry";
  const inside = /"message"\s*:\s*"((?:[^"\\]|\\.)+)"/.exec(raw)?.[1]?.replaceAll('\\"', '"');
  const clean = raw
    .replace(/\[CONVEX[^\]]*\]\s*|\[Request ID:[^\]]*\]\s*|Server Error\s*|Uncaught(?: ConvexError:)?\s*/g, "")
    .trim();
  return (inside ?? clean).slice(0, MAX_REASON) || "couldn't upload — re-run the import to retry";
}
