/*
 * Offers the files of a capture in a menu and saves the one that is picked. A pick closes the
 * menu, asks the backend for the file's address and passes that on to be saved. A failure goes up
 * to the parent through onProblem and comes back as the problem prop, which turns the button red
 * and replaces its tip. Only files with a hash recorded in the capture are listed.
 */
import { useAction } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { ChevronDownGlyph, DownloadGlyph, guardAction, MenuSurface, RowMenuItem } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { saveDocumentBytes } from "../../viewer/save-document";
import { CAPTURE_FILES, type CaptureFile, type WebCapture } from "./capture-words";

/** Saves the files of a capture; nothing of them is opened. */
export function CaptureDownloads(props: {
  capture: WebCapture;
  /** Why the last download failed; nothing when another one begins. */
  problem?: string;
  /**
   * Serves guardAction as both onStart and onError, hence the optional argument: without one, the
   * parent forgets the last problem.
   */
  onProblem: (problem?: string) => void;
}) {
  const { capture, problem, onProblem } = props;
  const { evidenceId, itemId, sha256 } = capture;
  const platform = usePlatform();
  const fileUrl = useAction(backend.webEvidenceNode.evidenceFileUrl);
  const [isOpen, setIsOpen] = useState(false);
  const download = async ({ key, name }: CaptureFile) => {
    setIsOpen(false);
    // Both steps sit in one function, so that a failed request for the address and a failed save
    // are reported the same way.
    const save = async () => {
      // The address is asked for at the click, not when the menu is drawn. The key tells the
      // backend which file is meant; the name only forms the saved file's name, with the item's id
      // in front to tell captures apart.
      const { url } = await fileUrl({ evidenceId, file: key, disposition: "attachment" });
      await saveDocumentBytes(platform, url, `${itemId}-${name}`);
    };
    await guardAction(save, {
      area: "web-evidence-download",
      ids: { evidenceId },
      onStart: onProblem,
      onError: onProblem,
    });
  };
  return (
    <span className="relative inline-flex">
      <button
        type="button"
        aria-label="Download the capture's files"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        data-tip={problem ?? "Download the capture's files — each is SHA-256 hashed in capture.json"}
        onClick={() => setIsOpen(!isOpen)}
        className={`inline-flex h-7 items-center gap-1.5 rounded-control border bg-surface px-2.5 text-[0.75rem] font-semibold hover:bg-hover ${
          problem ? "border-danger-line text-danger" : "border-line-strong"
        }`}
      >
        <DownloadGlyph />
        <span className="@max-md/viewer:hidden">Download</span>
        <ChevronDownGlyph />
      </button>
      {isOpen && (
        <MenuSurface
          aria-label="Files of the capture"
          align="right"
          className="min-w-[210px]"
          onClose={() => setIsOpen(false)}
        >
          {CAPTURE_FILES.filter(({ key }) => sha256?.[key]).map((file) => (
            <RowMenuItem key={file.key} label={file.label} onClick={() => void download(file)} />
          ))}
        </MenuSurface>
      )}
    </span>
  );
}
