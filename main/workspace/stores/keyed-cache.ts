/** Values that are loaded for each key, kept for a while, and loaded once however many ask at the same time. */
export function createKeyedCache<Value>(
  load: (key: string) => Promise<Value | null>,
  { ttlMs, now = Date.now }: { ttlMs: number; now?: () => number },
) {
  const stored = new Map<string, { value: Value; at: number }>();
  const loading = new Map<string, Promise<Value | null>>();

  const ageMs = (key: string) => {
    const entry = stored.get(key);
    // A clock that was set back would keep a value young for as long.
    return entry && now() >= entry.at ? now() - entry.at : Number.POSITIVE_INFINITY;
  };

  function start(key: string): Promise<Value | null> {
    const running: Promise<Value | null> = Promise.resolve()
      .then(() => load(key))
      .then((value) => {
        // Forgotten meanwhile: whoever waits still gets it, the next one asks anew.
        if (value === null || loading.get(key) !== running) return value;
        // A value may be large, and its key never be asked for again.
        for (const other of stored.keys()) if (ageMs(other) >= ttlMs) stored.delete(other);
        stored.set(key, { value, at: now() });
        return value;
      })
      .finally(() => {
        if (loading.get(key) === running) loading.delete(key);
      });
    loading.set(key, running);
    return running;
  }

  return {
    ageMs,
    async get(key: string, { maxAgeMs = ttlMs }: { maxAgeMs?: number } = {}): Promise<Value | null> {
      const entry = stored.get(key);
      if (entry && ageMs(key) < maxAgeMs) return entry.value;
      return loading.get(key) ?? start(key);
    },
    invalidate(key: string): void {
      stored.delete(key);
      loading.delete(key);
    },
  };
}
