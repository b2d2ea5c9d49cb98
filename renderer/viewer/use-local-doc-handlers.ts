/*
 * Gives a paper on this computer the same handlers as a document of a matter, but works through
 * the platform with an organization and a path instead of server addresses. Word files are first
 * laid out as HTML, from which the PDF is printed or saved; other types are printed as they are
 * and get no downloadPdf.
 */
import { errName, reportCaught } from "../kit";
import { usePlatform } from "../platform/platform";
import { fileExt } from "./file-kinds";
import { type DocHandlers, PrintPendingError, SHOWN_IN_FOLDER } from "./use-doc-handlers";

/** What can be done with a paper that is kept on this computer, without a matter. */
export function useLocalDocHandlers(organizationId: string, path: string, filename: string): DocHandlers {
  const { personalGenerated, personalAttachments } = usePlatform();
  const extension = fileExt(filename);
  const isWord = extension === "docx" || extension === "doc";
  const pdfName = `${filename.replace(/\.[^.]*$/, "")}.pdf`;
  const layOut = async () => {
    try {
      // Loaded only when a layout is asked for, and inside the try, so a failed import ends in the
      // same message as an unreadable file.
      const { docxToPrintHtml } = await import("./word/print-html");
      return await docxToPrintHtml(await personalAttachments.read(organizationId, path));
    } catch (error) {
      reportCaught("desk-doc-layout", errName(error), { ext: extension });
      throw new PrintPendingError(
        "Couldn't lay this document out for printing — download it, or open it in the system viewer.",
      );
    }
  };
  return {
    download: () => personalGenerated.saveAs(organizationId, path),
    async print() {
      const { printedVia } = isWord
        ? await personalGenerated.printHtmlAsPdf(await layOut(), pdfName)
        : await personalGenerated.print(organizationId, path);
      if (printedVia === "revealed") throw new PrintPendingError(SHOWN_IN_FOLDER);
    },
    system: () => personalAttachments.openInSystemViewer(organizationId, path),
    ...(isWord && { downloadPdf: async () => personalGenerated.saveHtmlAsPdf(await layOut(), pdfName) }),
  };
}
