/** Counts the assistant's turns on each matter and tells when the last one of a matter has ended. */
export function createTurnCounts(onSettled: (matterId: string) => void) {
  const counts = new Map<string, number>();
  return {
    started(matterId: string | undefined): void {
      if (matterId) counts.set(matterId, (counts.get(matterId) ?? 0) + 1);
    },
    settled(matterId: string | undefined): void {
      if (!matterId) return;
      const left = (counts.get(matterId) ?? 0) - 1;
      if (left > 0) return void counts.set(matterId, left);
      counts.delete(matterId);
      onSettled(matterId);
    },
    isRunning: (matterId: string): boolean => counts.has(matterId),
  };
}
