/** Who may use a scarce program next: owners take turns, so that nobody waits for all that another one has brought. */

type Queue = {
  /** How long its owner has been waiting for a turn. */
  since: number;
  /** When the last of those who were sent away comes back. */
  until: number;
};

/** So many times the typical time make an owner a slow one, until a file of theirs takes less. */
const SLOW = 5;

/** Nobody waits here: whoever has no turn yet is told when to ask again. */
export function createTurns(atOnce: number, typicalMs: number) {
  /** Since when. */
  const running = new Map<string, number>();
  const slow = new Set<string>();
  /** All slow owners share one turn: their files could be made to take as long as they may. */
  const isHeld = (owner: string) => slow.has(owner) && [...running.keys()].some((each) => slow.has(each));
  const queues = new Map<string, Queue>();

  return {
    /** Takes the turn, or tells after how many milliseconds to ask again. One owner has one turn at a time. */
    take(owner: string): number {
      const now = Date.now();
      for (const [each, { until }] of queues) if (until + typicalMs < now) queues.delete(each);
      const queue = queues.get(owner) ?? { since: now, until: now };
      const isBefore = ([each, { since }]: [string, Queue]) =>
        each !== owner && !running.has(each) && !isHeld(each) && since < queue.since;
      const before = [...queues].filter(isBefore).length;
      if (!running.has(owner) && !isHeld(owner) && before < atOnce - running.size) {
        running.set(owner, now);
        // Its other files come after whoever waits by now.
        if (queues.has(owner)) queues.set(owner, { ...queue, since: now });
        return 0;
      }
      queues.set(owner, { ...queue, until: Math.max(queue.until, now) + typicalMs });
      return Math.max(queue.until, now) + typicalMs - now;
    },
    end(owner: string): void {
      const took = Date.now() - (running.get(owner) ?? 0);
      running.delete(owner);
      if (took > SLOW * typicalMs) slow.add(owner);
      else slow.delete(owner);
    },
  };
}
