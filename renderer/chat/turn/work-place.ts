/** Where this account works from. It works in one place at a time, so every start of a turn says where it is. */
import type { ConvexError } from "convex/values";
import { refusalCode } from "../../kit/errors";

const ID_KEY = "tolvo.workPlaceId";

export type WorkPlace = { id: string; kind: "desktop" | "web"; label: string };

export const thisPlace = (kind: WorkPlace["kind"], userAgent = navigator.userAgent): WorkPlace => ({
  id: placeId(),
  kind,
  label: placeLabel(kind, userAgent),
});

export function placeLabel(kind: WorkPlace["kind"], userAgent: string): string {
  const system = osName(userAgent);
  if (kind === "desktop") return system ? `${system} desktop app` : "Desktop app";
  return system ? `${browserName(userAgent)} on ${system}` : browserName(userAgent);
}

/** The place that the account works in instead, when that is why the backend refused. */
export function inUseElsewhere(error: unknown): string | undefined {
  if (refusalCode(error) !== "IN_USE_ELSEWHERE") return undefined;
  const { where } = (error as ConvexError<{ where?: string }>).data;
  return where || "another computer";
}

let idInMemory: string | undefined;

/** Names this computer, whichever of its windows asks. */
export function placeId(): string {
  try {
    const stored = localStorage.getItem(ID_KEY);
    if (stored) return stored;
    const id = crypto.randomUUID();
    localStorage.setItem(ID_KEY, id);
    return id;
  } catch {
    // Without storage the place lasts as long as the window.
    idInMemory ??= crypto.randomUUID();
    return idInMemory;
  }
}

/** The first that fits: an iPad also names Mac OS X, Android also Linux, Edge also Chrome and Safari. */
const SYSTEMS: [RegExp, string][] = [
  [/Windows/i, "Windows"],
  [/iPhone|iPad/i, "iPhone or iPad"],
  [/Android/i, "Android"],
  [/Mac OS X|Macintosh/i, "Mac"],
  [/Linux/i, "Linux"],
];
const BROWSERS: [RegExp, string][] = [
  [/Edg\//, "Edge"],
  [/Firefox\//, "Firefox"],
  [/Chrome\//, "Chrome"],
  [/Safari\//, "Safari"],
];

const osName = (userAgent: string) => SYSTEMS.find(([pattern]) => pattern.test(userAgent))?.[1];
const browserName = (userAgent: string) => BROWSERS.find(([pattern]) => pattern.test(userAgent))?.[1] ?? "A browser";
