/** A matter's dates and deadlines: entering, confirming and removing them. A removal can be undone for an hour. */
import { v } from "convex/values";
import { isDay } from "../shared/is-day";
import { isComputedState, isComputedType } from "../shared/legal/limitation";
import { cutText } from "../shared/text/cut-text";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { internalMutation, query } from "./_generated/server";
import { findRecord, requireRecord, requireUser } from "./access";
import { invalid, notFound } from "./lib/errors";
import { addEvent, addEvents, newestDates, removeEvent } from "./lib/matters/calendarEvents";
import { renewLimitation } from "./lib/matters/limitationOnCalendar";
import { logFacts } from "./lib/matters/matterFactsLog";
import { mutation } from "./lib/mutation";
import { audit } from "./lib/writeAudit";
import { eventType, maybeText } from "./schema/fields";

/**
 * The two ways in treat a long title differently: `create` cuts it to this length, while
 * `proposeFromAgent` refuses the whole batch. The refusal text there spells out the number 200, so
 * it has to change together with this value.
 */
const MAX_TITLE_LENGTH = 200;
const MAX_PROPOSED = 25;
/**
 * One hour, 3,600,000 ms. `restore` never looks at the clock: a removed date can come back for as
 * long as its row exists, and `forget` deletes that row after this delay.
 */
const RESTORABLE_MS = 60 * 60_000;

export const list = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    // The id is taken as a plain string, and a matter that `findRecord` does not give back reads
    // as an empty calendar rather than an error.
    const matter = await findRecord(ctx, "read", "projects", matterId);
    return matter ? newestDates(ctx, matter._id) : [];
  },
});

export const create = mutation({
  args: {
    matterId: v.id("projects"),
    title: v.string(),
    eventType,
    startAt: v.number(),
    source: v.literal("user_entered"),
    description: maybeText,
  },
  handler: async (ctx, { title, description, ...event }) => {
    // The firm is read from the matter and not from the arguments, so the caller cannot file a
    // date under another firm.
    const { organizationId } = await requireRecord(ctx, "write", event.matterId);
    const user = await requireUser(ctx);
    if (!title.trim()) invalid("The event needs a title.");
    // `v.number()` also lets NaN and Infinity through, which are no points in time.
    if (!Number.isFinite(event.startAt)) invalid("The event needs a date.");
    const entered = cutText(title.trim(), MAX_TITLE_LENGTH);
    await addEvent(ctx, {
      ...event,
      organizationId,
      title: entered,
      description: description?.trim() || undefined,
      createdBy: user._id,
    });
    await audit(ctx, { action: "matter.date_add", matterId: event.matterId, metadata: { title: entered } });
  },
});

/**
 * Dates the assistant found. They stand on the calendar as unconfirmed until somebody of the firm has checked them. The
 * same title on the same day is the same date, whoever entered it.
 */
export const proposeFromAgent = mutation({
  args: {
    matterId: v.id("projects"),
    events: v.array(
      v.object({
        title: v.string(),
        eventType,
        date: v.string(),
        endDate: maybeText,
        ruleReference: maybeText,
        caveat: maybeText,
      }),
    ),
  },
  // What is wrong with the proposals comes back as `error` and is not thrown, so the assistant can
  // read it and try again. All checks run before the first write: one bad event among ten means
  // that none is added.
  handler: async (ctx, { matterId, events }): Promise<Proposed | { error: string }> => {
    // The firm's people are told by e-mail that Tolvo has found them: an outsider's computer has no say in it.
    const { organizationId } = await requireRecord(ctx, "write", matterId);
    const user = await requireUser(ctx);
    if (events.length === 0 || events.length > MAX_PROPOSED)
      return { error: `Propose 1 to ${MAX_PROPOSED} events at once.` };
    for (const { title, date, endDate } of events) {
      if (!title.trim() || title.length > MAX_TITLE_LENGTH)
        return { error: "Each event needs a title of 1 to 200 characters." };
      // Compared with undefined and not tested for truth, so that an empty string which `isDay`
      // rejects still counts as a wrong day.
      const wrong = [date, endDate].find((day) => day !== undefined && !isDay(day));
      if (wrong !== undefined)
        return { error: `There is no day "${wrong}". Nothing was added: give days that exist, as YYYY-MM-DD.` };
      // Days written as YYYY-MM-DD sort as text in calendar order, so no parsing is needed. An end
      // on the first day itself passes.
      if (endDate && endDate < date) return { error: `"${title}" ends before it begins.` };
    }
    // Each day becomes midnight UTC, so equal days give equal numbers: "2025-03-01" is
    // 1740787200000. The comparisons below rest on that. `confirmedAt` is not set, which leaves
    // the dates unconfirmed.
    const found = events.map(({ date, endDate, title, ...event }) => ({
      ...event,
      organizationId,
      matterId,
      title: title.trim(),
      startAt: Date.parse(`${date}T00:00:00Z`),
      endAt: endDate ? Date.parse(`${endDate}T00:00:00Z`) : undefined,
      source: "ai_generated" as const,
      createdBy: user._id,
    }));
    const days = new Set(found.map(({ startAt }) => startAt));
    const standing = (await newestDates(ctx, matterId)).filter(({ startAt }) => days.has(startAt));
    const taken = new Set(standing.map(dateKey));
    // Two filters in one: the Map drops repeats within the batch, and `taken` drops what already
    // stands on the calendar. Of "Hearing" and " hearing " on one day, the later entry's fields
    // are kept, at the place of the first.
    const added = [...new Map(found.map((event) => [dateKey(event), event])).values()].filter(
      (event) => !taken.has(dateKey(event)),
    );
    await addEvents(ctx, matterId, added);
    // Lists whatever stood on those days, also under other titles, since `dateKey` cannot see that
    // two wordings mean the same date.
    const onCalendar = standing.map(({ title, startAt }) => ({
      title,
      date: new Date(startAt).toISOString().slice(0, 10),
    }));
    return { created: added.length, ...(onCalendar.length > 0 && { onCalendar }) };
  },
});

/** `onCalendar` are the dates that stood on the same days before, perhaps the same ones in other words. */
type Proposed = { created: number; onCalendar?: { title: string; date: string }[] };

/**
 * Case and spacing do not count: "Filing  Deadline" on 1 March 2025 gives "1740787200000 filing
 * deadline".
 */
const dateKey = ({ title, startAt }: { title: string; startAt: number }): string =>
  `${startAt} ${title.trim().replace(/\s+/g, " ").toLowerCase()}`;

export const confirm = mutation({
  args: { eventId: v.id("matterCalendarEvents") },
  handler: async (ctx, { eventId }) => {
    const { confirmedAt, matterId, title } = await requireRecord(ctx, "write", eventId);
    // Confirming twice keeps the first time and writes no second audit entry.
    if (confirmedAt) return;
    await ctx.db.patch(eventId, { confirmedAt: Date.now() });
    await audit(ctx, { action: "matter.date_confirm", matterId, metadata: { title } });
  },
});

/** Takes the date off the calendar and answers under which id `restore` brings it back for a while. */
export const remove = mutation({
  args: { eventId: v.id("matterCalendarEvents") },
  handler: async (ctx, { eventId }): Promise<Id<"removedCalendarEvents"> | null> => {
    // Asked before the access check, so that removing a date that is already gone answers null.
    if (!(await ctx.db.get(eventId))) return null;
    const stored = await requireRecord(ctx, "write", eventId);
    await removeEvent(ctx, stored);
    // Convex sets these two fields itself on insert. The copy goes without them, so the date's old
    // calendar id is not kept.
    const { _id, _creationTime, ...event } = stored;
    const removedId = await ctx.db.insert("removedCalendarEvents", event);
    await ctx.scheduler.runAfter(RESTORABLE_MS, internal.matterCalendarEvents.forget, { removedId });
    await audit(ctx, { action: "matter.date_remove", matterId: event.matterId, metadata: { title: event.title } });
    return removedId;
  },
});

export const restore = mutation({
  args: { removedId: v.id("removedCalendarEvents") },
  handler: async (ctx, { removedId }) => {
    if (!(await ctx.db.get(removedId))) notFound("This date was removed too long ago. Add it again.");
    // The stored copy carries its `matterId` and its other fields, so a date that was confirmed
    // before its removal goes back with `confirmedAt`.
    const { _id, _creationTime, ...event } = await requireRecord(ctx, "write", removedId);
    // Deleting the copy and adding the event happen in one transaction. A second call finds no
    // copy and cannot add the date twice.
    await ctx.db.delete(_id);
    await addEvent(ctx, event);
    await audit(ctx, { action: "matter.date_restore", matterId: event.matterId, metadata: { title: event.title } });
  },
});

export const forget = internalMutation({
  args: { removedId: v.id("removedCalendarEvents") },
  handler: async (ctx, { removedId }) => {
    // The timer runs even after a `restore`, which has already deleted the row, and deleting a
    // missing row would throw.
    if (await ctx.db.get(removedId)) await ctx.db.delete(removedId);
  },
});

export const seedSol = mutation({
  args: { matterId: v.id("projects"), incidentDate: v.string() },
  handler: async (ctx, { matterId, incidentDate }) => {
    // This first read only finds out which day is known. With none, or the same one, "write" is
    // enough; going from "2024-01-10" to "2024-02-10" needs "matterAdmin".
    const { incidentDate: known } = await requireRecord(ctx, "write", matterId);
    // The team enters what is missing. Another day moves the limitation date, which is for those who run the matter.
    const matter = await requireRecord(ctx, known && known !== incidentDate ? "matterAdmin" : "write", matterId);
    if (!isDay(incidentDate)) invalid("The incident date is not a date.");
    if (!isComputedType(matter.matterType)) {
      invalid("A limitation date is computed for personal injury and criminal matters only.");
    }
    if (!isComputedState(matter.jurisdiction)) {
      invalid("A limitation date is computed for Florida only. Add the deadline to the calendar yourself.");
    }
    // `matter` was read before this patch and still holds the former incident date. The two calls
    // below therefore get the new day separately.
    await ctx.db.patch(matterId, { incidentDate, updatedAt: Date.now() });
    await logFacts(ctx, matter, { incidentDate });
    await renewLimitation(ctx, matter, incidentDate);
  },
});
