import { createHash, randomBytes } from "node:crypto";
import { join } from "node:path";
import type { Clock } from "../clock";
import { readJsonFile, writeJsonFile } from "../files";

export type Person = { id: string; email: string; firstName: string; lastName: string; title?: string };

type Grant = {
  person: string;
  endsAt: number;
  /** The secret it was bought with. */
  boughtWith?: string;
};
type Stored = { added: Person[]; grants: Record<string, Grant> };

const GRANT_MS = 30 * 24 * 3600_000;

/** Who can sign in, and the refresh tokens and browser sessions they hold. Only hashes of those are kept. */
export function openPeople(folder: string, seeded: Person[], clock: Clock) {
  const file = join(folder, "people.json");
  let stored = readJsonFile<Stored>(file) ?? { added: [], grants: {} };
  /** What could not be written has not happened. */
  const store = (changed: Stored) => {
    writeJsonFile(file, changed);
    stored = changed;
  };

  const list = () => [...seeded, ...stored.added];
  const find = (email: string) => list().find((person) => person.email === email.trim().toLowerCase());
  const whoHolds = (secret: string): Person | undefined => {
    const grant = stored.grants[hashOf(secret)];
    return grant && grant.endsAt >= clock.now() ? list().find((person) => person.id === grant.person) : undefined;
  };

  const grantsWithout = (isOver: (hash: string, grant: Grant) => boolean) =>
    Object.fromEntries(
      Object.entries(stored.grants).filter(([hash, grant]) => !isOver(hash, grant) && grant.endsAt >= clock.now()),
    );

  return {
    list,
    find,
    whoHolds,

    add(person: Omit<Person, "id">): Person {
      const added = { ...person, id: `user_${randomBytes(13).toString("hex").toUpperCase()}` };
      store({ ...stored, added: [...stored.added, added] });
      return added;
    },

    /**
     * A new secret that stands for the person, in place of the one that is spent for it. That one stays good until the
     * new one is used: an answer that never arrived would otherwise sign the person out.
     */
    grant(person: Person, spent?: string): string {
      const secret = randomBytes(32).toString("base64url");
      const boughtWith = spent === undefined ? undefined : hashOf(spent);
      const received = boughtWith && stored.grants[boughtWith]?.boughtWith;
      const grants = grantsWithout((hash, grant) => {
        const isOfLastPurchase = hash === received || grant.boughtWith === received;
        return received !== undefined && isOfLastPurchase && hash !== boughtWith;
      });
      const grant = { person: person.id, endsAt: clock.now() + GRANT_MS, ...(boughtWith && { boughtWith }) };
      store({ ...stored, grants: { ...grants, [hashOf(secret)]: grant } });
      return secret;
    },

    revokeAll: (person: Person) =>
      store({ ...stored, grants: grantsWithout((_, grant) => grant.person === person.id) }),

    revoke: (secret: string) => store({ ...stored, grants: grantsWithout((hash) => hash === hashOf(secret)) }),
  };
}

function hashOf(secret: string): string {
  return createHash("sha256").update(secret).digest("base64url");
}
