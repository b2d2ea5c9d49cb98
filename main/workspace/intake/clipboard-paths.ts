/** Reads the paths of copied files from the clipboard, where every system keeps them in its own form. */
import { fileURLToPath } from "node:url";
import { clipboard } from "electron";
import { decodeXmlText } from "../../../shared/xml";
import { reportError } from "../../shell/report";

const URI_LIST = "text/uri-list";
const rawFormat = (name: string) => `electron application/osclipboard;format="${name}"`;

export async function clipboardPaths(platform = process.platform): Promise<string[]> {
  const items = await clipboard.read().catch(reportNothing);
  const take = async (type: string) =>
    items
      ?.find(({ types }) => types.includes(type))
      ?.getType(type)
      .catch(reportNothing) as Promise<Blob | undefined>;

  const listed = parseUriList((await (await take(URI_LIST))?.text()) ?? "");
  if (listed.length > 0) return listed;
  if (platform === "win32") {
    const dropped = await take(rawFormat("CF_HDROP"));
    return dropped ? parseHdrop(Buffer.from(await dropped.arrayBuffer())) : [];
  }
  if (platform === "darwin") {
    return parseFilenamesPlist((await (await take(rawFormat("NSFilenamesPboardType")))?.text()) ?? "");
  }
  // Only here do file managers copy addresses as plain text; elsewhere it is text that somebody wrote.
  return platform === "linux" ? parseUriList((await clipboard.readText().catch(reportNothing)) ?? "") : [];
}

export function parseUriList(text: string): string[] {
  return text.split("\n").flatMap((line) => {
    const address = line.trim();
    if (!/^file:/i.test(address)) return [];
    try {
      return [fileURLToPath(address)];
    } catch {
      return [];
    }
  });
}

/** The list of dropped files as the shell of Windows writes it. */
export function parseHdrop(bytes: Buffer): string[] {
  if (bytes.length < 20) return [];
  const offset = bytes.readUInt32LE(0);
  if (offset >= bytes.length) return [];
  const isWide = bytes.readUInt32LE(16) !== 0;
  return bytes
    .subarray(offset)
    .toString(isWide ? "utf16le" : "latin1")
    .split("\0")
    .filter(Boolean);
}

export function parseFilenamesPlist(text: string): string[] {
  if (!text.includes("<plist")) return [];
  return [...text.matchAll(/<string>([\s\S]*?)<\/string>/g)].flatMap(
    ([, path = ""]) => decodeXmlText(path).trim() || [],
  );
}

function reportNothing(error: unknown): undefined {
  reportError("clipboard-read", error);
}
