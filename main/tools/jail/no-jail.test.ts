/*
 * Puts a fake `bwrap` first on the PATH to show that a refused jail gives a result with its
 * message, and no run. The second half needs a machine whose own jail works.
 */
import { chmodSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { makeWorkspace } from "../testing";
import { runInSandbox } from "./run";

test("a computer that allows no jail is named as the reason, and nothing runs", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const root = makeWorkspace({});
  writeFileSync(join(root, "bwrap"), "#!/bin/sh\necho 'bwrap: No permissions to create a new namespace' >&2; exit 1");
  chmodSync(join(root, "bwrap"), 0o755);
  vi.stubEnv("PATH", `${root}:${process.env.PATH}`);
  const refused = { code: null, killedReason: "sandbox-unavailable", jailEnforced: false };
  const stderr = expect.stringContaining("(bwrap: No permissions to create a new namespace)");
  expect(await runInSandbox({ root, command: "/bin/echo" })).toMatchObject({ ...refused, stderr });
  // With the old PATH back the same command succeeds, so the earlier refusal came from the fake
  // alone.
  vi.unstubAllEnvs();
  expect(await runInSandbox({ root, command: "/bin/echo" })).toMatchObject({ code: 0 });
});
