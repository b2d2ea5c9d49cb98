// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react";
import type { ReactNode } from "react";
import { MemoryRouter } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Api } from "../../../bridge/channels";
import { ASK_CLOSED_EVENT } from "../../platform/ask-button";
import { PlatformProvider, type WorkspacePlatform } from "../../platform/platform";
import { PlayedGateway, playedSound, SPEECH } from "../testing";
import { useVoiceControl } from "./use-voice-control";

// Without tools nothing here can count as running, so only the state of the conversation and the
// owed answer decide how long the panel stays.
vi.mock("../tools/use-voice-tools", () => ({ useVoiceTools: () => [] }));

beforeEach(() => {
  vi.useFakeTimers();
  const getSessionPass = async () => ({ ticket: "t", url: "wss://gateway.example/session" });
  const voice = { getSessionPass, log() {}, wake: { onWake: () => () => {}, start() {}, stop() {}, audio() {} } };
  globalThis.api = { app: { platform: "linux", remoteSession: false }, voice } as unknown as Api;
});
afterEach(() => {
  // Unmounting comes first, so that the effects clear their timers while the fake clock that made
  // them is still in place.
  cleanup();
  vi.useRealTimers();
});

test("the panel stays until a question is answered, and shows that the connection was lost", async () => {
  const { microphone, ...sound } = playedSound();
  // Each connection adds its own gateway, so the last entry is the current one and the length
  // tells how often the hook has connected.
  const gateways: PlayedGateway[] = [];
  const webSocketFactory = (address: string, protocols: string[]) => {
    gateways.push(new PlayedGateway(address, protocols));
    return gateways.at(-1) as PlayedGateway;
  };
  const equipment = { ...sound, webSocketFactory };
  const wrapper = ({ children }: { children: ReactNode }) => (
    <MemoryRouter>
      <PlatformProvider platform={{ navigate() {} } as unknown as WorkspacePlatform}>{children}</PlatformProvider>
    </MemoryRouter>
  );
  const { result } = renderHook(() => useVoiceControl(equipment), { wrapper });
  // Advancing by 0 ms still lets pending promises settle, which is why each helper ends with it.
  const wait = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));
  const accept = async () => {
    act(() => gateways.at(-1)?.accept());
    await wait();
  };
  const key = async (type: string) => {
    act(() => void window.dispatchEvent(new KeyboardEvent(type, { code: "KeyV", ctrlKey: true, shiftKey: true })));
    await wait();
  };
  const lastLine = () => result.current.conversation.lines.at(-1)?.text;

  // The key goes down before there is a conversation, so the press waits and talking begins only
  // once the gateway accepts. Speech that is played earlier would not belong to the press.
  await key("keydown");
  await accept();
  microphone.hear(SPEECH);
  await key("keyup");
  // The panel closes on a 3-second tick when nothing is owed. Still up after 14 seconds, it shows
  // that the unanswered question holds it; by 16 seconds the silence is taken for a lost
  // connection.
  await wait(14_000);
  expect([result.current.conversation.state, result.current.isPanelUp]).toEqual(["listening", true]);
  await wait(2000);
  expect([result.current.conversation.state, result.current.isPanelUp]).toEqual(["reconnecting", true]);
  await accept();
  expect([lastLine(), result.current.isPanelUp]).toEqual([expect.stringContaining("lost for a moment"), true]);
  // What was said is heard again, and its user still waits.
  await wait(14_000);
  expect(result.current.isPanelUp).toBe(true);
  // After 19 seconds on the new connection the question no longer counts as owed, and the next
  // tick has closed the panel.
  await wait(5000);
  expect(result.current.isPanelUp).toBe(false);

  await wait(15_000);
  // This time the connection drops while nobody waits and the panel is closed. Recovery has to
  // bring it up again, on the third gateway.
  act(() => gateways.at(-1)?.drops());
  await wait();
  await accept();
  expect([gateways.length, result.current.isPanelUp]).toEqual([3, true]);

  // The palette that took the words closes shortly before the answer, or shortly after.
  const closeAsk = () => act(() => void window.dispatchEvent(new Event(ASK_CLOSED_EVENT)));
  // Nothing is being spoken yet, so closing the palette takes the panel down. The answer then
  // raises it, and the second close comes during speech and must leave it up.
  closeAsk();
  expect(result.current.isPanelUp).toBe(false);
  act(() => gateways.at(-1)?.answers("It's open."));
  closeAsk();
  expect(result.current.isPanelUp).toBe(true);
});
