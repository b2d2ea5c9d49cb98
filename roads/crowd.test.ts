/**
 * Two people write into one chat at once, one of them in two windows, on a network that delays and loses answers.
 * `CROWDS=50 FIRST_SEED=1 npx vitest run --project roads roads/crowd.test.ts` goes on for as long as one likes.
 */
import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { ConvexHttpClient } from "convex/browser";
import { chromium, type Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { api } from "../backend/_generated/api";
import type { Id } from "../backend/_generated/dataModel";
import { startColleague } from "./colleague";
import { startEchoModel } from "./echo-model";
import { composer, goTo, openMatter } from "./matter";
import { controlNetwork, cutNetwork, setDelay } from "./slow-network";
import { startApplication, stop } from "./start";

/**
 * An unset variable, a zero or something that is no number falls back to the default, here as in
 * the next line.
 */
const crowds = Number(process.env.CROWDS) || 2;
const firstSeed = Number(process.env.FIRST_SEED) || 1;
const STEPS = 20;
/** Nothing has happened for so many looks. */
const CALM_LOOKS = 8;

// One minute for starting plus a minute and a half for each chat: the two default crowds get 240
// seconds.
test(`whatever is written in ${crowds} crowded chats is asked once and answered`, {
  timeout: 60_000 + crowds * 90_000,
}, async () => {
  const { pages, backend } = await openWindows();
  // Splitting "#/matters/abc?chat=x" at slashes and question marks gives "#", "matters", "abc" and
  // so on, so the id is at place 2.
  const matterId = new URL((await openMatter(pages[0])).url()).hash.split(/[/?]/)[2] as Id<"projects">;
  await askAtTheEnd(pages, await signedInClient(pages[0] as Page, backend), matterId);
  for (let seed = firstSeed; seed < firstSeed + crowds; seed++) {
    // A new client for each seed takes the session's present token, so a long run does not depend
    // on the one it began with.
    const client = await signedInClient(pages[0] as Page, backend);
    const chatId = await client.mutation(api.chats.createChat, { matterId });
    expect(await writeTogether(pages, client, `#/matters/${matterId}?chat=${chatId}`, seed), `seed ${seed}`).toEqual(
      [],
    );
  }
});

/** What is asked in the instant in which an answer ends brings that answer no second time. */
async function askAtTheEnd([page, , second]: Page[], client: ConvexHttpClient, matterId: Id<"projects">) {
  if (!page || !second) return;
  const chatId = await client.mutation(api.chats.createChat, { matterId });
  for (const window of [page, second]) {
    await goTo(window, `#/matters/${matterId}?chat=${chatId}`);
    await composer(window).waitFor();
  }
  const writeIn = async (window: Page, question: string) => {
    await composer(window).fill(question);
    await composer(window).press("Enter");
  };
  // Not awaited yet: the listener has to be in place before the question is sent, or a quick
  // answer could end unheard.
  const ended = page.evaluate(
    () =>
      new Promise<void>((done) => {
        globalThis.api.agent.onEvent(({ update }) => update.type === "completed" && done());
      }),
  );
  // Only the first window is slowed; the second can write without delay as soon as the end is
  // heard.
  await setDelay(page, 2500);
  await writeIn(page, "#1# Why?");
  await ended;
  // From another window, for in the first one the question would wait behind the answer.
  await writeIn(second, "#2# Why?");
  // Gives an empty list while anything is queued or streaming, so the poll goes on. Then it lists
  // the answered marks in order; an answer brought twice would show as 1, 1, 2.
  const answers = async () => {
    const rows = await client.query(api.chats.listMessages, { chatId });
    if (rows.some(({ status, queued }) => queued || status === "streaming")) return [];
    return rows.flatMap(({ role, content }) =>
      role === "assistant"
        ? [...JSON.stringify(content).matchAll(/Answer to <(\d+)>/g)].map(([, mark]) => Number(mark))
        : [],
    );
  };
  await expect.poll(answers).toEqual([1, 2]);
  await setDelay(page, 0);
}

async function openWindows(): Promise<{ pages: Page[]; backend: string }> {
  const data = mkdtempSync(join(tmpdir(), "tolvo-crowd-"));
  // These hooks run in reverse order, so the folder goes last, after the browser, the application
  // and the model have let go of it.
  onTestFinished(() => rm(data, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 }));
  const model = await startEchoModel();
  onTestFinished(model.stop);
  const settings = { TOLVO_MODEL_KEY: "none", TOLVO_MODEL_URL: model.url, TOLVO_SCRIPTED: "" };
  const { child, addresses } = await startApplication(data, settings);
  onTestFinished(() => stop(child, "restart"));
  const browser = await chromium.connectOverCDP(addresses.debugging);
  onTestFinished(() => browser.close());
  const main = browser
    .contexts()[0]
    ?.pages()
    .find((page) => page.url().includes("window=1"));
  if (!main) throw new Error("The application has no window.");
  const second = await main.context().newPage();
  const { page: colleague } = await startColleague(["--sign-in", "paralegal@firm.example"], settings, data);
  const pages = [main, colleague, second];
  // The network is put under control before each page is loaded anew. The second window is still
  // blank and has no origin of its own, so it borrows that of the main one, which alone keeps
  // window=1.
  for (const page of pages) {
    await controlNetwork(page);
    await page.goto(
      `${new URL((page === second ? main : page).url()).origin}/index.html?${page === main ? "window=1" : ""}`,
    );
    await page.locator("main").first().waitFor();
  }
  return { pages, backend: addresses.backend };
}

async function signedInClient(page: Page, backend: string): Promise<ConvexHttpClient> {
  const token = await page.evaluate(async () => (await globalThis.api.auth.getSession()).accessToken);
  const client = new ConvexHttpClient(backend, { skipConvexDeploymentUrlCheck: true, logger: false });
  client.setAuth(token ?? "");
  return client;
}

/** Says what is wrong with the chat in the end. */
async function writeTogether(pages: Page[], client: ConvexHttpClient, chat: string, seed: number): Promise<string[]> {
  // The acts, the windows and the pauses are drawn from the seed, so a failing seed can be run
  // again; how the messages cross on the way still depends on real time.
  const random = createRandom(seed);
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item;
  let written = 0;
  const open = async (page: Page) => {
    await goTo(page, chat);
    await composer(page).waitFor();
  };
  /** Or sends again what could not be sent. */
  const write = async (page: Page) => {
    // The mark is raised and used in one go, with no await between, so three windows writing at
    // once get three different numbers.
    if (!(await composer(page).inputValue()).trim()) await composer(page).pressSequentially(`#${++written}# Why?`);
    await composer(page).press("Enter");
  };
  const acts = {
    write,
    // Ignores the window that was drawn and writes in all three.
    writeTogether: () => Promise.all(pages.map(write)),
    leave: async (page: Page) => {
      await goTo(page, "#/matters");
      await sleep(random() * 500);
      await open(page);
    },
    delay: (page: Page) => setDelay(page, pick([0, 50, 200, 400])),
    cut: cutNetwork,
  };
  // Plain writing is in the deck twice, so it comes up in two of six draws.
  const deck = [acts.write, acts.write, acts.writeTogether, acts.leave, acts.delay, acts.cut];

  await Promise.all(pages.map(open));
  for (let step = 0; step < STEPS; step++) {
    const act = pick(deck);
    await act(pick(pages));
    // The product of two random numbers favours short pauses: up to 800 ms, but about 200 on
    // average, so acts often overlap.
    await sleep(random() * random() * 800);
  }
  for (const page of pages) await setDelay(page, 0);

  const chatId = new URLSearchParams(chat.split("?")[1]).get("chat") ?? "";
  let messages: { role: string; text: string }[] = [];
  const end = Date.now() + 45_000;
  // Waits for the chat to settle. Text left in a composer is sent again, and that or an unfinished
  // message starts the count of quiet looks over; the 45 seconds keep a chat that never settles
  // from holding the test for ever.
  for (let calm = 0; calm < CALM_LOOKS && Date.now() < end; calm++) {
    await sleep(400);
    for (const page of pages) {
      if (!(await composer(page).inputValue()).trim()) continue;
      await write(page);
      calm = 0;
    }
    const rows = await client.query(api.chats.listMessages, { chatId });
    if (rows.some(({ status, queued }) => queued || status === "streaming")) calm = 0;
    messages = rows.map(({ role, content, stopReason = "" }) => ({
      role,
      text: `${stopReason} ${JSON.stringify(content)}`,
    }));
  }
  // Gives the matching messages, not their number. The signs around a mark keep 1 from being found
  // in 11.
  const count = (by: string, words: string) => messages.filter(({ role, text }) => role === by && text.includes(words));
  // Each mark from 1 to the last one written must be asked exactly once and answered at least
  // once.
  const faults = Array.from({ length: written }, (_, place) => place + 1).flatMap((mark) => {
    const asked = count("user", `#${mark}#`).length;
    const answered = count("assistant", `Answer to <${mark}>`).length;
    // Once more where a note reached the turn of somebody who asked something else meanwhile.
    return asked === 1 && answered > 0
      ? []
      : [`${mark} stands in the chat ${asked} times and was answered ${answered} times`];
  });
  if (count("assistant", "Finished after losing contact").length > 0) faults.push("a running reply was closed");
  // An empty list means that nothing is wrong. Otherwise the whole chat follows the faults, so
  // that the failure can be read without running it again.
  return faults.length > 0 ? [...faults, ...messages.map(({ role, text }) => `${role}: ${text}`)] : [];
}

/** Mulberry32: the same numbers for the same seed. */
function createRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // The shift makes the number unsigned and the division brings it to at least 0 and below 1, so
    // pick never reaches past the end of its list: six cards give places 0 to 5.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}
