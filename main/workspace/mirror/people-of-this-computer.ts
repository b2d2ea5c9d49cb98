/** Whose matters lie on this computer: somebody else who signs in here takes nobody's drafts away. */
import type { KeyedJsonStore } from "../stores/keyed-json";

/** The people who have opened a matter here, by id. */
export type MatterPeople = Record<string, true>;

export function createMatterPeople(store: KeyedJsonStore<MatterPeople>, currentUserId: () => string | undefined) {
  return {
    async noteOpened(matterId: string): Promise<void> {
      const [people, userId] = [await store.load(matterId), currentUserId()];
      if (!userId || people[userId]) return;
      people[userId] = true;
      await store.save(matterId, people);
    },

    /**
     * Removes the folder that the firm has erased for everybody, or closed to this person when nobody else is left who
     * opened it here. A folder of which nobody is known is everybody's. Answers whether this person has lost it.
     */
    async reclaim(matterId: string, isErased: boolean, remove: () => Promise<boolean>): Promise<boolean> {
      const people = await store.load(matterId);
      const userId = currentUserId() ?? "";
      if (!isErased && Object.keys(people).length > 0 && !people[userId]) return false;
      delete people[userId];
      await store.save(matterId, people);
      const isOthers = !isErased && Object.keys(people).length > 0;
      return isOthers || remove();
    },
  };
}
