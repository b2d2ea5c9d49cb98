/** Which files of the Desk the window may open: attachments and drafts, nothing else. */
import { posix, win32 } from "node:path";
import { GENERATED_DIR, SOURCES_DIR } from "../../../shared/workspace-paths";
import { resolveInRoot } from "../safe-paths";

const PERSONAL_FILE_DIRS: readonly string[] = [SOURCES_DIR, GENERATED_DIR];
const MAX_REL_PATH = 1024;

/** The path with "/" between its segments; throws when it names anything but an attachment or a draft. */
export function assertPersonalFileRel(path: unknown): string {
  if (typeof path !== "string" || path === "" || path.length > MAX_REL_PATH || path.includes("\0")) {
    throw new Error("Invalid personal file path");
  }
  if (posix.isAbsolute(path) || win32.isAbsolute(path)) throw new Error("Personal file path must be relative");
  const segments = path.split(/[\\/]/);
  if (segments.some((segment) => ["", ".", ".."].includes(segment))) throw new Error("Invalid personal file path");
  const [folder = "", ...rest] = segments;
  if (!PERSONAL_FILE_DIRS.includes(folder) || rest.length === 0) {
    throw new Error("Only Desk attachments and drafts can be opened here");
  }
  return segments.join("/");
}

export const resolvePersonalFile = (root: string, path: unknown): string =>
  resolveInRoot(root, assertPersonalFileRel(path));
