/*
 * Turns a reply into the events that the window plays and shows. `say` announces a sentence,
 * streams its sound and then confirms the text. The sound block stays open afterwards: the next
 * `say` closes it as partial, or `end` closes it with the reason for stopping. An abort stops the
 * sound and the confirmation, but the caller still has to call `end`.
 */
import { randomUUID } from "node:crypto";
import type { Partner } from "./partner";
import { SPOKEN_RATE } from "./sound";

export type Send = (name: string, body: object) => void;

const HOLD_ID = "hold";

/** One reply on its way to the window: each sentence as announced text, sound, and final text. */
export function createReply(send: Send, partner: Partner, signal: AbortSignal, onPlaying: (ms: number) => void) {
  let soundId: string | undefined;
  let isEnded = false;

  const closeSound = (stopReason: string) => {
    if (soundId) send("contentEnd", { contentId: soundId, stopReason });
    soundId = undefined;
  };
  const openSound = () => {
    soundId = randomUUID();
    send("contentStart", { contentId: soundId, role: "ASSISTANT", type: "AUDIO" });
  };
  const play = async (text: string, contentId: string) => {
    for await (const pcm of partner.speak(text, signal)) {
      if (signal.aborted) return;
      send("audioOutput", { contentId, content: pcm.toString("base64") });
      // Samples are two bytes each, so twice `SPOKEN_RATE` bytes count as 1000 ms.
      onPlaying((pcm.length / 2 / SPOKEN_RATE) * 1000);
    }
  };

  return {
    async say(text: string): Promise<void> {
      closeSound("PARTIAL_TURN");
      sendWords(send, "ASSISTANT", text, "SPECULATIVE");
      openSound();
      await play(text, soundId ?? "");
      // After an abort the sentence stays speculative, because it wasn't sent to its end.
      if (!signal.aborted) sendWords(send, "ASSISTANT", text, "FINAL");
    },
    // Plays under a fixed ID and opens no block, so a sentence's open sound block is left as it
    // is.
    hold: (text: string) => play(text, HOLD_ID),
    /** Also a reply without a word has an end: the window waits for it. */
    end(stopReason: "END_TURN" | "INTERRUPTED"): void {
      // The first end counts: a reply that was interrupted can't be ended again as complete.
      if (isEnded) return;
      isEnded = true;
      if (!soundId) openSound();
      closeSound(stopReason);
    },
  };
}

export function sendWords(send: Send, role: "USER" | "ASSISTANT", text: string, generationStage: string): void {
  const contentId = randomUUID();
  const additionalModelFields = JSON.stringify({ generationStage });
  send("contentStart", { contentId, role, type: "TEXT", additionalModelFields });
  send("textOutput", { contentId, role, content: text });
  send("contentEnd", { contentId, stopReason: "PARTIAL_TURN" });
}
