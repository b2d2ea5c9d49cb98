/**
 * Remembers the results of mutations by the client's own numbers. A client that lost its connection sends
 * again what was not answered; a mutation that was stored already must not run a second time.
 */
import { DAY_MS } from "../../../shared/day-ms";
import type { Rows } from "./database-calls";
import { encodeKey, rangeOf } from "./index-keys";
import { idOfKey } from "./indexes";
import type { Records } from "./records";
import { REQUESTS } from "./schema";

export type RequestKey = { session: string; request: number };

const MEMORY_MS = 7 * DAY_MS;
/** No client waits for the answers to so many at once; a reply that streams in sends four a second. */
const KEPT_A_SESSION = 1000;

export function recallResult(records: Records, { session, request }: RequestKey): string | undefined {
  const index = records.indexes.find(REQUESTS, "by_request");
  const [key] = index.keys(rangeOf(encodeKey([session, request])), "asc");
  return key && (records.read(idOfKey(key))?.result as string);
}

export function rememberResult(records: Records, rows: Rows, key: RequestKey, result: string, now: number): void {
  const first = (index: string, prefix: string) => {
    const [found] = records.indexes.find(REQUESTS, index).keys(rangeOf(prefix), "asc");
    return found === undefined ? undefined : records.read(idOfKey(found));
  };
  // One goes for each that comes, so the table never grows beyond these bounds.
  const oldest = first("by_creation_time", "");
  if (oldest && oldest._creationTime < now - MEMORY_MS) rows.change(oldest._id, REQUESTS, () => undefined);
  const earliest = first("by_request", encodeKey([key.session]));
  if (earliest && (earliest.request as number) <= key.request - KEPT_A_SESSION) {
    rows.change(earliest._id, REQUESTS, () => undefined);
  }
  rows.insert(REQUESTS, { ...key, result });
}
