import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { buildJailedAutoBroker } from "./permissions";
import { makeWorkspace, toolContext } from "./testing";

const root = makeWorkspace({ "sources/a.txt": "", ".tolvo/text/a.txt": "" });
symlinkSync("/tmp", join(root, "out"));
symlinkSync("sources", join(root, "Generated Documents"));

test.each([
  ["writeFile", ".tolvo/build/draft.md", "allow", undefined],
  ["writeFile", "GENERATED DOCUMENTS/memo.md", "allow", undefined],
  ["writeFile", "Generated Documents/memo.md", "asked", "the matter's original evidence"],
  ["writeFile", "sources/a.txt", "asked", "the matter's original evidence"],
  ["writeFile", "notes.txt", "asked", "outside Generated Documents/"],
  ["writeFile", ".tolvo/render/x.png", "deny", undefined],
  ["writeFile", ".TOLVO/Text/a.txt", "deny", undefined],
  ["writeFile", "Client Files/a.txt", "deny", undefined],
  ["writeFile", "../a.txt", "deny", undefined],
  ["writeFile", "out/a.txt", "deny", undefined],
  ["run", "", "allow", undefined],
  ["approveSkill", "", "asked", undefined],
])("%s %j: %s", async (tool, path, expected, reason) => {
  let asked: string | undefined;
  const request = { tool, input: { path }, isReadOnly: false };
  const context = toolContext(root);
  const confirm = async ({ reason: why }: { reason?: string }) => {
    asked = why ?? "";
    return true;
  };
  const decision = await buildJailedAutoBroker({ root, confirm }).check(request, context);
  expect(asked === undefined ? decision : "asked").toBe(expected);
  if (reason) expect(asked).toContain(reason);
  if (expected === "asked") expect(await buildJailedAutoBroker({ root }).check(request, context)).toBe("deny");
});
