/** The lines of a matter's connections: a pool, a heading with its action, and what can be done with a related matter. */
import { useMutation } from "convex/react";
import type { ReactNode } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { guardAction, PrimaryButton, SecondaryButton, Stamp } from "../../kit";
import { useSay } from "../../platform/firm";
import type { MatterPool, RelatedRow } from "./related-rows";

type MatterId = Id<"projects">;

/**
 * The lead takes the free width and asks for 16rem; where that doesn't fit beside the actions,
 * they wrap onto the next line.
 */
export const Line = ({ lead, children }: { lead: ReactNode; children?: ReactNode }) => (
  <div className="flex min-h-11 flex-wrap items-center gap-x-4 gap-y-1 border-b border-line py-2 pr-4 pl-10.5 last:border-b-0 text-ui text-soft">
    <p className="min-w-0 flex-[1_1_16rem] wrap-anywhere">{lead}</p>
    {children}
  </div>
);

/**
 * Describes a pool and leaves its buttons to the caller, as children. Two flags work separately:
 * corpusActive alone decides which sentence about the files is shown, while conflictReviewed is
 * mentioned only for a pool that spans clients.
 */
export function PoolLine({ pool, children }: { pool: MatterPool; children: ReactNode }) {
  const say = useSay();
  // The number shown is one higher than the length of members, so two members are counted as three
  // matters.
  const { crossClient, conflictReviewed, corpusActive, members } = pool;
  return (
    <div className="flex min-h-12 flex-wrap items-center gap-x-2 gap-y-1 border-b border-line py-2 pr-4 pl-10.5 last:border-b-0 text-ui text-soft">
      <strong dir="auto" className="min-w-0 font-semibold text-ink wrap-anywhere">
        {pool.name}
      </strong>
      <Stamp>pool</Stamp>
      {crossClient && (
        <span data-tip={say("Spans clients — covered by a pool-level conflict review")} className="inline-flex">
          <Stamp tone="gold">cross-client</Stamp>
        </span>
      )}
      <span className="text-muted">
        {counted(members.length + 1, "matter")}
        {crossClient && conflictReviewed && " · conflicts reviewed"}
      </span>
      <span className="ml-auto flex flex-wrap items-center gap-2 text-muted">
        {corpusActive
          ? "Every matter in this pool can consult the others’ files."
          : "Corpus blocked — this pool needs a conflict review."}
        {children}
      </span>
    </div>
  );
}

/**
 * Offers what fits the way two matters are connected: pooling when they are apart, leaving when
 * they share a pool, and otherwise reviewing or unlinking their association. The early returns
 * narrow the type step by step, so a new kind of connection needs its own branch before the last
 * one, which reads associationId.
 */
export function RowActions(props: {
  matterId: MatterId;
  connection: RelatedRow["connection"];
  /**
   * Pooling is handed to the parent and sends no request here, so it does not pass through change.
   */
  onPool: () => void;
  /** Why the last change didn't go through; nothing when another one begins. */
  onProblem: (problem?: string) => void;
}) {
  const { matterId, connection } = props;
  const leave = useMutation(backend.matterPools.removeMatter);
  const review = useMutation(backend.matterAssociations.acknowledgeConflict);
  const unlink = useMutation(backend.matterAssociations.unlink);
  // Returns a click handler and sends nothing itself: it is called while rendering, and the
  // request runs only at the click. The action's name goes along as an id, since all three
  // requests share one area in reports.
  const change = (action: string, request: () => Promise<unknown>) => () =>
    void guardAction(request, {
      area: "related-matters",
      ids: { action, matterId },
      onStart: props.onProblem,
      onError: props.onProblem,
    });
  if (connection.kind === "apart") {
    return (
      <PrimaryButton size="xs" onClick={props.onPool}>
        Pool
      </PrimaryButton>
    );
  }
  if (connection.kind === "pool") {
    const { poolId } = connection;
    // Both ids are needed, because the pool goes on existing for its other matters and only this
    // one is taken out.
    return (
      <SecondaryButton size="xs" onClick={change("removeFromPool", () => leave({ poolId, matterId }))}>
        Leave
      </SecondaryButton>
    );
  }
  // Unlinking is offered whether or not a review is due. "Mark reviewed" comes before it, as the
  // primary button, only while needsReview holds.
  const { associationId, needsReview } = connection;
  return (
    <>
      {needsReview && (
        <PrimaryButton size="xs" onClick={change("ackConflict", () => review({ associationId }))}>
          Mark reviewed
        </PrimaryButton>
      )}
      <SecondaryButton size="xs" onClick={change("unlink", () => unlink({ associationId }))}>
        Unlink
      </SecondaryButton>
    </>
  );
}
