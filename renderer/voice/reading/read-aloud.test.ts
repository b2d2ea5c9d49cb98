// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";

// Set before the module loads: a static import would be hoisted above this line, so the speaker is
// imported dynamically below.
vi.stubGlobal("api", { voice: { log: () => undefined } });
const { createChatSpeaker } = await import("./read-aloud");

/** A speaker whose sounds last until they are ended by hand. */
function newSpeaker() {
  const heard: string[] = [];
  // Ends the sound that is playing now; each `play` puts its own in place of the last.
  let end: (() => void) | undefined;
  const speaker = createChatSpeaker({
    fetchSpeech: async (text) => {
      if (text === "broken") throw new Error("no sound");
      // The text itself travels as the sound, so `heard` can be compared with plain strings.
      return text as unknown as AudioBuffer;
    },
    playback: {
      async play(speech) {
        heard.push((await speech) as unknown as string);
        await new Promise<void>((done) => {
          end = done;
        });
      },
      halt: () => end?.(),
    },
  });
  const settle = async () => {
    // Lets chained promises run on without a timer, so it also works while the clock is faked.
    for (let turn = 0; turn < 20; turn++) await Promise.resolve();
  };
  const finish = async () => {
    end?.();
    await settle();
  };
  return { speaker, heard, settle, finish };
}

test("queued texts follow each other, a new one replaces them, and a failed one holds up nobody", async () => {
  const { speaker, heard, settle, finish } = newSpeaker();
  void speaker.speak("one", { queue: true });
  const broken = speaker.speak("broken", { queue: true });
  // It fails during `finish`, before the `expect` below listens; without this the rejection would
  // count as unhandled.
  broken.catch(() => {});
  void speaker.speak("three", { queue: true });
  await settle();
  await finish();
  await expect(broken).rejects.toThrow("no sound");
  expect(heard).toEqual(["one", "three"]);
  void speaker.speak("four");
  await settle();
  expect(heard.at(-1)).toBe("four");
  speaker.stop();
  await settle();
  expect(speaker.isSpeaking()).toBe(false);
});

test("while somebody talks into a chat nothing is read, and then only the newest", async () => {
  vi.useFakeTimers();
  const { speaker, heard, settle } = newSpeaker();
  // Texts are held only if somebody talks and an inbox is there.
  speaker.addInbox({
    send: () => true,
    keep: () => true,
    show: () => {},
    clear: () => {},
    setVoice: () => {},
    names: [],
  });
  speaker.setUserTalking(true);
  for (const text of ["one", "two", "three"]) await speaker.speak(text);
  speaker.setUserTalking(false);
  vi.advanceTimersByTime(500);
  // Talking again after 500 ms clears the timer, so the full 1200 ms count from the second end:
  // 1199 bring nothing, one more reads "three".
  speaker.setUserTalking(true);
  speaker.setUserTalking(false);
  vi.advanceTimersByTime(1199);
  await settle();
  expect(heard).toEqual([]);
  vi.advanceTimersByTime(1);
  await settle();
  expect(heard).toEqual(["three"]);
  vi.useRealTimers();
});
