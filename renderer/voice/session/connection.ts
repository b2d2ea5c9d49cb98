/** One connection of a conversation: a socket to the gateway, and the protocol that is spoken over it. */
import { toBytes } from "../audio/pcm";
import { closeError, VoiceSessionError } from "./errors";
import type { VoiceProtocol, VoiceProtocolConnection, VoiceProtocolEvent, VoiceSessionSetup } from "./protocol";

/** What a conversation uses of a WebSocket. */
export type VoiceSocket = {
  readonly readyState: number;
  binaryType: string;
  onopen: (() => void) | null;
  onmessage: ((event: { data: unknown }) => void) | null;
  onclose: ((event: { code: number; reason: string }) => void) | null;
  send: (frame: string) => void;
  close: (code: number, reason: string) => void;
};

export type LinkOptions = {
  address: string;
  token: string;
  protocol: VoiceProtocol;
  /** Read when the socket is open, so that nothing said meanwhile is missing. */
  setup: () => VoiceSessionSetup;
  timeoutMs: number;
  createSocket?: (address: string, protocols: string[]) => VoiceSocket;
  onEvent: (event: VoiceProtocolEvent) => void;
  /** The gateway has ended an open connection, or the network has. */
  onLost: (code: number, error: VoiceSessionError | undefined) => void;
};

export type Link = {
  /** Settles once the setup is sent, or with the reason why not. */
  ready: Promise<void>;
  readonly connection: VoiceProtocolConnection | undefined;
  /** Ends it without a word: nothing that still arrives counts. */
  close: () => void;
};

const WS_CONNECTING = 0;
const WS_OPEN = 1;
export const WS_NORMAL_CLOSURE = 1000;

export function openLink(options: LinkOptions): Link {
  const { createSocket = defaultWebSocketFactory, onEvent, onLost } = options;
  const socket = createSocket(options.address, ["bearer", options.token]);
  let connection: VoiceProtocolConnection | undefined;
  let isCurrent = true;
  let isReady = false;

  let settle: { done: () => void; fail: (error: unknown) => void } = { done() {}, fail() {} };
  const ready = new Promise<void>((done, fail) => {
    settle = { done, fail };
  });
  ready.catch(() => {}); // Whoever waits hears of it; a link that nobody waits for any more was closed.
  const timer = setTimeout(
    () => settle.fail(new VoiceSessionError("network", "the gateway did not answer", { retryable: true })),
    options.timeoutMs,
  );

  const emit = (event: VoiceProtocolEvent) => {
    if (!isCurrent) return;
    if (event.type !== "ready") return onEvent(event);
    isReady = true;
    clearTimeout(timer);
    settle.done();
  };
  const send = (frame: string) => {
    if (isCurrent && socket.readyState === WS_OPEN) socket.send(frame);
  };

  try {
    socket.binaryType = "arraybuffer";
  } catch {
    // It delivers what it can; `toBytes` reads every form.
  }
  socket.onopen = () => {
    if (!isCurrent) return;
    try {
      connection = options.protocol.open(options.setup(), { send, emit });
    } catch (error) {
      settle.fail(error);
    }
  };
  socket.onmessage = ({ data }) => {
    if (!isCurrent) return;
    const frame = typeof data === "string" ? data : toBytes(data);
    if (!(frame instanceof Promise)) return connection?.receive(frame);
    frame.then((bytes) => isCurrent && connection?.receive(bytes));
  };
  socket.onclose = ({ code, reason }) => {
    if (!isCurrent) return;
    isCurrent = false;
    clearTimeout(timer);
    const error = closeError({ code, reason });
    if (isReady) onLost(code, error);
    else settle.fail(error ?? new VoiceSessionError("network", "the gateway closed the connection"));
  };

  return {
    ready,
    get connection() {
      return connection;
    },
    close() {
      clearTimeout(timer);
      settle.fail(new VoiceSessionError("network", "connection cancelled", { retryable: true }));
      if (!isCurrent) return;
      try {
        connection?.close();
      } catch {
        // The conversation ends all the same.
      }
      isCurrent = false;
      try {
        if (socket.readyState === WS_CONNECTING || socket.readyState === WS_OPEN) {
          socket.close(WS_NORMAL_CLOSURE, "session ended");
        }
      } catch {
        // As above.
      }
    },
  };
}

function defaultWebSocketFactory(address: string, protocols: string[]): VoiceSocket {
  if (typeof WebSocket === "undefined") {
    throw new Error("this runtime has no WebSocket: pass a webSocketFactory in the session config");
  }
  return new WebSocket(address, protocols) as VoiceSocket;
}
