/** What a drop hands over, and what its files are known by. */
import { sha256 } from "../../../shared/sha256";
import { errName, reportCaught } from "../../kit";
import type { IntakeMeta } from "./prepare";
import type { IntakeItem } from "./queue";

export type HandOver = { items: IntakeItem[]; meta: IntakeMeta & { folder?: boolean } };

export const DROP_GAVE_NOTHING =
  "Windows didn't hand these files to Tolvo — this happens with some network drives (Z:\\ or \\\\server\\…). Click this box to pick the files instead, or copy them in File Explorer and right-click here → Paste.";

/** SHA-256 in hex; nothing when the file cannot be read. */
export async function sha256HexOfFile(file: Blob): Promise<string | undefined> {
  try {
    return await sha256(await file.arrayBuffer());
  } catch (error) {
    reportCaught("upload-hash", errName(error));
    return undefined;
  }
}
