/// <reference lib="dom" />
/**
 * A spoken conversation in the whole application, beyond what its scripted partner takes: from the last word to the first
 * sound, from speech to silence, and the gaps in an answer while a long chat grows.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { api } from "../backend/_generated/api.js";
import { openApplication } from "./lib/application.mjs";
import { compare } from "./lib/compare.mjs";

/**
 * The aims stand in for a competitor: `compare` gets a function that returns the constant, so the
 * ratio shows how near the application comes.
 */
const ANSWER_AIM_MS = 150;
const SILENCE_AIM_MS = 50;
const MESSAGES = Number(process.env.BENCH_MESSAGES ?? 2000);
const PIECES = 12;
const PLACE = { id: "bench", kind: /** @type {const} */ ("desktop"), label: "Bench" };
const KEYS = ["Control", "Shift", "V"];

const data = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
const { page, backend, matterId, gateway, stop } = await openApplication({ TOLVO_SCRIPTED: "1" }, data);
try {
  const words = "I go on and on about one thing and another, so that there is always something to hear. ".repeat(8);
  // Speech for the microphone, written into the data folder that the application was opened with.
  // The sentence is repeated eight times so that holding the keys has something to pick up.
  execFileSync("espeak-ng", ["-v", "en-us", "-w", join(data, "home/Tolvo Law/microphone.wav"), words]);
  await page.evaluate((place) => {
    localStorage.setItem("tolvo.voice.enabled", "1");
    localStorage.setItem("tolvo.workPlaceId", place); // An account works in one place at a time.
  }, PLACE.id);
  // The page has to start anew to find the settings just stored. The listening comes after it, as
  // a reload would throw the changed prototypes away.
  await page.reload();
  await page.getByRole("button", { name: "Hey Tolvo is off" }).waitFor();
  // Playwright sends the function's source to the page, so `listenIn` can use nothing from this
  // module.
  await page.evaluate(listenIn);

  await compare("the last word to the first sound, without the partner", answer, "the aim", async () => ANSWER_AIM_MS);
  await compare("speech heard to silence", interrupt, "the aim", async () => SILENCE_AIM_MS);

  await page.keyboard.press("Escape");
  const quiet = await gapsIn(await chatOf(2), false);
  const busy = await gapsIn(await chatOf(MESSAGES), true);
  console.log(
    `gaps in ${PIECES} pieces of speech while a reply streams into ${MESSAGES} messages: ${busy.toFixed(0)} ms; in a quiet chat: ${quiet.toFixed(0)} ms (aim 0)`,
  );
} finally {
  await stop();
}

/** Notes when sound goes out and comes in, and when it is heard. */
function listenIn() {
  // Zero means "not yet". That lets `||=` keep the first moment of each kind, and lets `until`
  // wait for a value above zero. `forget` sets the fields back in place, as the functions below
  // hold on to this very object.
  const times = {
    released: 0,
    sent: 0,
    arrived: 0,
    sounded: 0,
    loudSince: 0,
    silencedAfter: 0,
    ends: 0,
    gaps: 0,
    due: 0,
    late: 0,
  };
  Object.assign(globalThis, { times });
  const now = () => performance.now();
  // The keys come up one by one and the first of them counts. An event's `timeStamp` runs on the
  // same clock as `performance.now()`, so the two can be subtracted.
  addEventListener("keyup", ({ timeStamp }) => (times.released ||= timeStamp), { capture: true });

  const { send } = WebSocket.prototype;
  WebSocket.prototype.send = function (frame) {
    const sound = typeof frame === "string" && /"audioInput".*"content":"([^"]*)"/.exec(frame)?.[1];
    if (sound) {
      // Overwritten with each frame, unlike the others: after the release it holds the moment of
      // the last sound sent.
      times.sent = now();
      const bytes = Uint8Array.from(atob(sound), (letter) => letter.charCodeAt(0));
      const samples = Array.from(new Int16Array(bytes.buffer), (sample) => (sample / 32768) ** 2);
      // The mean power in decibels below full scale. The limit of -35 is an effective amplitude of
      // about 583 out of 32,768; pure silence gives minus infinity and is not loud.
      const isLoud = 10 * Math.log10(samples.reduce((sum, square) => sum + square, 0) / samples.length) >= -35;
      // Keeps the start of an unbroken loud stretch; a single quiet frame sets it back to zero.
      times.loudSince = isLoud ? times.loudSince || now() : 0;
    }
    send.call(this, frame);
  };
  const onmessage = Object.getOwnPropertyDescriptor(WebSocket.prototype, "onmessage");
  Object.defineProperty(WebSocket.prototype, "onmessage", {
    set(listener) {
      // The browser's own setter gets a wrapper that takes its notes first and then passes the
      // event on to the page's listener.
      onmessage?.set?.call(this, (/** @type {MessageEvent} */ event) => {
        const sound = typeof event.data === "string" && /"audioOutput".*"content":"([^"]*)"/.exec(event.data)?.[1];
        if (sound) {
          times.arrived ||= now();
          if (times.due) times.late += Math.max(0, now() - times.due);
          // When the sound received so far will have been played. Four base64 letters carry three
          // bytes, and 48 bytes last a millisecond: 6,400 letters are 4,800 bytes, or 100 ms. What
          // arrives after that moment adds its delay to `late`.
          times.due = Math.max(now(), times.due) + (sound.length * 0.75) / 48;
        }
        listener?.(event);
      });
    },
  });

  const { start, stop } = AudioBufferSourceNode.prototype;
  AudioBufferSourceNode.prototype.start = function (when = 0) {
    const { currentTime } = this.context;
    // The audio context counts in seconds on a clock of its own, so only the distance to its
    // present is taken over, in milliseconds. A start time already past means now.
    times.sounded ||= now() + Math.max(0, when - currentTime) * 1000;
    // The hole between the planned end of one piece and the start of the next: an end at 2.00 s
    // and a start at 2.05 s add 50 ms. The first piece after `forget` has no predecessor and adds
    // none.
    if (times.ends) times.gaps += Math.max(0, when - times.ends) * 1000;
    times.ends = Math.max(when, currentTime) + (this.buffer?.duration ?? 0);
    start.call(this, when);
  };
  AudioBufferSourceNode.prototype.stop = function () {
    times.silencedAfter ||= now() - times.loudSince;
    stop.call(this);
  };
}

/** @returns {Promise<Record<string, number>>} */
function times() {
  return page.evaluate("times");
}
function forget() {
  return page.evaluate("for (const name in times) times[name] = 0");
}

/** @param {object[]} entries */
async function script(...entries) {
  // The partner's lines have to be there before the keys go down, so callers script first and
  // speak after.
  const answered = await fetch(`${gateway}/local/script`, { method: "POST", body: JSON.stringify(entries) });
  if (!answered.ok) throw new Error(await answered.text());
}

async function hold() {
  for (const key of KEYS) await page.keyboard.down(key);
}
async function release() {
  for (const key of KEYS.toReversed()) await page.keyboard.up(key);
}

/** @param {string} name */
async function until(name) {
  await page.waitForFunction((field) => Reflect.get(globalThis, "times")[field] > 0, name);
}

/** @param {string} text */
async function say(text) {
  // The keys stay down until the page shows what was heard. Forgetting just before the release
  // leaves the release as the first thing noted.
  await hold();
  await page.getByText(text).last().waitFor();
  await forget();
  await release();
}

async function answer() {
  // The random number makes the text unique, so `say` cannot mistake an earlier round's question
  // for this one.
  const question = `Who pays ${Math.random()}`;
  await script({ voice: { heard: question, steps: [{ text: "Her." }] } });
  await say(question);
  await until("sounded");
  const { released = 0, sent = 0, arrived = 0, sounded = 0 } = await times();
  await setTimeout(1500);
  // Two stretches without the partner's time between them. Released at 1,000, last sent at 1,040,
  // first arrived at 1,900 and sounded at 1,960 make 40 + 60 = 100 ms; the 860 in between are left
  // out.
  return sent - released + (sounded - arrived);
}

async function interrupt() {
  const question = `Tell me ${Math.random()}`;
  await script({ voice: { heard: question, steps: [{ text: `${words()}.` }] } }, { voice: { heard: "Stop" } });
  await say(question);
  await until("sounded");
  // Forgotten while the answer is playing, so that `loudSince` belongs to the interrupting speech
  // and `silencedAfter` to the first stop that follows it.
  await forget();
  await hold();
  await until("silencedAfter");
  await release();
  const { silencedAfter = 0 } = await times();
  await setTimeout(1500);
  // So long it has to last before it counts as speech.
  return Math.max(0, silencedAfter - 200);
}

function words() {
  return "There is a lot to say about that ".repeat(8);
}

/** @param {number} messages */
async function chatOf(messages) {
  const chatId = await backend.mutation(api.chats.createChat, { matterId, title: `${messages} messages` });
  // Each turn leaves two messages, the question and its answer, so 2,000 messages take 1,000
  // turns. The answer is marked complete before the next turn begins.
  for (let count = 0; count < messages; count += 2) {
    const turn = { chatId, content: `Question ${count}`, place: PLACE };
    const { assistantMessageId } = await backend.mutation(api.chats.startLocalTurn, turn);
    const content = [{ type: /** @type {const} */ ("text"), text: `Answer ${count}, which is **not** long.` }];
    await backend.mutation(api.chats.patchAssistantMessage, {
      assistantMessageId,
      content,
      toolEvents: [],
      status: "complete",
    });
  }
  return chatId;
}

/** @param {string} chatId @param {boolean} isStreaming */
async function gapsIn(chatId, isStreaming) {
  // Changing only the hash keeps the document, and with it everything that `listenIn` has put in
  // place.
  await page.evaluate((address) => {
    location.hash = address;
  }, `#/matters/${matterId}?chat=${chatId}`);
  const box = page.getByRole("textbox", { name: "Ask Tolvo", exact: true });
  await box.waitFor();
  // Each piece says about two seconds and the next follows after 1.5, so speech arrives ahead of
  // its playing and a gap points to the page.
  const pieces = Array.from({ length: PIECES }, () => [{ text: "This takes about two seconds." }, { wait: 1500 }]);
  await script({ voice: { heard: "Go to the point", steps: pieces.flat() } });
  if (isStreaming) {
    // 400 steps of 50 ms keep the written reply streaming for some 20 seconds, about as long as
    // the speech is listened to.
    const reply = Array.from({ length: 400 }, (_, at) => [{ text: `Word ${at} and **more** of it. ` }, { wait: 50 }]);
    await script({ steps: reply.flat() });
    await box.fill("Go on.");
    await box.press("Enter");
    // Speaking begins once the reply is visibly under way.
    await page.getByText("Word 3 ").waitFor();
  }
  await hold();
  await page.waitForFunction(() => document.querySelector("textarea")?.value.includes("to the point"));
  await forget();
  await release();
  await until("sounded");
  // 12 * 1,700 ms is 20.4 seconds, which outlasts the 18 seconds of scripted waits.
  await setTimeout(PIECES * 1700);
  const { gaps = 0, late = 0 } = await times();
  return Math.max(0, gaps - late); // What came too late could not be played in time.
}
