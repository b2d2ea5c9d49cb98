/** Which pressed keys make a shortcut for the voice, and what else they do: a plain key or one modifier makes none. */
import { SHORTCUT_DOES, shortcutOf } from "../../platform/shortcuts";
import {
  formatShortcut,
  hasModifier,
  modifierCount,
  shortcutKeys,
  type VoiceShortcut,
} from "../../voice/talk-shortcut";

export type Recording = {
  /** The modifiers that are down now. */
  held: VoiceShortcut;
  /** The most that were down together since the last key. */
  peak?: VoiceShortcut;
  warning?: "plain-key" | "one-modifier";
};
/**
 * Only a Recording goes on to the next press; the other two end it.
 */
type Outcome = Recording | { cancelled: true } | { recorded: VoiceShortcut };

type Press = Pick<KeyboardEvent, "type" | "code" | "metaKey" | "ctrlKey" | "altKey" | "shiftKey">;

const MODIFIER = /^(?:Meta|Shift|Control|Alt)(?:Left|Right)$/;
export const NOTHING_HELD: VoiceShortcut = { code: "", meta: false, ctrl: false, alt: false, shift: false };

/**
 * A pure step from one recording to the next, so the caller must keep the result and pass it back
 * in with the next event.
 */
export function afterPress(recording: Recording, press: Press): Outcome {
  // On a keyup the released modifier is already missing from these flags, which is why the peak is
  // needed to know what was held.
  const held = { code: "", meta: press.metaKey, ctrl: press.ctrlKey, alt: press.altKey, shift: press.shiftKey };
  const { peak, warning } = recording;
  const isModifier = MODIFIER.test(press.code);
  if (press.type === "keyup") {
    if (!isModifier) return recording;
    // After a plain key the peak is gone. Letting go of Shift after Shift+V therefore records
    // nothing and keeps the warning.
    if (!peak) return { held, warning };
    // The first modifier let go decides. With Ctrl, Alt and Shift down, releasing Alt records all
    // three, while Ctrl alone gives a warning and starts over.
    return modifierCount(peak) < 2 ? { held, warning: "one-modifier" } : { recorded: peak };
  }
  // Tested before the modifiers are considered, so Ctrl+Escape cancels too and Escape can't be
  // part of a shortcut.
  if (press.code === "Escape") return { cancelled: true };
  if (isModifier) {
    // The peak only grows: Ctrl and then Alt raises it from one modifier to two, and a repeated
    // keydown leaves it as it is.
    return { held, warning, peak: peak && modifierCount(peak) >= modifierCount(held) ? peak : held };
  }
  const shortcut = { ...held, code: press.code };
  // Shift does not count as a modifier here, so Shift+V is turned down like a plain V.
  return hasModifier(shortcut) ? { recorded: shortcut } : { held, warning: "plain-key" };
}

export const warningText = (warning: NonNullable<Recording["warning"]>): string => {
  const isMac = api.app.platform === "darwin";
  if (warning === "plain-key") {
    return `Include ${isMac ? "⌘, ⌃ or ⌥" : "Ctrl, Alt or Win"} — a plain key would trigger while you type.`;
  }
  const example = formatShortcut({ ...NOTHING_HELD, ctrl: true, alt: true });
  return `Use at least two modifiers (e.g. ${example}) — one on its own would open the mic by accident.`;
};

export function recordingHint(held: VoiceShortcut): string {
  // Only modifiers can be held at this point, as any other key has already led to a result or a
  // warning.
  if (shortcutKeys(held).length > 0) {
    return `Holding ${formatShortcut(held)} — release to use just these, or press a letter to add one.`;
  }
  const example = formatShortcut({ ...NOTHING_HELD, ctrl: true, alt: true });
  return `Hold the keys you want (e.g. ${example}) and release. Esc to cancel.`;
}

const KEY_OF_CODE: Readonly<Record<string, string>> = { Equal: "=", Minus: "-" };

/** What the application does on the same keys. */
export function alsoDoes({ code, meta, ctrl }: VoiceShortcut): string | undefined {
  // "KeyK" becomes "k", "Digit0" becomes "0" and "Minus" becomes "-". Other codes are just
  // lowercased, so "F5" becomes "f5".
  const key = KEY_OF_CODE[code] ?? code.replace(/^(?:Key|Digit)/, "").toLowerCase();
  const taken = shortcutOf({ key, metaKey: meta, ctrlKey: ctrl });
  return taken && SHORTCUT_DOES[taken];
}
