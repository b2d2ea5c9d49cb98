/*
 * Follows problem reports from the call that makes them to the request that would leave the
 * machine, with a fake `post` in place of the network. Crash reporting starts only once per loaded
 * module, so the first test sets it up for the whole run and puts all its sending checks in one
 * place. The later tests call plain functions and need no such setup.
 */
import { expect, test, vi } from "vitest";
import { logBuildIdentity } from "./build-info";
import { crashEndpoint } from "./crash-endpoint";
import { initCrashReporting, phiSafeEvent } from "./crash-reports";
import { reportCaught, reportError } from "./report";

test("a report leaves the machine without anything that could speak of a client", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const sent: { url: string; event: Record<string, unknown> }[] = [];
  const post = vi.fn(async (url: unknown, init?: RequestInit) => {
    sent.push({ url: String(url), event: JSON.parse(String(init?.body)) });
    // The first send fails after it is recorded, to show that a failure ends in a warning and
    // doesn't reach the code that reported.
    if (sent.length === 1) throw new Error("offline");
    return new Response();
  });
  initCrashReporting(post as typeof fetch, "https://key@crash.example/prefix/42/");

  // The tag `area` given here must lose to the area named in the first argument.
  reportCaught("mirror-budget", "disk-full", { matterId: "m1" }, { area: "forged" });
  reportError("fd-limit", new Error("EACCES: permission denied, open '/home/anna/Smith v. Jones.docx'"), undefined, {
    message: true,
  });

  expect(sent[0]).toMatchObject({
    url: "https://crash.example/prefix/api/42/store/",
    event: {
      message: '[mirror-budget] disk-full {"matterId":"m1"}',
      level: "warning",
      tags: { area: "mirror-budget", caught: "true" },
      environment: "development",
      extra: {},
    },
  });
  // The message is asked for, yet the path in it names a person and a matter, and neither may be
  // in the body.
  expect(JSON.stringify(sent[1])).not.toMatch(/anna|Smith/);
  // The warning is written when the rejected promise settles, which is after `reportCaught` has
  // returned.
  await vi.waitFor(() => expect(warn.mock.calls.flat().join()).toContain("not reported: [mirror-budget]"));

  const filled = {
    message: "m",
    level: "warning" as const,
    tags: {},
    request: 1,
    user: 2,
    breadcrumbs: [3],
    extra: { a: 4 },
  };
  const contexts = { os: { name: "linux" }, culture: { locale: "de" } };
  // `culture` goes because it is not among the kept contexts; `extra` stays as an empty object.
  expect(phiSafeEvent({ ...filled, contexts })).toEqual({
    message: "m",
    level: "warning",
    tags: {},
    extra: {},
    contexts: { os: { name: "linux" } },
  });
  warn.mockRestore();
});

// In turn: not https, no key, a project that is not a number, and no address at all.
test.each(["http://key@crash.example/42", "https://crash.example/42", "https://key@crash.example/project", ""])(
  "nothing is sent to %j",
  (address) => expect(crashEndpoint(address, "test")).toBeUndefined(),
);

test("an old or unrecorded build says so", () => {
  const lines: string[] = [];
  // Both console methods fill one list, so the indexes below also check the order of the lines.
  const log = vi.spyOn(console, "log").mockImplementation((line) => lines.push(line));
  const warn = vi.spyOn(console, "warn").mockImplementation((line) => lines.push(line));
  // 330 minutes are 5.5 hours, which the lines show as 6h.
  logBuildIdentity({ commit: "abc1234+dirty", builtAt: "2026-01-02T03:04:05.000Z", ageMinutes: 330 });
  log.mockRestore();
  warn.mockRestore();
  expect(lines[0]).toBe("[build] main bundle abc1234+dirty built 2026-01-02T03:04:05.000Z (main@abc1234+dirty 6h old)");
  expect(lines[1]).toContain("This main bundle is 6h old.");
  expect(lines[2]).toContain("built from a dirty tree");
});
