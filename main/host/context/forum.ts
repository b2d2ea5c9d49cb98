/** Where a matter is heard, as its record and the court index tell it. */
import type { CourtIndexEntry } from "../../../shared/legal/courts/court";
import { courtIndexEntry, isStateCode } from "../../../shared/legal/courts/court-index";
import { courtNameFor } from "../../../shared/legal/courts/forums";
import { courtIdFor } from "../../../shared/legal/courts/identify-court";

export type Forum = {
  court?: string;
  /** One of the many courts that `court` stands for: "Florida trial courts" can't head a paper. */
  captionCourt?: string;
  jurisdiction?: string;
  caseNumber?: string;
  venue?: string;
};
type ForumFields = Forum & { courtSystem?: string };

export function matterForum(matter: ForumFields | undefined, index?: readonly CourtIndexEntry[]): Forum | undefined {
  const typed = trimmedOrNone(matter?.court);
  const id = courtOf(matter, index);
  const court = (id && courtIndexEntry(id, index)?.court) || typed;
  const named = courtNameFor(typed);
  const forum = {
    court,
    captionCourt: named === id || court?.toLowerCase().includes(named.toLowerCase()) ? undefined : named,
    jurisdiction: trimmedOrNone(matter?.jurisdiction),
    caseNumber: trimmedOrNone(matter?.caseNumber),
    venue: trimmedOrNone(matter?.venue),
  };
  return Object.values(forum).some(Boolean) ? forum : undefined;
}

/** The state whose bar number a paper for the matter's court carries; none when the court spans states. */
export function matterCourtBarState(
  matter: ForumFields | undefined,
  index?: readonly CourtIndexEntry[],
): string | undefined {
  const id = courtOf(matter, index);
  return id && barStateOf(id);
}

export function barStateOf(courtId: string): string | undefined {
  const [, jurisdiction = "", rest = ""] = /^([a-z]{2})-(.*)$/.exec(courtId) ?? [];
  if (jurisdiction !== "us") return jurisdiction || undefined;
  const state = /^(?:district|bankruptcy)-([a-z]{2})[a-z]*$/.exec(rest)?.[1] ?? "";
  return isStateCode(state) ? state : undefined;
}

function courtOf(matter: ForumFields | undefined, index?: readonly CourtIndexEntry[]): string | undefined {
  const court = trimmedOrNone(matter?.court);
  const { courtSystem, jurisdiction } = matter ?? {};
  return court && courtIdFor({ court, courtSystem, jurisdiction }, index);
}

export const trimmedOrNone = (value: string | null | undefined): string | undefined => value?.trim() || undefined;
