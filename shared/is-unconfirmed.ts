/** Which dates on a calendar nobody has checked yet: whatever the assistant found is only proposed until then. */
type DatedEvent = { source: "user_entered" | "ai_generated"; confirmedAt?: number };

export const isUnconfirmed = ({ source, confirmedAt }: DatedEvent): boolean =>
  source === "ai_generated" && confirmedAt === undefined;
