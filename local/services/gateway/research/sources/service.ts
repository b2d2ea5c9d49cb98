/** One public service: what it refuses or can't answer is an outage, and its wish to be left alone is obeyed. */
import { HttpError } from "../../../http";

/** Nothing is known of what was asked for, least of all that it doesn't exist. */
export class Outage extends HttpError {
  constructor(message: string) {
    super(501, message, "source_out_of_reach");
  }
}

export type Ask = (
  address: string,
  request?: { headers?: Record<string, string>; form?: Record<string, string> },
) => Promise<{ status: number; body: string }>;

const LIMIT_MS = 25_000;
const DEFAULT_PAUSE_MS = 60_000;

export function createService(name: string, now = Date.now): Ask {
  let pausedUntil = 0;
  return async (address, { headers, form } = {}) => {
    if (now() < pausedUntil) throw new Outage(`${name} takes no more questions at the moment. Try again later.`);
    const response = await fetch(address, {
      headers: { "user-agent": "TolvoLaw/1.0", ...headers },
      signal: AbortSignal.timeout(LIMIT_MS),
      ...(form && { method: "POST", body: new URLSearchParams(form) }),
    }).catch(() => undefined);
    const body = await response?.text().catch(() => undefined);
    if (!response || body === undefined) throw new Outage(`${name} couldn't be reached.`);
    if (response.status === 429) {
      pausedUntil = now() + pauseOf(response.headers.get("retry-after"), now());
      throw new Outage(`${name} takes no more questions at the moment. Try again later.`);
    }
    if (response.status === 401 || response.status === 403)
      throw new Outage(`${name} refused the question (${response.status}).`);
    if (response.status >= 500) throw new Outage(`${name} is out of order (${response.status}).`);
    return { status: response.status, body };
  };
}

/** In seconds, or as the moment itself. */
function pauseOf(wish: string | null, now: number): number {
  if (!wish) return DEFAULT_PAUSE_MS;
  const wait = /^\d+$/.test(wish) ? Number(wish) * 1000 : Date.parse(wish) - now;
  return wait > 0 ? wait : DEFAULT_PAUSE_MS;
}

/** The answer as a record. Whatever else comes, such as the page of a firewall, is an outage too. */
export function readRecord<Row extends object>(name: string, body: string): Row {
  try {
    const value: unknown = JSON.parse(body);
    if (typeof value === "object" && value !== null) return value as Row;
  } catch {
    // Told below.
  }
  throw new Outage(`${name} answered something that can't be read.`);
}
