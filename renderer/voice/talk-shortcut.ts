/** Which keys are held to talk with Tolvo: the default, the user's choice, and those that the system reserves. */
import { useEffect, useState } from "react";
import { readStoredJson, writeStoredJson } from "../kit";

/**
 * `code` is the physical key as `KeyboardEvent.code` reports it, so it doesn't change with the
 * keyboard layout. An empty `code` means that the modifiers alone are the shortcut.
 */
export type VoiceShortcut = { code: string; meta: boolean; ctrl: boolean; alt: boolean; shift: boolean };
type Modifier = Exclude<keyof VoiceShortcut, "code">;

const KEY = "tolvo.voice.shortcut";
/**
 * The browser sends "storage" only to the other windows, so this event tells the window that made
 * the change.
 */
const CHANGED = "tolvo:voice-shortcut-changed";

/**
 * Asked on each call and not once on loading, so that a platform stubbed later still counts.
 */
const isMac = (): boolean => api.app.platform === "darwin";

/** Elsewhere the key beside Ctrl belongs to the system: with V it opens Windows' clipboard. */
export const defaultShortcut = (): VoiceShortcut => ({
  code: "KeyV",
  meta: isMac(),
  ctrl: !isMac(),
  alt: false,
  shift: true,
});

const CODE_LABELS: Readonly<Record<string, string>> = {
  Space: "Space",
  Enter: "↩",
  Escape: "Esc",
  Backslash: "\\",
  Slash: "/",
  Period: ".",
  Comma: ",",
  Semicolon: ";",
  Quote: "'",
  BracketLeft: "[",
  BracketRight: "]",
  Backquote: "`",
  Minus: "−",
  Equal: "=",
};

/** What macOS takes for itself, so that the application never sees it. */
const RESERVED: readonly { held: readonly Modifier[]; codes: readonly string[]; text: string }[] = [
  { held: ["meta", "alt"], codes: ["KeyD"], text: "hides the Dock" },
  { held: ["meta"], codes: ["Space"], text: "opens Spotlight" },
  { held: ["ctrl"], codes: ["Space"], text: "switches input source" },
  { held: ["meta"], codes: ["Tab"], text: "switches application" },
  { held: ["meta", "alt"], codes: ["Escape"], text: "is Force Quit" },
  { held: ["meta", "shift"], codes: ["Digit3", "Digit4", "Digit5", "Digit6"], text: "takes a screenshot" },
  { held: ["ctrl", "meta"], codes: ["KeyQ"], text: "locks the screen" },
  { held: ["meta", "alt"], codes: ["KeyM"], text: "minimizes all windows" },
  { held: ["meta", "alt"], codes: ["KeyH"], text: "hides other apps" },
];

/** In the order in which each system names them. */
const MODIFIERS: readonly { name: Modifier; glyph: string; word: string }[] = [
  { name: "ctrl", glyph: "⌃", word: "Ctrl" },
  { name: "alt", glyph: "⌥", word: "Alt" },
  { name: "shift", glyph: "⇧", word: "Shift" },
  { name: "meta", glyph: "⌘", word: "Win" },
];

export function readVoiceShortcut(): VoiceShortcut {
  const stored = readStoredJson(KEY);
  // Only a missing or non-string `code` brings back the default. Missing modifiers count as not
  // held: a stored `{ code: "KeyB", meta: true }` is Meta+B.
  if (typeof stored !== "object" || stored === null || !("code" in stored) || typeof stored.code !== "string") {
    return defaultShortcut();
  }
  const { code, meta, ctrl, alt, shift } = stored as Partial<VoiceShortcut> & { code: string };
  return { code, meta: Boolean(meta), ctrl: Boolean(ctrl), alt: Boolean(alt), shift: Boolean(shift) };
}

/** False when the old one stays, because this one could not be stored. */
export function writeVoiceShortcut(shortcut: VoiceShortcut): boolean {
  const isStored = writeStoredJson(KEY, shortcut);
  // Sent after storing, because listeners read the stored value again instead of getting it from
  // the event.
  if (isStored) window.dispatchEvent(new Event(CHANGED));
  return isStored;
}

type KeyPress = Pick<KeyboardEvent, "code" | "metaKey" | "ctrlKey" | "altKey" | "shiftKey">;

export function matchesShortcut(press: KeyPress, shortcut: VoiceShortcut): boolean {
  // Modifiers must agree exactly: with the default on a Mac, Shift+Meta+Alt+V doesn't match.
  const isHeldAlike =
    press.metaKey === shortcut.meta &&
    press.ctrlKey === shortcut.ctrl &&
    press.altKey === shortcut.alt &&
    press.shiftKey === shortcut.shift;
  if (!isHeldAlike) return false;
  // For modifiers alone, the pressed key must itself be a modifier. With Meta and Alt chosen,
  // pressing left Alt while Meta is down matches; pressing J while both are down doesn't.
  return shortcut.code === ""
    ? /^(?:Meta|Shift|Control|Alt)(?:Left|Right)$/.test(press.code)
    : press.code === shortcut.code;
}

export function shortcutKeys(shortcut: VoiceShortcut): string[] {
  const { code } = shortcut;
  // "KeyV" becomes "V" and "Digit4" becomes "4"; a code with neither prefix nor label, such as
  // "F5", stays as it is. An empty code gives no label, so only the modifiers are listed.
  const label = CODE_LABELS[code] ?? code.replace(/^(?:Key|Digit)(?=.)/, "");
  const held = MODIFIERS.filter(({ name }) => shortcut[name]).map(({ glyph, word }) => (isMac() ? glyph : word));
  return [...held, ...(label ? [label] : [])];
}

export const formatShortcut = (shortcut: VoiceShortcut): string =>
  shortcutKeys(shortcut).join(isMac() ? "" : "+") || "—";

/** Shift alone would fire while somebody types. */
export const hasModifier = ({ meta, ctrl, alt }: VoiceShortcut): boolean => meta || ctrl || alt;
export const modifierCount = (shortcut: VoiceShortcut): number => MODIFIERS.filter(({ name }) => shortcut[name]).length;

/**
 * Further modifiers don't prevent a hit, and the first entry that fits wins: Ctrl+Meta+Space gives
 * "opens Spotlight", not "switches input source".
 */
export const reservedBy = (shortcut: VoiceShortcut): string | undefined =>
  isMac()
    ? RESERVED.find(({ held, codes }) => held.every((name) => shortcut[name]) && codes.includes(shortcut.code))?.text
    : undefined;

/**
 * Shared by each user of the hook in this window. `matches` reads it at the moment of the key
 * press, so pausing needs no new render.
 */
let isPaused = false;
/** While other keys are being chosen, the old ones don't talk. */
export const pauseVoiceShortcut = (on: boolean): void => {
  isPaused = on;
};

export function useVoiceShortcut() {
  // Passed uncalled, so that storage is read for the first state and not on each render.
  const [shortcut, setShortcut] = useState(readVoiceShortcut);
  useEffect(() => {
    const read = () => setShortcut(readVoiceShortcut());
    window.addEventListener(CHANGED, read);
    window.addEventListener("storage", read); // another window has changed it
    return () => {
      window.removeEventListener(CHANGED, read);
      window.removeEventListener("storage", read);
    };
  }, []);
  return {
    matches: (press: KeyPress) => !isPaused && matchesShortcut(press, shortcut),
    code: shortcut.code,
    label: formatShortcut(shortcut),
  };
}
