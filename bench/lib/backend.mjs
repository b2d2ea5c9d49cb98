/** The local backend alone, to put many rows into it at once. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { anyApi } from "convex/server";
import { buildForBench } from "./built.mjs";

const ROWS_AT_ONCE = 5000;

export const api = /** @type {typeof import("../../backend/_generated/api")["api"]} */ (
  /** @type {unknown} */ (anyApi)
);

/** With nothing in it yet; a client is signed in as whomever it names. */
export async function openEmptyBackend() {
  const data = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
  const backend = await start(data, async (subject) => ({ subject }));
  const stop = async () => {
    await backend.stop();
    rmSync(data, { recursive: true, force: true });
  };
  return { ...backend, stop };
}

/** @param {string} data the folder of an application that doesn't run just now */
export async function openStoppedBackend(data) {
  const { insert, stop } = await start(join(data, "services/backend"), async () => "invalid");
  return {
    insert,
    /** @param {string} table @param {number} count @param {(number: number) => object} toRow */
    async add(table, count, toRow) {
      for (let from = 0; from < count; from += ROWS_AT_ONCE) {
        const length = Math.min(ROWS_AT_ONCE, count - from);
        await insert(
          table,
          Array.from({ length }, (_, place) => toRow(from + place)),
        );
      }
    },
    stop,
  };
}

/** @param {string} data @param {Parameters<typeof import("../../local/services/backend").startBackend>[0]["verifyToken"]} verifyToken */
async function start(data, verifyToken) {
  const built = await buildForBench("backend", ["local/services/backend/index.ts"]);
  /** @type {typeof import("../../local/services/backend")} */
  const { startBackend } = await import(`${built}/index.js`);
  const backend = await startBackend({ data, now: Date.now, verifyToken });
  return {
    url: backend.url,
    runInternal: backend.runInternal,
    /** @param {string} table @param {object[]} rows @returns {Promise<any[]>} their ids */
    async insert(table, rows) {
      /** @type {any[]} */
      const ids = [];
      for (let from = 0; from < rows.length; from += ROWS_AT_ONCE) {
        const part = rows.slice(from, from + ROWS_AT_ONCE).map((row) => ({ table, row }));
        const answer = await backend.runInternal("seed:insertRows", { rows: /** @type {any} */ (part) });
        ids.push(.../** @type {any[]} */ (answer));
      }
      return ids;
    },
    stop: () => backend.stop(),
  };
}
