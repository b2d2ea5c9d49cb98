// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { chatSpeaker } from "../../voice/reading/read-aloud";
import { useAskVoice } from "./use-ask-voice";

test("spoken words follow what was typed, and take the place of those spoken before", () => {
  const ask = vi.fn();
  // The text lives in real state, so each setText draws the hook again and brings its own copy of
  // the field up to date.
  const { result } = renderHook(() => {
    const [text, setText] = useState("");
    useAskVoice({ text, setText, ask: () => ask(text), close() {}, byVoice: false, names: [] });
    return { text, setText };
  });
  // All texts go in within one act, so the second arrives before a redraw and must still replace
  // the first.
  const speak = (what: "show" | "keep" | "send", ...texts: string[]) => {
    act(() => {
      for (const text of texts) chatSpeaker.inbox()?.[what](text);
    });
    return result.current.text;
  };
  expect(speak("show", "Callaway", "Callaway farms")).toBe("Callaway farms");
  // Two words are within the five allowed for a name, so they stay replaceable and "Northgate"
  // takes their place.
  expect(speak("keep", "Calloway Farms")).toBe("Calloway Farms");
  expect(speak("show", "Northgate")).toBe("Northgate");
  act(() => result.current.setText("Draft a letter to"));
  expect(speak("show", "the", "the landlord")).toBe("Draft a letter to the landlord");
  act(() => chatSpeaker.inbox()?.clear());
  expect(result.current.text).toBe("Draft a letter to");
  // Six words count as part of a question: they become fixed, and the next words are added after
  // them.
  speak("keep", "about the water in the cellar");
  expect(speak("show", "and the roof")).toBe("Draft a letter to about the water in the cellar and the roof");
  act(() => result.current.setText("Draft a letter to"));
  // The question is asked only after the field has been drawn with the new words, so ask sees the
  // full text.
  speak("send", "the landlord");
  expect(ask).toHaveBeenCalledExactlyOnceWith("Draft a letter to the landlord");
});
