/** Which paper a dropped file is an edited copy of, and what is said once it is saved. */
import { contentTypeFor, fileExtension } from "../../../shared/content-types";
import type { DocumentRecord } from "../../viewer/document-record";

/** A browser or a mail program has numbered the copy: "Memo (2).docx". */
const COPY_SUFFIX = / \(\d+\)(?=\.[a-z0-9]{1,8}$)/i;

/** The paper of which a dropped file is an edited copy. */
export const matchDropped = <Doc extends { filename: string }>(name: string, docs: readonly Doc[]): Doc | undefined =>
  docs.find(({ filename }) => filename === name) ??
  docs.find(({ filename }) => filename === name.replace(COPY_SUFFIX, ""));

/** A new version keeps the paper's name and type, so its content must be of that type. */
export function isSameKind(name: string, { filename, fileType }: Pick<DocumentRecord, "filename" | "fileType">) {
  const [picked, own] = [fileExtension(name), fileExtension(filename) || fileType];
  if (picked === own) return true;
  const type = contentTypeFor(name);
  return type !== undefined && type !== "text/plain" && type === contentTypeFor(`x.${own}`);
}

const firstThree = (parts: readonly string[], joint: string) =>
  parts.slice(0, 3).join(joint) + (parts.length > 3 ? "…" : "");

/** How a drop of edited copies ended. `beside` are the sentences of those that became papers of their own. */
export function dropNote(
  saved: number,
  beside: readonly string[],
  failures: readonly string[],
  unmatched: readonly string[],
): string {
  const documents = saved === 1 ? "1 document saved as new version" : `${saved} documents saved as new versions`;
  return [
    saved > 0 && `${documents} — Tolvo will read the changes and learn from them.`,
    ...beside,
    failures.length > 0 && `${firstThree(failures, "; ")}.`,
    unmatched.length > 0 &&
      `No work product matches ${firstThree(
        unmatched.map((name) => `“${name}”`),
        ", ",
      )} — the filename must match the document being updated.`,
  ]
    .filter(Boolean)
    .join(" ");
}
