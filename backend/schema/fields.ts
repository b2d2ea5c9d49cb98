/** The kinds of field that many tables share, such as addresses, roles and the types of a matter. */
import { v } from "convex/values";
import { EVENT_TYPES } from "../../shared/record-words";

/** Short forms for what nearly every table has. */
export const maybeText = v.optional(v.string());
export const maybeNumber = v.optional(v.number());
export const maybeFlag = v.optional(v.boolean());
export const texts = v.array(v.string());

/** One of these words. */
export const oneOf = <const Word extends string>(...words: Word[]) => v.union(...words.map((word) => v.literal(word)));

export const postalAddress = v.object({
  line1: v.string(),
  line2: maybeText,
  city: v.string(),
  state: v.string(),
  postalCode: v.string(),
});

export const barAdmission = v.object({ state: v.string(), number: v.string() });

/** The computer or browser somebody works at; `id` is the device's own. */
export const workPlace = v.object({ id: v.string(), kind: oneOf("desktop", "web"), label: v.string() });

export const firmRole = oneOf("owner", "admin", "member");
export const teamRole = oneOf("lead_attorney", "second_chair", "billing_partner", "paralegal", "support_staff");
export const partyRole = oneOf(
  "client",
  "opposing_party",
  "opposing_counsel",
  "co_counsel",
  "witness",
  "expert",
  "other",
);
export const matterStatus = oneOf("active", "on_hold", "closed", "archived", "deleted", "draft");
export const matterType = oneOf(
  "pi",
  "family",
  "civil",
  "contract",
  "criminal",
  "employment",
  "real_estate",
  "estate",
  "immigration",
  "ip",
  "other",
  // in-house departments only
  "corporate",
  "compliance",
  "privacy",
);
export const courtSystem = oneOf("none", "state", "federal", "arbitration");
export const eventType = oneOf(...EVENT_TYPES);
export const platform = oneOf("desktop", "web");
