/*
 * Draws the conflict hits of a new matter and the field that says how they were settled. The
 * flow's client name and opposing names decide for each hit whether the roles clash, and the typed
 * text goes straight back into the flow, so no state is kept here. Without hits the list is left
 * out, but the field stays.
 */
import { Stamp, TextAreaField } from "../../kit";
import { type ConflictHit, RESOLUTION_MAX, roleConflictOf, roleLabel } from "./rules";
import type { NewMatter } from "./use-new-matter";

/** Who on the firm's other matters has a name like one of this matter's, and how that is settled. */
export const ConflictReview = ({ flow, hits }: { flow: NewMatter; hits: readonly ConflictHit[] }) => (
  <>
    {hits.length > 0 && (
      <ul className="overflow-clip rounded-card border border-line">
        {hits.map((hit, place) => (
          <ConflictRow
            // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change places
            key={place}
            hit={hit}
            conflict={roleConflictOf(hit, flow.clientName, flow.opposing)}
          />
        ))}
      </ul>
    )}
    <TextAreaField
      label="Resolution"
      data-first-focus=""
      maxLength={RESOLUTION_MAX}
      placeholder="How is this resolved? e.g. Prior matter closed in 2023, no substantial relationship; cleared by Dana Whitlock."
      hint="Recorded to the matter's conflict-check audit trail."
      value={flow.resolution}
      onChange={flow.setResolution}
    />
  </>
);

/**
 * `conflict` is the sentence to show, or undefined; it alone switches on the red edge, the stamp
 * and the red text. A hit without a matter id is worded as somebody of the firm. The score is a
 * fraction shown as a whole percentage: 0.756 becomes 76%.
 */
const ConflictRow = ({ hit, conflict }: { hit: ConflictHit; conflict: string | undefined }) => (
  <li
    className={`relative border-t border-line px-4 py-2.5 first:border-t-0 ${
      conflict ? "before:absolute before:inset-y-0 before:left-0 before:w-[3px] before:bg-danger" : ""
    }`}
  >
    <div className="flex items-start gap-3">
      <p className="min-w-0 flex-1 wrap-anywhere text-soft">
        <strong className="font-semibold text-ink">{hit.matchedPartyName}</strong> — {roleLabel(hit.matchedRole)}{" "}
        {hit.matchedMatterId ? "on another matter" : "of the firm, without a matter yet"}
      </p>
      {conflict && <Stamp tone="red">Role conflict</Stamp>}
    </div>
    {conflict && <p className="text-ui text-danger">{conflict}</p>}
    <p className="text-small wrap-anywhere text-muted">
      matches “{hit.matchedQueryName}” ({Math.round(hit.score * 100)}% {hit.matchType})
    </p>
  </li>
);
