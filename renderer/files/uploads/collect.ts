/** Takes the files of a drop while it lasts, and hashes files. */
import { isJunkName } from "../../../shared/file-names";
import { MAX_FOLDER_FILES } from "../../../shared/intake-rules";
import { errName, reportCaught } from "../../kit";
import type { IntakeMeta } from "./prepare";
import type { IntakeItem } from "./queue";

export type HandOver = { items: IntakeItem[]; meta: IntakeMeta & { folder?: boolean } };

export type DropCapture = {
  first: File | undefined;
  itemCount: number;
  /** Nothing when the system handed over no files. */
  read: () => Promise<HandOver | undefined>;
};

export const DROP_GAVE_NOTHING =
  "Windows didn't hand these files to Tolvo — this happens with some network drives (Z:\\ or \\\\server\\…). Click this box to pick the files instead, or copy them in File Explorer and right-click here → Paste.";

/** To be called while the drop event lasts: its data cannot be read afterwards. */
export function captureDrop(data: DataTransfer): DropCapture {
  const dropped = [...data.items];
  const entries = dropped.flatMap((item) => item.webkitGetAsEntry() ?? []);
  const files = [...data.files];
  const itemFiles = dropped.flatMap((item) => (item.kind === "file" ? (item.getAsFile() ?? []) : []));
  return {
    first: files[0],
    itemCount: dropped.length,
    read: async () => {
      if (entries.length > 0) return readEntries(entries);
      const loose = files.length > 0 ? files : itemFiles;
      return loose.length > 0 ? { items: loose.map((file) => ({ file })), meta: {} } : undefined;
    },
  };
}

async function readEntries(entries: readonly FileSystemEntry[]): Promise<HandOver> {
  const items: IntakeItem[] = [];
  const unreadable: string[] = [];
  for (const entry of entries) {
    await collectEntry(entry, "", items, unreadable).catch(() => unreadable.push(entry.name));
  }
  const folder = entries.some((entry) => entry.isDirectory);
  return { items, meta: { unreadable, capped: items.length >= MAX_FOLDER_FILES, folder } };
}

export async function collectEntry(
  entry: FileSystemEntry,
  parent: string,
  items: IntakeItem[],
  unreadable: string[],
): Promise<void> {
  if (items.length >= MAX_FOLDER_FILES || isJunkName(entry.name)) return;
  const relativePath = parent ? `${parent}/${entry.name}` : entry.name;
  if (entry.isFile) {
    const file = await new Promise<File>((resolve, reject) =>
      (entry as FileSystemFileEntry).file(resolve, reject),
    ).catch(() => undefined);
    if (file) items.push({ file, relativePath });
    else unreadable.push(relativePath);
    return;
  }
  const reader = (entry as FileSystemDirectoryEntry).createReader();
  try {
    for (;;) {
      const children = await new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject));
      if (children.length === 0) return;
      for (const child of children) await collectEntry(child, relativePath, items, unreadable);
    }
  } catch {
    unreadable.push(`${relativePath}/`);
  }
}

/** SHA-256 in hex; nothing when the file cannot be read. */
export async function sha256HexOfFile(file: Blob): Promise<string | undefined> {
  try {
    const digest = await crypto.subtle.digest("SHA-256", await file.arrayBuffer());
    return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, "0")).join("");
  } catch (error) {
    reportCaught("upload-hash", errName(error));
    return undefined;
  }
}
