const TTL_MS = 10_000;

/** Files that this process puts into a watched folder itself: the window has them already, so nobody is told. */
export function createHostWrites(now = () => performance.now()) {
  const expected = new Map<string, number>();
  const keyOf = (matterId: string, path: string) => `${matterId}:${path}`;
  return {
    expect: (matterId: string, path: string): void => void expected.set(keyOf(matterId, path), now() + TTL_MS),
    cancel: (matterId: string, path: string): void => void expected.delete(keyOf(matterId, path)),
    /** True once for each expected write, while it is still fresh. */
    take(matterId: string, path: string): boolean {
      const expiresAt = expected.get(keyOf(matterId, path)) ?? 0;
      expected.delete(keyOf(matterId, path));
      return now() < expiresAt;
    },
  };
}

export type HostWrites = ReturnType<typeof createHostWrites>;
