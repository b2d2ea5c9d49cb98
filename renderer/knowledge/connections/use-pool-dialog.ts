/** Which matters are picked in the dialog of a pool, whether they can be saved so, and the saving. */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { errKind, extractError, isUserFacingBackendError, reportCaught } from "../../kit";
import {
  isLockedInPool,
  type PoolChoice,
  type PoolTarget,
  planPoolEdit,
  planPoolSubmit,
  withChanges,
} from "./pool-plans";

type MatterId = Id<"projects">;
type PoolId = Id<"matterPools">;
export type PoolDialogProps = {
  matterId: MatterId;
  organizationId: Id<"organizations">;
  viewedClientPartyId?: Id<"parties">;
  preselect: readonly MatterId[];
  initialMode: "new" | "existing";
  /**
   * When set, the dialog edits this pool; otherwise it creates one or adds to one. initialMode
   * merely sets the default target.
   */
  editPoolId?: PoolId;
  onClose: () => void;
};
export type Scope = "client" | "all";

/**
 * Holds the form's state and derives the rest on each render: the target, the plan of changes, the
 * candidates and what blocks a save. Both plans are computed each time, and isEdit picks the one
 * that the dialog shows.
 */
export function usePoolDialog(props: PoolDialogProps, onSaved: () => void) {
  const { matterId, organizationId, viewedClientPartyId, editPoolId } = props;
  const pools = useQuery(backend.matterPools.listAccessible, { organizationId });
  const matters = useQuery(backend.projects.list, { organizationId });
  const isEdit = editPoolId !== undefined;
  // Undefined while the pools load, when nothing is edited, and when the edited pool is no longer
  // in the list.
  const edited = pools?.find(({ poolId }) => poolId === editPoolId);

  // Stays undefined until the user chooses, so that the default can still move to the first pool
  // once the list has loaded.
  const [picked, setPicked] = useState<PoolId | "new">();
  const [name, setName] = useState("");
  const [ticked, setTicked] = useState<readonly MatterId[]>(props.preselect);
  const [isReviewed, setIsReviewed] = useState(false);
  const [scope, setScope] = useState<Scope>(viewedClientPartyId ? "client" : "all");
  // What the user has changed since stays, and so does what a colleague has changed: a save must not undo it.
  const [seen, setSeen] = useState<AccessiblePool>();
  // Setting state during render makes React render again at once, and storing `edited` in `seen`
  // ends that. The comparison is by identity, so an unchanged pool has to stay the same object
  // between renders.
  if (edited && edited !== seen) {
    setSeen(edited);
    // The first arrival replaces the preselected ticks with the pool's members. Later ones go
    // through withChanges, with the old and the new members: ticks a, b, c over a pool that grew
    // from a, b to a, b, d must still add just c.
    setTicked(seen ? withChanges(ticked, idsOf(seen), idsOf(edited)) : idsOf(edited));
    // The name follows a colleague's rename as long as the field still shows the old one; a name
    // that the user has typed stays.
    if (!seen || name === seen.name) setName(edited.name);
  }

  const first = props.initialMode === "existing" ? pools?.[0]?.poolId : undefined;
  const chosen = picked ?? first ?? "new";
  const target: PoolTarget =
    chosen === "new" ? { kind: "new", name } : { kind: "existing", pool: choiceOf(chosen, pools) };

  // A pool also holds closed matters, and some that are open to others only: the firm's list leaves those out.
  const known = [...(pools ?? []).flatMap(({ members }) => members), ...(matters ?? [])];
  // The firm's list comes last in `known`, and a Map keeps the last value for an id, so that list
  // decides where both know a matter.
  const clients = new Map(known.map(({ _id, clientPartyId }) => [_id, clientPartyId]));
  const checked = ticked.map((id) => ({ id, client: clients.get(id) }));
  const editPlan = planPoolEdit({
    currentName: edited?.name ?? "",
    name,
    members: (edited?.members ?? []).map(({ _id, clientPartyId }) => ({ id: _id, client: clientPartyId })),
    checked,
  });
  const addPlan = planPoolSubmit({ target, viewedId: matterId, viewedClient: viewedClientPartyId, checked });
  const plan = isEdit ? editPlan : addPlan;

  // False for everything while editing, so that members stay in the list and can be unticked.
  const isMember = (id: MatterId) => !isEdit && isLockedInPool(target, id);
  // Outside editing, the viewed matter joins along with the ticked ones unless the pool already
  // has it. It is left out of the candidates and counted separately.
  const viewedJoins = !isEdit && !isMember(matterId);
  const isTicked = (id: MatterId) => ticked.includes(id);
  // The filters return a new array, so the sort doesn't reorder the query's own result. Ticked
  // matters come first, then names in alphabetical order.
  const candidates = (matters ?? [])
    .filter(({ _id }) => isEdit || (_id !== matterId && !isMember(_id)))
    .filter(({ clientPartyId }) => scope === "all" || clientPartyId === viewedClientPartyId)
    .sort((a, b) => Number(isTicked(b._id)) - Number(isTicked(a._id)) || a.name.localeCompare(b.name));
  // Ticks on matters already in the chosen pool add nothing: with two ticks, one of them a member,
  // and the viewed matter joining, the count is 1 + 1 = 2.
  const tickedCount = ticked.filter((id) => !isMember(id)).length + Number(viewedJoins);

  const create = useMutation(backend.matterPools.createPool);
  const add = useMutation(backend.matterPools.addMatters);
  const update = useMutation(backend.matterPools.updatePool);
  const [isBusy, setIsBusy] = useState(false);
  const [problem, setProblem] = useState<string>();
  const send = (): Promise<unknown> => {
    // A tick that no longer shows confirms nothing.
    const conflictsReviewed = plan.crossClient && isReviewed ? true : undefined;
    if (editPoolId) {
      const { renamedTo, addMatterIds, removeMatterIds } = editPlan;
      return update({ poolId: editPoolId, name: renamedTo, addMatterIds, removeMatterIds, conflictsReviewed });
    }
    const { matterIds } = addPlan;
    return chosen === "new"
      ? create({ name: name.trim(), matterIds, conflictsReviewed })
      : add({ poolId: chosen, matterIds, conflictsReviewed });
  };
  // onSaved runs once the backend has accepted the change. After a failure the ticks and the name
  // are untouched, so the user can try again.
  const save = async () => {
    setIsBusy(true);
    setProblem(undefined);
    try {
      await send();
      onSaved();
    } catch (failure) {
      // Errors worded for users are just shown; others are also reported, with the matter's id.
      if (!isUserFacingBackendError(failure)) reportCaught("matter-pool", errKind(failure), { matterId });
      setProblem(extractError(failure) ?? "Could not update the pool");
    } finally {
      setIsBusy(false);
    }
  };

  return {
    isEdit,
    pools,
    chosen,
    choose: setPicked,
    name,
    setName,
    scope,
    setScope,
    isLoaded: matters !== undefined,
    viewed: viewedJoins ? matters?.find(({ _id }) => _id === matterId) : undefined,
    candidates,
    isTicked,
    tick: (id: MatterId, isOn: boolean) => {
      // Taking the id out first keeps it from being listed twice when it is ticked again.
      const others = ticked.filter((each) => each !== id);
      setTicked(isOn ? [...others, id] : others);
    },
    tickedCount,
    rowTotal: candidates.length + Number(viewedJoins),
    isExisting: target.kind === "existing",
    plan,
    dissolves: isEdit && editPlan.dissolves,
    isReviewed,
    setIsReviewed,
    blockedBy:
      plan.disabledReason ?? (plan.crossClient && !isReviewed ? "Confirm the conflict review first" : undefined),
    isBusy,
    problem,
    save,
  };
}

type AccessiblePool = {
  poolId: PoolId;
  name: string;
  members: readonly { _id: MatterId; clientPartyId?: Id<"parties"> }[];
};

const idsOf = ({ members }: AccessiblePool): MatterId[] => members.map(({ _id }) => _id);

/** A pool that somebody dissolved meanwhile is an empty one; the backend then refuses the save. */
function choiceOf(poolId: PoolId, pools: readonly AccessiblePool[] | undefined): PoolChoice {
  // Without a match, `new Set(undefined)` gives an empty set, so the choice has no members and no
  // clients.
  const pool = pools?.find((each) => each.poolId === poolId);
  return {
    poolId,
    name: pool?.name ?? "",
    memberIds: new Set(pool?.members.map(({ _id }) => _id)),
    memberClients: pool?.members.map(({ clientPartyId }) => clientPartyId) ?? [],
  };
}
