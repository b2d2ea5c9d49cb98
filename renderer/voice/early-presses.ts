import { VOICE_CONVERSATION_EVENT } from "./panel/voice-bar";
import { matchesShortcut, readVoiceShortcut } from "./talk-shortcut";

/**
 * Keeps what the user presses to talk before anything can listen. Its end, called by whoever makes room for the
 * listener, lets it all happen once that one is there.
 */
export function keepEarlyPresses(): () => void {
  const kept: Event[] = [];
  const keep = (event: Event) => void kept.push(event);
  // Without the key going down nothing else counts.
  const keepLater = (event: Event) => kept.length > 0 && keep(event);
  const listening = new AbortController();
  const options = { signal: listening.signal, capture: true };
  window.addEventListener(VOICE_CONVERSATION_EVENT, keep, options);
  window.addEventListener("keydown", keepShortcut, options);
  window.addEventListener("keyup", keepLater, options);
  window.addEventListener("blur", keepLater, { signal: listening.signal });

  function keepShortcut(press: KeyboardEvent) {
    if (!matchesShortcut(press, readVoiceShortcut())) return;
    press.preventDefault(); // Elsewhere these keys paste.
    keep(press);
  }
  return () => {
    listening.abort();
    queueMicrotask(() => {
      for (const event of kept) window.dispatchEvent(event);
    });
  };
}
