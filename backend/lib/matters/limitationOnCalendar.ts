/** The limitation date on a matter's calendar: computed from the incident, and closed when the matter needs none. */
import { isDay } from "../../../shared/is-day";
import { limitationDate } from "../../../shared/legal/limitation";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { addEvent, closeEvent, removeEvent } from "./calendarEvents";

const CAVEAT =
  "Computed from the incident date with Florida's general period. Verify it against the statute before relying on it.";

/** Puts the limitation date on the calendar for somebody to confirm, in place of the last one that nobody has confirmed. */
export async function renewLimitation(ctx: MutationCtx, matter: Doc<"projects">, incidentDate: string | undefined) {
  const events = await ctx.db
    .query("matterCalendarEvents")
    .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
    .collect();
  // The assistant proposes such dates too, from what the papers say: they stay until somebody decides on them.
  const computed = events.filter((event) => event.eventType === "statute_of_limitations" && event.caveat === CAVEAT);
  const isDecided = ({ confirmedAt, closed }: Doc<"matterCalendarEvents">) => Boolean(confirmedAt || closed);
  for (const event of computed) if (!isDecided(event)) await removeEvent(ctx, event);
  const date = incidentDate && isDay(incidentDate) && limitationDate(matter, incidentDate);
  if (!date) return;
  const startAt = Date.parse(`${date}T00:00:00Z`);
  if (computed.some((event) => isDecided(event) && event.startAt === startAt)) return;
  // From now on the clock runs, whatever was waived before.
  if (matter.solWaived) await ctx.db.patch(matter._id, { solWaived: undefined });
  await addEvent(ctx, {
    organizationId: matter.organizationId,
    matterId: matter._id,
    title: "Statute of limitations",
    eventType: "statute_of_limitations",
    startAt,
    source: "ai_generated",
    caveat: CAVEAT,
  });
}

/** "Not needed" closes the limitation dates that are open, and taking it back opens them again. */
export async function waiveLimitation(ctx: MutationCtx, matterId: Id<"projects">, isWaived: boolean): Promise<void> {
  const events = await ctx.db
    .query("matterCalendarEvents")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .collect();
  const [from, to] = isWaived ? ([undefined, "dismissed"] as const) : (["dismissed", undefined] as const);
  for (const event of events) {
    if (event.eventType === "statute_of_limitations" && event.closed === from) await closeEvent(ctx, event, to);
  }
}
