/**
 * The keys that work on every page, with ⌘ or Ctrl. The editor has some of its own, and those that are held to talk are
 * chosen by the user: `voice/talk-shortcut.ts`.
 */
const KEYS = {
  ask: ["k", "K"],
  larger: ["+", "="],
  smaller: ["-"],
  usualSize: ["0"],
} as const;

export type Shortcut = keyof typeof KEYS;

/** What each of them does, for whoever chooses the same keys for something else. */
export const SHORTCUT_DOES: Readonly<Record<Shortcut, string>> = {
  ask: "opens “Ask Tolvo”",
  larger: "makes the text larger",
  smaller: "makes the text smaller",
  usualSize: "brings the text back to its usual size",
};

export function shortcutOf({
  key,
  metaKey,
  ctrlKey,
}: Pick<KeyboardEvent, "key" | "metaKey" | "ctrlKey">): Shortcut | undefined {
  if (!metaKey && !ctrlKey) return undefined;
  return (Object.keys(KEYS) as Shortcut[]).find((name) => KEYS[name].some((each) => each === key));
}

/** "⌘K" or "Ctrl K", as this system writes it. */
export const commandKey = (key: string, withShift = false): string =>
  api.app.platform === "darwin" ? `${withShift ? "⇧" : ""}⌘${key}` : `Ctrl ${withShift ? "Shift " : ""}${key}`;
