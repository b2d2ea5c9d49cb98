// @vitest-environment happy-dom
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { installTooltips } from "./tooltips";

// The service and its tip live through all the tests here. Only `main` is rebuilt before each one.
beforeAll(() => {
  vi.useFakeTimers();
  installTooltips();
  // The second call finds its own service on the window and returns. A second tip would make
  // `shown` give the text twice, joined by a comma.
  installTooltips();
});
afterAll(() => vi.useRealTimers());
beforeEach(() => {
  document.querySelector("main")?.remove();
  document.body.insertAdjacentHTML(
    "beforeend",
    '<main><b id="star" data-tip="Add to favorites"><i id="inside"></i></b><b id="other" data-tip="Other"></b>' +
      '<nav id="rail" data-tip="Click to maximize" data-tip-blank><button id="entry"></button></nav></main>',
  );
});

const over = (id: string, pointerType = "mouse") =>
  document.getElementById(id)?.dispatchEvent(new PointerEvent("pointerover", { bubbles: true, pointerType }));
/**
 * A hidden tip stays in the page with its text, so its opacity tells whether it shows.
 */
const shown = () => {
  const tips = [...document.querySelectorAll<HTMLElement>("[role=tooltip]")].filter((tip) => tip.style.opacity === "1");
  return tips.map((tip) => tip.textContent).join();
};
const wait = (ms: number) => vi.advanceTimersByTime(ms);

test("a tip shows after a moment's rest, which moving inside does not prolong", () => {
  over("star");
  wait(300);
  over("inside");
  // 300 + 99 = 399 ms, one short of the delay. Had moving onto the inner element restarted the
  // timer, the next millisecond would show nothing.
  wait(99);
  expect(shown()).toBe("");
  wait(1);
  expect(shown()).toBe("Add to favorites");
  over("other");
  expect(shown()).toBe("");
  wait(400);
  expect(shown()).toBe("Other");
  document.dispatchEvent(new KeyboardEvent("keydown", { key: "a" }));
  expect(shown()).toBe("");
});

test.each([
  ["the empty part of a rail", "rail", "mouse", "Click to maximize"],
  ["not a control on it", "entry", "mouse", ""],
  ["not a finger", "star", "touch", ""],
])("a tip is for %s", (_, id, pointerType, text) => {
  // Clears what the case before left armed or shown. A touch returns before anything is hidden, so
  // an old tip would stay.
  document.dispatchEvent(new KeyboardEvent("keydown", { key: "a" }));
  over(id, pointerType);
  wait(400);
  expect(shown()).toBe(text);
});

test("a tip whose element has gone never shows", () => {
  over("star");
  // The timer still runs out. `show` then finds the element no longer connected and hides instead.
  document.getElementById("star")?.remove();
  wait(400);
  expect(shown()).toBe("");
});
