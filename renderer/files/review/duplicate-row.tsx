/*
 * Shows one pair of similar files with the facts about their likeness and, for those who may
 * decide, three ways to settle it. The wording comes from `duplicate-rules`, while `useDuplicate`
 * carries out the decision and gives back the busy state and the error that the row displays.
 */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { ofFirstPress, PlainButton } from "../../kit";
import type { OpenDocument } from "../../platform/matter/open-document";
import { DocName } from "./doc-name";
import { duplicateFacts, versionFacts } from "./duplicate-rules";
import { type Decision, useDuplicate } from "./use-duplicate";

/**
 * Derived from what the backend query returns, so a change of its result shows up here as a type
 * error. The import is for types only and leaves nothing at run time.
 */
export type DuplicateCandidate = FunctionReturnType<typeof backend.intake.dedup.listDuplicateCandidates>[number];

/** Two files that look alike, and what becomes of them. */
export function DuplicateRow(props: { d: DuplicateCandidate; canDecide: boolean; onOpenDocument: OpenDocument }) {
  const { d, onOpenDocument } = props;
  const { busyId, error, decide } = useDuplicate();
  // Each row calls the hook for itself and has one pair to settle, so a busy id of whatever value
  // disables its three buttons.
  const isBusy = busyId !== undefined;
  // Returns a click handler and decides nothing until it is pressed; `void` drops the promise,
  // since failures are shown through `error`.
  const settle = (decision: Decision) => ofFirstPress(() => void decide(d.relationshipId, decision));
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-2 px-4 py-2.5">
      <div className="min-w-0 flex-[1_1_20rem]">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-0.5">
          <DocName id={d.document.id} name={d.document.filename} onOpenDocument={onOpenDocument} />
          <span className="text-muted">≈</span>
          <DocName id={d.target.id} name={d.target.filename} onOpenDocument={onOpenDocument} />
        </div>
        <p className="text-small text-muted">{duplicateFacts(d)}</p>
        {d.type === "version_of" && <p className="text-small text-soft wrap-anywhere">{versionFacts(d)}</p>}
        {error && (
          <p role="alert" className="text-small text-danger">
            {error}
          </p>
        )}
      </div>
      {props.canDecide && (
        <div className="ml-auto flex flex-none items-center gap-2">
          <PlainButton size="sm" disabled={isBusy} onClick={settle("keep_both")}>
            Keep both
          </PlainButton>
          <PlainButton size="sm" disabled={isBusy} onClick={settle("dismiss")}>
            Not a duplicate
          </PlainButton>
          <PlainButton size="sm" look="soft" disabled={isBusy} onClick={settle("skip")}>
            Skip
          </PlainButton>
        </div>
      )}
    </div>
  );
}
