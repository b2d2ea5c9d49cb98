/** Who works on the matter that was just opened, and the last corrections before it is confirmed. */
import { useMutation, useQuery } from "convex/react";
import { useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { seenIn } from "../../../shared/matters/seen-conflicts";
import { describeMutationError, errKind, reportCaught, tellFailure } from "../../kit";
import { type ConflictHit, MORE_FOUND, nameConflictsFromError } from "../conflicts/name-conflict-rules";
import type { OtherRole } from "../team-roles";
import { teamChanges } from "./new-matter-rules";
import type { NewMatter } from "./use-new-matter";

/**
 * Shorthand for a user's id, used for the lead, for the keys of `others` and for the people
 * already saved.
 */
type UserId = Id<"users">;
const OWN_PLACE_NOT_SAVED =
  "Your own role on the new matter couldn’t be saved. Change it with “Manage people” in its Settings.";
export type SetupRow = "matter" | "client" | "lead";

/**
 * Choices are kept in state and what the backend has accepted in the `stored` ref, so a save sends
 * the difference between the two. `saveAttorneys` writes the whole team, `saveChange` corrects one
 * row afterwards, and `confirmAndOpen` ends the flow. `settleOwnPlace` has to be called
 * separately, after `saveAttorneys` has put the user's own role aside.
 */
export function useNewTeam(flow: NewMatter, close: () => void) {
  const { matterId, userId, run } = flow;
  // Nothing is asked before the matter exists; until the answer is there, callers get an empty
  // roster.
  const roster = useQuery(backend.matterSetup.propose, matterId ? { matterId } : "skip")?.roster;
  const assign = useMutation(backend.matterTeam.assign);
  const unassign = useMutation(backend.matterTeam.unassign);
  const rename = useMutation(backend.projects.update);
  const reassignClient = useMutation(backend.projects.reassignClient);
  const confirm = useMutation(backend.matterSetup.confirm);

  const [chosenLead, setLead] = useState<UserId>();
  const [others, setOthers] = useState<ReadonlyMap<UserId, OtherRole | "">>(new Map());
  const [savedName, setSavedName] = useState<string>();
  const [openRow, setOpenRow] = useState<SetupRow>();
  const [clientHits, setClientHits] = useState<readonly ConflictHit[]>();
  // Without a choice the lead is the user, and it stays undefined as long as `userId` is.
  const lead = chosenLead ?? userId;
  // Whoever opens a matter leads it.
  const stored = useRef<{ lead: UserId | undefined; assigned: Set<UserId> }>({ lead: undefined, assigned: new Set() });
  // Runs on each render but fills in just a missing lead, so an id that arrives late is still
  // taken and a lead set by `makeLead` is not overwritten.
  stored.current.lead ??= userId;
  /** The user's own place is taken as the dialog closes: as a paralegal they could not finish here what is for admins. */
  const ownRole = useRef<OtherRole>(undefined);

  const name = savedName ?? flow.form.name.trim();
  const sentence = (area: string, text: string) => (failure: unknown) => {
    reportCaught(area, errKind(failure));
    return text;
  };
  // `stored` changes after the backend has accepted the call. If `assign` throws, the old lead
  // stays on record and the next save finds the same difference again.
  const makeLead = async (id: Id<"projects">, next: UserId) => {
    await assign({ matterId: id, userId: next, role: "lead_attorney" });
    stored.current.lead = next;
    if (next !== userId) stored.current.assigned.add(next);
  };
  const takeOff = async (id: Id<"projects">, former: UserId) => {
    await unassign({ matterId: id, userId: former });
    stored.current.assigned.delete(former);
  };

  // The lead goes first, then the other places, then those who come off. Every success is noted at
  // once in `stored`, so pressing again after a failure halfway compares with what was really
  // saved. The step moves to "notice" after the last write; an error before that leaves the user
  // on this step.
  const saveAttorneys = () => {
    if (!matterId || flow.isBusy) return;
    const save = async () => {
      const changes = teamChanges({ lead, others }, stored.current);
      if (changes.lead) await makeLead(matterId, changes.lead);
      // The user's own place is put aside here and skipped in the loop below; `settleOwnPlace`
      // sends it later.
      ownRole.current = changes.others.find((place) => place.userId === userId)?.role;
      for (const place of changes.others) {
        if (place.userId === userId) continue;
        await assign({ matterId, ...place });
        stored.current.assigned.add(place.userId);
      }
      for (const member of changes.off) await takeOff(matterId, member);
      flow.setStep("notice");
    };
    const text = "Couldn't save the team — you can adjust it with “Manage people” in the matter’s Settings.";
    void run(save, sentence("matter-wizard-team", text));
  };

  // A value that is empty or unchanged is not written, yet the row still closes: with the name
  // "Lease dispute", typing " Lease dispute " trims to the same text and sends no rename.
  const saveChange = (
    row: SetupRow,
    value: { name: string; client?: Id<"parties">; clientName?: string; resolution: string; lead?: UserId },
  ) => {
    if (!matterId || flow.isBusy) return;
    const save = async () => {
      const typed = value.name.trim();
      if (row === "matter" && typed && typed !== name) {
        await rename({ matterId, name: typed });
        setSavedName(typed);
      }
      if (row === "client" && value.client && value.client !== flow.client) {
        // On the first try `clientHits` is undefined and the spread adds nothing. After a conflict
        // was found, the next try carries the written resolution and the hits that were on screen.
        const review = clientHits && { conflictResolution: value.resolution.trim(), conflictsSeen: seenIn(clientHits) };
        await reassignClient({ matterId, clientPartyId: value.client, ...review });
        flow.pickClient(value.client, value.clientName ?? "");
      }
      if (row === "lead" && value.lead && value.lead !== lead) {
        const former = lead;
        // There is a lead at every moment, and who is at work here never loses the matter under their hands.
        await makeLead(matterId, value.lead);
        setLead(value.lead);
        if (former && former !== userId) await takeOff(matterId, former);
      }
      setOpenRow(undefined);
    };
    const text = "Couldn't save that change — try again, or fix it from the matter's Settings.";
    // Name conflicts are looked for in the client row alone. The first find returns no text, since
    // the hits themselves appear; `clientHits` still holds the value from before this try, so a
    // second find returns `MORE_FOUND`.
    void run(save, (failure) => {
      const found = row === "client" ? nameConflictsFromError(failure) : undefined;
      if (!found) return describeMutationError("matter-wizard-confirm", failure, {}, text);
      setClientHits(found);
      return clientHits && MORE_FOUND;
    });
  };

  // A user who leads already has a role, so nothing is sent. The ref is emptied before the call,
  // so calling this twice assigns once; the call is not awaited, and a failure is told through
  // `tellFailure`.
  const settleOwnPlace = () => {
    const role = ownRole.current;
    if (!matterId || !userId || !role || lead === userId) return;
    ownRole.current = undefined;
    void assign({ matterId, userId, role }).catch(tellFailure("matter-wizard-team", { matterId }, OWN_PLACE_NOT_SAVED));
  };

  // An open row or a running save blocks the way out. Without a client there is nothing to confirm
  // and the dialog just closes; a failed confirmation is reported without a text for the user.
  const confirmAndOpen = async () => {
    if (flow.isBusy || openRow) return;
    if (matterId && flow.client) {
      const setup = { matterId, clientPartyId: flow.client, leadUserId: lead };
      await run(
        () => confirm(setup),
        (failure) => {
          reportCaught("matter-wizard-setup-stamp", errKind(failure), { matterId });
          return undefined;
        },
      );
    }
    close();
  };

  return {
    roster: roster ?? [],
    lead,
    setLead,
    others,
    // Copies the map, because React would not notice a change inside the same one, and builds on
    // the latest state so two quick picks both count.
    setRole: (member: UserId, role: OtherRole | "") => setOthers((before) => new Map(before).set(member, role)),
    name,
    openRow,
    clientHits,
    /** What was found about one client says nothing about the next. */
    forgetHits: () => setClientHits(undefined),
    open: (row: SetupRow | undefined) => {
      flow.setError(undefined);
      setClientHits(undefined);
      setOpenRow(row);
    },
    saveAttorneys,
    saveChange,
    settleOwnPlace,
    confirmAndOpen,
  };
}

export type NewTeam = ReturnType<typeof useNewTeam>;
