/*
 * Tests how web addresses are recognised, how allowed sites are stored, and when an "always"
 * answer reaches that store. The first tests are plain calls on text and addresses. The store test
 * works on a real file in a temporary workspace and is one long sequence, in which each step
 * builds on what the earlier ones have saved. The last test replaces the store with a function
 * that fails, to show that the permission itself still goes through.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { PermissionRequest } from "../../../bridge/records";
import { createRoundTrips } from "../../host/questions-and-permissions";
import { makeWorkspace } from "../testing";
import { createFileWebSiteAllowanceStore } from "./allowed-sites";
import { createWebUrlAllowance, siteOf, webUrlsIn } from "./known-addresses";

test("addresses are found in prose and in JSON, in one form for every spelling", () => {
  // The first address loses its comma and its closing slash. The next two differ only in "#d",
  // which is dropped, so they count once, and the http address is passed over.
  const text = 'See HTTPS://Example.com/, (https://a.gov/b?c=1#d) and "https://a.gov/b?c=1"; not http://a.gov.';
  expect(webUrlsIn(text)).toEqual(["https://example.com", "https://a.gov/b?c=1"]);
  const known = createWebUrlAllowance();
  // The text holds a backslash before each slash, as some JSON writers put it; note removes them
  // before it searches.
  known.note('{"url":"https:\\/\\/a.gov\\/found"}');
  expect([known.has("https://a.gov/found#top"), known.has("https://a.gov/found?x=1")]).toEqual([true, false]);
  known.reset("The next message names nothing.");
  expect(known.has("https://a.gov/found")).toBe(false);
});

// A site needs a host name with a dot, so IP addresses and localhost have none. An address with a
// user name in it is refused as well.
test.each([
  ["https://www.Example.com./a?b", "example.com"],
  ["https://news.example.com", "news.example.com"],
  ["https://user@example.com/", undefined],
  ["https://127.0.0.1/", undefined],
  ["https://[::1]/", undefined],
  ["https://localhost/", undefined],
  ["http://example.com/", undefined],
])("the site of %s is %s", (address, site) => expect(siteOf(address)).toBe(site));

test("a site is allowed for its user and matter alone, for at most 40 sites, and can be taken back", async () => {
  const path = join(makeWorkspace({}), "Tolvo", "web-sites.json");
  // The store asks for the user at each call, so changing this variable acts like a change of
  // account.
  let user = "u1";
  const store = createFileWebSiteAllowanceStore(path, () => user);
  expect(await store.allow("m1", "https://www.a.gov/x")).toBe(true);
  expect([await store.allows("m1", "https://a.gov/y"), await store.allows("m2", "https://a.gov/y")]).toEqual([
    true,
    false,
  ]);
  user = "u2";
  expect([await store.allows("m1", "https://a.gov/y"), await store.list("m1")]).toEqual([false, []]);
  user = "u1";
  // With a.gov already stored, 39 more make exactly 40. They are started at once, so a lost write
  // would show as a lower count.
  await Promise.all(Array.from({ length: 39 }, (_, n) => store.allow("m1", `https://s${n}.gov`)));
  expect((await store.list("m1")).length).toBe(40);
  // The limit refuses only new sites; one that is already on the full list is still answered with
  // true.
  expect([await store.allow("m1", "https://late.gov"), await store.allow("m1", "https://a.gov")]).toEqual([
    false,
    true,
  ]);
  // Removing the last site of m2 must drop its key as well, not leave an empty list.
  await store.allow("m2", "https://b.gov");
  await store.remove("m2", "b.gov");
  expect(Object.keys(JSON.parse(readFileSync(path, "utf8")))).toEqual(["u1/m1"]);

  // A broken file counts as empty, and the next allowed site replaces it with a readable one.
  writeFileSync(path, "{broken");
  expect(await store.list("m1")).toEqual([]);
  await store.allow("m3", "https://c.gov");
  expect(JSON.parse(readFileSync(path, "utf8"))).toEqual({ "u1/m3": ["c.gov"] });
  expect(existsSync(`${path}.tmp`)).toBe(false);
});

// Only a web page read within a matter shows a site. For another tool, or under a "personal:" key,
// the site is null and nothing may be passed to allowSite.
test.each([
  ["m1", "readWebPage", "a.gov", ["m1 https://a.gov/x"]],
  ["m1", "writeFile", null, []],
  ["personal:o1", "readWebPage", null, []],
])('"always" in %s for %s is kept where a site was shown', async (key, tool, site, kept) => {
  const asked: PermissionRequest[] = [];
  // Fails on every call, so the test covers both what is passed on and that the failure does not
  // undo the answer.
  const allowSite = vi.fn(async (matterId: string, address: string) => {
    throw new Error(`${matterId} ${address}`);
  });
  const trips = createRoundTrips({
    askerOf: () => ({
      askPermission: (request) => asked.push(request),
      endPermission: () => undefined,
      askQuestion: () => undefined,
    }),
    allowSite,
    reportMissingWindow: () => undefined,
  });
  const answer = trips.confirmViaRenderer(
    key,
    { tool, input: { url: "https://a.gov/x" } },
    new AbortController().signal,
  );
  expect(asked[0]).toMatchObject({ matterId: key, tool, site });
  await trips.answerPermission(asked[0]?.requestId ?? "", true, true);
  // The site could not be kept; the page is read all the same.
  expect(await answer).toBe(true);
  expect(allowSite.mock.calls.map((call) => call.join(" "))).toEqual(kept);
});
