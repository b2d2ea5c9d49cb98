/** Shares places for slow work: whoever has much of it never takes the last ones, so that others don't wait for all of it. */

/** One owner alone gets half of the places, the next one half of the rest, and so on. */
export function createShares(places: number) {
  const held = new Map<string, number>();
  let free = places;
  const mayTake = (owner: string) => (held.get(owner) ?? 0) < free;
  return {
    mayTake,
    /** Takes a place, if there is one for this owner. */
    take(owner: string): boolean {
      if (!mayTake(owner)) return false;
      held.set(owner, (held.get(owner) ?? 0) + 1);
      free--;
      return true;
    },
    end(owner: string): void {
      const left = (held.get(owner) ?? 0) - 1;
      if (left > 0) held.set(owner, left);
      else held.delete(owner);
      free++;
    },
  };
}
