/*
 * Runs the record tools through `runTool` with stubbed dependencies, and calls the address reader
 * directly. The stubs collect what they are given, so the tests can check both what a tool answers
 * and what it passed on before it failed. The reporter and its list are shared by the whole file,
 * so a test that looks at the reports has to empty the list first.
 */
import { expect, test } from "vitest";
import { runTool, toolContext } from "../testing";
import { createBusinessLookupTool } from "./business-lookup";
import { createUpdateContactCardTool } from "./contact-card";
import { normalizeAddress } from "./postal-address";
import { createRememberTool } from "./remember";
import { createSavePlaybookTool } from "./save-playbook";
import { createSuggestWebSearchTool } from "./suggest-web-search";

const reports: unknown[][] = [];
const reportCaught = (...report: unknown[]) => reports.push(report);
const context = toolContext("/");

// The first five cases give an address, from lines, a labelled line, a line with a suite, JSON
// text and an object. The last three give a pattern that the error must match.
test.each([
  [
    "12 Main St\nSuite 4\nMiami, fl. 33101-1234",
    { line1: "12 Main St", line2: "Suite 4", city: "Miami", state: "FL", postalCode: "33101-1234" },
  ],
  ["Office — 12 Main St, Miami, fl 33101", { line1: "12 Main St", city: "Miami", state: "FL", postalCode: "33101" }],
  [
    "12 Main St, Suite 4, Miami, FL 33101",
    { line1: "12 Main St, Suite 4", city: "Miami", state: "FL", postalCode: "33101" },
  ],
  [
    '{"line1":"1 A","city":"B","state":"FL","postalCode":"3"}',
    { line1: "1 A", city: "B", state: "FL", postalCode: "3" },
  ],
  [
    { line1: " 1 A ", line2: " ", city: "B", state: "fl", postalCode: "3" },
    { line1: "1 A", city: "B", state: "FL", postalCode: "3" },
  ],
  ["somewhere in Miami", /^Could not parse the office address/],
  [{ line1: "1 A", city: "B" }, /^The office address is missing state, postalCode\./],
  [["1 A"], /^Unusable office address value/],
])("the address %j", (given, expected) => {
  const read = normalizeAddress(given, "office");
  // A success is turned into an empty string, which none of the patterns matches, so an address
  // read by mistake fails the test.
  if (expected instanceof RegExp) expect(read.ok ? "" : read.error).toMatch(expected);
  else expect(read).toEqual({ ok: true, address: expected });
});

test("a card is saved with its address read; the firm's stays when the user's own can't be read", async () => {
  const saved: unknown[] = [];
  const save = async (fields: object) => {
    saved.push(fields);
    return { ok: true as const };
  };
  // The same stub serves both kinds of save, so `saved` shows them in the order in which they were
  // made.
  const tool = createUpdateContactCardTool({ save, saveFirmAddress: save, reportCaught });
  const address = { line1: "1 A", city: "B", state: "FL", postalCode: "33101" };
  await runTool(tool, { firstName: "Zoë", mailingAddress: "1 A\nB, FL 33101" }, context);
  // The firm's address is valid and the user's is not, so the call rejects after the first save.
  await expect(runTool(tool, { firmAddress: address, mailingAddress: "nowhere" }, context)).rejects.toThrow(
    "personal mailing",
  );
  // Two entries prove both halves: the mailing text was parsed before saving, and the firm's
  // address was kept although its call failed.
  expect(saved).toEqual([{ firstName: "Zoë", mailingAddress: address }, address]);
  await expect(runTool(tool, { title: "  " }, context)).rejects.toThrow("Provide at least one field to update.");
  // Leaving out `saveFirmAddress` is what makes this the card of a user without the right to set
  // it.
  const guest = createUpdateContactCardTool({ save, reportCaught });
  await expect(runTool(guest, { firmAddress: address }, context)).rejects.toThrow("Only a firm owner or admin");
});

test("a note for the firm is only proposed, and never by a guest", async () => {
  const saved: unknown[] = [];
  // Builds a new tool for each call, with the role and the backend's answer chosen by the test;
  // all of them write to the same `saved`.
  const remember = (isFirmMember: boolean, answer: object) =>
    createRememberTool({
      actor: { isFirmMember },
      save: async (note) => {
        saved.push(note);
        return answer;
      },
      reportCaught,
    });
  const note = { tier: "firm", category: "preference", content: "Short memos." };
  const proposed = await runTool(
    remember(true, { proposed: true, memoryId: "m1", acceptedIn: "Admin" }),
    note,
    context,
  );
  // `toMatchObject` lets further fields such as `tier` pass. The pattern ties the answer's "Admin"
  // to the place named in the note.
  expect(proposed).toMatchObject({
    saved: false,
    proposed: true,
    memoryId: "m1",
    note: expect.stringMatching(/NOT saved.* in Admin under Playbook/),
  });
  // The tier "firm" has become the scope "organization" on its way to `save`.
  expect(saved).toEqual([{ scope: "organization", category: "preference", content: "Short memos." }]);
  await expect(runTool(remember(false, {}), note, context)).rejects.toThrow("matter guests cannot write firm memory");
  // The count is still one, so the guest was turned away before `save` was called; the empty
  // answer was never used.
  expect(saved).toHaveLength(1);

  // Drops what earlier tests reported, since the list is compared as a whole below.
  reports.length = 0;
  await expect(runTool(remember(true, { error: "No seat." }), { ...note, tier: "matter" }, context)).rejects.toThrow(
    "No seat.",
  );
  // A refusal is reported once, with the name of the tool, besides being thrown to the caller.
  expect(reports).toEqual([["memory-persist", "host-persist-failed", { tool: "remember" }]]);
  const playbook = createSavePlaybookTool({ canWriteFirm: false, save: async () => ({ saved: true }), reportCaught });
  await expect(runTool(playbook, { scope: "firm", markdown: "x".repeat(100) }, context)).rejects.toThrow(
    "Not permitted",
  );
  // The role that was refused for the firm is let through for the personal scope, where the text
  // of 99 characters fails on its length instead.
  await expect(runTool(playbook, { scope: "personal", markdown: "x".repeat(99) }, context)).rejects.toThrow(
    "at least a few sections",
  );
});

test("a search that is switched off is explained, not failed", async () => {
  const suggest = createSuggestWebSearchTool({
    // The call below names no sources, so "off for web" shows that the tool passed "web" to the
    // stub itself.
    suggest: async ({ sources }) => ({ off: `off for ${sources}` }),
    reportCaught,
  });
  expect(await runTool(suggest, { ask: "court closures" }, context)).toMatchObject({
    suggested: false,
    reason: "off for web",
  });
});

// An expected string stands for a rejection with that text, an object for the whole result. The
// 204 case has an empty body, which would fail as unreadable if the status were not checked first.
test.each([
  [
    200,
    '{"places":[{"displayName":{"text":"Meridian Title"},"formattedAddress":"1 A, Tampa"}]}',
    { matches: [{ name: "Meridian Title", address: "1 A, Tampa" }] },
  ],
  [200, "{}", { matches: [], note: expect.stringContaining("never invent an address") }],
  [200, "<html>", "unreadable response"],
  [204, "", "Directory lookup returned 204."],
])("a directory that answers %i %s", async (status, body, expected) => {
  // Not awaited yet, because `rejects` needs the promise itself.
  const lookup = runTool(
    createBusinessLookupTool({ search: async () => ({ status, body }), reportCaught }),
    { query: "Meridian" },
    context,
  );
  if (typeof expected === "string") await expect(lookup).rejects.toThrow(expected);
  else expect(await lookup).toEqual(expected);
});
