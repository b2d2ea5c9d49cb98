/** When Tolvo's spoken answer plays as silence: it is muted, or the words were meant for a chat or the screen. */
import { vlog } from "../voice-log";
import { voiceMuted } from "../voice-switches";

let holdsWithoutCut = false;
let squelch = { on: false, keepsHoldLine: false };
let isOnHoldLine = false;

export const setHoldWithoutCut = (on: boolean): void => {
  holdsWithoutCut = on;
};
export const holdingWithoutCut = (): boolean => holdsWithoutCut;

export const setSquelch = (on: boolean, keepsHoldLine = false): void => {
  squelch = { on, keepsHoldLine: on && keepsHoldLine };
};
export const squelched = (): boolean => squelch.on;

export function setHoldLineAudio(on: boolean): void {
  if (on && !isOnHoldLine) vlog("hold-line", { squelched: squelch.on });
  isOnHoldLine = on;
}
export const isHoldLineAudio = (): boolean => isOnHoldLine;

/** Whether the next piece of sound plays as silence of the same length. */
export const silenceChunk = (): boolean => voiceMuted() || (squelch.on && !(squelch.keepsHoldLine && isOnHoldLine));
