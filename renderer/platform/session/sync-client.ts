/** The window's one live connection to the backend. */
import { ConvexReactClient, type Watch, type WatchQueryOptions } from "convex/react";
import {
  type ArgsAndOptions,
  type FunctionReference,
  type FunctionReference_future,
  type FunctionReturnType,
  getFunctionName,
} from "convex/server";
import { reportCaught } from "../../kit/report";
import { services } from "./services";
import { queryRetryKey, TransientQueryRetry } from "./transient-retry";
import { watchedSocket } from "./watched-socket";

let isSilent = false;
const silenceListeners = new Set<() => void>();

function setSilent(next: boolean): void {
  isSilent = next;
  for (const listen of silenceListeners) listen();
}

export class RetryingSyncClient extends ConvexReactClient {
  private readonly retry: TransientQueryRetry;

  constructor(address: string, reportTransient: (error: Error, queryName: string) => void) {
    // The desktop process asks before a window closes; a page that objects by itself would just not close.
    super(address, {
      unsavedChangesWarning: false,
      skipConvexDeploymentUrlCheck: true,
      // What only draws, as tests do, runs without sockets.
      ...(typeof WebSocket !== "undefined" && { webSocketConstructor: watchedSocket(WebSocket, setSilent) }),
    });
    this.retry = new TransientQueryRetry({
      now: Date.now,
      schedule: (run, delayMs) => setTimeout(run, delayMs),
      defer: queueMicrotask,
      reportTransient,
    });
  }

  override watchQuery<Query extends FunctionReference<"query"> | FunctionReference_future<"query">>(
    query: Query,
    ...argsAndOptions: ArgsAndOptions<Query, WatchQueryOptions>
  ): Watch<FunctionReturnType<Query>> {
    const watch = super.watchQuery(query, ...argsAndOptions);
    const name = getFunctionName(query);
    return { ...watch, ...this.retry.wrap(queryRetryKey(name, argsAndOptions[0]), name, watch) };
  }
}

export const syncClient = new RetryingSyncClient(
  // Without an address nothing connects, but what only draws, as tests do, still loads.
  services.backend || "http://localhost",
  (_error, queryName) => reportCaught("sync-query-transient", queryName),
);

/** By itself the client connects with its first question, which waits until it is known who is signed in. */
export const connectEarly = (): void => void syncClient.connectionState();

/** Is there a connection with somebody at its other end? */
export const isConnected = (): boolean => syncClient.connectionState().isWebSocketConnected && !isSilent;

export function onConnectionChange(listen: () => void): () => void {
  silenceListeners.add(listen);
  const stop = syncClient.subscribeToConnectionState(listen);
  return () => {
    silenceListeners.delete(listen);
    stop();
  };
}
