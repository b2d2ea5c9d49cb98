/** Dictation into a field, one at a time in the window, whether a key or “Hey Tolvo” has started it. */
import { type DictationHandle, type DictationSource, startDictation } from "../dictation/dictation";
import { chatSpeaker } from "../reading/read-aloud";

/** `hush` silences Tolvo's own voice: the microphone would write it down too. */
export function createFieldDictation(matterId: () => string | undefined, hush: () => void) {
  let running: DictationHandle | undefined;
  let last: { field: HTMLElement; placed: Promise<void> } | undefined;
  const stop = (): boolean => {
    const wasRunning = running !== undefined;
    running?.stop();
    running = undefined;
    if (wasRunning) chatSpeaker.setUserTalking(false);
    return wasRunning;
  };
  return {
    start(field: HTMLElement, source?: DictationSource): void {
      stop();
      hush();
      chatSpeaker.stop();
      chatSpeaker.setUserTalking(true);
      const matter = matterId();
      running = startDictation(field, {
        ...(source && { source }),
        ...(matter && { matterId: matter }),
        after: last?.field === field ? last.placed : undefined,
      });
      last = { field, placed: running.placed };
    },
    /** True when there was one to stop. */
    stop,
  };
}
export type FieldDictation = ReturnType<typeof createFieldDictation>;
