/** What happens when a recording stops playing: an expired address is renewed once, all else is told to the user. */

const MEDIA_ERR_NETWORK = 2;
const RESIGN_WINDOW_MS = 30_000;

type MediaError = {
  code?: number | undefined;
  expiresAt?: number | undefined;
  now: number;
  isResigned: boolean;
};
export type PlaybackFailure = "network" | "unsupported";

/** A signed address runs out while somebody listens: it is renewed once, and other failures are final. */
export function decideMediaError({ code, expiresAt, now, isResigned }: MediaError): "resign" | PlaybackFailure {
  if (code !== MEDIA_ERR_NETWORK) return "unsupported";
  return expiresAt !== undefined && now > expiresAt - RESIGN_WINDOW_MS && !isResigned ? "resign" : "network";
}

export const FAILURES: Record<PlaybackFailure, string> = {
  network:
    "The recording stopped loading — check your connection and reopen it, or download the original to play it locally.",
  unsupported:
    "This recording can’t be played in the app — its format isn’t one the viewer supports. The transcript below is complete; download the original to play it locally.",
};
