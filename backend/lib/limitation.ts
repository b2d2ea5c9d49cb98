import { isComputedState } from "../../shared/legal/limitation";
import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";

/** Florida halved the period for negligence for everything that happened from this day on. */
const SHORTER_SINCE = "2023-03-24";

const CAVEAT =
  "Computed from the incident date with Florida's general period. Verify it against the statute before relying on it.";

/** When the claim runs out, for the kinds of matter that have one computed. */
export function limitationDate(
  { matterType, jurisdiction }: Pick<Doc<"projects">, "matterType" | "jurisdiction">,
  incidentDate: string,
): string | undefined {
  if (!isComputedState(jurisdiction)) return undefined;
  const years =
    matterType === "criminal" ? 3 : matterType === "pi" ? (incidentDate >= SHORTER_SINCE ? 2 : 4) : undefined;
  if (!years || !isDay(incidentDate)) return undefined;
  const date = new Date(`${incidentDate}T00:00:00Z`);
  const month = date.getUTCMonth();
  date.setUTCFullYear(date.getUTCFullYear() + years);
  // 29 February has no counterpart in most years; the earlier day is the safe one.
  if (date.getUTCMonth() !== month) date.setUTCDate(0);
  return date.toISOString().slice(0, 10);
}

export function isDay(text: string): boolean {
  return /^\d{4}-\d\d-\d\d$/.test(text) && new Date(`${text}T00:00:00Z`).toJSON()?.slice(0, 10) === text;
}

/** Puts the limitation date on the calendar for somebody to confirm, in place of the last one that nobody has confirmed. */
export async function renewLimitation(ctx: MutationCtx, matter: Doc<"projects">, incidentDate: string | undefined) {
  const events = await ctx.db
    .query("matterCalendarEvents")
    .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
    .collect();
  for (const event of events) {
    // The assistant proposes such dates too, from what the papers say: they stay until somebody decides on them.
    const isComputed = event.eventType === "statute_of_limitations" && event.caveat === CAVEAT;
    if (isComputed && !event.confirmedAt) await ctx.db.delete(event._id);
  }
  const date = incidentDate && limitationDate(matter, incidentDate);
  if (!date) return;
  await ctx.db.insert("matterCalendarEvents", {
    organizationId: matter.organizationId,
    matterId: matter._id,
    title: "Statute of limitations",
    eventType: "statute_of_limitations",
    startAt: Date.parse(`${date}T00:00:00Z`),
    source: "ai_generated",
    caveat: CAVEAT,
  });
}
