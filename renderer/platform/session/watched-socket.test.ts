// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { watchedSocket } from "./watched-socket";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Each line reads this only when its 50 ms opening timer fires, so a socket that is already open
 * stays open when the flag turns false.
 */
const network = { isThere: true };

/** A socket on a network that loses everything without a word. */
class Line extends EventTarget {
  /**
   * The watched class compares readyState with this constant of the class it wraps; without it the
   * limit on opening would never close an attempt.
   */
  static readonly CONNECTING = 0;
  readyState = 0;
  onopen: (() => void) | null = null;
  onerror: (() => void) | null = null;

  constructor(readonly url: string) {
    super();
    setTimeout(() => {
      if (!network.isThere || this.readyState !== 0) return;
      this.readyState = 1;
      // The reachability probe waits for onopen, the watched socket for the event, so both are
      // needed.
      this.onopen?.();
      this.dispatchEvent(new Event("open"));
    }, 50);
  }

  send(): void {}

  close(): void {
    if (this.readyState === 3) return;
    this.readyState = 3;
    this.dispatchEvent(new Event("close"));
  }
}

test("a question into a lost network is noticed, and the connection ends once the network is back", async () => {
  const seen: boolean[] = [];
  const Socket = watchedSocket(Line as unknown as typeof WebSocket, (isSilent) => seen.push(isSilent));
  const socket = new Socket("ws://backend.example");
  await vi.advanceTimersByTimeAsync(100);
  network.isThere = false;
  socket.send("a question");
  await vi.advanceTimersByTimeAsync(5_000);
  expect([seen, socket.readyState]).toEqual([[true], 1]);

  network.isThere = true;
  await vi.advanceTimersByTimeAsync(5_000);
  expect([seen, socket.readyState]).toEqual([[true, false], 3]);

  // The client's next attempt, made while the network is away again, gives up for another one.
  network.isThere = false;
  const next = new Socket("ws://backend.example");
  // The attempt hangs at 0 without an error, and the 15-second limit on opening closes it within
  // these 20.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(next.readyState).toBe(3);
});
