/** Runs at most so many jobs at once, in the order in which they came. */
export function createLimiter(max: number) {
  const waiting: (() => void)[] = [];
  let running = 0;
  return async <T>(job: () => Promise<T>): Promise<T> => {
    if (running < max) running++;
    else await new Promise<void>((start) => waiting.push(start));
    try {
      return await job();
    } finally {
      // Whoever waits takes over the place.
      const next = waiting.shift();
      if (next) next();
      else running--;
    }
  };
}

/** Lets so many tasks of a group run at once; the others wait, in their order. Groups don't wait for each other. */
export function createConnections(atOnce: number) {
  const groups = new Map<string, { busy: number; waiting: (() => void)[] }>();

  return async <Result>(name: string, task: () => Promise<Result>): Promise<Result> => {
    const group = groups.get(name) ?? { busy: 0, waiting: [] };
    groups.set(name, group);
    if (group.busy < atOnce) group.busy += 1;
    else await new Promise<void>((goOn) => group.waiting.push(goOn));
    try {
      return await task();
    } finally {
      const next = group.waiting.shift();
      if (next) next();
      else if (--group.busy === 0) groups.delete(name);
    }
  };
}
