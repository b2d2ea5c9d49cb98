/**
 * Which dates on a calendar wait for somebody to check them: what the assistant found is only proposed until then. A
 * date that is done or not needed has been decided on.
 */
type DatedEvent = { source: "user_entered" | "ai_generated"; confirmedAt?: number; closed?: "done" | "dismissed" };

export const isUnconfirmed = ({ source, confirmedAt, closed }: DatedEvent): boolean =>
  source === "ai_generated" && confirmedAt === undefined && closed === undefined;
