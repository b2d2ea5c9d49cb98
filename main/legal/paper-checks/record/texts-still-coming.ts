/** Checks against the matter's documents say nothing final while the texts of some are still on their way. */
import type { ReviewHit } from "../../../../bridge/records";
import type { UnitKind, Unread } from "../types";

const WAITING = {
  quote_check_waits:
    "Some of its quotations stand in no document whose text is here, but the texts of others are still arriving. Leave those quotations as they are, and tell the user that they are compared once all texts are here.",
  absence_check_waits:
    "It says that a record is missing, but the texts of some documents are still arriving, and it may be in one of them. Tell the user that this is searched once all texts are here.",
};

export const isWaiting = ({ pattern }: Pick<ReviewHit, "pattern">): boolean => Object.hasOwn(WAITING, pattern);

export const waitingHit = (pattern: keyof typeof WAITING, unitKind: UnitKind, unit = 0): ReviewHit => ({
  pattern,
  match: "waits for texts",
  unit,
  unitKind,
  snippet: WAITING[pattern],
});

/** Asks which texts are missing only where it matters: in a large matter the answer takes a while. */
export async function checkWholeRecord(
  check: (unread: Unread) => Promise<ReviewHit[]>,
  findUnread: () => Promise<readonly string[]>,
): Promise<ReviewHit[]> {
  const hits = await check("perhaps");
  if (!hits.some(isWaiting)) return hits;
  // Without a connection nobody knows what else there is.
  const unread = await findUnread().catch(() => undefined);
  return unread ? check(unread.length) : hits;
}
