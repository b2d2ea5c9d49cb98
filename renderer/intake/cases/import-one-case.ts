/**
 * Brings one case folder in: its client, its matter, and its files up to a limit. Whatever breaks off is taken up by
 * the next import.
 */
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { seenIn } from "../../../shared/matters/seen-conflicts";
import { describeMutationError, isUserFacingBackendError } from "../../kit";
import { type ConflictHit, nameConflictsFromError } from "../../people/conflicts/name-conflict-rules";
import type { TeamRole } from "../../people/team-roles";
import {
  type BackendCalls,
  type CaseFiles,
  type IngestOutcome,
  readFolder,
  runInitialIngest,
  UnreadableFolder,
} from "./copy-case-files";
import { chosenCandidate } from "./folder-to-matter";
import { rememberLocalLink } from "./folders-imported-here";
import { existingClient, type ImportRow, newKeyIn, partyIdIn } from "./proposed-cases";
import { settleTeam, type TeamStep } from "./team-steps";

/**
 * Used here just for the wording in outcomeNote; whether a read was cut short comes from
 * `truncated` in the outcome.
 */
const MAX_FILES = 4000;

export type ImportSetup = {
  organizationId: Id<"organizations">;
  cases: CaseFiles;
  client: BackendCalls;
  /** Names of the new clients, by their keys. */
  newClients: ReadonlyMap<string, string>;
  /**
   * Used for matters this import creates. Joining an existing matter adds nobody from it.
   */
  team: ReadonlyMap<Id<"users">, TeamRole>;
  /** The user, when they don't stay on the new matters. */
  leaves?: Id<"users">;
  /** What this import has made so far, so that its rows don't take each other for strangers. */
  made: { clients: Map<string, Id<"parties">>; matters: Set<string> };
  onFiles: (progress?: { done: number; total: number }) => void;
};

type Change = (changed: Partial<ImportRow>) => void;

/** A failure that already has its sentence. */
class RowError extends Error {}

/**
 * Reports by way of `change` and `setup.onFiles`. What fails along the way ends as a run state and
 * a note on the row instead of being thrown, so the loop in createImportRun goes on to the next
 * folder.
 */
export async function importRow(
  row: ImportRow,
  setup: ImportSetup,
  change: Change,
  resolution?: string,
): Promise<void> {
  // This clears the hits on the displayed row. `row` is still the object that was handed in, and
  // createMatter reads the old hits from it to send them along with a resolution.
  change({ runState: "working", runNote: "Setting up…", conflictHits: undefined });
  try {
    const isNew = row.targetChoice.mode === "create";
    // First of all: a disk that was pulled out must not leave a row of empty matters.
    const scan = await readFolder(setup.cases, row.absPath);
    const matterId = isNew ? await createMatter(row, setup, change, resolution) : await joinMatter(row, setup, change);
    // Without a matter id the row was held back, and createMatter has already set its state and
    // hits.
    if (!matterId) return;
    const { cases, client, onFiles, team, leaves } = setup;
    const joining: TeamStep[] = isNew ? [...team].map(([userId, role]) => ({ userId, role })) : [];
    // Returns the steps that are not settled yet. They get a second try after the files, and what
    // still remains then is kept on the row for retryTeam.
    const missing = await settleTeam(client, matterId, joining);
    // The matter id is put on the row before the copying starts, so that a copy that breaks off
    // still leaves a row whose team can be retried.
    change({ runNote: "Ingesting…", importedInto: matterId });
    try {
      const onProgress = (done: number, total: number) => onFiles({ done, total });
      const outcome = await runInitialIngest({ cases, client, matterId, folderPath: row.absPath, scan, onProgress });
      // A cut-off read counts as an error even when no file failed; skipped files don't. So 120
      // added with 5 skipped is "done", and 120 added with 1 failed is "error".
      const hasFailed = outcome.failed > 0 || outcome.truncated;
      change({ runState: hasFailed ? "error" : "done", runNote: outcomeNote(outcome), outcome });
    } finally {
      // Whoever has left the matter may neither copy into it any more nor add the others.
      const leaving: TeamStep[] = isNew && leaves ? [{ userId: leaves }] : [];
      // Runs after a failed copy too. Those still missing come before the user who leaves, and the
      // order matters: the user is needed on the matter to add them. If this call throws, its
      // error takes the place of the one from the copy.
      change({ teamSteps: await settleTeam(client, matterId, [...missing, ...leaving]) });
    }
  } catch (error) {
    // A folder that has been imported already gets a state of its own, so that the summary doesn't
    // count it among the problems.
    const isTaken = isUserFacingBackendError(error) && error.data.code === "ALREADY_IMPORTED";
    change({ runState: isTaken ? "taken" : "error", runNote: noteFor(error) });
  }
  // Takes away this row's file counts, which would otherwise stand beside the next row until it
  // reports its own.
  setup.onFiles(undefined);
}

/**
 * Goes from the most specific to the most general: a RowError brings its own sentence, an
 * unreadable folder gets a fixed one, and the rest is left to describeMutationError.
 */
function noteFor(error: unknown): string {
  if (error instanceof RowError) return error.message;
  if (error instanceof UnreadableFolder) {
    return "This folder can't be read. Check its disk and your rights to it, then run the import again.";
  }
  return describeMutationError("case-import-run", error, {}, "Something went wrong — re-run to resume.");
}

/**
 * The added count appears even at zero, the other parts when they apply: 12 uploaded and 2 skipped
 * give "12 added · 2 skipped".
 */
function outcomeNote({ uploaded, unchanged, skipped, failed, truncated }: IngestOutcome): string {
  return [
    `${uploaded.toLocaleString()} added`,
    unchanged > 0 && `${unchanged.toLocaleString()} already on file`,
    skipped > 0 && `${skipped.toLocaleString()} skipped`,
    failed > 0 && `${failed.toLocaleString()} failed`,
    truncated && `only the first ${MAX_FILES} files were read`,
  ]
    .filter(Boolean)
    .join(" · ");
}

/**
 * Without a fingerprint there is no source: the matter is then made or joined without a link, and
 * nothing is remembered on this computer.
 */
const sourceOf = ({ fingerprint, anchors = [], folderName: rootName }: ImportRow) =>
  fingerprint ? { kind: "folder" as const, fingerprint, anchors, rootName } : undefined;

async function joinMatter(row: ImportRow, setup: ImportSetup, change: Change): Promise<Id<"projects">> {
  const { decision, targetChoice } = row;
  // Looked up before the first mutation, so a choice that no longer resolves changes nothing in
  // the backend.
  const target = chosenCandidate(decision, targetChoice);
  if (!target) {
    throw new RowError(
      "The matter this folder was going to re-sync into is no longer available — choose the folder again.",
    );
  }
  const { matterId } = target;
  if (targetChoice.mode === "reopen") {
    change({ runNote: "Re-opening matter…" });
    await setup.client.mutation(backend.projects.unarchive, { matterId });
  }
  const importSource = sourceOf(row);
  if (importSource) {
    change({ runNote: "Linking folder…" });
    // Compares by identity, so it finds the candidate just when chosenCandidate returned the very
    // object held in the decision. A hit means the user was asked, and the link is recorded as
    // decided by "user" with the reason for asking; otherwise `matchedBy` settles it.
    const asked =
      decision.kind === "ask" ? decision.candidates.find(({ candidate }) => candidate === target) : undefined;
    await setup.client.mutation(backend.projects.linkImportSource, {
      matterId,
      importSource,
      decidedBy: asked ? "user" : target.matchedBy === "anchors" ? "anchors" : "fingerprint",
      ...(asked && { reason: asked.reason }),
    });
    // Comes after the mutation, so that a link that was refused leaves no trace here.
    remember(setup, importSource.fingerprint, matterId, target.name);
  }
  return matterId;
}

const remember = (setup: ImportSetup, fingerprint: string, matterId: string, name: string) =>
  rememberLocalLink(setup.organizationId, { fingerprint, matterId, name });

/** Nothing when the firm's conflict check holds the matter back. */
async function createMatter(
  row: ImportRow,
  setup: ImportSetup,
  change: Change,
  resolution?: string,
): Promise<Id<"projects"> | undefined> {
  // The client comes first because the matter needs its id. It therefore exists even when the
  // matter is then held back.
  const clientPartyId = await takeClient(row, setup);
  // So that another try takes the same client.
  change({ clientChoice: existingClient(clientPartyId) });
  const importSource = sourceOf(row);
  const { organizationId, client, made } = setup;
  let answer: { matterId: Id<"projects"> } | { conflicts: readonly ConflictHit[] };
  try {
    // `importKnown` is built anew with the matters made so far, leaving `row.known` untouched. The
    // resolution and the hits it answers go together or not at all.
    answer = await client.mutation(backend.projects.create, {
      organizationId,
      name: row.matterName,
      clientPartyId,
      ...(resolution && { conflictResolution: resolution, conflictsSeen: seenIn(row.conflictHits ?? []) }),
      conflictsAsResult: true,
      importKnown: { ...row.known, matterIds: [...row.known.matterIds, ...made.matters] },
      ...(importSource && { importSource }),
    });
  } catch (error) {
    // Conflicts can also arrive as a thrown error; both ways lead to the same held-back row. Other
    // errors go on to importRow.
    const conflicts = nameConflictsFromError(error);
    if (!conflicts) throw error;
    answer = { conflicts };
  }
  if ("conflicts" in answer) {
    change({ runState: "conflicts", runNote: "Needs conflict review", conflictHits: answer.conflicts });
    return undefined;
  }
  const { matterId } = answer;
  made.matters.add(matterId);
  if (importSource) remember(setup, importSource.fingerprint, matterId, row.matterName);
  return matterId;
}

async function takeClient(row: ImportRow, { organizationId, client, newClients, made }: ImportSetup) {
  const key = newKeyIn(row.clientChoice);
  // Two rows with the same new-client key share one client: the first creates it and stores it
  // under the key, the second finds it in `made.clients` and calls nothing. A row that already
  // names a party skips both steps.
  const known = partyIdIn(row.clientChoice) ?? (key === undefined ? undefined : made.clients.get(key));
  if (known) return known;
  // The name given for the key wins, then the row's own new client name, then the folder's name;
  // an empty one falls through to the next.
  const name = ((key !== undefined && newClients.get(key)) || row.newClientName || row.folderName).trim();
  const partyId = await client.mutation(backend.parties.create, { organizationId, name, orTakeClient: true });
  if (key !== undefined) made.clients.set(key, partyId);
  return partyId;
}
