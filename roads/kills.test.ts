/** Power failures in the middle of an answer. `KILLS=1000 npm run test:kills` goes on for as long as one likes. */
import { ConvexHttpClient } from "convex/browser";
import { expect, test } from "vitest";
import { api } from "../backend/_generated/api";
import type { Id } from "../backend/_generated/dataModel";
import { addresses, mainWindow, moveClock, restart, scriptModel } from "./application";
import { openMatter } from "./matter";

const kills = Number(process.env.KILLS) || 3;
const ANSWER = Array.from({ length: 300 }, (_, place) => `Sentence ${place + 1} of the answer.`).join("\n\n");

/** The backend as the signed-in person sees it, beside the window. */
async function signedInClient(): Promise<ConvexHttpClient> {
  const page = await mainWindow();
  const token = await page.evaluate(async () => (await globalThis.api.auth.getSession()).accessToken);
  if (!token) throw new Error("Nobody is signed in.");
  const client = new ConvexHttpClient((await addresses()).backend, {
    skipConvexDeploymentUrlCheck: true,
    logger: false,
  });
  client.setAuth(token);
  return client;
}

async function openedMatter(): Promise<Id<"projects">> {
  const page = await mainWindow();
  await openMatter(page);
  return new URL(page.url()).hash.split(/[/?]/)[2] as Id<"projects">;
}

/** The reply's text as far as the backend has it. */
async function replyOf(client: ConvexHttpClient, chatId: string) {
  const reply = (await client.query(api.chats.tail, { chatId, limit: 1 })).at(-1);
  const blocks = typeof reply?.content === "string" ? [] : (reply?.content ?? []);
  return { reply, text: blocks.map((block) => (block.type === "text" ? block.text : "")).join("") };
}

test(`nothing that was acknowledged is lost in ${kills} kills`, { timeout: kills * 60_000 }, async () => {
  const acknowledged: string[] = [];
  let seen = { chatId: "", text: "" };
  // Browsers write what a page keeps seconds later, or when they end. A device that forgets its number would be taken for
  // another one, and it has none before the first screen is there.
  await openedMatter();
  await restart();
  for (let kill = 1; kill <= kills; kill++) {
    const matterId = await openedMatter();
    const client = await signedInClient();
    const titles = new Set((await client.query(api.tasks.listByMatter, { matterId })).map((task) => task.title));
    // The list holds the newest thousand; the older ones were there after the kills before.
    expect(acknowledged.slice(-500).filter((title) => !titles.has(title))).toEqual([]);
    if (seen.chatId) expect((await replyOf(client, seen.chatId)).text).toContain(seen.text);

    await scriptModel({ steps: [{ text: ANSWER }] });
    const page = await mainWindow();
    await page.getByRole("textbox", { name: "Ask Tolvo" }).fill(`Question before kill ${kill}`);
    await page.keyboard.press("Enter");
    await page.getByText("Sentence 1 of").waitFor();
    const chatId = new URLSearchParams(new URL(page.url()).hash.split("?")[1]).get("chat") ?? "";

    const end = Date.now() + Math.random() * 1500;
    for (let note = 1; Date.now() < end; note++) {
      const title = `Kill ${kill}, note ${note}`;
      await client.mutation(api.tasks.create, { matterId, title });
      acknowledged.push(title);
      seen = { chatId, text: (await replyOf(client, chatId)).text };
    }
    await restart("kill");
  }

  // Nobody opens the chat again; time alone has to end the reply.
  await moveClock(30 * 60_000);
  await (await mainWindow()).evaluate(() => globalThis.api.auth.refresh());
  const { reply, text } = await replyOf(await signedInClient(), seen.chatId);
  expect(text).toContain(seen.text);
  expect(reply).toMatchObject({ status: "complete", stopReason: "stream_died" });
});
