/** The choice of the folder and of what is brought in from it. */
import { useConvex, useQuery } from "convex/react";
import { useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { CaseFolderScan } from "../../../bridge/records";
import { errName, reportCaught } from "../../kit";
import type { TeamRole } from "../../people/team-roles";
import { useEdition } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import { useUser } from "../../platform/session/user";
import { decideRows } from "./ask-import-targets";
import { clientKeyOf, type Layout } from "./case-folders";
import { importRun } from "./import-run";
import {
  type Client,
  existingClient,
  type ImportRow,
  layoutOf,
  newClient,
  newClientGroups,
  notesFor,
  proposeRows,
} from "./proposed-cases";

/**
 * The folder, its scan, the layout and the rows sit in one state value so that they change
 * together: the rows were proposed for this scan under this layout, and a mix of old and new would
 * show rows that don't belong to the folder. The scan is kept because switchLayout proposes again
 * from it without reading the disk.
 */
type Picked = { root: string; scan: CaseFolderScan; layout: Layout; rows: readonly ImportRow[] };

export function useImportWizard(organizationId: Id<"organizations">) {
  const { caseImport } = usePlatform();
  const client = useConvex();
  const { user } = useUser();
  const { inHouse, companyPartyId, loading } = useEdition(organizationId);
  const current = useQuery(backend.clients.list, { organizationId });
  const closed = useQuery(backend.clients.list, { organizationId, view: "archived" });
  // Stays undefined until both lists have answered, and isReady waits for that. An empty list is
  // truthy, so a firm without clients still counts as loaded. Closed clients come first and are
  // the ones marked isClosed.
  const clients = useMemo(
    (): Client[] | undefined =>
      current && closed && [...closed.map((client) => ({ ...client, isClosed: true })), ...current],
    [current, closed],
  );
  const members = useQuery(backend.organizationMembers.list, { organizationId });
  // The run lives in a store outside React, so this hook only subscribes to it and doesn't own its
  // progress.
  const run = useSyncExternalStore(importRun.subscribe, importRun.get);
  // The arrow calls close as the wizard mounts, not as it unmounts, and the empty list keeps it
  // from being called again on later renders.
  useEffect(() => importRun.close(), []);

  const [picked, setPicked] = useState<Picked>();
  const [isMapping, setIsMapping] = useState(false);
  const [root, setRoot] = useState<string>();
  const [isScanning, setIsScanning] = useState(false);
  const [note, setNote] = useState<string>();
  const [team, setTeam] = useState<ReadonlyMap<Id<"users">, TeamRole>>(new Map());
  const [includesSelf, setIncludesSelf] = useState(true);

  const company = inHouse ? companyPartyId : undefined;
  // With clients still undefined the rows would be proposed against an empty list, as if nobody
  // were on file, so this must not be reached before isReady. It can reject, and both callers
  // catch that.
  const propose = (scan: CaseFolderScan, layout: Layout) =>
    decideRows(proposeRows(scan, layout, clients ?? [], company), organizationId, client);

  // A dismissed chooser changes nothing. A failed scan is turned into null on the spot, so it gets
  // its own message, while a failure in propose falls through to the outer catch. Only a full
  // success sets isMapping, so after either failure picked is left as it was.
  const pickRoot = async () => {
    const chosen = await caseImport.chooseRoot();
    if (!chosen) return;
    setRoot(chosen);
    setNote(undefined);
    setIsScanning(true);
    try {
      const scan = await caseImport.scanRoot().catch((error: unknown) => {
        reportCaught("case-import-scan", errName(error));
        return null;
      });
      // Returning from inside the try still runs the finally block, which ends the scanning state.
      if (!scan) return setNote("That folder can't be read. Choose it again, or choose another.");
      const layout = layoutOf(scan);
      setPicked({ root: chosen, scan, layout, rows: await propose(scan, layout) });
      setNote(notesFor(scan, layout));
      setIsMapping(true);
    } catch (error) {
      reportCaught("case-import-targets", errName(error));
      setNote(
        "Couldn't check which of these folders are already in Tolvo — nothing was imported. Check your connection and choose the folder again.",
      );
    } finally {
      setIsScanning(false);
    }
  };

  // Choosing the layout that is already shown returns early and so keeps the edits made to the
  // rows. Another layout proposes all rows anew, and those edits are replaced. The new rows are
  // awaited before anything is set, so a failure leaves the old layout and its rows in place.
  const switchLayout = async (layout: Layout) => {
    if (!picked || layout === picked.layout) return;
    try {
      const rows = await propose(picked.scan, layout);
      setPicked({ ...picked, layout, rows });
      setNote(notesFor(picked.scan, layout));
    } catch (error) {
      reportCaught("case-import-targets", errName(error));
      setNote("Couldn't re-check these folders against your matters — the layout wasn't switched. Try again.");
    }
  };

  // Works from the latest state rather than from the rows of this render, so several changes in a
  // row add up. Rows that aren't meant keep their identity, and with nothing picked the state
  // stays undefined.
  const change = (isMeant: (row: ImportRow) => boolean, changed: Partial<ImportRow>) =>
    setPicked(
      (before) =>
        before && { ...before, rows: before.rows.map((row) => (isMeant(row) ? { ...row, ...changed } : row)) },
    );
  const changeOne = (absPath: string, changed: Partial<ImportRow>) => change((row) => row.absPath === absPath, changed);

  const rows = picked?.rows ?? [];
  const groups = newClientGroups(rows);
  const active = (members ?? []).filter(({ status }) => status === "active");
  // A run of another organization is ignored here. A run of this one goes before the mapping,
  // whatever isMapping says.
  const step = run?.organizationId === organizationId ? "run" : isMapping && picked ? "map" : "pick";
  const self = user && members?.find(({ userId }) => userId === user._id);
  return {
    /** The clients on file decide who is new: nothing is proposed before they are known. */
    isReady: clients !== undefined && !loading,
    clients: clients ?? [],
    inHouse,
    run,
    isRunning: importRun.isBusy(),
    root,
    isScanning,
    note,
    pickRoot,
    step,
    /** Whoever leaves now is warned: what was chosen is not imported yet, and would be lost. */
    warnsOfLeaving: step === "map" && rows.some(({ include }) => include),
    back: () => setIsMapping(false),
    layout: picked?.layout ?? "flat",
    switchLayout,
    rows,
    groups,
    includeAll: (include: boolean) => change(() => true, { include }),
    // One row left out is enough to turn the whole band on; it is turned off only when every row
    // in it is on. With on, on, off the first press gives on, on, on and the second gives off,
    // off, off.
    includeBand: (band: string) => {
      const include = rows.some((row) => row.band === band && !row.include);
      change((row) => row.band === band, { include });
    },
    changeOne,
    pickClient: (absPath: string, partyId: string) => changeOne(absPath, { clientChoice: existingClient(partyId) }),
    // The choice and clientKey are set to the same key in one change, so they can't disagree. The
    // name is taken from the group as it stands now, or is the key itself when no such group
    // exists.
    joinGroup: (absPath: string, clientKey: string) =>
      changeOne(absPath, {
        clientChoice: newClient(clientKey),
        clientKey,
        newClientName: groups.get(clientKey)?.name ?? clientKey,
      }),
    nameClient: (absPath: string, name: string) => {
      const clientKey = clientKeyOf(name);
      changeOne(absPath, { clientChoice: newClient(clientKey), clientKey, newClientName: name });
    },
    userId: user?._id,
    selfName: self?.name || self?.email || user?.email || "You",
    members: active,
    team,
    includesSelf,
    // The user is never put into the team map: their place is the includesSelf flag, which start
    // turns into leaves. Anyone else begins as second_chair, in a new Map because React ignores a
    // state that is the same object.
    addMember: (userId: Id<"users">) => {
      if (userId === user?._id) setIncludesSelf(true);
      else setTeam(new Map(team).set(userId, "second_chair"));
    },
    setRole: (userId: Id<"users">, role: TeamRole) => setTeam(new Map(team).set(userId, role)),
    removeMember: (userId: Id<"users">) => {
      if (userId === user?._id) setIncludesSelf(false);
      else setTeam(new Map([...team].filter(([id]) => id !== userId)));
    },
    // Leaves the mapping first, so the step doesn't fall back to it once the run is gone. The
    // promise isn't awaited; progress comes back through the run store.
    start: () => {
      setIsMapping(false);
      void importRun.start(rows, {
        organizationId,
        cases: caseImport,
        client,
        // Whoever has left the firm since they were chosen no longer stands among the people above.
        team: new Map([...team].filter(([id]) => active.some(({ userId }) => userId === id))),
        ...(!includesSelf && user && { leaves: user._id }),
      });
    },
    write: importRun.write,
    resolve: importRun.resolve,
    retryTeam: importRun.retryTeam,
    /** Also of those who have left the firm meanwhile. */
    nameOf: (userId: Id<"users">) => {
      const member = members?.find((each) => each.userId === userId);
      return member?.name || member?.email || "A colleague";
    },
  };
}

export type ImportWizard = ReturnType<typeof useImportWizard>;
