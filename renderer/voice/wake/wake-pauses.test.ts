/*
 * Feeds loudness frame by frame into a wake conversation and checks which callbacks come, and with
 * which frame. Time passes only through the frame lengths, so no clock has to be faked. The
 * callbacks write into one list, and each step gets back just the entries its own frames added.
 * Limits are therefore approached to one frame short, then crossed.
 */
import { expect, test } from "vitest";
import { createWakeConversation } from "./wake-pauses";

const FRAME_MS = 8;
const QUIET = -70;
const SPEECH = -30;

function listen(options?: Parameters<typeof createWakeConversation>[1]) {
  const heard: string[] = [];
  const talk = createWakeConversation(
    {
      onSpeech: (leadMs) => heard.push(`speech ${leadMs}`),
      onPause: () => heard.push("pause"),
      onPrompt: () => heard.push("prompt"),
      onEnd: () => heard.push("end"),
    },
    options,
  );
  /** What happens within so many frames of one loudness. */
  const hear = (frames: number, db: number) => {
    const before = heard.length;
    for (let frame = 0; frame < frames; frame++) talk.feed(db, FRAME_MS);
    return heard.slice(before);
  };
  return { ...talk, hear };
}

test("a silent user is asked once after five seconds, and left alone ten seconds later", () => {
  const { hear, phase } = listen();
  // The 150 ms of deafness swallow 19 frames, as 18 cover only 144 ms; after them 625 frames make
  // the 5000 ms.
  expect(hear(19 + 624, QUIET)).toEqual([]);
  expect(hear(1, QUIET)).toEqual(["prompt"]);
  expect(hear(1249, QUIET)).toEqual([]);
  expect(hear(1, QUIET)).toEqual(["end"]);
  expect([phase(), hear(5000, SPEECH)]).toEqual(["over", []]);
});

test("the first words are there from their beginning", () => {
  const atOnce = listen();
  expect(atOnce.hear(19 + 14, SPEECH)).toEqual([]);
  expect(atOnce.hear(1, SPEECH)).toEqual([`speech ${1300 + 34 * FRAME_MS}`]);
  const afterBreath = listen();
  afterBreath.hear(60, QUIET);
  // The 480 ms of quiet exceed the 300 ms gap, which cuts the lead back to 200 ms.
  expect(afterBreath.hear(15, SPEECH)).toEqual([`speech ${200 + 15 * FRAME_MS}`]);
});

test("a knock on the table is no speech, a stammer is", () => {
  const { hear } = listen();
  hear(19, QUIET);
  // Quiet takes back half its length: 96 ms less 20 plus 40 is 116, one frame short of the 120 ms
  // onset.
  expect([hear(12, SPEECH), hear(5, QUIET), hear(5, SPEECH)]).toEqual([[], [], []]);
  expect(hear(1, SPEECH)).toHaveLength(1);
});

test("an utterance ends with 1.2 seconds of silence, or after a minute", () => {
  const { hear } = listen();
  hear(34, SPEECH);
  expect([hear(149, QUIET), hear(1, SPEECH), hear(149, QUIET), hear(1, QUIET)]).toEqual([[], [], [], ["pause"]]);
  expect(hear(1249, QUIET)).toEqual([]);
  expect(hear(1, QUIET)).toEqual(["end"]);
  const endless = listen();
  endless.hear(34, SPEECH);
  // Pauses of 400 ms stay under 1200 ms, so the total decides: 59 rounds of 1000 ms, then 1000 ms
  // more.
  for (let second = 0; second < 59; second++)
    expect([...endless.hear(75, SPEECH), ...endless.hear(50, QUIET)]).toEqual([]);
  expect(endless.hear(125, SPEECH)).toEqual(["pause"]);
});

test("while the assistant speaks nothing is heard and nobody has to hurry", () => {
  const { hear, setBusy } = listen();
  setBusy(true);
  expect(hear(10_000, SPEECH)).toEqual([]);
  setBusy(false);
  expect(hear(19 + 14, SPEECH)).toEqual([]);
  expect(hear(1, SPEECH)).toEqual([`speech ${900 + 34 * FRAME_MS}`]);
});

test("speech stands out from the room, and is never a whisper", () => {
  const loudRoom = listen({ floor: -40 });
  expect(loudRoom.hear(60, -29)).toEqual([]);
  // The floor plus 12 dB gives -58, but the threshold stays at -50 or above.
  expect(listen({ floor: -70 }).hear(60, -55)).toEqual([]);
  expect(listen({ floor: -40 }).hear(60, -27)).toHaveLength(1);
});
