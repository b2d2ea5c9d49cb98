import type { Doc } from "../../../backend/_generated/dataModel";
import { isUserFacingBackendError, reveal, Stamp, TextAreaField } from "../../kit";

const RESOLUTION_MAX = 2000;

export type ConflictHit = Doc<"conflictChecks">["hits"][number];

/** Whom the backend wants looked at before it goes on; nothing when it failed for another reason. */
export function nameConflictsFromError(error: unknown): ConflictHit[] | undefined {
  if (!isUserFacingBackendError(error) || error.data.code !== "CONFLICT_REVIEW_REQUIRED") return undefined;
  const hits = "hits" in error.data ? error.data.hits : undefined;
  return Array.isArray(hits) ? hits : [];
}

/** Who was found, once for each role of theirs, with the matters on which they have it. */
export function foldHits(hits: readonly ConflictHit[], opposing: readonly string[] = []) {
  const found = new Map<string, { hit: ConflictHit; matters: Set<string> }>();
  for (const hit of hits) {
    const key = [hit.matchedPartyId, hit.matchedRole, sidesClash(hit, opposing)].join(" ");
    const entry = found.get(key) ?? { hit, matters: new Set() };
    if (hit.matchedMatterId) entry.matters.add(hit.matchedMatterId);
    found.set(key, hit.score > entry.hit.score ? { ...entry, hit } : entry);
  }
  return [...found.values()].map(({ hit, matters }) => ({ hit, matters: matters.size }));
}

/** Where somebody stands: on another matter, on several, or on none so far. */
export const placesOf = (matters: number, other = "other"): string =>
  matters === 0
    ? "of the firm, without a matter yet"
    : matters === 1
      ? `on an${other === "other" ? "other" : ` ${other}`} matter`
      : `on ${matters} ${other} matters`;

/** Who on the firm's other matters has a name like one of this matter's, and how that is settled. */
export const NameConflicts = (props: {
  hits: readonly ConflictHit[];
  /** Those whom the matter is against; every other name that was looked for is the client's. */
  opposing?: readonly string[];
  resolution: string;
  onResolution: (resolution: string) => void;
}) => (
  <>
    {props.hits.length > 0 && (
      <ul ref={reveal} className="overflow-clip rounded-card border border-line">
        {foldHits(props.hits, props.opposing).map(({ hit, matters }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change places
          <ConflictRow key={place} hit={hit} matters={matters} conflict={sidesClash(hit, props.opposing)} />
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
  matters,
  conflict,
}: {
  hit: ConflictHit;
  matters: number;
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
        {hit.matchedRole.replaceAll("_", " ")} {placesOf(matters)}
      </p>
      {conflict && <Stamp tone="red">Role conflict</Stamp>}
    </div>
    {conflict && <p className="text-ui text-danger">{conflict}</p>}
    <p className="text-small wrap-anywhere text-muted">
      matches “{hit.matchedQueryName}” ({Math.round(hit.score * 100)}% {hit.matchType})
    </p>
  </li>
);

/** Roles in which somebody stands against the firm on a matter, and with it. */
const ADVERSE = ["opposing_party", "opposing_counsel"];
const FRIENDLY = ["client", "co_counsel"];
const AGAINST_CLIENT =
  "The firm is against this person on another matter. Naming them the client here is a role conflict, not just a name match.";
const AGAINST_OPPOSING =
  "This person is the firm's client on another matter. Naming them the opposing party here is a role conflict, not just a name match.";

/** Why a hit is worse than a name that sounds alike; nothing when it is no more than that. */
export function sidesClash(hit: ConflictHit, opposing: readonly string[] = []): string | undefined {
  const isOpposing = opposing.some((name) => plain(name) === plain(hit.matchedQueryName));
  if (isOpposing) return FRIENDLY.includes(hit.matchedRole) ? AGAINST_OPPOSING : undefined;
  return ADVERSE.includes(hit.matchedRole) ? AGAINST_CLIENT : undefined;
}

const plain = (name: string) => name.trim().toLowerCase();
