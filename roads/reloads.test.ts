/**
 * Several answers run at once, with steps, questions and papers, while the window is loaded anew and crashes at random
 * moments, and now and then everything is killed. `RELOADS=1000 FIRST_SEED=1 npm run test:reloads` takes well over an hour.
 */
import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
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

const reloads = Number(process.env.RELOADS) || 3;
const firstSeed = Number(process.env.FIRST_SEED) || 1;
const CHATS = 3;
/** One round in so many ends with the power cut. */
const KILL_ONCE_IN = 12;
const CRASH_ONCE_IN = 12;
/** The desktop process brings a crashed page back five times a minute. */
const CRASH_PAUSE_MS = 13_000;
const LONGEST_ROUND_MS = 90_000;

type Model = Awaited<ReturnType<typeof startNumberedModel>>;
/** `note` is the mark of what the user said while the answer ran. */
type Asked = { chatId: Id<"chats">; mark: number; note?: number };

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
  onTestFinished(() => rm(data, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 }));
  const settings = { TOLVO_MODEL_KEY: "none", TOLVO_MODEL_URL: model.url, TOLVO_SCRIPTED: "" };
  let running = await startApplication(data, settings);
  onTestFinished(() => stop(running.child, "restart"));
  let browser: Browser | undefined;
  onTestFinished(() => browser?.close());

  const application = {
    page: undefined as unknown as Page,
    matterId: "" as Id<"projects">,
    crashedAt: 0,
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
  // Each new paper would otherwise ask whether to show it, over the field in which the next question is typed.
  await page.evaluate(() => localStorage.setItem("tolvo-law.drafts.follow", "always"));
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
    model.tell(mark, tellParts(chance));
    const chatId = await client.mutation(backend.chats.createChat, { matterId: application.matterId });
    await openChat(application, chatId);
    await ask(application.page, `#${mark}# Go.`);
    await expect.poll(() => model.isAsked(mark), { interval: 20 }).toBe(true);
    asked.push({ chatId, mark });
  }
  return asked;
}

function tellParts(chance: Chance): Part[] {
  const tools = Array.from({ length: 1 + chance.below(3) }, () =>
    chance.pick(["askUser", "writeFile", "listFiles"] as const),
  );
  const parts: Part[] = tools.map((tool) => ({ numbers: 1 + chance.below(150), tool }));
  return [...parts, { numbers: 1 + chance.below(250) }];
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
  while (count < longest && Date.now() < latest && !asked.every(({ mark, note }) => model.hasEnded(note ?? mark))) {
    await sleep(chance.below(500));
    count++;
    if (chance.once(CRASH_ONCE_IN) && Date.now() > application.crashedAt + CRASH_PAUSE_MS) await crash(application);
    else await reload(application);
    // Sometimes before the page has come to itself.
    if (chance.once(3)) continue;
    await application.page.locator("main").first().waitFor();
    const chat = (await findQuestion(application, asked)) ?? chance.pick(asked);
    await openChat(application, chat.chatId);
    await answerQuestion(application);
    if (!chat.note && chance.once(6)) await addNote(application, model, chance, chat);
  }
  return count;
}

async function answerQuestion({ page }: Application): Promise<void> {
  const answer = page.getByRole("button", { name: /^State/ });
  await answer.click({ timeout: 400 }).catch(() => {}); // No question is open here.
}

const findQuestion = ({ page, matterId }: Application, asked: Asked[]): Promise<Asked | undefined> =>
  page
    .evaluate(
      async ([matter, chats]) => {
        for (const chat of chats) {
          if ((await globalThis.api.agent.pendingQuestions(matter, chat.chatId)).length > 0) return chat;
        }
        return undefined;
      },
      [matterId, asked] as const,
    )
    .then((found) => asked.find(({ chatId }) => chatId === found?.chatId));

/** The window goes down again at any moment after the note stands in the chat. */
async function addNote(application: Application, model: Model, chance: Chance, chat: Asked): Promise<void> {
  const { chatId, mark } = chat;
  chat.note = mark + 50;
  model.tell(chat.note, tellParts(chance));
  const client = await application.client();
  await ask(application.page, `#${chat.note}# And this?`);
  const isThere = async () =>
    (await client.query(backend.chats.tail, { chatId, limit: 5 })).some(
      ({ content }) => typeof content === "string" && content.startsWith(`#${chat.note}#`),
    );
  await expect.poll(isThere, { interval: 10 }).toBe(true);
}

async function reload({ page }: Application): Promise<void> {
  const isAgain = await page.reload({ waitUntil: "commit" }).then(
    () => false,
    () => true, // The page before had not begun yet.
  );
  if (isAgain) await page.reload({ waitUntil: "commit" });
}

async function crash(application: Application): Promise<void> {
  const session = await application.page.context().newCDPSession(application.page);
  const crashed = application.page.waitForEvent("crash");
  session.send("Page.crash").catch(() => {});
  await crashed;
  application.crashedAt = Date.now();
  await sleep(1500);
  await application.connect();
}

async function findFaults(application: Application, model: Model, asked: Asked[], isCut: boolean): Promise<string[]> {
  await application.page.locator("main").first().waitFor();
  const client = await application.client();
  const faults: string[] = [];
  for (const { chatId, mark, note } of asked) {
    await openChat(application, chatId); // Whoever looks at it asks what waits, and ends what has died.
    const read = async () => {
      const messages = await client.query(backend.chats.listMessages, { chatId });
      const isOver =
        messages.at(-1)?.role === "assistant" && messages.every((m) => m.status === "complete" && !m.queued);
      const blocks = messages.flatMap(({ content }) => (typeof content === "string" ? [] : content));
      return { isOver, answer: readAnswer(blocks) };
    };
    const isOver = async () => {
      if ((await read()).isOver) return true;
      await answerQuestion(application); // On a slow machine the round has ended before everything was asked.
      return false;
    };
    await expect.poll(isOver, { interval: 100 }).toBe(true);
    // The host may hand a finished answer back for a second look.
    const answer = (await read()).answer.replace(/\[waitForImportsdone\]|Fine\./g, "");
    const noteAt = note ? answer.indexOf(`${note}:1`) : -1;
    const [first, second] = noteAt < 0 ? [answer, ""] : [answer.slice(0, noteAt), answer.slice(noteAt)];
    const isRight =
      isSaid(first, model.answerTo(mark), isCut || note !== undefined) &&
      (!note || isSaid(second, model.answerTo(note), isCut));
    if (!isRight) faults.push(`said:  ${model.answerTo(mark)} ${note && model.answerTo(note)}`, `shown: ${answer}`);
  }
  return faults;
}

/** A step that ran when the answer was cut short can only be shown as one that failed. */
const isSaid = (shown: string, said: string, mayBeCut: boolean): boolean =>
  mayBeCut ? said.startsWith(shown.replace(/\[[^\]]*(?:error|blocked)\]$/, "")) : shown === said;
