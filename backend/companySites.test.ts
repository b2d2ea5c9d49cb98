// @vitest-environment edge-runtime
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "./_generated/api";
import { openFirm } from "./firm.fixture";

const origin = "http://localhost:9000";
const WEEK_MS = 7 * 24 * 3600_000;
/** The pages of the company's site, by their path. */
const site = new Map<string, string>();
const stored = new Map<string, string>();
let summaries = 0;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2027, 2, 8, 9) });
  const storageKeys = { accessKeyId: "LOCAL", secretAccessKey: "secret", region: "local" };
  const services = { backend: origin, gateway: origin, web: origin, storage: origin, storageKeys, gatewayKey: "key" };
  vi.stubGlobal("tolvoServices", services);
  vi.stubGlobal("fetch", async (address: string, { method, body }: { method?: string; body?: string } = {}) => {
    const { pathname } = new URL(address);
    if (method === "PUT") stored.set(pathname, body ?? "");
    if (method !== "POST") return new Response();
    const request = JSON.parse(body ?? "{}");
    if (pathname.endsWith("/web-fetch")) {
      const text = site.get(new URL(request.url).pathname);
      return text ? Response.json({ text }) : new Response("", { status: 404 });
    }
    if (pathname.endsWith("/messages")) {
      summaries++;
      const frames = [{ delta: { text: `Summary ${summaries}` } }, { type: "message_stop" }];
      return new Response(frames.map((frame) => `data: ${JSON.stringify(frame)}\n\n`).join(""));
    }
    const text = [...stored].find(([path]) => decodeURIComponent(path).endsWith(request.storageKey))?.[1] ?? "";
    if (pathname.endsWith("/measure")) {
      return Response.json({ sizeBytes: text.length, contentHash: await sha256(text), fileType: "other" });
    }
    return Response.json({ pages: [text], pageCount: 1 });
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function sha256(text: string): Promise<string> {
  const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(text));
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, "0")).join("");
}

test("a company's site is read again each week, and only what changed is taken anew", async () => {
  const { backend, as, matterId, partyId } = await openFirm();
  const lead = as("lead");
  const settle = async (waitMs: number) => {
    vi.advanceTimersByTime(waitMs);
    for (let round = 0; round < 5; round++) {
      await backend.finishInProgressScheduledFunctions();
      vi.advanceTimersByTime(1);
    }
  };
  const read = async () => {
    const answer = await lead.query(api.companySites.forCompany, { partyId, site: "harlow.example" });
    return answer?.sites[0];
  };
  site.set("/", "We haul freight.").set("/about", "Founded in 1998.");
  const place = { partyId, url: "https://harlow.example" };
  await lead.mutation(api.companySites.setSiteForMatter, { matterId, ...place, url: "harlow.example", comment: "" });
  await settle(1);
  const first = await read();
  expect(first).toMatchObject({
    state: "ready",
    pageCount: 2,
    runChanged: 2,
    brief: { text: "Summary 1", shared: false },
  });

  await settle(WEEK_MS);
  const second = await read();
  expect(second).toMatchObject({ state: "ready", runChanged: 0, lastChangedAt: first?.lastChangedAt });
  expect(second?.lastCheckedAt).toBeGreaterThan(first?.lastCheckedAt ?? 0);
  expect(summaries).toBe(1);

  await lead.mutation(api.companySites.editBrief, { ...place, text: "Our own words" });
  site.set("/about", "Founded in 1999.");
  await settle(WEEK_MS);
  expect(await read()).toMatchObject({
    runChanged: 1,
    pageCount: 2,
    brief: { text: "Our own words", edited: true },
    held: { text: "Summary 2" },
  });

  await lead.mutation(api.parties.update, { partyId, websites: [{ url: place.url, keepUpdated: false }] });
  site.set("/about", "Founded in 2000.");
  await settle(WEEK_MS);
  expect(summaries).toBe(2);
});
