/**
 * Notices a network that is gone while the connection still looks open: nobody closes it, and the client would wait
 * for a minute before it doubts it.
 */
type Facts = {
  /** Can the server be reached right now, on a way of its own? */
  canReach: () => Promise<boolean>;
  /** Ends the connection, so that the client makes a new one. */
  restart: () => void;
  onChange: (isSilent: boolean) => void;
  now?: () => number;
};

/** Most questions are answered sooner. What takes longer only costs a look. */
const ANSWER_MS = 1_500;
/** The server speaks every 15 seconds, also when nobody asks. */
const QUIET_MS = 20_000;
const RETRY_MS = 2_000;
/** A slow network that is still bringing a long answer must get the time for it. */
const RESTART_PAUSE_MS = 60_000;

export function watchSilence({ canReach, restart, onChange, now = Date.now }: Facts) {
  let isSilent = false;
  let isLooking = false;
  let isOpen = false;
  let heardTimes = 0;
  let restartedAt = Number.NEGATIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let dueAt = Number.POSITIVE_INFINITY;

  function lookIn(ms: number): void {
    clearTimeout(timer);
    dueAt = now() + ms;
    timer = setTimeout(look, ms);
  }

  function tell(next: boolean): void {
    if (next === isSilent) return;
    isSilent = next;
    onChange(next);
  }

  async function look(): Promise<void> {
    if (isLooking || !isOpen) return;
    isLooking = true;
    clearTimeout(timer);
    const heardBefore = heardTimes;
    const isReached = await canReach();
    isLooking = false;
    if (!isOpen) return;
    if (!isReached && heardTimes === heardBefore) {
      tell(true);
      return lookIn(RETRY_MS);
    }
    // The way is free again and the old connection may never find it.
    const isStale = isSilent && heardTimes === heardBefore && now() - restartedAt > RESTART_PAUSE_MS;
    tell(false);
    lookIn(QUIET_MS);
    if (isStale) {
      restartedAt = now();
      restart();
    }
  }

  return {
    look,
    asked(): void {
      if (isOpen && !isSilent && !isLooking && dueAt > now() + ANSWER_MS) lookIn(ANSWER_MS);
    },
    /** Also when the connection has just opened. */
    heard(): void {
      isOpen = true;
      heardTimes++;
      tell(false);
      lookIn(QUIET_MS);
    },
    closed(): void {
      isOpen = false;
      clearTimeout(timer);
      tell(false);
    },
  };
}
