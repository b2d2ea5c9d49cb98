/**
 * The surest duplicates, shown above the case file, to skip or keep one by one or all at once; the rest waits on the
 * review page.
 */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { MAX_ASKED } from "../../../shared/documents/review-queue";
import { isSureDuplicate } from "../../../shared/documents/sure-duplicate";
import { Icon, ofFirstPress, PlainButton, SteadyLabel, WaitingBand, Waits } from "../../kit";
import { duplicateWords } from "./duplicate-rules";
import { percent } from "./review-rules";
import { type Decision, failureOf, useDuplicate } from "./use-duplicate";

/**
 * Both the rows and `restNote` go by this number; if they differed, the note would miscount what
 * is hidden.
 */
const MOST_SHOWN = 4;

/** What the strip of the Files page leaves to the review page. */
export function restNote(high: number, lower: number): string | undefined {
  // Zero or negative when every sure match fits in the strip; the part is then left out.
  const more = high - MOST_SHOWN;
  // With 6 sure and 3 lower matches the note reads “…and 2 more and 3 lower-confidence matches on
  // the Review page.” With 3 and 1 the first part falls away and the second takes over the word
  // “more”: “…and 1 more lower-confidence match on the Review page.”
  const parts = [
    more > 0 && `${more} more`,
    lower > 0 && `${lower} ${more > 0 ? "" : "more "}lower-confidence match${lower === 1 ? "" : "es"}`,
  ].filter((part) => part !== false);
  return parts.length > 0 ? `…and ${parts.join(" and ")} on the Review page.` : undefined;
}

/**
 * `done` ends a run; `cursor` tells the next step where to begin.
 */
type Step = { done: boolean; cursor?: string | null };

export function DuplicateCandidatesStrip({ matterId }: { matterId: Id<"projects"> }) {
  const candidates = useQuery(backend.intake.dedup.listDuplicateCandidates, { matterId });
  const skipStep = useMutation(backend.intake.dedup.resolveAllHighConfidence);
  const keepStep = useMutation(backend.intake.dedup.keepAllPending);
  const { busyId, error, setError, decide } = useDuplicate();
  // Undefined when no bulk run is going on, and a number from 0 upwards during one, so 0 must not
  // be taken for idle.
  const [resolved, setResolved] = useState<number>();
  // Still loading. The two early returns have to stay below the hooks, which React needs to be
  // called in the same order on each render.
  if (!candidates) return null;
  const high = candidates.filter(isSureDuplicate);
  if (high.length === 0) return null;

  /** The backend settles a long list in steps, each beginning where the one before ended. */
  const settleAll = async (options: {
    /**
     * Both bulk actions bring their answers into this shape, so that one loop can add up their
     * counts and follow their cursors.
     */
    step: (cursor: string | undefined) => Promise<Step & { count: number }>;
    steps: number;
    area: string;
    fallback: string;
  }) => {
    // Locks the buttons of the strip before the first call goes out.
    setResolved(0);
    setError(undefined);
    try {
      let cursor: string | undefined;
      // The limit bounds the number of calls even if no answer ever says `done`.
      for (let step = 0; step < options.steps; step++) {
        const answer = await options.step(cursor);
        // Adds to the latest state, because the `resolved` this function closed over is the one
        // from before the run. Steps that settle 30 and then 20 show 30, then 50.
        setResolved((before = 0) => before + answer.count);
        if (answer.done) break;
        // A null cursor becomes undefined, the form in which a step expects to have none.
        cursor = answer.cursor ?? undefined;
      }
    } catch (failure) {
      setError(failureOf(options.area, failure, { matterId }, options.fallback));
    } finally {
      // Runs after success and failure alike; without it a failed run would leave the buttons
      // locked.
      setResolved(undefined);
    }
  };
  const skipAll = () =>
    settleAll({
      steps: 100,
      area: "dedupe-skip-all",
      fallback: "Couldn't skip duplicates — try again.",
      step: async (cursor) => {
        // What is left after taking out the two counts is `done` and `cursor`. Pairs that were
        // kept count as resolved too, since they are settled as well.
        const { skipped, keptBoth, ...step } = await skipStep({ matterId, cursor });
        return { ...step, count: skipped + keptBoth };
      },
    });
  const keepAll = () =>
    settleAll({
      steps: 200,
      area: "dedupe-keep-all",
      fallback: "Couldn't resolve the list — try again.",
      step: async (cursor) => {
        const { kept, ...step } = await keepStep({ matterId, cursor });
        return { ...step, count: kept };
      },
    });

  const isRunning = resolved !== undefined;
  // One match recommended for skipping is enough to enable the button for the whole list.
  const canSkip = high.some(({ skipRecommended }) => skipRecommended);
  // At 0 the number is left out, so the label reads “Working…” until a step has settled something.
  const working = resolved ? `Working — ${resolved} resolved…` : "Working…";
  const note = restNote(high.length, candidates.length - high.length);
  return (
    <WaitingBand
      glyph={<Icon name="layers" />}
      label="Possible duplicates"
      count={<Waits>{candidates.length < MAX_ASKED ? high.length : `${high.length}+`}</Waits>}
      actions={
        <>
          <PlainButton
            size="sm"
            disabled={isRunning || busyId !== undefined}
            data-tip="Keep every listed file — clears the whole list, deletes nothing"
            onClick={keepAll}
          >
            Keep all
          </PlainButton>
          <PlainButton
            size="sm"
            look="soft"
            disabled={isRunning || busyId !== undefined || !canSkip}
            data-tip={
              canSkip
                ? "Keep the originals; set every listed copy aside"
                : "No exact copies left — only revision-style matches remain"
            }
            onClick={skipAll}
          >
            <SteadyLabel show={isRunning ? working : "Skip all duplicates"} labels={["Skip all duplicates", working]} />
          </PlainButton>
        </>
      }
    >
      <ul className="divide-y divide-line pr-4 pl-13">
        {high.slice(0, MOST_SHOWN).map((candidate) => {
          const { relationshipId, type, confidence, skipRecommended } = candidate;
          // A bulk run holds all rows, a single decision only its own; the two bulk buttons, in
          // contrast, wait for either.
          const isHeld = isRunning || busyId === relationshipId;
          const settle = (decision: Decision) => ofFirstPress(() => void decide(relationshipId, decision));
          return (
            <li key={relationshipId} className="flex flex-wrap items-center gap-x-4 gap-y-1 py-2">
              <p className="min-w-0 flex-[1_1_18rem] text-ui wrap-anywhere">
                “<bdi>{candidate.document.filename}</bdi>” {duplicateWords(type)} “
                <bdi>{candidate.target.filename}</bdi>”
                <span className="text-muted">
                  {" "}
                  · {percent(confidence)} match{skipRecommended ? " · skip recommended" : ""}
                </span>
              </p>
              <span className="ml-auto flex flex-none gap-1.5">
                <PlainButton size="sm" disabled={isHeld} onClick={settle("dismiss")}>
                  Dismiss
                </PlainButton>
                <PlainButton size="sm" disabled={isHeld} onClick={settle("keep_both")}>
                  Keep both
                </PlainButton>
                <PlainButton
                  size="sm"
                  look="soft"
                  disabled={isHeld}
                  data-tip="Keep the original; set this copy aside"
                  onClick={settle("skip")}
                >
                  Skip duplicate
                </PlainButton>
              </span>
            </li>
          );
        })}
      </ul>
      {error && (
        <p role="alert" className="pr-4 pl-13 text-ui text-danger">
          {error}
        </p>
      )}
      {note && <p className="pr-4 pb-1.5 pl-13 text-small text-muted">{note}</p>}
    </WaitingBand>
  );
}
