/** Asks the gateway for a voice connection or for spoken text: the window never holds the token that this takes. */
import type { VoiceSessionPass, VoiceSpeakResult } from "../../bridge/records";
import { GatewayNotConfiguredError } from "../account/endpoints";
import { resilientFetch } from "../account/network";

const PASS_LIMIT_MS = 6_000;
const SPEECH_LIMIT_MS = 15_000;
const SESSION_PATH = "/v1/voice/session";

export type VoiceDependencies = {
  getAccessToken: () => Promise<string | null | undefined>;
  /** The address under which every route of the gateway lies; throws when the gateway is not configured. */
  modelBase: () => string;
  fetch?: typeof globalThis.fetch;
};

/**
 * `speak` returns this same shape, so VoiceSpeakResult has to accept it as well.
 */
type Failure = Extract<VoiceSessionPass, { error: string }>;
const failure = (code: string, error: string): Failure => ({ error, code });

export function createVoice({ getAccessToken, modelBase, fetch }: VoiceDependencies) {
  const post = (token: string, route: string, attemptTimeoutMs: number, body?: string) => {
    // Without a body the spread adds nothing, so the request for a ticket carries no content type.
    const headers = { authorization: `Bearer ${token}`, ...(body && { "content-type": "application/json" }) };
    const options = { idempotent: true, attempts: 2, attemptTimeoutMs, fetch };
    // `modelBase` can throw here, before anything is sent. Both callers call `post` inside their
    // try, so `unreached` turns that into a failure for the window; a call outside a try would
    // reject instead.
    return resilientFetch(`${modelBase()}/voice/${route}`, { method: "POST", headers, body }, options);
  };

  return {
    /** For one connection: the window asks again for each. */
    async sessionPass(): Promise<VoiceSessionPass> {
      const token = await getAccessToken();
      if (!token) return failure("unauthorized", "Sign in to talk with Tolvo.");
      try {
        const response = await post(token, "ticket", PASS_LIMIT_MS);
        if (response.status === 403) {
          return failure("not_entitled", "Voice conversations aren't enabled for your account yet.");
        }
        if (response.status === 503) {
          return failure("unavailable", "Voice is temporarily unavailable. Try again in a moment.");
        }
        // Any other failed status becomes null, which leaves ticket and path undefined and ends as
        // "error" below. A successful answer that is not JSON throws and is told as "network".
        const answer = (response.ok ? await response.json() : null) as { ticket?: unknown; path?: unknown } | null;
        const { ticket, path } = answer ?? {};
        // The path must be exactly the one known here, so an answer cannot send the window to
        // another route.
        if (typeof ticket !== "string" || !ticket || path !== SESSION_PATH) {
          return failure("error", "Couldn't start voice. Try again.");
        }
        // The origin holds scheme, host and port only, so a path in the base such as /x/v1 drops
        // out before the session path is added. Replacing just the leading "http" turns http into
        // ws and https into wss.
        return { ticket, url: new URL(modelBase()).origin.replace(/^http/, "ws") + path };
      } catch (error) {
        return unreached("[voice-pass] mint failed:", error);
      }
    },

    async speak(text: unknown): Promise<VoiceSpeakResult> {
      // The text comes from the window, so its type is checked at run time. Trimming serves this
      // test alone; the text is sent with its spaces.
      if (typeof text !== "string" || text.trim() === "") return failure("bad_request", "Nothing to read.");
      const token = await getAccessToken();
      if (!token) return failure("unauthorized", "Sign in to use voice.");
      try {
        const response = await post(token, "speak", SPEECH_LIMIT_MS, JSON.stringify({ text }));
        if (response.status === 403) return failure("not_entitled", "Voice isn't enabled for your account yet.");
        if (!response.ok) return failure("error", "Couldn't read that aloud. Try again.");
        return { audio: new Uint8Array(await response.arrayBuffer()) };
      } catch (error) {
        return unreached("[voice-speak] failed:", error);
      }
    },
  };
}

function unreached(what: string, error: unknown): Failure {
  if (error instanceof GatewayNotConfiguredError) {
    return failure("error", "Voice isn't available — the model gateway isn't configured.");
  }
  // Only the error's name is logged, not its message; a thrown value that is no Error shows as
  // "unknown".
  console.warn(what, error instanceof Error ? error.name : "unknown");
  return failure("network", "Couldn't reach voice services. Check your connection.");
}
