/** Answers the window's requests for the files of the signed-in person's Desk. */
import { readFile, stat } from "node:fs/promises";
import { basename } from "node:path";
import { channels } from "../../../bridge/channels";
import { uploadBytes, uploadFile } from "../../files/allowed-transfers";
import { openOrReveal, printLocalFile, saveBytesWithDialog, writeTemp } from "../../files/save-and-open";
import { handle, handleFrom } from "../../shell/channels";
import { reportCaught } from "../../shell/report";
import { workspaces } from "..";
import { measureFile } from "../file-hash";
import { editorStructureFor } from "../generated/work-product-kinds";
import { sendFile } from "../send-file";
import { attachFile, moveToMatter, renderHeicPreview } from "./desk-files";
import { resolvePersonalFile } from "./desk-paths";
import { htmlToPdf, pdfNameOf } from "./html-to-pdf";

/**
 * The window names a file by organization and relative path; the absolute path is worked out here
 * again for each request.
 */
export function registerDeskHandlers(): void {
  const { roots, desk, firmCopies, people, listDeskGenerated } = workspaces();
  const { workspace } = channels;
  // Throws before the disk is touched when the path is no attachment or draft: "../a.pdf" fails on
  // its "..", so the request is refused.
  const fileOf = (organizationId: string, path: string) =>
    resolvePersonalFile(roots.personalWorkspaceRoot(organizationId), path);

  handle(workspace.listPersonalGenerated, listDeskGenerated);
  handle(workspace.readPersonalFileBase64, (organizationId, path) => readFile(fileOf(organizationId, path), "base64"));
  handle(workspace.measurePersonalFile, async (organizationId, path) => {
    const file = fileOf(organizationId, path);
    const measured = await measureFile(file);
    // Last: where somebody has changed the file since, its content is not sent under this hash.
    const editorStructure = await editorStructureFor(file, reportCaught);
    // The key is left out, not sent as undefined, when the file has no editor structure.
    return { ...measured, ...(editorStructure && { editorStructure }) };
  });
  handle(workspace.sendPersonalFile, (organizationId, path, hash, url, headers) =>
    sendFile({ uploadBytes, uploadFile }, fileOf(organizationId, path), hash, url, headers),
  );
  handle(workspace.statPersonalSourceFile, async (organizationId, path) => {
    const { size } = await stat(fileOf(organizationId, path));
    return { size };
  });
  handle(workspace.openPersonalSourcePath, (organizationId, path) => openOrReveal(fileOf(organizationId, path)));
  handle(workspace.renderPersonalHeicPreview, async (organizationId, path) => {
    // Gets the root and the path as sent, not fileOf: renderHeicPreview checks the path itself and
    // needs the root for its cache.
    const preview = await renderHeicPreview(roots.personalWorkspaceRoot(organizationId), path);
    return preview.toString("base64");
  });
  handleFrom(workspace.savePersonalFileAs, async (window, organizationId, path) => {
    const file = fileOf(organizationId, path);
    return saveBytesWithDialog(window, await readFile(file), basename(file));
  });
  handle(workspace.printPersonalFile, async (organizationId, path) => {
    const file = fileOf(organizationId, path);
    // Refused before the file is read; matches .doc, .docx and .rtf in upper or lower case.
    if (/\.(?:docx?|rtf)$/i.test(file)) throw new Error("Word documents print through their PDF layout");
    return printLocalFile(await writeTemp(await readFile(file), basename(file)));
  });
  handle(workspace.printPersonalHtmlAsPdf, async (html, name) =>
    printLocalFile(await writeTemp(await htmlToPdf(html), pdfNameOf(name))),
  );
  handleFrom(workspace.savePersonalHtmlAsPdf, async (window, html, name) =>
    saveBytesWithDialog(window, await htmlToPdf(html), pdfNameOf(name)),
  );
  handle(workspace.writePersonalSourceFile, (organizationId, fileName, content) => {
    // The one handler that adds to the Desk, so it goes through ensurePersonalWorkspace; the
    // reading ones just ask for the root.
    const { root } = roots.ensurePersonalWorkspace(organizationId);
    // The window must go on with the path returned here: a second "image.png" comes back as "image
    // (2).png".
    return attachFile(root, fileName, Buffer.from(content, "base64"));
  });
  // Without renamed and saved, each file keeps its Desk path and counts as one the firm never got.
  handle(workspace.movePersonalToMatter, async (organizationId, matterId, paths, renamed = {}, saved = {}) => {
    if (!Array.isArray(paths)) throw new Error("Invalid list of paths");
    // Whoever signs in here next would take the folder for nobody's.
    await people.noteOpened(matterId);
    // Files that could not be moved do not fail the request; they are merely absent from the
    // result.
    const moved = await moveToMatter(paths, {
      desk: roots.personalWorkspaceRoot(organizationId),
      matter: roots.ensureWorkspace(matterId).root,
      renamed,
      saved,
      // Bound to the matter here, because moveToMatter knows the matter only as a folder.
      noteSaved: (path, version) => firmCopies.noteSaved(matterId, path, version),
      reportCaught,
    });
    // After the move and with the moved paths alone, so that a file still lying on the Desk is not
    // forgotten.
    await desk.forget(organizationId, moved);
    return { moved };
  });
}
