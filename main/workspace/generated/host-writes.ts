const TTL_MS = 10_000;

/** Files that this process puts into a watched folder itself: the window has them already, so nobody is told. */
export function createHostWrites(now = () => performance.now()) {
  const expected = new Map<string, { hash: string; expiresAt: number }>();
  const keyOf = (matterId: string, path: string) => `${matterId}:${path}`;
  return {
    expect: (matterId: string, path: string, hash: string): void =>
      void expected.set(keyOf(matterId, path), { hash, expiresAt: now() + TTL_MS }),
    cancel: (matterId: string, path: string): void => void expected.delete(keyOf(matterId, path)),
    /** The hash of what was written, once for each expected write, while it is still fresh. */
    take(matterId: string, path: string): string | undefined {
      const write = expected.get(keyOf(matterId, path));
      expected.delete(keyOf(matterId, path));
      return write && now() < write.expiresAt ? write.hash : undefined;
    },
  };
}

export type HostWrites = ReturnType<typeof createHostWrites>;
