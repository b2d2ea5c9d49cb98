/** The assistant's tool that proposes deadlines and hearings for a matter's calendar; the attorney confirms each. */
import { z } from "zod";
import { DAY_FORM, isDay } from "../../../shared/is-day";
import { whyClosed } from "../../../shared/legal/closed-days";
import { EVENT_TYPES } from "../../../shared/record-words";
import type { ReportCaught } from "../../../shared/reports";
import { buildTool } from "../../agent/tool";
import { type Refusal, requireSaved } from "../records/saved";

const PROMPT = `Put deadlines on the matter's calendar: limitation periods, dates to file or respond, hearings, depositions. Each is an unconfirmed proposal that the attorney checks; none is ever an authoritative date.
Always give the controlling statute or rule in ruleReference, and what you assumed or are unsure of in caveat. Never invent a statute, a rule or a number of days: when you don't know the rule, say so and leave the date to the attorney. Count limitation and accrual from the matter's incident or accrual date where it is known.
Afterwards tell the attorney what you added, and that each entry is to be confirmed on the Calendar. A date that stands there under the same title is not added again. The result's onCalendar lists what stood on those days before: name what was there already, and any entry of yours that may be the same date in other words.`;

/**
 * The closed-day check applies to these types alone; a deposition, for one, may be set on a
 * weekend.
 */
const IN_COURT = ["filing_deadline", "hearing"];
const CLOSED = "Nothing was added: courts are closed on";
const RECOUNT =
  "Compare these dates with the orders and rules, and count again. A period that ends on such a day mostly runs on to the next one on which the court is open. When a date is right all the same, say why in its caveat.";

const event = z.object({
  title: z.string().min(1).max(200),
  eventType: z.enum(EVENT_TYPES),
  date: z.string().regex(DAY_FORM, "ISO yyyy-mm-dd"),
  endDate: z.string().regex(DAY_FORM).optional(),
  ruleReference: z.string().optional().describe('The controlling statute or rule, e.g. "Fla. Stat. § 95.11(3)(a)"'),
  caveat: z.string().optional().describe("Assumptions or doubts that the attorney must check"),
});

/**
 * A refusal comes back as a value, not as a throw, so whoever calls this has to tell it from a
 * saved result, as requireSaved does below.
 */
export type ProposeCalendarEvents = (input: {
  events: z.output<typeof event>[];
}) => Promise<{ created: number; onCalendar?: { title: string; date: string }[] } | Refusal>;

export const createProposeCalendarEventsTool = ({
  propose,
  reportCaught,
}: {
  propose: ProposeCalendarEvents;
  reportCaught: ReportCaught;
}) =>
  buildTool({
    name: "proposeCalendarEvents",
    userFacingName: () => "Proposing deadlines",
    isReadOnly: false,
    isConcurrencySafe: false,
    neverSkillGated: true,
    prompt: () => PROMPT,
    inputSchema: () => z.object({ events: z.array(event).min(1).max(25) }),
    // One closed day turns down the whole batch, the entries that are fine included. That is why
    // the message can say that nothing was added, and why the model has to send all of them again.
    validateInput: ({ events }) => {
      // A string from flatMap adds one item and an empty array adds none, so closed holds just the
      // entries at fault. A filing_deadline on 2027-01-18 without a caveat gives one item, the
      // date with its reason in brackets; with a caveat it gives none. An empty caveat counts as
      // no caveat.
      const closed = events.flatMap(({ eventType, date, caveat }) => {
        // A day that doesn't exist is refused where the others are saved.
        const why = IN_COURT.includes(eventType) && !caveat && isDay(date) ? whyClosed(date) : undefined;
        return why ? `${date} (${why})` : [];
      });
      return closed.length === 0
        ? { valid: true }
        : { valid: false, message: `${CLOSED} ${closed.join(", ")}. ${RECOUNT}` };
    },
    async *call({ events }) {
      // This count is what was asked for. The result's proposed is what was created, which can be
      // lower, since a date already there under the same title isn't added again.
      yield { type: "calendar", stage: "proposing", count: events.length };
      // Only a saved outcome may be taken apart here, so requireSaved has to come first. What is
      // left in rest, such as onCalendar, goes to the model unchanged.
      const { created, ...rest } = requireSaved(await propose({ events }), "proposeCalendarEvents", reportCaught);
      return { proposed: created, ...rest };
    },
  });
