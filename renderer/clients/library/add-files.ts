/**
 * Which dropped files go into a client's library: no video or audio, and nothing that is there already. Each says what
 * became of it.
 */
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { ConvexError } from "convex/values";
import type { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { contentTypeFor } from "../../../shared/content-types";
import type { Say } from "../../../shared/edition-words";
import { isJunkName } from "../../../shared/file-names";
import { intakeVerdictFor, isAvFile, MAX_HASH_BYTES } from "../../../shared/upload-rules";
import { namesOnFile } from "../../files/uploads/already-in-matter";
import { errKind, isUserFacingBackendError, refusalCode } from "../../kit/errors";
import { reportCaught } from "../../kit/report";

/**
 * A row starts at "hashing" and moves through "uploading" and "creating" to "done". It can stop
 * early at "skipped", when a check turned the file away, or at "error", when the upload failed; in
 * both cases `note` carries the reason shown to the user.
 */
export type LibraryUpload = {
  id: string;
  filename: string;
  status: "hashing" | "uploading" | "creating" | "done" | "error" | "skipped";
  /** From 0 to 1. */
  progress: number;
  note?: string;
};

/**
 * Everything that reaches the network, the clock or the file's bytes comes in through here.
 * `requestUrl` and `create` leave out `partyId`, so the caller has to add it. When `hash` gives
 * undefined, the file still goes up, without a content hash.
 */
export type LibraryCalls = {
  hash: (file: File) => Promise<string | undefined>;
  findDuplicates: (contentHashes: string[]) => Promise<{ contentHash: string; filename: string }[]>;
  requestUrl: (
    file: Omit<FunctionArgs<typeof backend.storage.requestClientUploadUrl>, "partyId">,
  ) => Promise<FunctionReturnType<typeof backend.storage.requestClientUploadUrl>>;
  put: (
    url: string,
    file: File,
    headers: Readonly<Record<string, string>>,
    onProgress: (sent: number, total: number) => void,
  ) => Promise<unknown>;
  create: (document: Omit<FunctionArgs<typeof backend.documents.createClientDocument>, "partyId">) => Promise<unknown>;
  wait: (ms: number) => Promise<void>;
  say: Say;
};

type OnChange = (id: string, change: Partial<LibraryUpload>) => void;
type Candidate = { id: string; file: File; contentHash: string | undefined };

/**
 * With three attempts there are at most two waits between them, 1000 ms and then 2000 ms; the
 * third failure is thrown.
 */
const PUT_ATTEMPTS = 3;
const PUT_BACKOFF_MS = 1000;
/** More at once, and one would starve the others until they count as stalled. */
const AT_ONCE = 4;

const CLIENT_LIBRARY_MEDIA_MESSAGE = "Video and audio go on a matter — add this file to the matter it belongs to.";

/** The rows for a drop; files that no person keeps on purpose get none. */
export const rowsFor = (files: readonly File[], droppedAt: number): { file: File; row: LibraryUpload }[] =>
  files
    .filter((file) => !isJunkName(file.name))
    .map((file, place) => ({
      file,
      row: { id: `${droppedAt}-${place}-${file.name}`, filename: file.name, status: "hashing", progress: 0 },
    }));

/**
 * Works in two stages. Files are checked one after another, then the survivors are uploaded by a
 * few workers at once. Results come back through `onChange`, keyed by row id, and a failed upload
 * ends as a note on its own row.
 */
export async function addToLibrary(
  partyId: Id<"parties">,
  dropped: readonly { file: File; row: LibraryUpload }[],
  calls: LibraryCalls,
  onChange: OnChange,
): Promise<void> {
  const candidates: Candidate[] = [];
  for (const { file, row } of dropped) {
    // The intake verdict comes first, so a file that breaks both rules shows the intake message
    // and not the one about media.
    const refusal =
      intakeVerdictFor(file.name, file.size)?.message ??
      (isAvFile(file.name, file.type) ? CLIENT_LIBRARY_MEDIA_MESSAGE : undefined);
    if (refusal) onChange(row.id, { status: "skipped", note: refusal });
    else {
      // A file above `MAX_HASH_BYTES` is not hashed, and its record is later created without
      // `contentHash`.
      const contentHash = file.size <= MAX_HASH_BYTES ? await calls.hash(file) : undefined;
      candidates.push({ id: row.id, file, contentHash });
    }
  }
  const known = await namesOnFile(candidates, calls.findDuplicates, (error) =>
    reportCaught("client-doc-dedupe", errKind(error)),
  );
  // A candidate stays in line unless `known` holds a filename under its hash. That filename goes
  // into the note, because the same content may be on file under another name.
  const waiting = candidates.filter(({ id, contentHash = "" }) => {
    const filename = known.get(contentHash);
    if (filename === undefined) return true;
    const note = `Already in the library as “${filename}” — skipped (identical content).`;
    onChange(id, { status: "skipped", note });
    return false;
  });
  // The workers share this one iterator, so each candidate is taken once. With six files, four
  // start at once and the fifth goes to whichever worker finishes first.
  const next = waiting.values();
  const work = async () => {
    for (const candidate of next) {
      // Caught here for each file: a rejection that got out would end this worker and make the
      // whole call reject while other uploads were still running.
      await upload(candidate, calls, onChange).catch((error: unknown) =>
        onChange(candidate.id, { status: "error", note: noteFor(error, partyId, calls.say) }),
      );
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, work));
}

/**
 * Bytes are stored before the record is created, since the record needs the `storageKey` that
 * storing returns. Progress runs from 0.05 through 0.1–0.9 during the transfer, then 0.95 and 1.
 */
async function upload({ id, file, contentHash }: Candidate, calls: LibraryCalls, onChange: OnChange): Promise<void> {
  onChange(id, { status: "uploading", progress: 0.05 });
  const { storageKey, fileType } = await store(file, calls, (progress) => onChange(id, { progress }));
  onChange(id, { status: "creating", progress: 0.95 });
  const { name: filename, size: sizeBytes } = file;
  await calls.create({ filename, fileType, sizeBytes, storageKey, ...(contentHash && { contentHash }) });
  onChange(id, { status: "done", progress: 1 });
}

async function store(file: File, calls: LibraryCalls, onProgress: (progress: number) => void) {
  // The type known for the file name wins over the browser's, and the generic binary type covers
  // files for which neither has an answer.
  const contentType = contentTypeFor(file.name) ?? (file.type || "application/octet-stream");
  for (let attempt = 1; ; attempt++) {
    try {
      // Asked for anew on each attempt, so the ticket returned is the one whose URL took the
      // bytes.
      const ticket = await calls.requestUrl({ filename: file.name, contentType, sizeBytes: file.size });
      // The transfer fills the span from 0.1 to 0.9: half sent gives 0.1 + 0.8 × 0.5 = 0.5.
      // `Math.max` keeps a total of zero from dividing by zero.
      await calls.put(ticket.uploadUrl, file, ticket.requiredHeaders, (sent, total) =>
        onProgress(0.1 + 0.8 * (sent / Math.max(1, total))),
      );
      return ticket;
    } catch (error) {
      // What the backend has refused it would refuse again.
      if (attempt === PUT_ATTEMPTS || error instanceof ConvexError) throw error;
      await calls.wait(PUT_BACKOFF_MS * attempt);
    }
  }
}

/**
 * A refusal for lack of access gets its own wording, and a backend message meant for users is
 * shown as it is. What remains is reported and gets a general note.
 */
function noteFor(error: unknown, partyId: Id<"parties">, say: Say): string {
  if (refusalCode(error) === "FORBIDDEN") {
    return say("You need write access to one of this client's matters to add documents.");
  }
  if (isUserFacingBackendError(error)) return error.data.message;
  reportCaught("client-doc-upload", errKind(error), { partyId });
  return "Upload didn't finish — drop it again.";
}
