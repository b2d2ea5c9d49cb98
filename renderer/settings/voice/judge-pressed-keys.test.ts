/*
 * Checks how a sequence of key events is judged and which key combinations are reported as already
 * in use. The press helper plays the keys through afterPress, feeding each result into the next
 * call as the interface would, and returns either the last recording or the first final outcome.
 */
import { expect, test } from "vitest";
import { afterPress, alsoDoes, NOTHING_HELD, type Recording } from "./judge-pressed-keys";

const FLAGS = { Meta: "metaKey", Control: "ctrlKey", Alt: "altKey", Shift: "shiftKey" } as const;

/** "+ControlLeft" presses a key, "-ControlLeft" lets it go. */
function press(...keys: string[]) {
  // Carried across the events like a browser's flags: on the keyup of a modifier its own flag is
  // already false.
  const down = { metaKey: false, ctrlKey: false, altKey: false, shiftKey: false };
  let recording: Recording = { held: NOTHING_HELD };
  for (const key of keys) {
    const code = key.slice(1);
    // "ControlLeft" becomes "Control" and finds ctrlKey, while "KeyV" finds nothing and leaves the
    // flags alone.
    const flag = FLAGS[code.replace(/Left|Right/, "") as keyof typeof FLAGS];
    if (flag) down[flag] = key[0] === "+";
    const next = afterPress(recording, { type: key[0] === "+" ? "keydown" : "keyup", code, ...down });
    // Cancelled and recorded outcomes have no held, so they end the sequence and later keys are
    // ignored.
    if (!("held" in next)) return next;
    recording = next;
  }
  return recording;
}

test("a shortcut needs a modifier other than Shift, or two modifiers that are let go", () => {
  expect(press("+ControlLeft", "+KeyV")).toEqual({ recorded: { ...NOTHING_HELD, ctrl: true, code: "KeyV" } });
  expect(press("+ShiftLeft", "+KeyV")).toMatchObject({ warning: "plain-key" });
  expect(press("+ControlLeft", "-ControlLeft")).toMatchObject({ warning: "one-modifier", held: NOTHING_HELD });
  expect(press("+ControlLeft", "+AltLeft", "+ShiftLeft", "-AltLeft")).toEqual({
    recorded: { ...NOTHING_HELD, ctrl: true, alt: true, shift: true },
  });
  expect(press("+ControlLeft", "+Escape")).toEqual({ cancelled: true });
});

test("whoever picks keys that do something else hears what", () => {
  const keys = { ...NOTHING_HELD, ctrl: true };
  expect(["KeyK", "Minus", "Digit0", "KeyJ"].map((code) => alsoDoes({ ...keys, code }))).toEqual([
    "opens “Ask Tolvo”",
    "makes the text smaller",
    "brings the text back to its usual size",
    undefined,
  ]);
  // Alt does not count towards the application's own shortcuts, so Alt+K is reported as free.
  expect(alsoDoes({ ...NOTHING_HELD, alt: true, code: "KeyK" })).toBeUndefined();
});
