/*
 * Checks on a real temporary disk how workspace folders are named, who receives the older shared
 * Desk and what a snapshot notices. Each test builds its own user-data folder and collects what
 * was reported, so an empty list at the end shows that nothing failed quietly.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createWorkspaceRoots } from "./roots";

function setUp(currentUserId: () => string | undefined = () => "anna") {
  const reports: string[] = [];
  const userData = mkdtempSync(join(tmpdir(), "roots-"));
  const roots = createWorkspaceRoots({
    userData,
    currentUserId,
    reportCaught: (area, reason) => reports.push(`${area}: ${reason}`),
  });
  // The older shared place, which the code under test only ever moves away from.
  return { roots, reports, personal: join(userData, "Tolvo/personal/org1") };
}

test("a matter's folder is named by the harmless part of its id", () => {
  const { roots } = setUp();
  expect(roots.matterWorkspaceRoot("k17/../x")).toBe(join(roots.store, "matters/k17x"));
  // Nothing is left of this id once dots and slashes are gone, and an empty name would mean the
  // folder of all matters.
  expect(() => roots.matterWorkspaceRoot("../..")).toThrow('Invalid matterId: "../.."');
  expect(existsSync(roots.ensureWorkspace("k17").generated)).toBe(true);
});

test("the older shared Desk goes to the first person, everybody else starts with an empty one", () => {
  let user: string | undefined;
  const { roots, reports, personal } = setUp(() => user);
  mkdirSync(personal, { recursive: true });
  writeFileSync(join(personal, "note.txt"), "mine");
  expect(() => roots.ensurePersonalWorkspace("org1")).toThrow("The Desk needs a signed-in person");
  user = "anna";
  expect(readFileSync(join(roots.ensurePersonalWorkspace("org1").root, "note.txt"), "utf8")).toBe("mine");
  // The folder was renamed, not copied, for the first person, so nothing remains for the second.
  user = "ben";
  expect(existsSync(join(roots.ensurePersonalWorkspace("org1").root, "note.txt"))).toBe(false);
  expect(reports).toEqual([]);
});

test("a snapshot tells which generated files changed", () => {
  const { roots, reports } = setUp();
  // A workspace that was never made counts as empty and, as the last line shows, is not reported.
  expect(roots.snapshotGenerated(roots.matterWorkspaceRoot("new")).size).toBe(0);
  const { root, generated } = roots.ensureWorkspace("m");
  mkdirSync(join(generated, "drafts"));
  writeFileSync(join(generated, "drafts/memo.txt"), "one");
  symlinkSync("drafts/memo.txt", join(generated, "link.txt"));
  const before = roots.snapshotGenerated(root);
  expect([...before.keys()]).toEqual(["Generated Documents/drafts/memo.txt"]);
  // Five bytes instead of three, so the signature differs even if both writes get the same time.
  writeFileSync(join(generated, "drafts/memo.txt"), "three");
  expect([...roots.snapshotGenerated(root).values()]).not.toEqual([...before.values()]);
  expect(reports).toEqual([]);
});
