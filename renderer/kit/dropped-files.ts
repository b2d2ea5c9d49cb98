/** The files of a drop, a paste or a chooser, with those in its folders. */
import { isJunkName } from "../../shared/file-names";
import { MAX_FOLDER_FILES } from "../../shared/upload-rules";

export type DroppedFile = {
  file: File;
  /** The folders from the dropped or chosen one down, then the name. */
  relativePath?: string;
};

export type DroppedFiles = {
  items: DroppedFile[];
  /** `unreadable` folders end in "/"; `capped` when there were more files than a set may have. */
  meta: { unreadable?: string[]; capped?: boolean; folder?: boolean };
};

/** What is said when `read` below gives nothing. */
export const NOTHING_DROPPED =
  "Your computer didn’t hand over those files, as happens with some network drives. Choose them with a click instead.";

export type DropCapture = {
  first: File | undefined;
  itemCount: number;
  /** Nothing when the system handed over no files. */
  read: () => Promise<DroppedFiles | undefined>;
};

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

async function readEntries(entries: readonly FileSystemEntry[]): Promise<DroppedFiles> {
  const items: DroppedFile[] = [];
  const unreadable: string[] = [];
  for (const entry of entries) {
    await collectEntry(entry, "", items, unreadable).catch(() => unreadable.push(entry.name));
  }
  const folder = entries.some((entry) => entry.isDirectory);
  return { items, meta: { unreadable, capped: items.length >= MAX_FOLDER_FILES, folder } };
}

async function collectEntry(
  entry: FileSystemEntry,
  parent: string,
  items: DroppedFile[],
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

/** The files of a paste that nobody else has taken. Whoever calls this does. */
export function takePastedFiles(event: ClipboardEvent): File[] {
  const { clipboardData, target } = event;
  const files = event.defaultPrevented ? [] : [...(clipboardData?.files ?? [])];
  // Cells of a spreadsheet bring a picture of themselves along with their words.
  const isText = isTextField(target) && clipboardData?.types.includes("text/plain");
  if (files.length === 0 || isText) return [];
  event.preventDefault();
  return files;
}

const isTextField = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea"));
