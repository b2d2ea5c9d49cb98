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

    /** A folder of which nobody is known is everybody's. */
    async isOurs(matterId: string): Promise<boolean> {
      const people = await store.load(matterId);
      return Object.keys(people).length === 0 || people[currentUserId() ?? ""] === true;
    },

    /** Answers whether the matter is still somebody else's. */
    async leave(matterId: string): Promise<boolean> {
      const people = await store.load(matterId);
      delete people[currentUserId() ?? ""];
      await store.save(matterId, people);
      return Object.keys(people).length > 0;
    },
  };
}
