/** Ends a live connection that has gone silent or won't open, so that the window connects anew. */
import { watchSilence } from "./silent-connection";

/** For a way that is busy with something else, too. */
const REACH_MS = 2_500;
const OPEN_MS = 15_000;

/**
 * Sockets that know when nobody is at the other end any more, and end themselves for the client to connect anew. Only
 * the newest is watched: a client has one at a time.
 */
export function watchedSocket(Plain: typeof WebSocket, onSilence: (isSilent: boolean) => void): typeof WebSocket {
  let newest: WebSocket | undefined;
  const silence = watchSilence({
    canReach: async () => newest !== undefined && canReach(Plain, newest.url),
    restart: () => newest?.close(),
    onChange: onSilence,
  });
  for (const change of ["offline", "online"]) window.addEventListener(change, silence.look);

  return class extends Plain {
    constructor(address: string | URL) {
      super(address);
      newest = this;
      silence.closed();
      // While the network is away an attempt hangs for minutes, also when the network has long been back.
      const limit = setTimeout(() => this.readyState === Plain.CONNECTING && this.close(), OPEN_MS);
      const hear = () => newest === this && silence.heard();
      this.addEventListener("open", hear);
      this.addEventListener("message", hear);
      this.addEventListener("close", () => {
        clearTimeout(limit);
        if (newest === this) silence.closed();
      });
    }

    override send(data: Parameters<WebSocket["send"]>[0]): void {
      super.send(data);
      silence.asked();
    }
  };
}

function canReach(Plain: typeof WebSocket, address: string): Promise<boolean> {
  return new Promise((done) => {
    const probe = new Plain(address);
    const finish = (isReached: boolean) => {
      clearTimeout(timer);
      probe.onopen = null;
      probe.onerror = null;
      probe.close();
      done(isReached);
    };
    const timer = setTimeout(() => finish(false), REACH_MS);
    probe.onopen = () => finish(true);
    probe.onerror = () => finish(false);
  });
}
