/** Moves gigabytes through a storage that goes away in the middle, which `npm test` does with small files. */
import { spawnSync } from "node:child_process";

const vitest = ["node_modules/vitest/vitest.mjs", "run", "--project", "unit", "main/files/cut-transfers.test.ts"];
const env = { ...process.env, LARGE_TRANSFERS: "1" };
process.exit(spawnSync(process.execPath, vitest, { stdio: "inherit", env }).status ?? 1);
