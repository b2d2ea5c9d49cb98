/*
 * Checks the limit on files that arrive at once over one link. It runs a real server over a
 * storage whose put never settles, so each accepted file stays under way.
 */
import { expect, test, vi } from "vitest";
import { serve } from "../http";
import type { Objects } from "../storage/objects";
import { createDropBox } from "./file-request-page";

test("nobody fills the disk by sending over one link at once more than anybody looks through", async () => {
  let arriving = 0;
  const put = () => {
    arriving++;
    return new Promise<never>(() => {});
  };
  const request = { firmName: "Hale", recipientName: "Ana", folder: "matter", isFull: false };
  const site = await serve(
    "the test",
    createDropBox({ runInternal: async () => request }, { put } as unknown as Objects),
  );
  const send = (link: string) => fetch(`${site.url}/drop/${link}?name=a.txt`, { method: "POST", body: "a" });
  const sendEndless = (link: string) => void send(link).catch(() => {});
  for (let count = 0; count < 10; count++) sendEndless("one");
  // Once all ten have reached put, the next over this link must be refused, whatever the timing.
  await vi.waitFor(() => expect(arriving).toBe(10), { timeout: 10_000 });
  expect((await send("one")).status).toBe(429);
  // Another link has its own count, so this one gets through.
  sendEndless("another");
  await vi.waitFor(() => expect(arriving).toBe(11), { timeout: 10_000 });
  await site.stop();
});
