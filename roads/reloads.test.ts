/**
 * Several answers run at once, with steps, questions and papers, while the window is loaded anew and crashes at random
 * moments, and now and then everything is killed. `RELOADS=1000 FIRST_SEED=1 npm run test:reloads` takes half an hour.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { ConvexHttpClient } from "convex/browser";
import { type Browser, chromium, type Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { api as backend } from "../backend/_generated/api";
import type { Id } from "../backend/_generated/dataModel";
import { type Chance, createChance } from "../shared/testing/chance";
import { ask, composer, goTo, openMatter } from "./matter";
import { type Part, readAnswer, startNumberedModel } from "./numbered-model";
import { startApplication, stop } from "./start";

const reloads = Number(process.env.RELOADS) || 8;
const firstSeed = Number(process.env.FIRST_SEED) || 1;
const CHATS = 3;
/** One round in so many ends with the power cut. */
const KILL_ONCE_IN = 12;
/** The desktop process brings a crashed page back five times a minute. */
const CRASH_ONCE_IN = 15;
const LONGEST_ROUND_MS = 90_000;

type Model = Awaited<ReturnType<typeof startNumberedModel>>;
type Asked = { chatId: Id<"chats">; mark: number };

test(`answers arrive whole, once and in order over ${reloads} reloads`, {
  timeout: 120_000 + reloads * 10_000,
  retry: 0,
}, async () => {
  const model = await startNumberedModel();
  onTestFinished(model.stop);
  const application = await openApplication(model);
  let done = 0;
  for (let seed = firstSeed; done < reloads; seed++) {
    const chance = createChance(seed);
    const asked = await askEverywhere(application, model, chance, seed);
    const isKilled = reloads > 100 && chance.once(KILL_ONCE_IN);
    done += await disturb(application, model, chance, asked, isKilled ? 2 : Number.POSITIVE_INFINITY);
    if (isKilled) await application.kill();
    const faults = await findFaults(application, model, asked, isKilled);
    expect(faults, `seed ${seed}`).toEqual([]);
    if (reloads > 100) console.log(`seed ${seed}: ${done} reloads`);
  }
});

type Application = Awaited<ReturnType<typeof openApplication>>;

async function openApplication(model: Model) {
  const data = mkdtempSync(join(tmpdir(), "tolvo-reloads-"));
  onTestFinished(() => rmSync(data, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 }));
  const settings = { TOLVO_MODEL_KEY: "none", TOLVO_MODEL_URL: model.url, TOLVO_SCRIPTED: "" };
  let running = await startApplication(data, settings);
  onTestFinished(() => stop(running.child, "restart"));
  let browser: Browser | undefined;
  onTestFinished(() => browser?.close());

  const application = {
    page: undefined as unknown as Page,
    matterId: "" as Id<"projects">,
    /** Takes hold of the window, also after a crash. */
    async connect(): Promise<void> {
      await browser?.close();
      browser = await chromium.connectOverCDP(running.addresses.debugging);
      const pages = browser.contexts()[0]?.pages() ?? [];
      const page = pages.find((candidate) => candidate.url().includes("window=1"));
      if (!page) throw new Error("The application has no window.");
      application.page = page;
      await page.locator("main").first().waitFor();
    },
    async client(): Promise<ConvexHttpClient> {
      const token = await application.page.evaluate(async () => (await globalThis.api.auth.getSession()).accessToken);
      const options = { skipConvexDeploymentUrlCheck: true, logger: false } as const;
      const client = new ConvexHttpClient(running.addresses.backend, options);
      client.setAuth(token ?? "");
      return client;
    },
    async kill(): Promise<void> {
      await stop(running.child, "kill");
      running = await startApplication(data, settings);
      await application.connect();
    },
  };
  await application.connect();
  const page = await openMatter(application.page);
  application.matterId = new URL(page.url()).hash.split(/[/?]/)[2] as Id<"projects">;
  return application;
}

const openChat = async ({ page, matterId }: Application, chatId: string) => {
  await goTo(page, `#/matters/${matterId}?chat=${chatId}`);
  await composer(page).waitFor();
};

async function askEverywhere(application: Application, model: Model, chance: Chance, seed: number): Promise<Asked[]> {
  const client = await application.client();
  const asked: Asked[] = [];
  for (let place = 0; place < CHATS; place++) {
    const mark = seed * 100 + place;
    const tools = Array.from({ length: 1 + chance.below(4) }, () =>
      chance.pick(["askUser", "writeFile", "listFiles"] as const),
    );
    const parts: Part[] = tools.map((tool) => ({ numbers: 1 + chance.below(40), tool }));
    model.tell(mark, [...parts, { numbers: 1 + chance.below(60) }]);
    const chatId = await client.mutation(backend.chats.createChat, { matterId: application.matterId });
    await openChat(application, chatId);
    await ask(application.page, `#${mark}# Go.`);
    await expect.poll(() => model.isAsked(mark), { timeout: 20_000, interval: 20 }).toBe(true);
    asked.push({ chatId, mark });
  }
  return asked;
}

/** Loads the window anew at random moments until all answers are there; says how often. */
async function disturb(
  application: Application,
  model: Model,
  chance: Chance,
  asked: Asked[],
  longest: number,
): Promise<number> {
  const latest = Date.now() + LONGEST_ROUND_MS;
  let count = 0;
  while (count < longest && Date.now() < latest && !asked.every(({ mark }) => model.hasEnded(mark))) {
    await sleep(chance.below(500));
    count++;
    if (chance.once(CRASH_ONCE_IN)) await crash(application);
    else await application.page.reload({ waitUntil: "commit" });
    // Sometimes before the page has come to itself.
    if (chance.once(3)) continue;
    await application.page.locator("main").first().waitFor();
    await openChat(application, chance.pick(asked).chatId);
    const answer = application.page.getByRole("button", { name: /^State/ });
    await answer.click({ timeout: 400 }).catch(() => {}); // No question is open here.
  }
  return count;
}

async function crash(application: Application): Promise<void> {
  const session = await application.page.context().newCDPSession(application.page);
  const crashed = application.page.waitForEvent("crash");
  session.send("Page.crash").catch(() => {});
  await crashed;
  await sleep(1500);
  await application.connect();
}

async function findFaults(application: Application, model: Model, asked: Asked[], isCut: boolean): Promise<string[]> {
  await application.page.locator("main").first().waitFor();
  const client = await application.client();
  const faults: string[] = [];
  for (const { chatId, mark } of asked) {
    if (isCut) await openChat(application, chatId); // Whoever looks at it ends what has died.
    const read = async () => {
      const replies = (await client.query(backend.chats.listMessages, { chatId })).slice(1);
      const isOver = replies.every(({ status }) => status === "complete");
      const blocks = replies.flatMap(({ content }) => (typeof content === "string" ? [] : content));
      return { isOver, answer: readAnswer(blocks) };
    };
    await expect.poll(async () => (await read()).isOver, { timeout: 20_000, interval: 100 }).toBe(true);
    // The host may hand a finished answer back for a second look.
    const answer = (await read()).answer.replace(/(?:Fine\.)+$/, "");
    const whole = model.answerTo(mark);
    // A step that ran when the power went can only be shown as one that failed.
    const isRight = isCut ? whole.startsWith(answer.replace(/\[[^\]]*error\]$/, "")) : answer === whole;
    if (!isRight) faults.push(`said:  ${whole}`, `shown: ${answer}`);
  }
  return faults;
}
