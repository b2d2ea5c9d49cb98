/** Keeps the listener for the wake phrase alive for the one window that wants it, and gives up after a few restarts. */
import type { FromListener, ToListener } from "./messages";

const MAX_CHUNK_BYTES = 64 * 1024;
const MAX_RESTARTS = 3;
const RESTART_AFTER_MS = 1000;

export type Listener = {
  postMessage(message: ToListener): void;
  kill(): unknown;
  on(event: "message", heard: (message: FromListener) => void): unknown;
  on(event: "exit", ended: (code: number) => void): unknown;
};

export type WakeHostOptions<Window> = {
  /** The folder of the model; nothing where this installation has none. */
  findModel: () => string | undefined;
  startListener: (model: string) => Listener;
  tell: (window: Window, what: "wake" | "unavailable") => void;
  report: (reason: string) => void;
  restartAfterMs?: number;
};

export function createWakeHost<Window>(options: WakeHostOptions<Window>) {
  const { findModel, startListener, tell, report, restartAfterMs = RESTART_AFTER_MS } = options;
  let owner: Window | undefined;
  let listener: Listener | undefined;
  // True only from the "ready" of the current listener until it exits or is stopped; `take` drops
  // sound at other times and does not queue it.
  let isReady = false;
  // Only `start` sets this back to zero. A listener that becomes ready and crashes later still
  // uses up the same allowance.
  let restarts = 0;

  const launch = () => {
    const model = findModel();
    if (!model) {
      report("model_missing");
      return giveUp();
    }
    isReady = false;
    const started = startListener(model);
    listener = started;
    started.on("message", (message) => {
      // A process that was stopped or replaced can still send messages; comparing it with the
      // current one keeps them from reaching the window.
      if (listener !== started) return;
      if (message.type === "ready") isReady = true;
      else if (message.type === "error") report(`worker_${message.code}`);
      else if (owner) tell(owner, "wake");
    });
    started.on("exit", (code) => {
      if (listener !== started) return;
      listener = undefined;
      isReady = false;
      report(`worker_exit_${code}`);
      // With the default delay, the first three exits lead to restarts after 1, 2 and 3 seconds,
      // and the fourth gives up.
      if (restarts === MAX_RESTARTS) return giveUp();
      restarts += 1;
      // During the wait the window may have stopped, or a new start may have launched a listener
      // already; launching regardless would leave two processes.
      setTimeout(() => owner && !listener && launch(), restartAfterMs * restarts);
    });
  };

  const giveUp = () => {
    if (owner) tell(owner, "unavailable");
  };

  const stop = () => {
    owner = undefined;
    isReady = false;
    const running = listener;
    // Cleared before the kill, so that the exit it causes is not taken for a crash, reported and
    // followed by a restart.
    listener = undefined;
    running?.kill();
  };

  return {
    start(window: Window): void {
      // The latest window takes over; a listener that is already running is kept and from now on
      // answers to this window.
      owner = window;
      restarts = 0;
      if (!listener) launch();
    },
    /** Only the window that listens can end it; without one, the application ends. */
    stop(window?: Window): void {
      if (window === undefined || window === owner) stop();
    },
    take(window: Window, pcm: unknown): void {
      if (window !== owner || !isReady || !(pcm instanceof Uint8Array)) return;
      if (pcm.byteLength > 0 && pcm.byteLength <= MAX_CHUNK_BYTES) listener?.postMessage({ type: "audio", pcm });
    },
  };
}
