/** How a document of a matter is downloaded, also as a PDF, printed, or opened in the system's viewer. */
import { useAction, useMutation } from "convex/react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { errKind, reportCaught } from "../kit";
import { usePlatform } from "../platform/platform";
import { fileExt, kindLabel, opensAsPdfCopy } from "./file-kinds";
import { saveDocumentBytes } from "./save-document";

/** Nothing is wrong, but the document can't be had just yet, or not in this form. */
export class PrintPendingError extends Error {
  override name = "PrintPendingError";
}

/**
 * downloadPdf is left out where no PDF can be offered, so its presence tells whether to offer it.
 */
export type DocHandlers = {
  download: () => Promise<unknown>;
  print: () => Promise<unknown>;
  system: () => Promise<unknown>;
  downloadPdf?: () => Promise<unknown>;
};

const LOOK_AGAIN_MS = 800;
/**
 * Twelve looks have eleven waits between them, 11 × 800 ms = 8.8 s, plus the time of the requests
 * themselves.
 */
const MOST_LOOKS = 12;

const UNCONVERTIBLE = "This document can't be converted to PDF — download it instead.";
export const SHOWN_IN_FOLDER = "This file type can't be printed from here — it's shown in your file manager.";

export function useDocHandlers(documentId: Id<"documents">, filename: string): DocHandlers {
  const platform = usePlatform();
  const requestOriginal = useAction(backend.storage.requestDownloadUrl);
  const requestRendition = useAction(backend.storage.requestRenditionUrl);
  const orderRendition = useMutation(backend.intake.docxRender.requestRendition);
  const isCopied = opensAsPdfCopy(fileExt(filename));
  // Only the last extension is replaced: "Motion.v2.docx" gives "Motion.v2.pdf". A name without a
  // dot just gets ".pdf" added.
  const pdfName = `${filename.replace(/\.[^.]*$/, "")}.pdf`;

  const original = async (asAttachment = false) =>
    (await requestOriginal({ documentId, ...(asAttachment && { disposition: "attachment" }) })).downloadUrl;
  /** Most copies take a few seconds, after which nobody should have to press again. */
  const pdfCopy = async (texts: { never: string; soon: string }, asAttachment = false): Promise<string> => {
    // Each round looks for the copy first and orders it only if there is none, so a finished copy
    // is had with a single request. The loop ends by returning an address or by throwing.
    for (let looks = 1; ; looks++) {
      const found = await requestRendition({
        documentId,
        soft: true,
        ...(asAttachment && { disposition: "attachment" }),
      });
      if (found.downloadUrl) return found.downloadUrl;
      // Only the first round of a press sends retryGaveUp; the later ones repeat the order without
      // it and serve to learn the status.
      const status = await orderRendition({ documentId, ...(looks === 1 && { retryGaveUp: true }) });
      if (status === "unavailable") throw new PrintPendingError(texts.never);
      // Stands before the wait, so nobody waits after the last look.
      if (looks === MOST_LOOKS) throw new PrintPendingError(texts.soon);
      await new Promise((next) => setTimeout(next, LOOK_AGAIN_MS));
    }
  };
  // Turns every failure into a PrintPendingError with a text for the user. Those of pdfCopy pass
  // unchanged and unreported; others are reported first and then replaced.
  const printableCopy = async () => {
    try {
      return await pdfCopy({
        never: UNCONVERTIBLE,
        soon: "Preparing a printable PDF — try Print again in a few seconds.",
      });
    } catch (error) {
      if (error instanceof PrintPendingError) throw error;
      reportCaught("doc-rendition", errKind(error), { documentId });
      throw new PrintPendingError("Couldn't prepare a printable copy — try again, or download the file.");
    }
  };
  return {
    download: async () => saveDocumentBytes(platform, await original(true), filename),
    async print() {
      // Workbooks and slides are opened by their own programs, which not everybody has, and printed as they are shown.
      const isShownAsCopy = ["Sheet", "Slides"].includes(kindLabel(filename));
      // A single look that neither orders a copy nor waits for one. If there is none and the type
      // isn't in isCopied, the original is printed.
      const shown = isShownAsCopy ? (await requestRendition({ documentId, soft: true })).downloadUrl : undefined;
      const copy = isCopied ? await printableCopy() : shown;
      // The name has to go with the bytes: a PDF copy is passed on under the PDF name, the
      // original under its own.
      const { printedVia } = await platform.printFileNative(copy ?? (await original()), copy ? pdfName : filename);
      // The file was shown in its folder instead of printed, so the promise rejects to let the
      // caller say so.
      if (printedVia === "revealed") throw new PrintPendingError(SHOWN_IN_FOLDER);
    },
    async system() {
      const soon = "Preparing a printable PDF — try again in a few seconds.";
      // Calls pdfCopy directly, so failures other than a pending or impossible copy reach the
      // caller as they are.
      const url = isCopied ? await pdfCopy({ never: UNCONVERTIBLE, soon }) : await original();
      await platform.openFileExternally(url, isCopied ? pdfName : filename);
    },
    ...(isCopied && {
      async downloadPdf() {
        const soon = "Preparing the PDF — try again in a few seconds.";
        const url = await pdfCopy({ never: "This document can't be converted to PDF.", soon }, true);
        return saveDocumentBytes(platform, url, pdfName);
      },
    }),
  };
}
