/** The files of the next question, saved on this computer one after the other. */
import { useEffect, useState } from "react";
import { isJunkName } from "../../../shared/file-names";
import { counted } from "../../../shared/text/counted";
import { blockedKindFor, MAX_UPLOAD_BYTES, oversizeReasonFor } from "../../../shared/upload-rules";
import { errName, reportCaught } from "../../kit";
import { personalRoutingKey } from "../../platform/matter/pending-ask";
import { usePlatform } from "../../platform/platform";
import { attachedDraftKey, readDraft, storeDraft } from "../../platform/unsent-text";
import type { DeskAttachment } from "./question-with-files";

export type Attachments = ReturnType<typeof useAttachments>;

const MOST_NAMED = 4;

/** `onRefused` hears of all that was refused of one set so far, a line for each. */
export function useAttachments(organizationId: string, onRefused: (why: string) => void) {
  const { personalAttachments } = usePlatform();
  const key = attachedDraftKey(personalRoutingKey(organizationId));
  // They belong to the words in the composer, which outlive a look at another screen too.
  const [files, setFiles] = useState(() => readAttachments(key));
  useEffect(() => storeDraft(key, files.length > 0 ? JSON.stringify(files) : ""), [key, files]);
  const [saving, setSaving] = useState(0);

  /** False when that failed. */
  const save = async (file: File): Promise<boolean> => {
    setSaving((count) => count + 1);
    try {
      const { relPath } = await personalAttachments.save(organizationId, file.name, await file.arrayBuffer());
      setFiles((known) => [...known, { relPath, name: relPath.replace(/^sources\//, "") }]);
      return true;
    } catch (error) {
      reportCaught("desk-attach", errName(error));
      return false;
    } finally {
      setSaving((count) => count - 1);
    }
  };
  return {
    files,
    isSaving: saving > 0,
    /** `unreadable`: names of files that the system didn't hand over. */
    async attach(added: readonly File[], unreadable: readonly string[] = []) {
      const refused: string[] = [];
      const refuse = (why: string) => {
        refused.push(why);
        const more = refused.length - MOST_NAMED;
        const rest = more > 0 ? [`${counted(more, "more file was", "more files were")} not attached.`] : [];
        onRefused([...refused.slice(0, MOST_NAMED), ...rest].join("\n"));
      };
      for (const name of unreadable) refuse(`Could not attach ${name}`);
      for (const file of added) {
        if (isJunkName(file.name)) continue;
        const reason = refusalOf(file);
        if (reason) refuse(`${file.name}: ${reason}`);
        else if (!(await save(file))) refuse(`Could not attach ${file.name}`);
      }
    },
    /** The saved file stays: an earlier question may name it. */
    remove: (relPath: string) => setFiles((known) => known.filter((file) => file.relPath !== relPath)),
    clear: () => setFiles([]),
    putBack: (sent: DeskAttachment[]) => setFiles((known) => [...sent, ...known]),
  };
}

function readAttachments(key: string): DeskAttachment[] {
  try {
    return JSON.parse(readDraft(key) || "[]");
  } catch {
    return [];
  }
}

function refusalOf({ name, size }: File): string | undefined {
  const reason = blockedKindFor(name)?.message ?? oversizeReasonFor(name, size);
  // Recordings may be larger elsewhere, but these files pass through the window's memory.
  return reason ?? (size > MAX_UPLOAD_BYTES ? "Too large to attach here — the limit is 500 MB per file." : undefined);
}

/** What a file that is held over the desk is called before it can be read. */
export function ghostLabelFor(mimeType: string | undefined): string | undefined {
  if (!mimeType) return undefined;
  if (mimeType === "application/pdf") return "pdf";
  if (mimeType.includes("wordprocessingml") || mimeType === "application/msword") return "docx";
  if (mimeType.includes("spreadsheetml") || mimeType === "application/vnd.ms-excel") return "xlsx";
  return /^image\/([^+]+)/.exec(mimeType)?.[1] ?? /^text\/([^;]+)/.exec(mimeType)?.[1];
}
