/** A file of the desk, read from this computer in the form in which it can be shown. */
import { useEffect, useState } from "react";
import { DOCX_MIME } from "../../../shared/content-types";
import { errName, reportCaught } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { fileExt } from "../../viewer/file-kinds";
import { IMAGE_MIME, type LocalFileKind, localFileKind, TEXT_CAP } from "../../viewer/local-files";
import { decodeText } from "../../viewer/text/decode-text";

/**
 * Fills up step by step: at first only the kind is known, and the rest is merged in as it is read.
 */
export type LocalFileState = {
  kind: LocalFileKind;
  /** Of the bytes, for what draws them. */
  blobUrl?: string;
  /**
   * At most TEXT_CAP characters, while size counts all bytes that were read.
   */
  text?: string;
  size?: number;
  /** It can't be read on this computer. */
  missing?: true;
  /**
   * The preview of a HEIC picture could not be rendered. What stat told of the file stays beside
   * it.
   */
  heicFallback?: true;
};

export function useLocalFile(organizationId: string, relPath: string): LocalFileState {
  const { personalAttachments } = usePlatform();
  const kind = localFileKind(relPath);
  const [state, setState] = useState<LocalFileState>({ kind });

  useEffect(() => {
    // Belongs to one run of the effect. The cleanup clears it, so a slow read of an earlier path
    // can't write into the state of the next one.
    let isCurrent = true;
    let blobUrl: string | undefined;
    const tell = (news: Partial<LocalFileState>) => isCurrent && setState((known) => ({ ...known, ...news }));
    const show = (bytes: Uint8Array<ArrayBuffer>, type: string) => {
      // Has to come before the URL is made: after the cleanup nothing would revoke it.
      if (!isCurrent) return;
      blobUrl = URL.createObjectURL(new Blob([bytes], { type }));
      tell({ blobUrl });
    };
    const load = async () => {
      if (kind === "other" || kind === "heic") tell(await personalAttachments.stat(organizationId, relPath));
      if (kind === "other") return;
      if (kind === "heic") {
        // Caught here so that a failed rendering ends as heicFallback. A failing stat still
        // reaches the outer catch and counts as missing.
        try {
          show(await personalAttachments.renderHeicPreview(organizationId, relPath), "image/jpeg");
        } catch (error) {
          reportCaught("desk-attach-heic", errName(error));
          tell({ heicFallback: true });
        }
        return;
      }
      const bytes = await personalAttachments.read(organizationId, relPath);
      tell({ size: bytes.length });
      if (kind === "text") tell({ text: decodeText(bytes).slice(0, TEXT_CAP) });
      else show(bytes, { pdf: "application/pdf", docx: DOCX_MIME, image: IMAGE_MIME[fileExt(relPath)] ?? "" }[kind]);
    };
    // tell only merges, so without this the text, size or flags of the file before would stay.
    setState({ kind });
    load().catch((error) => {
      if (!isCurrent) return;
      reportCaught("desk-attach-preview", errName(error));
      tell({ missing: true });
    });
    return () => {
      isCurrent = false;
      if (blobUrl) URL.revokeObjectURL(blobUrl);
    };
  }, [personalAttachments, organizationId, relPath, kind]);
  return state;
}
