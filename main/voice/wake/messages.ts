/** What the desktop process and the listener for the wake phrase say to each other. */
export type ToListener = { type: "audio"; pcm: Uint8Array };
export type FromListener = { type: "ready" } | { type: "wake" } | { type: "error"; code: "load" };
