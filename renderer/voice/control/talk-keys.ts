/** The shortcut that is held to talk: into the field that has the focus, else with Tolvo. */
import { notify } from "../../kit";
import { setMicHeld } from "../audio/microphone-gate";
import { beginTalk, endTalk } from "../audio/microphone-meter";
import { dictationTarget } from "../dictation/target";
import { chatSpeaker } from "../reading/read-aloud";
import type { FieldDictation } from "./field-dictation";
import type { WakeFlow } from "./wake-flow";
import type { Surroundings, WordRouting } from "./word-routing";

/** While a conversation is there, a shorter press is a slip. */
const TAP_MS = 300;
const SILENT =
  "Nothing was heard. If you spoke, check that the microphone isn't muted, or choose another one in Settings, under Voice.";
const MODIFIER = /^(?:Meta|Shift|Control|Alt)(?:Left|Right)$/;

type TalkKeysOptions = Pick<Surroundings, "talk"> & {
  shortcut: { readonly current: { matches: (press: KeyboardEvent) => boolean; code: string } };
  routing: WordRouting;
  wake: WakeFlow;
  dictation: FieldDictation;
};

export function createTalkKeys({ talk, shortcut, routing, wake, dictation }: TalkKeysOptions) {
  let isHeld = false;
  // True from `begin`, or from taking over an utterance after the wake phrase, until release. A
  // held key alone doesn't set it, so `letGo` knows whether there is a turn to end.
  let isTalking = false;
  /** The key went down before there was a conversation. */
  let isWaiting = false;
  // Set only while a press is younger than `TAP_MS`. Released after 200 ms, the timer is cleared
  // and no turn begins; held for 300 ms, `begin` runs.
  let tap: ReturnType<typeof setTimeout> | undefined;

  const begin = () => {
    tap = undefined;
    isTalking = true;
    beginTalk();
    routing.begin(false);
  };

  const letGo = () => {
    if (!isHeld) return;
    isHeld = false;
    if (endTalk()) notify(SILENT, { tone: "hint" });
    // A press that went into a field never opened the microphone gate or began a turn, so nothing
    // below applies to it.
    if (dictation.stop()) return;
    setMicHeld(false);
    isWaiting = false;
    clearTimeout(tap);
    tap = undefined;
    if (!isTalking) return;
    isTalking = false;
    routing.end(false);
  };

  return {
    isHeld: () => isHeld,
    letGo,
    down(press: KeyboardEvent) {
      if (!shortcut.current.matches(press)) return;
      press.preventDefault(); // Each repetition too: elsewhere these keys paste.
      // The key repeats while it is held, and a second `begin` would cut up the turn under way.
      if (press.repeat || isHeld) return;
      isHeld = true;
      const field = dictationTarget();
      if (field) {
        wake.leave();
        beginTalk();
        return dictation.start(field);
      }
      setMicHeld(true);
      // The user was already speaking after the wake phrase. That turn goes on without a new
      // `begin`, and from here the release of the key ends it.
      if (wake.end() === "talking") {
        isTalking = true;
        routing.press.byKeys = true;
      } else if (talk.current?.live) {
        tap = setTimeout(begin, TAP_MS);
      } else {
        if (chatSpeaker.inbox()) chatSpeaker.stop();
        // Talking can't begin before there is a connection. `connected` begins the turn later,
        // provided that the key is still down by then.
        isWaiting = true;
        routing.isPanelUp.set(true);
        void talk.current?.start();
      }
    },
    up({ code }: KeyboardEvent): void {
      // Letting go of any modifier ends the press too. With Ctrl+Shift+V, releasing Shift first
      // already ends it, though V is still down.
      if (code === shortcut.current.code || MODIFIER.test(code)) letGo();
    },
    /** The conversation listens. */
    connected(): void {
      if (isWaiting && isHeld) begin();
      isWaiting = false;
    },
  };
}
