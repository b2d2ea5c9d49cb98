/**
 * What a model call is charged by: its tokens, counted by kind. The backend decides whether the firm may make the call.
 */
import type { Category } from "../../../backend/lib/usage/prices";
import type { Admission } from "../../../backend/usage";
import { isRecord } from "../../../shared/is-record";

/** What a call used, by the kinds of work that have a price. */
export type Used = Partial<Record<Category, number>>;

/** What a call says of itself. Without a subject the backend calls, and names the firm. */
export type CallNames = {
  subject?: string;
  organizationId?: string;
  userId?: string;
  matterId?: string;
  chatId?: string;
  role?: string;
  effort?: string;
};

export type Account = Extract<Admission, { account: object }>["account"];

/** The backend's books: who pays for a call, and what it took. */
export type Billing = {
  admit(call: CallNames): Promise<Admission>;
  record(account: Account, units: Used): Promise<void>;
};

const COUNTERS: Record<string, keyof Used> = {
  input_tokens: "ai_context",
  output_tokens: "ai_output",
  cache_read_input_tokens: "ai_context_reuse",
  cache_creation_input_tokens: "ai_context_prep",
};

/** Takes the counters of a `message_start` or `message_delta` event; the later one holds the whole sum. */
export function noteTokens(used: Used, event: unknown): void {
  if (!isRecord(event)) return;
  const usage = isRecord(event.message) ? event.message.usage : event.usage;
  if (!isRecord(usage)) return;
  for (const [counter, kind] of Object.entries(COUNTERS)) {
    const tokens = usage[counter];
    if (typeof tokens === "number" && tokens > 0) used[kind] = tokens;
  }
}
