import { reveal, Stamp, TextAreaField } from "../../kit";
import { MattersOfHit } from "./matters-of-hit";
import { type ConflictHit, clashHere, foldHits, placesOf, RESOLUTION_MAX, sidesClash } from "./name-conflict-rules";

/** Who on the firm's other matters has a name like one of this matter's, and how that is settled. */
export const NameConflicts = (props: {
  hits: readonly ConflictHit[];
  /** Those whom the matter is against; every other name that was looked for is the client's. */
  opposing?: readonly string[];
  /** The matter that gets another client: who stands on it stands on no other one. */
  matterId?: string | undefined;
  resolution: string;
  onResolution: (resolution: string) => void;
}) => (
  <>
    {props.hits.length > 0 && (
      <ul ref={reveal} className="overflow-clip rounded-card border border-line">
        {foldHits(props.hits, props.opposing, props.matterId).map((found, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change places
          <ConflictRow key={place} {...found} conflict={sidesClash(found.hit, props.opposing)} />
        ))}
      </ul>
    )}
    <TextAreaField
      label="Resolution"
      data-first-focus=""
      maxLength={RESOLUTION_MAX}
      placeholder="How is this resolved? e.g. Prior matter closed in 2023, no substantial relationship; cleared by Dana Whitlock."
      hint="Recorded to the matter's conflict-check audit trail."
      value={props.resolution}
      onChange={props.onResolution}
    />
  </>
);

const ConflictRow = ({
  hit,
  isHere,
  matters,
  matterIds,
  conflict,
}: {
  hit: ConflictHit;
  isHere: boolean;
  matters: number;
  matterIds: readonly string[];
  conflict: string | undefined;
}) => (
  <li
    className={`relative border-t border-line px-4 py-2.5 first:border-t-0 ${
      conflict ? "before:absolute before:inset-y-0 before:left-0 before:w-[3px] before:bg-danger" : ""
    }`}
  >
    <div className="flex flex-wrap items-start gap-x-3">
      <p className="min-w-0 flex-[1_1_14rem] wrap-anywhere text-soft">
        <strong className="font-semibold text-ink">{hit.matchedPartyName}</strong> —{" "}
        {hit.matchedRole.replaceAll("_", " ")}{" "}
        {isHere ? `on this very matter${hit.isFormer ? " (taken off since)" : ""}` : placesOf(matters, hit)}
      </p>
      {conflict && <Stamp tone="red">Role conflict</Stamp>}
    </div>
    {!isHere && <MattersOfHit matterIds={matterIds} />}
    {conflict && <p className="text-ui text-danger">{isHere && !hit.isOpponent ? clashHere(hit) : conflict}</p>}
    <p className="text-small wrap-anywhere text-muted">
      matches “{hit.matchedQueryName}” ({Math.round(hit.score * 100)}% {hit.matchType})
    </p>
  </li>
);
