import { createHash, randomBytes } from "node:crypto";
import { join } from "node:path";
import type { Clock } from "../clock";
import { readJsonFile, writeJsonFile } from "../files";

export type Person = { id: string; email: string; firstName: string; lastName: string; title?: string };

type Grant = { person: string; endsAt: number };
type Stored = { added: Person[]; grants: Record<string, Grant> };

const GRANT_MS = 30 * 24 * 3600_000;

export type People = ReturnType<typeof openPeople>;

/** Who can sign in, and the refresh tokens and browser sessions they hold. Only hashes of those are kept. */
export function openPeople(folder: string, seeded: Person[], clock: Clock) {
  const file = join(folder, "people.json");
  const stored = readJsonFile<Stored>(file) ?? { added: [], grants: {} };

  const list = () => [...seeded, ...stored.added];
  const find = (email: string) => list().find((person) => person.email === email.trim().toLowerCase());
  const whoHolds = (secret: string): Person | undefined => {
    const grant = stored.grants[hashOf(secret)];
    return grant && grant.endsAt >= clock.now() ? list().find((person) => person.id === grant.person) : undefined;
  };

  return {
    list,
    find,
    whoHolds,

    add(person: Omit<Person, "id">): Person {
      const added = { ...person, id: `user_${randomBytes(13).toString("hex").toUpperCase()}` };
      stored.added.push(added);
      writeJsonFile(file, stored);
      return added;
    },

    /** A new secret that stands for the person; `spend` takes it back. */
    grant(person: Person): string {
      const secret = randomBytes(32).toString("base64url");
      for (const [hash, grant] of Object.entries(stored.grants)) {
        if (grant.endsAt < clock.now()) delete stored.grants[hash];
      }
      stored.grants[hashOf(secret)] = { person: person.id, endsAt: clock.now() + GRANT_MS };
      writeJsonFile(file, stored);
      return secret;
    },

    spend(secret: string): Person | undefined {
      const person = whoHolds(secret);
      delete stored.grants[hashOf(secret)];
      writeJsonFile(file, stored);
      return person;
    },
  };
}

function hashOf(secret: string): string {
  return createHash("sha256").update(secret).digest("base64url");
}
