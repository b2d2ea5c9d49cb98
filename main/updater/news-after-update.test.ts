/*
 * Plays successive starts of the application against a real temporary folder, with the feed, the
 * access token and the clock replaced. The marker file in that folder is all that carries over
 * from one start to the next, so the tests write it to set the scene and read it to see what was
 * noted. Each test gets a folder of its own.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createWhatsNew, parseFeed } from "./news-after-update";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tolvo-news-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const entry = (id: string, date = "2026-10-02") => ({ id, date, tag: "New", title: id, body: "…" });
const markerFile = () => join(folder, "whats-new.json");
const marker = () => JSON.parse(readFileSync(markerFile(), "utf8"));

/**
 * One start of the application. A Response is passed on as it is, anything else is wrapped as a
 * successful JSON answer, and a null token stands for a user who isn't signed in.
 */
async function startVersion(version: string, feed: unknown, token: string | null = "token") {
  const fetchFeed = vi.fn(async () => (feed instanceof Response ? feed : Response.json(feed)));
  const news = createWhatsNew({
    folder,
    version,
    getAccessToken: async () => token,
    fetchFeed,
    show: () => {},
    reportError: () => {},
    // Fixes today as 2026-10-05, the date expected in a marker that is written.
    now: () => Date.parse("2026-10-05T12:00:00Z"),
  });
  await news.check();
  return { shown: news.pending()?.entries.map(({ id }) => id), fetchFeed };
}

test("a first install shows nothing; the next version shows what is new since, once", async () => {
  const first = await startVersion("1.0.0", { entries: [entry("a")] });
  expect(first.fetchFeed).not.toHaveBeenCalled();
  expect(marker()).toEqual({ lastSeenVersion: "1.0.0", lastSeenDate: "2026-10-05" });

  // Moves the date back so that the feed has entries on both sides of it. One from the same day
  // must still show.
  writeFileSync(markerFile(), JSON.stringify({ lastSeenVersion: "1.0.0", lastSeenDate: "2026-10-01" }));
  const feed = { entries: [entry("later"), entry("same day", "2026-10-01"), entry("earlier", "2026-09-30")] };
  expect((await startVersion("1.1.0", feed)).shown).toEqual(["later", "same day"]);
  // The start before has noted 1.1.0, so this one finds its own version and shows nothing.
  expect((await startVersion("1.1.0", feed)).shown).toBeUndefined();
});

test("nothing is lost by a start that can't ask, and at most five entries show", async () => {
  writeFileSync(markerFile(), JSON.stringify({ lastSeenVersion: "1.0.0" }));
  // No token, an error status and an unreadable body: each must leave the marker as it was.
  await startVersion("1.1.0", { entries: [] }, null);
  await startVersion("1.1.0", new Response("", { status: 500 }));
  await startVersion("1.1.0", new Response("no JSON"));
  expect(marker()).toEqual({ lastSeenVersion: "1.0.0" });
  const entries = ["1", "2", "3", "4", "5", "6"].map((id) => entry(id));
  // The marker has no date, so nothing is filtered out and only the limit drops the sixth.
  expect((await startVersion("1.1.0", { entries })).shown).toEqual(["1", "2", "3", "4", "5"]);
});

test("entries that can't be shown are passed over", () => {
  const good = entry("good");
  const bad = [{ ...good, tag: "Big" }, { ...good, date: "May 2" }, { ...good, body: undefined }, null, "text"];
  // An optional member of the wrong type is left out without costing the entry, and unknown
  // members don't come through.
  expect(parseFeed({ entries: [...bad, { ...good, area: 5, more: true }] })).toEqual([good]);
  expect([parseFeed(null), parseFeed({ entries: {} })]).toEqual([[], []]);
});
