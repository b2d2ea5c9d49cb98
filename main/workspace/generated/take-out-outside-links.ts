/**
 * Takes out of the assistant's Office files and pages what they would load from elsewhere when somebody opens them: a
 * document that it read may have asked for a picture whose address tells what stands in the matter. What it has taken out
 * of a paper's pages goes out of the rest of the file, too. People's own files stay as they are.
 */
import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { cleanParts, isRelations, isXml, withoutOutsideLinks } from "../../../shared/documents/outside-links";
import { errName, type ReportCaught } from "../../../shared/reports";
import { replaceFile } from "../../files/replace-file";
import { asRepaired } from "../../legal/word/built-paper";
import { withPresentModel } from "../../legal/word/editor-structure";
import { openZip, type ZipPackage } from "../../legal/word/zip";
import { hashBytes } from "../file-hash";
import type { TurnProvenance } from "../turns/written-by-chat";
import { mayLoad, withoutLoading } from "./harmless-texts";
import { isOversize } from "./hash-paper";
import type { HostWrites } from "./host-writes";
import { isOpenElsewhere } from "./open-elsewhere";
import { isListed } from "./work-product-kinds";

const MAX_XML_BYTES = 100 * 1024 ** 2;
const isPacked = (bytes: Uint8Array) => bytes[0] === 0x50 && bytes[1] === 0x4b;

type Caught = { reportCaught: ReportCaught; ids: Record<string, string>; beforeWriting?: (hash: string) => void };

/** True when the file is another one now. */
export async function removeOutsideLinks(
  absPath: string,
  { reportCaught, ids, beforeWriting }: Caught,
): Promise<boolean> {
  if (!mayLoad(absPath) || isOpenElsewhere(absPath)) return false;
  try {
    const before = await stat(absPath);
    if (isOversize(before.size)) return false;
    const found = await readFile(absPath);
    const harmless = isPacked(found) ? withoutLinks(found) : withoutLoading(absPath, found);
    const bytes = withPresentModel(harmless ?? found) ?? harmless;
    if (!bytes) return false;
    const now = await stat(absPath);
    // Still being written: it is looked at again when that is done.
    if (now.size !== before.size || now.mtimeMs !== before.mtimeMs) return false;
    beforeWriting?.(hashBytes(bytes));
    await replaceFile(absPath, bytes);
    if (harmless) reportCaught("workproduct-outside-links", "taken-out", ids);
    return true;
  } catch (error) {
    // No Word file, or one that is locked: the firm's own check looks at what is sent.
    reportCaught("workproduct-outside-links", errName(error), ids);
    return false;
  }
}

/** Only what is written in XML is unpacked: no picture, nor anything that fills the file up, keeps the rest from it. */
function withoutLinks(found: Uint8Array): Uint8Array | undefined {
  const zip = openZip(found);
  if (!zip) {
    const safe = withoutOutsideLinks(found.slice().buffer, { isMachineMade: true });
    return "refused" in safe || safe.dropped === 0 ? undefined : asRepaired(found, new Uint8Array(safe.bytes));
  }
  const parts = readXml(zip);
  const before = new Map(Object.entries(parts));
  // Of two parts with one name nobody knows which Word takes: only the one that was looked at stays.
  const isDouble = new Set(zip.names).size < zip.names.length;
  if (!cleanParts(parts, true)?.dropped && !isDouble) return undefined;
  const changed = Object.entries(parts).filter(([name, part]) => before.get(name) !== part);
  return asRepaired(found, zip.replace(new Map(changed)));
}

/** The relations first, then the shortest: a part that is longer than any paper's takes the place of no other. */
function readXml(zip: ZipPackage): Record<string, Uint8Array> {
  const order = (name: string) => (isRelations(name) ? 0 : zip.sizeOf(name));
  const names = zip.names.filter((name) => isRelations(name) || isXml(zip.head(name), true));
  let room = MAX_XML_BYTES;
  return Object.fromEntries(
    names
      .sort((a, b) => order(a) - order(b))
      .flatMap((name) => {
        const part = zip.read(name, undefined, Math.max(Math.min(zip.sizeOf(name), room), 1));
        room -= part?.length ?? 0;
        return part || isRelations(name) ? [[name, part ?? new Uint8Array()]] : [];
      }),
  );
}

/** For a matter's folder, which is watched. It has to happen before the file is sent: both sides compare its hash. */
export const createLinkRemover =
  ({
    beginCompletion,
    hostWrites,
    reportCaught,
  }: Pick<TurnProvenance, "beginCompletion"> & { hostWrites: HostWrites; reportCaught: ReportCaught }) =>
  async (matterId: string, path: string, absPath: string): Promise<boolean> => {
    const end = mayLoad(path) ? await beginCompletion(matterId, path) : undefined;
    if (!end) return false;
    const beforeWriting = (hash: string) => hostWrites.expect(matterId, path, hash);
    return removeOutsideLinks(absPath, { reportCaught, ids: { matterId }, beforeWriting }).finally(end);
  };

export type RemoveOutsideLinks = ReturnType<typeof createLinkRemover>;

/** For what a turn has left: files that are listed were looked at as soon as they were written. */
export const createUnlistedFinish =
  (removeLinks: RemoveOutsideLinks, matterRoot: (matterId: string) => string) =>
  async (matterId: string, path: string): Promise<void> => {
    if (!isListed(path)) await removeLinks(matterId, path, join(matterRoot(matterId), path));
  };
