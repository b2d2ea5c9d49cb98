import { mkdirSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { defineConfig } from "vitest/config";

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

// A developer's own settings and files must neither decide how a test ends nor be touched by one.
for (const name of Object.keys(process.env)) if (name.startsWith("TOLVO_")) delete process.env[name];
process.env.HOME = here("./out/test-home");
mkdirSync(process.env.HOME, { recursive: true });
// A build that ran before in the same process leaves "production" behind.
process.env.NODE_ENV = "test";

export default defineConfig({
  resolve: { alias: { electron: here("./local/shell/index.ts") } },
  test: {
    // What a test waits for comes when the machine has time for it: only what never comes fails.
    expect: { poll: { timeout: 60_000 } },
    setupFiles: "./scripts/patient-tests.ts",
    projects: [
      {
        extends: true,
        test: {
          name: "unit",
          include: ["{main,bridge,renderer,shared,backend,local,scripts}/**/*.test.{ts,tsx}"],
          globalSetup: "./scripts/before-unit-tests.mjs",
          // A test that hangs ends; one that a busy machine holds up does not fail.
          testTimeout: 180_000,
          hookTimeout: 180_000,
          execArgv: ["--require", here("./local/shell/hook.cjs")],
        },
      },
      {
        extends: true,
        test: {
          name: "documents",
          include: ["documents/**/*.test.ts"],
          testTimeout: 600_000,
          hookTimeout: 600_000,
        },
      },
      {
        extends: true,
        test: {
          name: "roads",
          include: ["roads/**/*.test.ts"],
          globalSetup: "./roads/start.ts",
          setupFiles: "./roads/set-up.ts",
          testTimeout: 600_000,
          hookTimeout: 600_000,
          // Each lane has an application of its own.
          maxWorkers: 3,
        },
      },
    ],
  },
});
