/** What saving the pool dialog would do, and what still keeps it from being saved. */
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";

type MatterId = Id<"projects">;
/** A matter with its client, where it has one. */
export type ClientMatter = { id: MatterId; client?: string };

export type PoolChoice = {
  poolId: Id<"matterPools">;
  name: string;
  /**
   * A set, because membership is looked up by id for every matter that might join.
   */
  memberIds: ReadonlySet<MatterId>;
  /** Of each member its client, where it has one. */
  memberClients: readonly (string | undefined)[];
};

/**
 * A new pool has just a name so far; an existing one brings the members against which the ticked
 * matters are checked.
 */
export type PoolTarget = { kind: "new"; name: string } | { kind: "existing"; pool: PoolChoice };

type Plan = {
  label: string;
  /** It spans clients: somebody has to confirm that conflicts were reviewed. */
  crossClient: boolean;
  /**
   * Undefined when the plan itself sees nothing against saving. A needed conflict review is told
   * by crossClient and not here.
   */
  disabledReason?: string;
};
export type PoolSubmitPlan = Plan & { matterIds: MatterId[]; joining: number };
export type PoolEditPlan = Plan & {
  addMatterIds: MatterId[];
  removeMatterIds: MatterId[];
  renamedTo?: string;
  finalCount: number;
  dissolves: boolean;
};

/**
 * A new pool has no members yet, so nothing is locked in it.
 */
export const isLockedInPool = (target: PoolTarget, matterId: MatterId): boolean =>
  target.kind === "existing" && target.pool.memberIds.has(matterId);

/**
 * Plans a join, either to a new pool or to an existing one. Nothing is saved here; the result
 * describes what would be sent.
 */
export function planPoolSubmit(asked: {
  target: PoolTarget;
  viewedId: MatterId;
  viewedClient?: string;
  checked: readonly ClientMatter[];
}): PoolSubmitPlan {
  const { target, checked } = asked;
  // The viewed matter goes first and takes part without being ticked, so one ticked matter gives
  // "Create pool with 2 matters".
  const matters = [{ id: asked.viewedId, client: asked.viewedClient }, ...checked];
  if (target.kind === "new") {
    return {
      matterIds: matters.map(({ id }) => id),
      joining: matters.length,
      label: `Create pool with ${counted(matters.length, "matter")}`,
      crossClient: spansClients(matters.map(clientKey)),
      disabledReason: !target.name.trim()
        ? "Name the pool"
        : checked.length === 0
          ? "Check at least one other matter"
          : undefined,
    };
  }
  const { pool } = target;
  // Members already in the pool are dropped, and the order of the rest is kept. If nobody is left,
  // joining is 0 and the plan is blocked.
  const matterIds = matters.map(({ id }) => id).filter((id) => !pool.memberIds.has(id));
  const joining = matterIds.length;
  // The clients of present members count too, not just those of the newcomers. A member without a
  // client gets the key "none:member" and a joining matter "v" without one gets "none:v". These
  // differ, so the plan spans clients, as nothing shows that the two belong together.
  return {
    matterIds,
    joining,
    label: joining === 0 ? `Already in ${pool.name}` : `Add ${counted(joining, "matter")} to ${pool.name}`,
    crossClient: spansClients([
      ...pool.memberClients.map((client) => client ?? "none:member"),
      ...matters.map(clientKey),
    ]),
    disabledReason: joining === 0 ? "Everything checked is already in this pool" : undefined,
  };
}

/**
 * Compares the ticked matters with the present members, so checked is the whole membership wanted
 * afterwards and not a list of additions.
 */
export function planPoolEdit(asked: {
  currentName: string;
  name: string;
  members: readonly ClientMatter[];
  checked: readonly ClientMatter[];
}): PoolEditPlan {
  const { members, checked } = asked;
  const name = asked.name.trim();
  // A blank name is no rename; it blocks saving through disabledReason instead.
  const renamedTo = name && name !== asked.currentName ? name : undefined;
  const addMatterIds = without(checked, members);
  const removeMatterIds = without(members, checked);
  // A pool needs two matters, so one or none left dissolves it.
  const dissolves = checked.length < 2;
  // The unused parts are false or undefined and get filtered out. One in, one out and the same
  // name leave "add 1" and "remove 1", which the label joins with a dot.
  const changes = [
    addMatterIds.length > 0 && `add ${addMatterIds.length}`,
    removeMatterIds.length > 0 && `remove ${removeMatterIds.length}`,
    renamedTo && "rename",
  ].filter(Boolean);
  const save = dissolves ? "Save and dissolve pool" : `Save pool · ${changes.join(" · ")}`;
  // A missing name is reported before "Nothing changed". A pool that dissolves asks for no
  // conflict review, whatever client its last matter has.
  return {
    addMatterIds,
    removeMatterIds,
    renamedTo,
    finalCount: checked.length,
    dissolves,
    crossClient: !dissolves && spansClients(checked.map(clientKey)),
    label: changes.length === 0 ? "No changes" : save,
    disabledReason: !name ? "Name the pool" : changes.length === 0 ? "Nothing changed" : undefined,
  };
}

/** The ticked matters after somebody else has changed the pool. */
export const withChanges = <Id>(ticked: readonly Id[], before: readonly Id[], after: readonly Id[]): Id[] => [
  ...ticked.filter((id) => !before.includes(id) || after.includes(id)),
  ...after.filter((id) => !before.includes(id) && !ticked.includes(id)),
];

/** Two matters without a client need not belong to the same one. */
const clientKey = ({ id, client }: ClientMatter): string => client ?? `none:${id}`;
/**
 * Equal keys fall together in the set: x, y, x leaves two and gives true, while x, x or an empty
 * list gives false.
 */
const spansClients = (keys: readonly string[]): boolean => new Set(keys).size > 1;

/**
 * Returns the ids found in the first list and not in the second, in the first list's order. Called
 * both ways round, it yields the additions and the removals.
 */
function without(matters: readonly ClientMatter[], others: readonly ClientMatter[]): MatterId[] {
  const left = new Set(others.map(({ id }) => id));
  return matters.map(({ id }) => id).filter((id) => !left.has(id));
}
