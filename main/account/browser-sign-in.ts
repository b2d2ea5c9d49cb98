/** Signs in on the web site in the system's browser, which hands the token pair back to this process once. */
import { randomBytes } from "node:crypto";
import { createServer, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { errorDetail } from "../../shared/error-detail";
import { isSentTo } from "../../shared/own-address";
import type { ReportError } from "../../shared/reports";
import { parseStoredTokens, type StoredTokens } from "./sign-in-rules";
import { NOT_SIGNED_IN_PAGE, SIGNED_IN_PAGE } from "./signed-in-page";

export const REPLAY_WINDOW_MS = 15 * 60_000;
const CALLBACK_LIFE_MS = 1_000;
/** The callback's address carries two tokens and a user record, more than a server takes by default. */
const MAX_ADDRESS_BYTES = 64 * 1024;

export function createBrowserSignIn(dependencies: {
  webUrl: string;
  /** A packaged build is called back by a link of the application's own scheme, any other on a port of this machine. */
  isPackaged: boolean;
  openInBrowser: (address: string) => Promise<void>;
  bringForward: () => void;
  storeTokens: (tokens: StoredTokens) => Promise<void>;
  reportError: ReportError;
  now: () => number;
}) {
  const { now } = dependencies;
  let pending: string | undefined;
  let consumed: { state: string; at: number } | undefined;
  let server: Server | undefined;

  /** Only the latest attempt can finish. */
  const newAuthState = (): string => {
    pending = randomBytes(32).toString("base64url");
    return pending;
  };

  /** True once, for the state of the latest attempt. */
  const consumeAuthState = (state: string | null | undefined): boolean => {
    if (!state || state !== pending) return false;
    consumed = { state, at: now() };
    pending = undefined;
    return true;
  };

  /** A callback that is opened again has done its work already. */
  const isReplayedAuthState = (state: string | null | undefined): boolean =>
    consumed !== undefined && state === consumed.state && now() - consumed.at < REPLAY_WINDOW_MS;

  const ingestCallbackTokens = async (tokens: string | null | undefined): Promise<boolean> => {
    if (!tokens) {
      console.warn("[auth] callback hit but no tokens param");
      return false;
    }
    try {
      await dependencies.storeTokens(parseStoredTokens(JSON.parse(Buffer.from(tokens, "base64").toString("utf8"))));
      console.log("[auth] callback received — tokens stored");
      return true;
    } catch (error) {
      // Scrubbed: a parser's message quotes what it read, which here are tokens.
      console.error("[auth] failed to parse callback tokens:", errorDetail(error));
      dependencies.reportError("auth-callback-parse", error);
      return false;
    }
  };

  const signIn = async (): Promise<void> => {
    const state = newAuthState();
    const port = dependencies.isPackaged ? "" : `callbackPort=${await startCallbackServer()}&`;
    const returnTo = encodeURIComponent(`/desktop-auth?${port}state=${state}`);
    await dependencies.openInBrowser(`${dependencies.webUrl}/sign-in?prompt=select_account&returnTo=${returnTo}`);
  };

  const startCallbackServer = async (): Promise<number> => {
    stop();
    const started = createServer({ maxHeaderSize: MAX_ADDRESS_BYTES }, (request, response) => {
      // Anybody on this machine may ask for anything, also for what is no address at all.
      const [path, query] = (request.url ?? "").split("?", 2);
      if (path === "/auth/callback" && isSentTo("127.0.0.1", request))
        void answerCallback(new URLSearchParams(query), response);
      else response.writeHead(404).end();
    });
    server = started;
    await new Promise<void>((resolve, reject) => {
      started.once("error", reject);
      started.listen(0, "127.0.0.1", resolve);
    });
    const address = started.address() as AddressInfo | null;
    if (!address) throw new Error("Failed to start auth callback server");
    return address.port;
  };

  const answerCallback = async (query: URLSearchParams, response: ServerResponse) => {
    const state = query.get("state");
    if (consumeAuthState(state)) {
      const answered = server;
      if (await ingestCallbackTokens(query.get("tokens"))) {
        answer(response, 200, "text/html", SIGNED_IN_PAGE);
      } else {
        consumed = undefined;
        answer(response, 400, "text/html", NOT_SIGNED_IN_PAGE);
      }
      dependencies.bringForward();
      setTimeout(() => close(answered), CALLBACK_LIFE_MS).unref();
    } else if (isReplayedAuthState(state)) {
      answer(response, 200, "text/plain", "Already signed in — return to Tolvo.");
      dependencies.bringForward();
    } else {
      answer(response, 403, "text/plain", "Invalid or expired sign-in request.");
      console.warn("[auth] callback rejected — state mismatch");
    }
  };

  const stop = () => {
    close(server);
    server = undefined;
  };

  return { signIn, consumeAuthState, isReplayedAuthState, ingestCallbackTokens, stop };
}

function answer(response: ServerResponse, status: number, type: string, body: string): void {
  response.writeHead(status, { "Content-Type": `${type}; charset=utf-8`, "Cache-Control": "no-store" }).end(body);
}

function close(server: Server | undefined): void {
  server?.close();
  // A browser keeps its connection open long after the answer.
  server?.closeAllConnections();
}
