/**
 * One proposed matter for each case folder of a scan, and what the scan left out: loose files, and folders beyond the
 * limit.
 */
import type { Id } from "../../../backend/_generated/dataModel";
import type { CaseFolder, CaseFolderScan } from "../../../bridge/records";
import { groupBy } from "../../../shared/group-by";
import { counted } from "../../../shared/text/counted";
import type { ConflictHit } from "../../people/conflicts/name-conflict-rules";
import {
  clientKeyOf,
  detectLayout,
  type Layout,
  nestedMatterName,
  parseCaseFolder,
  withoutCopyMark,
  withoutForm,
  withoutNumbers,
} from "./case-folders";
import type { IngestOutcome } from "./copy-case-files";
import type { ImportDecision, TargetChoice } from "./folder-to-matter";
import type { TeamStep } from "./team-steps";

type Folder = Pick<
  CaseFolder,
  "name" | "absPath" | "fileCount" | "totalBytes" | "truncated" | "fingerprint" | "anchors"
>;

/** Its `absPath` also tells the rows apart. */
export type ImportRow = Omit<Folder, "name"> & {
  /** The client's folder, where clients have folders. */
  band?: string;
  folderName: string;
  include: boolean;
  matterName: string;
  clientKey: string;
  newClientName: string;
  /** "existing:" and a party's id, or "new:" and a client's key. */
  clientChoice: string;
  /** The matters that hold the folder already, with those that the user can't open. */
  known: { matterIds: string[]; hiddenCount: number };
  decision: ImportDecision;
  targetChoice: TargetChoice;
  /** "taken": a colleague brought the folder in meanwhile. */
  runState?: "waiting" | "working" | "conflicts" | "error" | "taken" | "done";
  runNote?: string;
  conflictHits?: readonly ConflictHit[];
  /** How the conflict is settled, as far as it is written. */
  conflictNote?: string;
  importedInto?: Id<"projects">;
  /** What is still to be done so that the matter's team is as chosen. */
  teamSteps?: readonly TeamStep[];
  outcome?: IngestOutcome;
};

/** How the row stands: a matter without its team isn't done. */
export const stateOf = ({ runState = "waiting", teamSteps = [] }: ImportRow): NonNullable<ImportRow["runState"]> =>
  runState === "done" && teamSteps.length > 0 ? "error" : runState;

export type Client = {
  _id: Id<"parties">;
  name: string;
  aliases?: readonly string[];
  /** Comes back with a new matter. */
  isClosed?: boolean;
};

const EXISTING = "existing:";
const NEW = "new:";
export const existingClient = (partyId: string): string => `${EXISTING}${partyId}`;
export const newClient = (key: string): string => `${NEW}${key}`;
export const partyIdIn = (clientChoice: string): Id<"parties"> | undefined =>
  clientChoice.startsWith(EXISTING) ? (clientChoice.slice(EXISTING.length) as Id<"parties">) : undefined;
export const newKeyIn = (clientChoice: string): string | undefined =>
  clientChoice.startsWith(NEW) ? clientChoice.slice(NEW.length) : undefined;

export const layoutOf = (scan: CaseFolderScan): Layout =>
  detectLayout(scan.folders.map(({ subdirs }) => ({ subdirNames: subdirs.map(({ name }) => name) })));

/** Nothing is ticked at first: a firm with hundreds of folders begins with the few it works on now. */
export function proposeRows(
  scan: CaseFolderScan,
  layout: Layout,
  clients: readonly Client[],
  /** The one client of a legal department. */
  company?: Id<"parties">,
): ImportRow[] {
  const known = knownClients(clients);
  const found = layout === "flat" ? scan.folders.map((folder) => caseIn(folder)) : scan.folders.flatMap(casesOfClient);
  const named = new Set([...known.keys(), ...found.map(({ client }) => clientKeyOf(client))]);
  /** "Birch Supply OLD" is no client beside Birch Supply; alone it may be somebody's name. */
  const ownerOf = (client: string): string => {
    const original = withoutCopyMark(client);
    return named.has(clientKeyOf(original)) && !known.has(clientKeyOf(client)) ? original : client;
  };
  return found.map(({ folder, client, caseName, band }) => {
    const { name, absPath, fileCount, totalBytes, truncated, fingerprint, anchors } = folder;
    const newClientName = ownerOf(client);
    // The mark of the copy stays on its cases: those of the original may have the same names and files.
    const matterName = caseName ?? client.replace(newClientName, () => nestedMatterName(newClientName, name));
    const clientKey = clientKeyOf(newClientName);
    const partyId = company ?? known.get(clientKey);
    return {
      ...(band !== undefined && { band }),
      folderName: name,
      absPath,
      fileCount,
      totalBytes,
      truncated,
      ...(fingerprint && { fingerprint, anchors }),
      include: false,
      matterName,
      clientKey,
      newClientName,
      clientChoice: partyId ? existingClient(partyId) : newClient(clientKey),
      known: { matterIds: [], hiddenCount: 0 },
      decision: { kind: "new" },
      targetChoice: { mode: "create" },
    };
  });
}

/** The clients on file by the keys that folders may have for them. */
function knownClients(clients: readonly Client[]): Map<string, Id<"parties">> {
  const known = new Map<string, Id<"parties">>();
  for (const { _id, name, isClosed } of clients) {
    // Where two are called the same, the one that the firm works for now is meant.
    if (!isClosed || !known.has(clientKeyOf(name))) known.set(clientKeyOf(name), _id);
  }
  const others = clients.flatMap(({ _id, name, aliases = [] }) =>
    [...new Set([withoutForm(clientKeyOf(name)), ...aliases.map(clientKeyOf)])].map((key) => ({ key, _id })),
  );
  // What two clients may be called is neither's name.
  for (const [key, [only, ...more]] of groupBy(others, ({ key }) => key)) {
    if (only && more.length === 0 && !known.has(key)) known.set(key, only._id);
  }
  return known;
}

/** Without a name of its own, a case is called after its client. */
type FoundCase = { folder: Folder; client: string; caseName?: string; band?: string };

function caseIn(folder: Folder, band?: string): FoundCase {
  const { clientGuess, matterName } = parseCaseFolder(folder.name);
  return { folder, client: clientGuess, caseName: matterName, band };
}

function casesOfClient(folder: CaseFolder): FoundCase[] {
  const band = folder.name.normalize("NFC").trim();
  if (folder.subdirs.length === 0) return [caseIn(folder, band)];
  // With the folder's number in their name, neither a client on file nor a conflict would be recognised.
  const client = withoutNumbers(band);
  return folder.subdirs.map((subdir) => ({ folder: subdir, client, band }));
}

export type NewClientGroup = { name: string; count: number };

/** The clients that the ticked rows bring along, by their keys. */
export function newClientGroups(rows: readonly ImportRow[]): Map<string, NewClientGroup> {
  const groups = new Map<string, NewClientGroup>();
  for (const { include, targetChoice, clientChoice, newClientName } of rows) {
    const key = newKeyIn(clientChoice);
    // A matter that is there already has its client, whatever the folder would make of their name.
    if (!include || key === undefined || targetChoice.mode !== "create") continue;
    const group = groups.get(key);
    groups.set(key, { name: group?.name ?? newClientName, count: (group?.count ?? 0) + 1 });
  }
  return groups;
}

const MAX_FOLDERS = 500;
const MAX_CASES_OF_CLIENT = 200;
const REST = "to import the rest, move them to a folder of their own and choose that one.";

/** What the scan left out. */
export function notesFor(scan: CaseFolderScan, layout: Layout): string | undefined {
  const clients = scan.folders.filter(({ subdirs }) => subdirs.length > 0);
  const between = layout === "nested" ? clients.reduce((sum, { directFileCount }) => sum + directFileCount, 0) : 0;
  const full = layout === "nested" ? clients.filter(({ subdirs }) => subdirs.length >= MAX_CASES_OF_CLIENT) : [];
  const notes = [
    scan.capped && `Showing the first ${MAX_FOLDERS} folders — ${REST}`,
    ...full.map(({ name }) => `Showing the first ${MAX_CASES_OF_CLIENT} cases of ${name} — ${REST}`),
    scan.looseFiles > 0 && `${counted(scan.looseFiles, "loose file")} at the root won't import.`,
    between > 0 &&
      `${counted(between, "file")} sit directly in client folders (outside any case folder) and won't import — file them into a case folder and re-run.`,
  ].filter(Boolean);
  return notes.length > 0 ? notes.join(" ") : undefined;
}
