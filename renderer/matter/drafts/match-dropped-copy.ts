/** Which paper a dropped file is an edited copy of, and what is said once it is saved. */
import { contentTypeFor, fileExtension } from "../../../shared/content-types";
import type { DocumentRecord } from "../../viewer/document-record";

/** A browser or a mail program has numbered the copy: "Memo (2).docx". */
const COPY_SUFFIX = / \(\d+\)(?=\.[a-z0-9]{1,8}$)/i;

type Candidate = Pick<DocumentRecord, "filename" | "provenance">;

/**
 * The paper of which a dropped file is an edited copy. One from outside is meant only where no other is: whoever sent it
 * reads its next version, and might have named it like the firm's engagement letter.
 */
export function matchDropped<Doc extends Candidate>(name: string, docs: readonly Doc[]): Doc | undefined {
  const isFromOutside = ({ provenance }: Doc) => provenance === "received";
  const match = (among: readonly Doc[]) =>
    among.find(({ filename }) => filename === name) ??
    among.find(({ filename }) => filename === name.replace(COPY_SUFFIX, ""));
  return match(docs.filter((doc) => !isFromOutside(doc))) ?? match(docs.filter(isFromOutside));
}

/** A new version keeps the paper's name and type, so its content must be of that type. */
export function isSameKind(name: string, { filename, fileType }: Pick<DocumentRecord, "filename" | "fileType">) {
  const [picked, own] = [fileExtension(name), fileExtension(filename) || fileType];
  if (picked === own) return true;
  const type = contentTypeFor(name);
  return type !== undefined && type !== "text/plain" && type === contentTypeFor(`x.${own}`);
}

const firstThree = (parts: readonly string[], joint: string) =>
  parts.slice(0, 3).join(joint) + (parts.length > 3 ? "…" : "");

export const savedNote = (saved: string, isLearnedFrom: boolean): string =>
  isLearnedFrom ? `${saved} — Tolvo will read the changes and learn from them.` : `${saved}.`;

/** How a drop of edited copies ended. `beside` are the sentences of those that became papers of their own. */
export function dropNote(
  { saved, learnedFrom }: { saved: number; learnedFrom: number },
  beside: readonly string[],
  failures: readonly string[],
  unmatched: readonly string[],
): string {
  const documents = saved === 1 ? "1 document saved as new version" : `${saved} documents saved as new versions`;
  return [
    saved > 0 && savedNote(documents, learnedFrom === saved),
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
