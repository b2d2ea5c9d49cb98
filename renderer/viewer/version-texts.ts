/** Says of a document's version who made it and for whom, and how its file is named, as in “Motion (v3).docx”. */
import type { DocumentVersion } from "./document-record";

const SOURCE_LABEL: Partial<Record<string, string>> = {
  generated: "Rendered by Tolvo",
  assistant_edit: "Revised by Tolvo",
  restore: "Restored",
  editor: "Edited",
  upload: "Uploaded",
  user_upload: "Uploaded",
  user_accept: "Edited copy returned",
  user_reject: "Reverted",
};

type Attributed = Pick<DocumentVersion, "source" | "byAgent" | "actor" | "requestedBy">;

/** Who made a version, and for whom. */
export function attribution({ source, byAgent, actor, requestedBy }: Attributed): string {
  const by = byAgent || source === "restore" || !actor ? "" : ` by ${actor}`;
  const whom = byAgent && requestedBy ? ` for ${requestedBy}` : "";
  const label = source === "generated" && !byAgent ? "Saved" : SOURCE_LABEL[source];
  return `${label ?? "Updated"}${by}${whom}`;
}

/** "Motion.docx" in its third version is "Motion (v3).docx". */
export function versionFilename(filename: string, versionNumber: number): string {
  const extension = /\.[a-z\d]{1,8}$/i.exec(filename)?.[0] ?? "";
  return `${filename.slice(0, filename.length - extension.length)} (v${versionNumber})${extension}`;
}
