/** Where the workspaces of matters and of each person's Desk lie on this computer. */
import { existsSync, mkdirSync, renameSync, type Stats, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { errorCode, type ReportCaught } from "../../shared/reports";
import { GENERATED_DIR, SOURCES_DIR } from "../../shared/workspace-paths";
import { listFilesRel } from "./files-on-disk";
import { hostWritePathInRoot, resolveInRoot } from "./safe-paths";

export type WorkspaceFolders = { root: string; sources: string; generated: string };
/** Relative path of each generated file, with a signature that changes when the file does. */
export type GeneratedSnapshot = Map<string, string>;

export class NoDeskOwnerError extends Error {
  override name = "NoDeskOwnerError";
  constructor() {
    super("The Desk needs a signed-in person");
  }
}

export type WorkspaceRoots = ReturnType<typeof createWorkspaceRoots>;

export function createWorkspaceRoots({
  userData,
  currentUserId,
  reportCaught,
}: {
  /** The application's user-data folder. */
  userData: string;
  /** The person who is signed in and unlocked. */
  currentUserId: () => string | undefined;
  reportCaught: ReportCaught;
}) {
  const store = join(userData, "Tolvo");
  const adopted = new Set<string>();

  const matterWorkspaceRoot = (matterId: string) => join(store, "matters", sanitizeMatterId(matterId));

  function personalWorkspaceRoot(organizationId: string): string {
    const roots = personalRoots(store, organizationId, currentUserId() ?? "");
    if (adopted.has(roots.root)) return roots.root;
    const { moved, error } = adoptLegacyPersonalFolder(roots);
    if (error) {
      reportCaught("desk-folder-move", errorCode(error));
      return roots.root;
    }
    adopted.add(roots.root);
    if (moved) console.log("[workspace] the Desk folder now belongs to the signed-in person");
    return roots.root;
  }

  return {
    /** Holds every store of the workspaces and of the services beside them. */
    store,
    matterWorkspaceRoot,
    personalWorkspaceRoot,
    ensureWorkspace: (matterId: string) => ensureFolders(matterWorkspaceRoot(matterId)),
    ensurePersonalWorkspace: (organizationId: string) => ensureFolders(personalWorkspaceRoot(organizationId)),
    resolveInWorkspace: (matterId: string, relPath: string) => resolveInRoot(matterWorkspaceRoot(matterId), relPath),
    /** A check that transfers repeat before each step of a write. */
    matterWriteGuard: (matterId: string, relPath: string) => () => {
      hostWritePathInRoot(matterWorkspaceRoot(matterId), relPath);
    },
    snapshotGenerated: (root: string) => snapshotGenerated(root, reportCaught),
    /** What a snapshot taken now would hold for the file. */
    signatureOf: (matterId: string, relPath: string): string | undefined => {
      const found = statSync(join(matterWorkspaceRoot(matterId), relPath), { throwIfNoEntry: false });
      return found && signature(found);
    },
  };
}

export function sanitizeMatterId(matterId: string): string {
  return folderName(matterId) || refuse("matterId", matterId);
}

/** The file name under which a person's Desk chats in one organisation are kept. */
export function deskOwnerKey(userId: string, organizationId: string): string {
  const [user, organization] = [folderName(userId), folderName(organizationId)];
  if (!user || !organization) throw new NoDeskOwnerError();
  return `${user}--${organization}`;
}

export function personalRoots(store: string, organizationId: string, userId: string) {
  const organization = folderName(organizationId) || refuse("organizationId", organizationId);
  const user = folderName(userId);
  if (!user) throw new NoDeskOwnerError();
  return {
    root: join(store, "personal-by-person", user, organization),
    /** An older folder that everybody of an organisation shared on this computer. */
    legacy: join(store, "personal", organization),
  };
}

/** Gives the older shared folder, once, to the first person who needs a Desk. */
export function adoptLegacyPersonalFolder({ root, legacy }: { root: string; legacy: string }): {
  moved: boolean;
  error?: unknown;
} {
  try {
    if (existsSync(root) || !existsSync(legacy)) return { moved: false };
    mkdirSync(dirname(root), { recursive: true });
    renameSync(legacy, root);
    return { moved: true };
  } catch (error) {
    return { moved: false, error };
  }
}

function snapshotGenerated(root: string, reportCaught: ReportCaught): GeneratedSnapshot {
  const snapshot: GeneratedSnapshot = new Map();
  const report = (reason: string) => reportCaught("generated-snapshot", reason);
  for (const name of listFilesRel(join(root, GENERATED_DIR), report)) {
    const path = `${GENERATED_DIR}/${name}`;
    try {
      snapshot.set(path, signature(statSync(join(root, path))));
    } catch (error) {
      report(errorCode(error));
    }
  }
  return snapshot;
}

/** The files that are new or changed since the earlier snapshot. */
export function changedFiles(current: GeneratedSnapshot, before: GeneratedSnapshot): GeneratedSnapshot {
  return new Map([...current].filter(([path, now]) => before.get(path) !== now));
}

function ensureFolders(root: string): WorkspaceFolders {
  const folders = { root, sources: join(root, SOURCES_DIR), generated: join(root, GENERATED_DIR) };
  mkdirSync(folders.sources, { recursive: true });
  mkdirSync(folders.generated, { recursive: true });
  return folders;
}

function refuse(name: string, id: string): never {
  throw new Error(`Invalid ${name}: ${JSON.stringify(id)}`);
}

const signature = ({ size, mtimeMs }: Stats) => `${size}:${mtimeMs}`;
/** Ids come from the window too, whatever their type says. */
const folderName = (id: unknown) => (typeof id === "string" ? id.replace(/[^A-Za-z0-9_-]/g, "") : "");
