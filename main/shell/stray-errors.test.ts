/*
 * Builds the module with Vite into a temporary folder and runs it in a Node process of its own,
 * because its handlers act on a whole process and would otherwise sit on the test runner. What the
 * child prints shows whether it lived on.
 */
import { execFile } from "node:child_process";
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { build } from "vite";
import { expect, test } from "vitest";

test("a stray error of a stream or a promise is reported, and the process goes on", async () => {
  const outDir = mkdtempSync(join(tmpdir(), "stray-"));
  await build({
    configFile: false,
    logLevel: "error",
    build: {
      outDir,
      ssr: fileURLToPath(new URL("stray-errors.ts", import.meta.url)),
      rolldownOptions: { output: { entryFileNames: "stray-errors.mjs" } },
    },
  });
  const program = `
    import { createReadStream } from "node:fs";
    import { outliveStrayErrors } from ${JSON.stringify(join(outDir, "stray-errors.mjs"))};
    outliveStrayErrors();
    createReadStream("/nowhere");
    void Promise.reject(new TypeError("nobody waits"));
    setTimeout(() => console.log("still here"), 100);`;
  const run = promisify(execFile);
  const { stdout, stderr } = await run(process.execPath, ["--input-type=module", "-e", program]);
  // Two reports: one for the stream whose file is missing, one for the rejected promise. The
  // timer's line appears only if neither ended the process.
  expect([stdout.trim(), stderr.match(/caught:stray-error/g)?.length]).toEqual(["still here", 2]);
});
