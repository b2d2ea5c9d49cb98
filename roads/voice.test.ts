/*
 * Talks to the application by a held shortcut or a wake phrase and checks where the words go: to a
 * spoken conversation, a focused field or a matter's chat. What is heard and answered is scripted,
 * so each test prepares the microphone and the script first and opens the window afterwards. The
 * opened page keeps lists of its microphone tracks and playing sounds, from which the tests learn
 * whether it really listens or speaks, whatever its buttons say. Script entries stand in the order
 * in which connections are made and words are spoken, so a change in a test's steps needs the same
 * change in its script.
 */
import type { Page, WebSocket } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { addresses, installWakeWord, openWindow, scriptModel, speakIntoMicrophone, unscriptModel } from "./application";
import { ask, composer, openMatter } from "./matter";

// An entry that a test leaves unused would otherwise be there for the next test.
afterEach(unscriptModel);

/** What is heard is scripted; there only has to be somebody speaking. */
const ENDLESS = "I go on and on about one thing and another, so that there is always something to hear. ".repeat(8);
/** The machine may be busy with something else. */
const SHORTCUT = ["Control", "Shift", "V"];

/**
 * Opens a window at the path with voice switched on and with its microphone and sounds observed.
 * The init script only runs when a page loads, so the address is set first and the reload then
 * starts the application with everything in place.
 */
async function openTalking(path: string) {
  const page = await openWindow("/kit");
  await page.addInitScript(() => {
    localStorage.setItem("tolvo.voice.enabled", "1");
    const microphones: MediaStreamTrack[] = [];
    const sounds = new Set<AudioBufferSourceNode>();
    Object.assign(window, { microphones, sounds });
    // The originals are kept, because the replacements still have to start and stop the real
    // sound.
    const { start, stop } = AudioBufferSourceNode.prototype;
    AudioBufferSourceNode.prototype.start = function (...when) {
      sounds.add(this);
      // A sound leaves the set when it has played out or when stop is called, whichever comes
      // first, so the set's size tells whether something is playing.
      this.addEventListener("ended", () => sounds.delete(this));
      start.apply(this, when);
    };
    AudioBufferSourceNode.prototype.stop = function (...when) {
      sounds.delete(this);
      stop.apply(this, when);
    };
    // Without bind the browser refuses the call, since getUmedia needs mediaDevices as its this.
    const request = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const stream = await request(constraints);
      // Tracks are added and not taken out again; whether one still listens is read from its state
      // later.
      microphones.push(...stream.getTracks());
      return stream;
    };
  });
  await page.evaluate((address) => {
    location.hash = address;
  }, path);
  await page.reload();
  await page.getByRole("button", { name: "Hey Tolvo is off" }).waitFor();
  const panel = page.getByRole("status", { name: "Talking with Tolvo" });
  const hold = async () => {
    for (const key of SHORTCUT) await page.keyboard.down(key);
  };
  // The keys go up in the opposite order. toReversed makes a new array, so SHORTCUT keeps its
  // order for the next hold.
  const release = async () => {
    for (const key of SHORTCUT.toReversed()) await page.keyboard.up(key);
  };
  return {
    page,
    panel,
    hold,
    release,
    // Holds the keys until the words show as heard, then lets go. The words have to equal those of
    // the script's entry, or the wait runs out. A conversation can show as a status or as a
    // dialog, so both are looked in, and the last match is the newest.
    async say(words: string) {
      await hold();
      await panel
        .or(page.getByRole("dialog", { name: "Talking with Tolvo" }))
        .getByText(`You: ${words}`)
        .last()
        .waitFor();
      await release();
    },
  };
}

/**
 * A track that was stopped counts as "ended", so one live track among all that were ever opened is
 * enough.
 */
const isListening = (page: Page) =>
  page.evaluate(() =>
    (window as unknown as { microphones: MediaStreamTrack[] }).microphones.some(
      ({ readyState }) => readyState === "live",
    ),
  );
const isSounding = (page: Page) => page.evaluate(() => (window as unknown as { sounds: Set<unknown> }).sounds.size > 0);
/** What reached the gateway. */
const received = async (): Promise<object[]> =>
  (await (await fetch(`${(await addresses()).gateway}/local/script`)).json()).voice;
/**
 * Makes one script entry: the words that are heard, then the model's steps in answer to them. The
 * cast to never lets it pass wherever scriptModel takes an entry.
 */
const heard = (words: string, ...steps: object[]) => ({ voice: { heard: words, steps } }) as never;

test("a spoken question is answered, a matter opens, and a change waits for the yes", async () => {
  await speakIntoMicrophone(ENDLESS);
  // "No." and "Yes." have no steps, because the window settles the open question without a further
  // answer from the model. The reply to "Thanks" is long so that it is still being spoken when it
  // is interrupted.
  await scriptModel(
    heard("Open Reyes", { tool: "go_to", input: { matter: "reyes" } }, { text: "It's open." }),
    heard(
      "Add Bluewater",
      { tool: "create_client", input: { name: "Bluewater Marina", kind: "company" } },
      { text: "Shall I?" },
    ),
    heard("No."),
    heard(
      "Add Harbor",
      { tool: "create_client", input: { name: "Harbor Light", kind: "company" } },
      { text: "Shall I?" },
    ),
    heard("Yes."),
    heard(
      "Report a bug",
      { tool: "open_support_form", input: { kind: "bug", details: "The calendar is empty." } },
      { text: "Shall I send it?" },
    ),
    heard("Yes, send it", { tool: "send_support_form", input: {} }, { text: "It's gone." }),
    heard("Thanks", {
      text: "You are welcome, and there is a lot more to say about that. ".repeat(8),
    }),
    heard("Stop it"),
  );
  const { page, panel, say, hold, release } = await openTalking("/today");
  await say("Open Reyes");
  await page.getByRole("heading", { name: "Reyes v. Capital Couriers, Inc." }).waitFor();
  await panel.getByText("Tolvo: It's open.").waitFor();

  await expectAccessible(page, "the conversation in a header");

  const question = page.getByRole("button", { name: "Create client" });
  for (const [request, answer] of [
    ["Add Bluewater", "No."],
    ["Add Harbor", "Yes."],
  ] as const) {
    await say(request);
    // The question has to be on screen before it is answered; said earlier, "Yes." would have
    // nothing to agree to.
    await question.waitFor();
    if (answer === "No.") await expectAccessible(page, "a question that can be answered aloud");
    await say(answer);
    await question.waitFor({ state: "detached" });
    // A client who has been created is opened.
    expect(page.url()).toContain(answer === "No." ? "/matters/" : "");
  }
  await page.getByRole("heading", { name: "Harbor Light" }).waitFor();
  await panel.getByText("Harbor Light is a client now.").waitFor();
  const tabs = await page.getByRole("navigation", { name: "Client" }).boundingBox();
  // The panel has to begin below the tabs: with tabs at 60 and 40 high, its top must be over 100.
  // Tabs that aren't found count as Infinity, so the check fails instead of passing by accident.
  expect((await panel.boundingBox())?.y, "the page's name and tabs stay free").toBeGreaterThan(
    (tabs?.y ?? Infinity) + (tabs?.height ?? 0),
  );

  // The form's field has the focus, and is not what the answer is meant for.
  await say("Report a bug");
  const form = page.getByRole("textbox", { name: "Please provide details" });
  await expect.poll(() => form.inputValue()).toBe("The calendar is empty.");
  await say("Yes, send it");
  await form.waitFor({ state: "detached" });

  await say("Thanks");
  await panel.getByText("Tolvo is speaking").waitFor();
  // The panel's words don't prove that anything is played, so the sounds themselves are asked.
  await expect.poll(() => isSounding(page)).toBe(true);
  // Pressing the shortcut alone has to silence the answer, before any words are recognised. That
  // is why say isn't used here: it would let go of the keys before the silence could be checked.
  await hold();
  await expect.poll(() => isSounding(page)).toBe(false);
  await panel.getByText("You: Stop it").waitFor();
  await release();
  await expect.poll(() => isListening(page)).toBe(false);
  await page.keyboard.press("Escape");
  await panel.waitFor({ state: "detached" });
});

test("what is dictated stands in the field; in another window nothing listens", async () => {
  await speakIntoMicrophone(ENDLESS);
  await scriptModel(
    { voice: { connect: { cutAfter: 1200 } } }, // what was said until then is heard anew
    heard("calloway"),
    heard("calloway farms"),
    heard("What is due", { text: "The answer to the notice." }),
  );
  const { page, panel, hold, release, say } = await openTalking("/matters");
  // Both windows have voice switched on, so only the one in front may take the shortcut.
  const other = await openTalking("/today");
  await page.bringToFront();
  const filter = page.getByPlaceholder("Filter by matter or client…");
  // With the cursor at the start, the dictated words land before "v.", and the filter reads like
  // the beginning of the matter's name.
  await filter.fill("v.");
  await filter.press("Home");
  await hold();
  // The second hearing replaces the first: "calloway" and then "calloway farms" must not become
  // "calloway calloway farms".
  await expect.poll(() => filter.inputValue()).toMatch(/^calloway farms/);
  await release();
  await page.getByText("Calloway Farms v. Meridian Foods").waitFor();
  expect(await panel.count()).toBe(0);

  // As long as the field has the focus, words are dictated into it; without it they are a question
  // for the panel.
  await filter.blur();
  await say("What is due");
  await panel.getByText("Tolvo: The answer to the notice.").waitFor();
  expect([await isListening(other.page), await other.panel.count()]).toEqual([false, 0]);
  // Switched off there, it is off here.
  await other.page.evaluate(() => localStorage.removeItem("tolvo.voice.enabled"));
  // The setting was changed in the other window, so this one has to notice it without a reload and
  // give up its microphone.
  await panel.waitFor({ state: "detached" });
  await expect.poll(() => isListening(page)).toBe(false);
});

test("a lost connection comes back by itself; where nobody can hear, the window says why and is calm again", async () => {
  await speakIntoMicrophone(ENDLESS);
  await scriptModel(
    { voice: { connect: { cutAfter: 1500 } } },
    { voice: { connect: {} } },
    heard("Hello"),
    heard("Who pays", { text: "That the roof leaks." }),
    { voice: { connect: {} } },
    heard("And where", { text: "In the kitchen." }),
    { voice: { connect: {} } },
    { voice: { connect: { close: 4003, reason: "Talking needs a speech service. Ask whoever runs this computer." } } },
  );
  const { page, panel, hold, release, say } = await openTalking("/today");
  const links: WebSocket[] = [];
  // Listening starts before the first hold, so that the list holds both the connection that is cut
  // and the one that follows.
  page.on("websocket", (link) => link.url().includes("/voice/") && links.push(link));
  await page.clock.install(); // it runs on as ever, until it is told to jump
  await hold();
  await panel.getByText("lost for a moment").waitFor();
  await release();
  await say("Who pays");
  await panel.getByText("Tolvo: That the roof leaks.").waitFor();
  // The pause is counted from the end of the answer, so the clock may not jump while it is still
  // being spoken.
  await expect.poll(() => isSounding(page)).toBe(false);
  // The connection rests, once the answer has ended for the window, too, and the next one knows what was said.
  await expect
    .poll(async () => {
      // Each attempt jumps 41 seconds further, so a timer that is set a little late is still
      // reached by the next one.
      await page.clock.fastForward(41_000);
      return links.map((link) => link.isClosed());
    })
    .toEqual([true, true]);
  await say("And where");
  await panel.getByText("Tolvo: In the kitchen.").waitFor();
  // The new connection has no memory of its own; the earlier answer has to be sent to it as
  // history.
  expect(await received()).toContainEqual({ history: "That the roof leaks.", role: "ASSISTANT" });
  await page.keyboard.press("Escape");
  await panel.waitFor({ state: "detached" });

  // The model that knows the wake phrase is not on this machine.
  const talk = page.getByRole("button", { name: "Hey Tolvo is" });
  await talk.click();
  await panel.getByText(`"Hey Tolvo" isn't installed on this computer. Hold the shortcut to talk.`).waitFor();
  // The button was pressed in vain, so it has to return to its unpressed state and leave no
  // microphone open.
  await expect.poll(() => talk.getAttribute("aria-pressed")).toBe("false");
  await expect.poll(() => isListening(page)).toBe(false);
  await page.keyboard.press("Escape");
  await hold();
  await panel.getByText("Talking needs a speech service.").waitFor();
  await release();
  await panel.getByRole("button", { name: "Close" }).click();
  await panel.waitFor({ state: "detached" });
  // This time the refusal comes with the ticket, before there is a connection, and has to be
  // explained in the panel as well.
  await scriptModel({ voice: { ticket: 403 } });
  await hold();
  await panel.getByText("Voice conversations aren't enabled for your account yet.").waitFor();
  await release();
  await page.getByRole("button", { name: "Matters", exact: true }).click();
  await panel.waitFor({ state: "detached" });
});

test("what is said after “Hey Tolvo” is asked without a key, and the microphone is open as long as the button says so", async () => {
  await installWakeWord();
  // Only the sound matters for waking; which words are understood is set by the script below.
  await speakIntoMicrophone("Hey Tolvo, what is due on the lease this week, and who has to be there?");
  await scriptModel(heard("Hey Tolvo, what is due this week", { text: "I am not asked." }), {
    steps: [{ text: "The answer to the notice." }],
  });
  const { page } = await openTalking("/today");
  // The name is matched in part, so the button is found both when it says "off" and after that
  // word has changed.
  const talk = page.getByRole("button", { name: "Hey Tolvo is" });
  await talk.click();
  // The wake phrase is cut off and the rest begins with a capital letter.
  await expect.poll(() => page.getByRole("textbox", { name: "Ask Tolvo" }).inputValue()).toBe("What is due this week");
  await page.getByText("The answer to the notice.").waitFor();
  // With the button on, the microphone stays open after the answer, ready for the next phrase.
  expect([await talk.getAttribute("aria-pressed"), await isListening(page)]).toEqual(["true", true]);
  await talk.click();
  await expect.poll(() => isListening(page)).toBe(false);
});

test("words said into a chat are not lost with the connection, and stay there when the user turns to another matter", async () => {
  await speakIntoMicrophone(ENDLESS);
  await scriptModel(
    { steps: [{ text: "Good morning from the farm." }] },
    { steps: [{ text: "Good morning from the bakery." }] },
    { voice: { connect: { cutAfter: 4000 } } },
    { voice: { connect: {} } },
    heard("ask the landlord about the roof and the cellar"),
    heard("ask the landlord about the roof and why he said that"), // the next connection hears it from the beginning
  );
  const { page, hold, release } = await openTalking("/matters");
  await openMatter(page, "Calloway Farms v. Meridian Foods");
  await ask(page, "Hello");
  await page.getByText("Good morning from the farm.").waitFor();
  // Both addresses are kept, so that the test can change matters while the keys are held.
  const other = page.url();
  await openMatter(page);
  await ask(page, "Hello");
  await page.getByText("Good morning from the bakery.").waitFor();
  const chat = page.url();

  await hold();
  // "and why" is only in the second hearing, so this match shows that the new connection's words
  // have replaced "and the cellar".
  await expect.poll(() => composer(page).inputValue()).toMatch(/^ask the landlord about the roof and why/);
  await page.getByText("The connection was lost for a moment.").waitFor();
  await page.goto(other);
  // The keys go up in the other matter, though the words were begun in the first one.
  await release();
  // Nothing can be waited for when nothing should come, so late words get a second and a half to
  // turn up in the wrong chat.
  await page.waitForTimeout(1500);
  expect(await composer(page).inputValue()).toBe("");
  await page.goto(chat);
  // The whole text is compared, so words that were lost or entered twice would both show.
  await expect.poll(() => composer(page).inputValue()).toBe("ask the landlord about the roof and why he said that");
});

test("in a chat, spoken words join those that were typed, and the reply is read as one would tell it", async () => {
  await speakIntoMicrophone(ENDLESS);
  const table = "| Month | Rent |\n| --- | --- |\n| May | $900 |";
  // The answer mixes what is read aloud with what isn't: bold marks and the citation are left out,
  // the table stays on screen, and the last item gets the full stop it lacks.
  await scriptModel(
    { steps: [{ text: `Rent is **$1.5 million** [Lease p. 3].\n\n${table}\n\n- Pay first.\n- Then write` }] },
    heard("and who pays", { text: "I am not asked." }),
    heard("Read it back", { text: "I am not asked." }),
  );
  const { page, hold, release } = await openTalking("/matters");
  await openMatter(page);
  await ask(page, "What is the rent?");
  await page.getByText("Then write").waitFor();
  // Checks the field twice: while the keys are held it shows the words, and after the release it
  // holds what should remain of them.
  const says = async (words: string, left: string) => {
    await hold();
    await expect.poll(() => composer(page).inputValue()).toContain(words);
    await release();
    await expect.poll(() => composer(page).inputValue()).toBe(left);
  };
  await composer(page).fill("Find out");
  await says("and who pays", "Find out and who pays");
  // This is a command, not a part of the message, so it disappears again and the earlier draft is
  // left as it was.
  await says("Read it back", "Find out and who pays");
  const read = 'Rent is $1.5 million. Pay first. Then write. The rest is on screen; say "read it all" to hear it.';
  await expect.poll(received).toContainEqual({ read });
});
