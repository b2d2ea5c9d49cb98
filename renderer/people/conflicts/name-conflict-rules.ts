/**
 * When a name that sounds like one on another matter is a real conflict of sides, and how the matches are put into
 * words.
 */
import type { Doc } from "../../../backend/_generated/dataModel";
import { MOST_PLACES } from "../../../shared/matters/most-places";
import { sideOf } from "../../../shared/matters/party-sides";
import { isUserFacingBackendError } from "../../kit";

export const RESOLUTION_MAX = 2000;

export type ConflictHit = Doc<"conflictChecks">["hits"][number];

/** When the reason was not enough, because a colleague has added somebody meanwhile. */
export const MORE_FOUND = "Somebody else was found since you looked. Please check the list once more.";

/** Whom the backend wants looked at before it goes on; nothing when it failed for another reason. */
export function nameConflictsFromError(error: unknown): ConflictHit[] | undefined {
  if (!isUserFacingBackendError(error) || error.data.code !== "CONFLICT_REVIEW_REQUIRED") return undefined;
  const hits = "hits" in error.data ? error.data.hits : undefined;
  return Array.isArray(hits) ? hits : [];
}

/** Who was found, once for each role of theirs, with the matters on which they have it; clashing sides come first. */
export function foldHits(hits: readonly ConflictHit[], opposing: readonly string[] = [], here?: string) {
  const found = new Map<string, { hit: ConflictHit; isHere: boolean; matters: Set<string> }>();
  for (const hit of hits) {
    const isHere = here !== undefined && hit.matchedMatterId === here;
    const key = [hit.matchedPartyId, hit.matchedRole, hit.isFormer, sidesClash(hit, opposing), isHere].join(" ");
    const entry = found.get(key) ?? { hit, isHere, matters: new Set() };
    if (hit.matchedMatterId) entry.matters.add(hit.matchedMatterId);
    found.set(key, hit.score > entry.hit.score ? { ...entry, hit } : entry);
  }
  const isHarmless = ({ hit }: { hit: ConflictHit }) => Number(sidesClash(hit, opposing) === undefined);
  return [...found.values()]
    .sort((a, b) => isHarmless(a) - isHarmless(b))
    .map(({ hit, isHere, matters }) => ({ hit, isHere, matters: matters.size, matterIds: [...matters] }));
}

type Standing = { isDeleted?: boolean; isFormer?: boolean; notCompared?: number };

/** Where somebody stands, or stood, after the word for their role: on another matter, on several, or on none so far. */
export const placesOf = (matters: number, hit: Standing = {}, other?: string) =>
  hit.notCompared
    ? `people of such names: ${hit.notCompared.toLocaleString("en")}, too many to look up one by one`
    : hit.isFormer && matters === 0
      ? "of the firm in the past"
      : `${mattersOf(matters, hit.isDeleted, other)}${hit.isFormer ? " (taken off since)" : ""}`;

const mattersOf = (matters: number, isDeleted = false, other = "other"): string =>
  matters === 0
    ? `of the firm, ${isDeleted ? "deleted but not erased yet" : "without a matter at present"}`
    : matters === 1
      ? `on an${other === "other" ? "other" : ` ${other}`} matter`
      : `on ${matters}${matters < MOST_PLACES ? "" : " or more"} ${other} matters`;

/** The same of somebody on the matter that is to get another client. */
export const clashHere = ({ isFormer }: ConflictHit): string =>
  isFormer
    ? "This person was on the other side of this very matter. Check whether the firm may act for them."
    : "This person is on the other side of this very matter. Naming them its client is a role conflict, not just a name match.";

const AGAINST_CLIENT =
  "The firm is against this person on another matter. Naming them the client here is a role conflict, not just a name match.";
const WAS_AGAINST_CLIENT =
  "The firm was against this person on another matter, from which they were removed. Check whether it may act for them.";
const WAS_CLIENT = "This person was a client of the firm. Check whether it may act against them.";
const againstOpposing = ({ matchedMatterId, matchedRole, isFormer }: ConflictHit) =>
  isFormer
    ? WAS_CLIENT
    : `This person is ${matchedMatterId ? `the firm's ${matchedRole === "client" ? "client" : "co-counsel"} on another matter` : "a client of the firm"}. Naming them the opposing party here is a role conflict, not just a name match.`;

/** Why a hit is worse than a name that sounds alike; nothing when it is no more than that. */
export function sidesClash(hit: ConflictHit, opposing: readonly string[] = []): string | undefined {
  const isOpposing = hit.isOpponent || opposing.some((name) => plain(name) === plain(hit.matchedQueryName));
  const side = sideOf(hit.matchedRole);
  if (isOpposing) return side === "ours" ? againstOpposing(hit) : undefined;
  if (side !== "opposing") return undefined;
  return hit.isFormer ? WAS_AGAINST_CLIENT : AGAINST_CLIENT;
}

const plain = (name: string) => name.trim().toLowerCase();
