/** Opens the papers we write in an office program, which `npm test` does without. */
import { spawnSync } from "node:child_process";
import { setUp } from "./set-up.mjs";

setUp([["libreoffice-writer", "soffice"]]);
const vitest = ["node_modules/vitest/vitest.mjs", "run", "--project", "documents", ...process.argv.slice(2)];
process.exit(spawnSync(process.execPath, vitest, { stdio: "inherit" }).status ?? 1);
