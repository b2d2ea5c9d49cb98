// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import type { Api } from "../../bridge/channels";
import { keepEarlyPresses } from "./early-presses";
import { toggleVoiceConversation, VOICE_CONVERSATION_EVENT } from "./panel/voice-bar";

// `matchesShortcut` and `readVoiceShortcut` run against this stub, which holds nothing but a
// platform.
beforeEach(() => {
  globalThis.api = { app: { platform: "linux" } } as unknown as Api;
});

const key = (type: "keydown" | "keyup", code: string, held = {}) =>
  window.dispatchEvent(new KeyboardEvent(type, { code, cancelable: true, ...held }));

test("what is pressed to talk before anything listens happens, in its order, as soon as something does", async () => {
  const handOver = keepEarlyPresses();
  key("keyup", "KeyA");
  const wentOn = key("keydown", "KeyV", { ctrlKey: true, shiftKey: true });
  key("keydown", "KeyB");
  key("keyup", "KeyV");
  toggleVoiceConversation();
  // Stops the keeping at once but replays in a microtask, so the listeners added below in the same
  // run still hear it all.
  handOver();
  const heard: string[] = [];
  for (const type of ["keydown", "keyup", VOICE_CONVERSATION_EVENT]) {
    window.addEventListener(type, (event) =>
      heard.push(event instanceof KeyboardEvent ? `${type} ${event.code}` : type),
    );
  }
  await Promise.resolve();
  // The first value is false because the kept keydown had its default prevented. KeyA came up
  // while nothing was kept yet, and KeyB does not match the shortcut, so neither is replayed.
  expect([wentOn, heard]).toEqual([false, ["keydown KeyV", "keyup KeyV", VOICE_CONVERSATION_EVENT]]);
});
