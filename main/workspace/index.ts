/** The desktop process's workspaces: where they lie, and the documents that are fetched into them. */
import { app } from "electron";
import { currentSessionOwner } from "../account";
import { reportCaught, reportError } from "../shell/report";
import { documentBackend } from "./document-backend";
import { createMatterDocuments } from "./documents";
import { createWorkspaceRoots } from "./roots";

/** Made at the first use: the user-data folder is settled only after this module has loaded. */
let made: ReturnType<typeof make> | undefined;
export const workspaces = () => {
  made ??= make();
  return made;
};

function make() {
  const roots = createWorkspaceRoots({
    userData: app.getPath("userData"),
    currentUserId: () => currentSessionOwner()?.userId,
    reportCaught,
  });
  return { roots, documents: createMatterDocuments({ backend: documentBackend, roots, reportCaught, reportError }) };
}
