/** The backend of an application that doesn't run just now, to put many rows into it at once. */
import { join } from "node:path";
import { build } from "vite";

const ROWS_AT_ONCE = 5000;

/** @param {string} data the application's folder */
export async function openStoppedBackend(data) {
  await build({
    root: join(import.meta.dirname, "../.."),
    configFile: false,
    logLevel: "warn",
    build: { ssr: "local/services/backend/index.ts", outDir: "out/bench/backend", target: "node20" },
  });
  const built = "../../out/bench/backend/index.js";
  /** @type {typeof import("../../local/services/backend")} */
  const { startBackend } = await import(built);
  const verifyToken = async () => /** @type {const} */ ("invalid");
  const backend = await startBackend({ data: join(data, "services/backend"), now: Date.now, verifyToken });
  return {
    /** @param {string} table @param {number} count @param {(number: number) => object} toRow */
    async add(table, count, toRow) {
      for (let from = 0; from < count; from += ROWS_AT_ONCE) {
        const rows = Array.from({ length: Math.min(ROWS_AT_ONCE, count - from) }, (_, place) => ({
          table,
          row: toRow(from + place),
        }));
        await backend.runInternal("seed:insertRows", { rows: /** @type {any} */ (rows) });
      }
    },
    stop: () => backend.stop(),
  };
}
