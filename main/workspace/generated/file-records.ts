/** What there is to tell of a generated file: its version, its kind, its origin, and what the checks found. */
import { stat } from "node:fs/promises";
import { basename, extname, join, relative, sep } from "node:path";
import type { DeskGeneratedFileEntry, FileProvenance, GeneratedFileEntry } from "../../../bridge/records";
import { createLimiter } from "../../../shared/limiter";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { GENERATED_DIR } from "../../../shared/workspace-paths";
import { hashFile } from "../file-hash";
import { walkFiles } from "../files-on-disk";
import type { DeliveryGate } from "./delivery-gate";
import type { FirmCopies } from "./firm-copies";
import { isOversize } from "./hash-paper";
import type { RemoveOutsideLinks } from "./take-out-outside-links";
import { editorStructureFor, isListed } from "./work-product-kinds";

/** Each is read into memory to be judged, and much of the judging is waiting for the sources of citations. */
const FILES_AT_ONCE = 8;

/** `reuse` takes what the checks found a moment ago on the same version; `none` asks for no checks at all. */
export type GateUse = "fresh" | "reuse" | "none";
export type ListOptions = {
  /** Only these, by their paths in the workspace. */
  paths?: ReadonlySet<string>;
  /** In lower case, each with its dot. */
  extensions?: ReadonlySet<string>;
  gate?: GateUse;
};

/** Where a file changed under the checks: what they say holds for no content, and the next one is told of anew. */
const OF_NOTHING = "";

export type FileRecords = ReturnType<typeof createFileRecords>;

export function createFileRecords({
  matterRoot,
  gate,
  docTypeFor,
  provenanceFor,
  isTurnsWork,
  isTurnRunning,
  savedAt,
  formerPath,
  removeOutsideLinks,
  reportCaught,
}: {
  matterRoot: (matterId: string) => string;
  gate: DeliveryGate;
  docTypeFor: (matterId: string, path: string) => Promise<string | undefined>;
  provenanceFor: (matterId: string, path: string) => Promise<FileProvenance | undefined>;
  isTurnsWork: (matterId: string, path: string) => Promise<boolean>;
  isTurnRunning: (matterId: string) => boolean;
  savedAt: FirmCopies["savedAt"];
  formerPath: FirmCopies["formerPath"];
  removeOutsideLinks: RemoveOutsideLinks;
  reportCaught: ReportCaught;
}) {
  /** Throws when the file is gone. */
  async function describe(
    matterId: string,
    absPath: string,
    use: GateUse = "fresh",
    onCleared?: (paths: string[]) => void,
  ): Promise<GeneratedFileEntry> {
    let version = await versionOf(matterRoot(matterId), absPath);
    const path = version.relativePath;
    if (isOversize(version.fileSize)) {
      const { modifiedMs: _, ...entry } = version;
      return entry;
    }
    let hash = await hashFile(absPath).catch(unlessGone);
    const isUnsent = hash !== undefined && (await savedAt(matterId, path, hash)) === undefined;
    if (isUnsent && (await removeOutsideLinks(matterId, path, absPath))) {
      version = await versionOf(matterRoot(matterId), absPath);
      hash = await hashFile(absPath).catch(unlessGone);
    }
    const docType = await docTypeFor(matterId, path);
    const runGate = async () => {
      const { fileSize, modifiedMs } = version;
      const known = use === "reuse" ? gate.recall(matterId, path, fileSize, modifiedMs) : undefined;
      const flags = known ?? (await gate.run(matterId, path, absPath, onCleared));
      gate.remember(matterId, path, fileSize, modifiedMs, flags);
      return flags;
    };
    const reviewFlags = use === "none" ? undefined : await runGate();
    const provenance = await provenanceFor(matterId, path);
    const editorStructure = await editorStructureFor(absPath, reportCaught);
    // Last: everything said of the file must hold for the text that is sent.
    const hashAfter = await hashFile(absPath).catch(() => hash);
    const { modifiedMs: _, ...entry } = version;
    const cloudUpdatedAt = await savedAt(matterId, path, hash);
    return {
      ...entry,
      ...(hash && { hash: hash === hashAfter ? hash : OF_NOTHING }),
      ...(cloudUpdatedAt !== undefined && { cloudUpdatedAt }),
      ...(docType && { docType }),
      ...(reviewFlags && { reviewFlags }),
      ...(provenance && { provenance }),
      ...((await isTurnsWork(matterId, path)) && { byTurn: true }),
      ...(editorStructure !== undefined && { editorStructure }),
    };
  }

  return {
    describe,

    async list(matterId: string, { paths, extensions, gate: use }: ListOptions = {}) {
      const root = matterRoot(matterId);
      const files = await listDeliverables(root, "workproduct-reconcile", reportCaught);
      const wanted = files.filter(
        (file) => (paths?.has(relPath(root, file)) ?? true) && (extensions?.has(extname(file).toLowerCase()) ?? true),
      );
      const inTurn = createLimiter(FILES_AT_ONCE);
      const entries = wanted.map((absPath) =>
        inTurn(async () => {
          try {
            const file = await describe(matterId, absPath, use);
            // Changed while nobody watched, such as in Word before the application was opened.
            const isUnknown = file.cloudUpdatedAt === undefined && !isTurnRunning(matterId);
            const renamedFrom =
              isUnknown && file.hash ? await formerPath(matterId, file.relativePath, file.hash) : undefined;
            const byPerson = isUnknown && !file.byTurn && !renamedFrom;
            return { ...file, ...(renamedFrom && { renamedFrom }), ...(byPerson && { byPerson: true as const }) };
          } catch (error) {
            reportCaught("workproduct-reconcile", errorCode(error));
            return undefined;
          }
        }),
      );
      return (await Promise.all(entries)).filter((entry) => entry !== undefined);
    },
  };
}

/** Another program may hold a file for a moment: whoever sends it tries again. */
function unlessGone(error: unknown): undefined {
  if (errorCode(error) === "ENOENT") throw error;
}

/** The Desk's files, each with the chat that made it. */
export async function listDeskFiles(
  root: string,
  chatFor: (path: string) => Promise<string | undefined>,
  reportCaught: ReportCaught,
): Promise<DeskGeneratedFileEntry[]> {
  const entries: DeskGeneratedFileEntry[] = [];
  for (const absPath of await listDeliverables(root, "desk-reconcile", reportCaught)) {
    try {
      const { modifiedMs: _, ...entry } = await versionOf(root, absPath);
      const deskChatId = await chatFor(entry.relativePath);
      entries.push({ ...entry, ...(deskChatId && { deskChatId }) });
    } catch (error) {
      reportCaught("desk-reconcile", errorCode(error));
    }
  }
  return entries;
}

const relPath = (root: string, absPath: string) => relative(root, absPath).replaceAll(sep, "/");

async function versionOf(root: string, absPath: string) {
  const { size, mtimeMs, mtime } = await stat(absPath);
  return {
    relativePath: relPath(root, absPath),
    fileName: basename(absPath),
    fileSize: size,
    modified: mtime.toISOString(),
    modifiedMs: mtimeMs,
  };
}

async function listDeliverables(root: string, area: string, reportCaught: ReportCaught): Promise<string[]> {
  const folder = join(root, GENERATED_DIR);
  const files: string[] = [];
  for await (const path of walkFiles(folder, (reason) => reportCaught(area, reason))) {
    if (isListed(path)) files.push(join(folder, path));
  }
  // A folder names its files in any order, and another one after each change.
  return files.sort();
}
