/**
 * Remembers across restarts when each document's copy was fetched, or how it was dated. There may be very many: they
 * pass in pieces.
 */
import { createWriteStream } from "node:fs";
import { mkdir, readFile } from "node:fs/promises";
import { dirname } from "node:path";
import { pipeline } from "node:stream/promises";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { inSlices } from "../../../shared/slices";
import { replaceFile } from "../../files/replace-file";

/**
 * Notes made within this window share one write, so those of the last moments are lost if the
 * process ends before the timer fires.
 */
const WRITE_MS = 2_000;
const ENTRIES_PER_PIECE = 1_000;
/**
 * A lower bound, not a size: each piece runs on from here to the next boundary between entries.
 */
const CHARS_PER_PIECE = 100_000;

export function createAccessLedger(file: string, reportCaught: ReportCaught) {
  const times = new Map<string, number>();
  let loaded: Promise<void> | undefined;
  let isWriteDue = false;

  async function read(): Promise<void> {
    try {
      // Notes may arrive while the file is still being read. Those are newer, so an entry from
      // disk never replaces one already in the map.
      await inSlices(entriesOf(await readFile(file, "utf8")), ([key, time]) => {
        if (!times.has(key)) times.set(key, time);
      });
    } catch (error) {
      if (errorCode(error) !== "ENOENT") reportCaught("mirror-ledger", errorCode(error));
    }
  }

  // The promise is kept, not just the result, so callers that come together share a single read of
  // the file.
  const load = (): Promise<void> => {
    loaded ??= read();
    return loaded;
  };

  function writeSoon(): void {
    if (isWriteDue) return;
    isWriteDue = true;
    setTimeout(async () => {
      // Cleared before the write begins, so that a note made during it schedules another one.
      isWriteDue = false;
      try {
        // The file is replaced whole. Without the earlier entries in the map, a write would keep
        // only those noted since the start.
        await load();
        await mkdir(dirname(file), { recursive: true });
        await replaceFile(file, (beside) => pipeline(piecesOf(times), createWriteStream(beside, { flush: true })));
      } catch (error) {
        reportCaught("mirror-ledger", errorCode(error));
      }
    }, WRITE_MS);
  }

  return {
    note(key: string, time: number): void {
      times.set(key, time);
      writeSoon();
    },
    // Hands out the live map, so later notes and removals show up in it.
    async read(): Promise<ReadonlyMap<string, number>> {
      await load();
      return times;
    },
    async forget(isGone: (key: string) => boolean): Promise<void> {
      await load();
      await inSlices(times.keys(), (key) => {
        if (isGone(key)) times.delete(key);
      });
      writeSoon();
    },
  };
}

/** The entries of a flat object in compact JSON, where only a new entry follows a comma with a quotation mark. */
function* entriesOf(json: string): Generator<[key: string, time: number]> {
  // Starts at 1 to skip the opening brace. If pieces were one character long, `{"a":1,"b":2}`
  // would be cut at index 6 into `"a":1`, then go on at 7 and end at the brace with `"b":2`. An
  // empty object `{}` yields nothing.
  for (let start = 1; start < json.length - 1; ) {
    const next = json.indexOf(',"', start + CHARS_PER_PIECE);
    const end = next < 0 ? json.lastIndexOf("}") : next;
    yield* Object.entries<number>(JSON.parse(`{${json.slice(start, end)}}`));
    start = next < 0 ? json.length : next + 1;
  }
}

/**
 * The count runs on across pieces, so every piece but the first opens with its comma. With exactly
 * 1,000 entries the last piece is just the closing brace, and an empty map gives `{}`.
 */
function* piecesOf(times: ReadonlyMap<string, number>): Generator<string> {
  let piece = "{";
  let count = 0;
  for (const [key, time] of times) {
    piece += `${count > 0 ? "," : ""}${JSON.stringify(key)}:${time}`;
    if (++count % ENTRIES_PER_PIECE !== 0) continue;
    yield piece;
    piece = "";
  }
  yield `${piece}}`;
}
