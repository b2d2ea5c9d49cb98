// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, expect, test } from "vitest";
import { useKeptPlace } from "./kept-place";

// Unmounts the page after a test, which also runs the hook's cleanup, so its document listeners,
// observer and timer do not reach into the next test.
afterEach(cleanup);
/**
 * Real time, not fake timers; within act, so that React has drawn whatever the timers set before
 * the next line reads the page.
 */
const pass = (ms: number) => act(() => new Promise((done) => setTimeout(done, ms)));

/**
 * One control for each way of going: a row that leaves its list, a view that is swapped, a button
 * that vanishes alone, and one that is only switched off for a while.
 */
function Page() {
  useKeptPlace();
  const [rows, setRows] = useState(["Serve", "File", "Call"]);
  const [leaving, setLeaving] = useState<string>();
  const [isMoving, setIsMoving] = useState(false);
  const [isDirty, setIsDirty] = useState(true);
  const [isBusy, setIsBusy] = useState(false);
  return (
    <main>
      <section>
        <ul>
          {rows.map((row) => (
            <li key={row}>
              <button
                type="button"
                disabled={leaving === row}
                onClick={() => {
                  setLeaving(row);
                  // The button is disabled 20 ms before its row goes, so the hook first sees a
                  // control at rest and then one that is gone.
                  setTimeout(() => setRows(rows.filter((other) => other !== row)), 20);
                }}
              >
                {row}
              </button>
            </li>
          ))}
        </ul>
        {isMoving ? (
          <p>
            <button type="button">Cancel</button>
            <input aria-label="New client" data-first-focus="" />
          </p>
        ) : (
          <div>
            <button type="button" onClick={() => setIsMoving(true)}>
              Move
            </button>
          </div>
        )}
        {isDirty && (
          <button type="button" onClick={() => setTimeout(() => setIsDirty(false), 20)}>
            Save
          </button>
        )}
        <button
          type="button"
          disabled={isBusy}
          onClick={() => {
            setIsBusy(true);
            setTimeout(() => setIsBusy(false), 20);
          }}
        >
          Check
        </button>
        {/* biome-ignore lint/a11y/useSemanticElements: a paper holds more than letters */}
        <div role="textbox" tabIndex={0} contentEditable suppressContentEditableWarning>
          Motion
        </div>
      </section>
    </main>
  );
}

/**
 * The key or pointer event comes before the focus and the click, because the hook decides by the
 * latest of them whether to act for the keyboard. The two waits make 100 ms, more than the 20 ms
 * of the page and the hook's 50 ms together.
 */
async function press(name: string, by: "keys" | "pointer" = "keys"): Promise<Element | null> {
  const button = screen.getByRole("button", { name });
  if (by === "keys") fireEvent.keyDown(button, { key: "Enter" });
  else fireEvent.pointerDown(button);
  button.focus();
  fireEvent.click(button);
  if (button.matches(":disabled")) button.blur(); // as browsers do
  await pass(30); // the row goes, or the button is switched on again
  await pass(70);
  return document.activeElement;
}

// File stood after Serve, so Serve's next sibling, Call, gets the focus. Call was last and has no
// next sibling, so the list's last row, Serve, is taken.
test("by keyboard one stays in one's place when the pressed control goes or rests", async () => {
  render(<Page />);
  expect((await press("File"))?.textContent).toBe("Call");
  expect(document.activeElement?.tagName).toBe("LI");
  expect((await press("Call"))?.textContent).toBe("Serve");
  expect((await press("Move"))?.getAttribute("aria-label")).toBe("New client");
  expect((await press("Check"))?.textContent).toBe("Check");
  expect(await press("Serve", "pointer")).toBe(document.body);
});

// The next sibling of Save is the button Check. With no paper to go back to, the focus goes to the
// section around it, and after a pointer press it stays on the body.
test.each(["keys", "pointer"] as const)("a button that goes hands its keys to no other button, by %s", async (by) => {
  render(<Page />);
  expect((await press("Save", by))?.tagName).toBe(by === "keys" ? "SECTION" : "BODY");
});

// Focusing the paper first makes it the last place when the button of the same section takes the
// focus; that is how the hook knows where to return.
test.each(["keys", "pointer"] as const)("whoever writes in a paper writes on when a button goes, by %s", async (by) => {
  render(<Page />);
  const paper = screen.getByRole("textbox");
  paper.focus();
  expect(await press("Save", by)).toBe(paper);
});
