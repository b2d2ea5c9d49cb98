/** Who may use a scarce program next: owners take turns, so that nobody waits for all that another one has brought. */

type Queue = {
  /** How long its owner has been waiting for a turn. */
  since: number;
  /** When the last of those who were sent away comes back. */
  until: number;
};

/** Nobody waits here: whoever has no turn yet is told when to ask again. */
export function createTurns(atOnce: number, typicalMs: number) {
  const running = new Set<string>();
  const queues = new Map<string, Queue>();

  return {
    /** Takes the turn, or tells after how many milliseconds to ask again. One owner has one turn at a time. */
    take(owner: string): number {
      const now = Date.now();
      for (const [each, { until }] of queues) if (until + typicalMs < now) queues.delete(each);
      const queue = queues.get(owner) ?? { since: now, until: now };
      const isBefore = ([each, { since }]: [string, Queue]) =>
        each !== owner && !running.has(each) && since < queue.since;
      const before = [...queues].filter(isBefore).length;
      if (!running.has(owner) && before < atOnce - running.size) {
        running.add(owner);
        // Its other files come after whoever waits by now.
        if (queues.has(owner)) queues.set(owner, { ...queue, since: now });
        return 0;
      }
      queues.set(owner, { ...queue, until: Math.max(queue.until, now) + typicalMs });
      return Math.max(queue.until, now) + typicalMs - now;
    },
    end: (owner: string) => void running.delete(owner),
  };
}
