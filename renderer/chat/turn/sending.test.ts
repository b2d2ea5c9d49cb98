// @vitest-environment happy-dom
import { beforeEach, describe, expect, test } from "vitest";
import { chatTitle } from "../../../shared/chats/chat-title";
import {
  attachAskReturnChat,
  consumePendingAsk,
  PENDING_ASK_EVENT,
  peekAskReturn,
  peekPendingAsk,
  setAskReturn,
  setPendingAsk,
} from "../../platform/matter/pending-ask";
import { withoutSent } from "../../platform/unsent-text";
import { placeLabel } from "./work-place";

// Both stores are emptied before each test, so a question or a way back left in storage by one
// test cannot show up in the next.
beforeEach(() => {
  sessionStorage.clear();
  localStorage.clear();
});

// Sixty characters is the limit. The third question runs to 77, so its title goes back to the last
// space, after "under"; in the fourth that space comes after only five characters, so the long
// word itself is cut, 6 + 54 = 60.
test.each([
  ["a".repeat(60), "a".repeat(60)],
  ["a".repeat(61), `${"a".repeat(60)}…`],
  [`Was the notice of default good under ${"x".repeat(40)}`, "Was the notice of default good under…"],
  [`Short ${"x".repeat(80)}`, `Short ${"x".repeat(54)}…`],
])("the question %j names its chat", (question, title) => expect(chatTitle(question)).toBe(title));

test.each([
  ["When?", "When?", ""],
  ["  When? And why?", "When?", "And why?"],
  ["Rewritten", "When?", "Rewritten"],
])("of the draft %j, once %j was sent, there stays %j", (draft, sent, left) => {
  expect(withoutSent(draft, sent)).toBe(left);
});

// Browser strings name their rivals too: the last one holds Chrome and Safari besides Edg, and
// must still read as Edge.
test.each([
  ["desktop", "Mozilla/5.0 (Windows NT 10.0) Chrome/140 Electron/45", "Windows desktop app"],
  ["desktop", "Unknown", "Desktop app"],
  ["web", "Mozilla/5.0 (iPad; CPU OS 17 like Mac OS X) Safari/604", "Safari on iPhone or iPad"],
  ["web", "Mozilla/5.0 (Windows NT 10.0) Chrome/140 Safari/537 Edg/140", "Edge on Windows"],
] as const)("%s: %s", (kind, userAgent, label) => expect(placeLabel(kind, userAgent)).toBe(label));

describe("a question handed to a matter", () => {
  test("is taken once, and only by its own matter", () => {
    const heard: unknown[] = [];
    window.addEventListener(PENDING_ASK_EVENT, (event) => heard.push((event as CustomEvent).detail));
    setPendingAsk("a", "Why?", { autoSend: true, returnTo: { to: "/home", label: "Back" } });
    expect(peekPendingAsk("b")).toBeUndefined();
    expect(consumePendingAsk("a")).toEqual({ text: "Why?", autoSend: true, returnTo: { to: "/home", label: "Back" } });
    expect(consumePendingAsk("a")).toBeUndefined();
    setPendingAsk("a", "  ");
    expect(peekPendingAsk("a")).toBeUndefined();
    // Six calls above set, peek or consume, yet just two events are heard, each with the matter's
    // id as its detail.
    expect(heard).toEqual(["a", "a"]);
  });

  test("offers the way back only in the chat that answers it", () => {
    setAskReturn({ matterId: "a", to: "/home", label: "Back" });
    expect(peekAskReturn("chat")).toBeUndefined();
    // Attaching a chat of matter "b" must leave the way back of "a" untouched.
    attachAskReturnChat("b", "chat");
    expect(peekAskReturn("chat")).toBeUndefined();
    attachAskReturnChat("a", "chat");
    expect(peekAskReturn("chat")).toMatchObject({ to: "/home" });
  });
});
