/*
 * Holds spoken conversations with a scripted model and checks what the page shows, when it records
 * and plays, and what the gateway received. Each test first sets the microphone's speech and the
 * model's script, then opens the page, whose recording and playing functions are wrapped so that
 * their state can be read from `window.sound`. From there it presses and releases the talk button
 * and polls for the state and the last line said.
 */
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { addresses, openWindow, scriptModel, speakIntoMicrophone, unscriptModel } from "./application";

afterEach(unscriptModel);

/**
 * Speech and reconnecting take real time, more than the one second that `expect.poll` allows by
 * default.
 */
const PATIENTLY = { timeout: 20_000 };

/** What the page does with the microphone and the speakers. */
type Sound = { microphones: MediaStreamTrack[]; isSounding: boolean };
/**
 * A track stays in the list after it has ended, so its `readyState` tells whether a microphone is
 * still open.
 */
const isListening = (page: Page) =>
  page.evaluate(() =>
    (window as unknown as { sound: Sound }).sound.microphones.some(({ readyState }) => readyState === "live"),
  );
const isSounding = (page: Page) => page.evaluate(() => (window as unknown as { sound: Sound }).sound.isSounding);

async function startTalking() {
  const page = await openWindow("/kit");
  // Has to happen before the conversation starts: a microphone or sound requested earlier would
  // not pass through the wrapped functions.
  await page.evaluate(() => {
    const sound: Sound = { microphones: [], isSounding: false };
    Object.assign(window, { sound });
    // `getUserMedia` fails when it is called without its object, hence the `bind`.
    const request = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const stream = await request(constraints);
      sound.microphones.push(...stream.getTracks());
      return stream;
    };
    const { start, stop } = AudioBufferSourceNode.prototype;
    AudioBufferSourceNode.prototype.start = function (...when) {
      sound.isSounding = true;
      // A sound that plays to its end calls no `stop`, so its end is noted here.
      this.addEventListener("ended", () => (sound.isSounding = false));
      start.apply(this, when);
    };
    AudioBufferSourceNode.prototype.stop = function (...when) {
      // Set at once, without waiting for the `ended` event, so that a cut can be read right after
      // the press.
      sound.isSounding = false;
      stop.apply(this, when);
    };
  });
  const state = page.getByLabel("State of the conversation");
  const said = page.getByLabel("What was said").locator("li");
  const talk = page.getByRole("button", { name: "Hold to talk" });
  const hold = async () => {
    // `mouse.down` presses wherever the pointer is, so it is moved onto the button first. The
    // press lasts until `release`.
    await talk.hover();
    await page.mouse.down();
  };
  await page.clock.install(); // it runs on as ever, until a test lets it jump
  await page.getByRole("button", { name: "Start a conversation" }).click();
  return { page, state, said, hold, release: () => page.mouse.up(), waitFor: waitFor(state) };
}

const waitFor = (state: ReturnType<Page["getByLabel"]>) => (name: string) =>
  expect.poll(() => state.textContent(), PATIENTLY).toBe(name);

/** What reached the gateway. */
async function received(): Promise<Record<string, unknown>[]> {
  return (await (await fetch(`${(await addresses()).gateway}/local/script`)).json()).voice;
}

test("a question is heard while it is spoken, looked up and answered; an answer can be cut off", async () => {
  await speakIntoMicrophone("How many letters has the word lease, if you count them one by one?");
  await scriptModel(
    {
      voice: {
        heard: "How many letters has lease",
        steps: [
          { tool: "count_letters", input: { word: "lease" } },
          { text: "Five letters, and every one of them is there. Shall I go on and on about the lease?" },
        ],
      },
    },
    { voice: { heard: "No thanks", steps: [{ text: "Fine." }] } },
  );
  const { page, said, hold, release, waitFor } = await startTalking();
  await waitFor("listening");
  // Reaching this state does not open the microphone; holding the button does.
  expect(await isListening(page)).toBe(false);
  await hold();
  // Read before the release: the words must appear while the button is still held.
  await expect.poll(() => said.allTextContents(), PATIENTLY).toEqual(["You: How many letters has lease"]);
  await release();
  await waitFor("speaking");
  // The tool's result has to reach the gateway: "lease" has five letters.
  expect(await received()).toContainEqual({ result: '{"letters":5}' });
  await expect.poll(() => isSounding(page), PATIENTLY).toBe(true);

  await hold();
  // Read once, not polled: the press itself has to silence the answer. The poll before it made
  // sure that there was sound to cut off.
  expect(await isSounding(page)).toBe(false);
  await expect.poll(() => said.last().textContent(), PATIENTLY).toBe("You: No thanks");
  await release();
  await expect.poll(() => said.last().textContent(), PATIENTLY).toBe("Tolvo: Fine.");
  await waitFor("listening");
  await expect.poll(() => isListening(page), PATIENTLY).toBe(false);
  await page.getByRole("button", { name: "End the conversation" }).click();
  await waitFor("ended");
});

test("a connection rests, and one that breaks is made anew in the middle of a question; a refused one says why", async () => {
  await speakIntoMicrophone("What did we say about the hearing, and when will it be, and who has to be there?");
  await scriptModel(
    { voice: { connect: { cutAfter: 3000 } } },
    { voice: { connect: { wait: 1000 } } },
    { voice: { heard: "What did we say" } },
    { voice: { heard: "When is the hearing", steps: [{ text: "On Monday." }] } },
    { voice: { heard: "And where", steps: [{ text: "In room 12." }] } },
  );
  const { page, said, state, hold, release, waitFor } = await startTalking();
  await waitFor("listening");
  // Held through the break and the reconnecting, until the rest of the question has been heard.
  await hold();
  await waitFor("reconnecting");
  await expect
    .poll(() => said.allTextContents(), PATIENTLY)
    .toContainEqual(expect.stringContaining("lost for a moment"));
  await expect.poll(() => said.last().textContent(), PATIENTLY).toBe("You: When is the hearing");
  await release();
  await expect.poll(() => said.last().textContent(), PATIENTLY).toBe("Tolvo: On Monday.");
  await waitFor("listening");
  // Makes the page's timers of the next 41 seconds fall due without the test waiting that long;
  // after them the microphone must be off.
  await page.clock.fastForward(41_000);
  await expect.poll(() => isListening(page), PATIENTLY).toBe(false);
  await page.waitForTimeout(500); // the recording begins anew once the browser has let go of its microphone
  await hold();
  await expect.poll(() => said.last().textContent(), PATIENTLY).toBe("You: And where");
  await release();
  await expect.poll(() => said.last().textContent(), PATIENTLY).toBe("Tolvo: In room 12.");
  // The answer given before the rest went to the gateway again as history, so the conversation
  // goes on where it was.
  expect(await received()).toContainEqual({ history: "On Monday.", role: "ASSISTANT" });
  await page.getByRole("button", { name: "End the conversation" }).click();
  await expect.poll(() => isListening(page), PATIENTLY).toBe(false);

  // Sent by the script and awaited word for word, so the page has to show the reason it was given.
  const reason = "Too many people are talking with Tolvo. Try again in a minute.";
  await scriptModel({ voice: { connect: { close: 4029, reason } } });
  await page.getByRole("button", { name: "Start a conversation" }).click();
  await page.getByText(reason).waitFor();
  expect(await state.textContent()).toBe("error");

  await scriptModel({ voice: { ticket: 403 } });
  await page.getByRole("button", { name: "Start a conversation" }).click();
  // Unlike the reason above, these words are not in the script: the page has its own for a refused
  // ticket.
  await page.getByText("Voice conversations aren't enabled for your account yet.").waitFor();
});
