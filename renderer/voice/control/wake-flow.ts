/** After “Hey Tolvo”, words go without a key to the field in focus, else to Tolvo, until the user has done. */
import { createValueStore } from "../../kit/value-store";
import { OPEN_ASK_EVENT } from "../../platform/ask-button";
import { voiceConfirmOpen } from "../confirmation/pending";
import { playStartCue, playStopCue, primeCueAudio } from "../cues";
import { dictationTarget } from "../dictation/target";
import { chatSpeaker } from "../reading/read-aloud";
import { vlog } from "../voice-log";
import { onMicFrame, onMicLevel, replayRecent, roomFloor, takeRecent } from "../wake/microphone-tap";
import { createWakeConversation, REMOTE_TAIL, type WakeConversation, type WakePhase } from "../wake/wake-pauses";
import type { FieldDictation } from "./field-dictation";
import { voiceTakesWords } from "./heard-words";
import type { Surroundings, WordRouting } from "./word-routing";

const PROMPT = "What can I do for you?";

type WakeFlowOptions = Pick<Surroundings, "talk"> & {
  routing: WordRouting;
  dictation: FieldDictation;
  isKeyHeld: () => boolean;
};

export function createWakeFlow({ talk, routing, dictation, isKeyHeld }: WakeFlowOptions) {
  const state = createValueStore<"off" | "armed" | "talking">("off");
  let exchange: WakeConversation | undefined;
  let stopFeeding = () => {};
  let isBusy = false;
  /** The palette that took the words is closed. */
  let isAskClosed = false;

  /** Answers with what went on. A press under way is the caller's to end. */
  const end = (): WakePhase | undefined => {
    const phase = exchange?.phase();
    exchange?.cancel();
    exchange = undefined;
    isAskClosed = false;
    stopFeeding();
    state.set("off");
    dictation.stop();
    return phase;
  };

  const handlers = {
    onSpeech(leadMs: number) {
      state.set("talking");
      const field = dictationTarget();
      if (field) return dictation.start(field, { replay: takeRecent(leadMs), subscribe: onMicFrame });
      routing.begin(true, leadMs);
      replayRecent(leadMs);
    },
    onPause() {
      state.set("armed");
      if (!dictation.stop()) routing.end(true);
    },
    onPrompt: () => routing.say(PROMPT, "voice-wake-prompt"),
    onEnd() {
      end();
      playStopCue();
    },
  };

  const leave = () => {
    if (end() === "talking") routing.end(true);
  };
  const followAsk = () => {
    if (isAskClosed && !isBusy && !voiceConfirmOpen()) leave();
    isAskClosed &&= isBusy;
  };

  return {
    state,
    end,
    /** Ends the exchange, and with it what the user was saying. */
    leave,
    /**
     * The same with the palette, unless what was asked for comes to a question: whoever spoke without a key answers
     * without one.
     */
    leaveWithAsk(): void {
      isAskClosed = true;
      followAsk();
    },
    phase: (): WakePhase | undefined => exchange?.phase(),
    setBusy(busy: boolean): void {
      isBusy = busy;
      exchange?.setBusy(busy);
      followAsk();
    },
    wake(): void {
      vlog("wake", { busy: isBusy, conversation: exchange !== undefined });
      if (!talk.current?.live || isKeyHeld() || exchange) return;
      routing.isPanelUp.set(true);
      primeCueAudio();
      playStartCue();
      if (!chatSpeaker.inbox() && !dictationTarget() && !voiceTakesWords()) {
        window.dispatchEvent(new CustomEvent(OPEN_ASK_EVENT, { detail: { voice: true } }));
      }
      const started = createWakeConversation(handlers, {
        floor: roomFloor(),
        ...(api.app.remoteSession && { afterBusy: REMOTE_TAIL }),
      });
      exchange = started;
      started.setBusy(isBusy);
      stopFeeding = onMicLevel(started.feed);
      state.set("armed");
    },
  };
}
export type WakeFlow = ReturnType<typeof createWakeFlow>;
