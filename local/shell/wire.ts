/** What the page's half of the stand-in shell and its Node half say to each other. */

/** From the page: a call that wants an answer, a message, and what the page's window did. */
export type FromPage =
  | { kind: "invoke"; id: number; channel: string; args: unknown[] }
  | { kind: "send"; channel: string; args: unknown[] }
  | { kind: "navigate"; url: string }
  | { kind: "open"; url: string }
  | { kind: "zoom"; factor: number }
  | { kind: "focus"; isFocused: boolean }
  | { kind: "resized" }
  | { kind: "answer"; id: number; value: unknown };

/** To the page: the answer, or where to fetch one that is too large for the socket, an event, a question. */
export type ToPage =
  | { kind: "reply"; id: number; value: unknown }
  | { kind: "failure"; id: number; message: string }
  | { kind: "large"; id: number; key: string }
  | { kind: "event"; channel: string; args: unknown[] }
  | { kind: "ask"; id: number; question: Question };

/** Questions that the operating system would put; without one the page shows them. */
export type Question =
  | { kind: "message"; title: string; message: string; detail: string; buttons: string[]; defaultId: number }
  | { kind: "text"; title: string; value: string; button: string; problem: string }
  | { kind: "files"; multiple: boolean; folders: boolean; accept: string };

/** What the page's half must know of the window it runs in. */
export type PageConfig = {
  windowId: number;
  argv: string[];
  platform: string;
  arch: string;
  osVersion: string;
  zoomFactor: number;
};

/** Above this many bytes a value travels as a download or upload of its own, which is several times faster. */
export const LARGE_BYTES = 1_000_000;

export const SHELL_PATH = "/__shell/";
