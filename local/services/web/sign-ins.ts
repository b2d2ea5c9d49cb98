/** How long people stay signed in (30 days without use), on which devices, and how they sign out of the others. */
import { createHash, randomBytes } from "node:crypto";
import { join } from "node:path";
import { DAY_MS } from "../../../shared/day-ms";
import type { Clock } from "../clock";
import { readJsonFile, writeJsonFile } from "../files";

export type Person = { id: string; email: string; firstName: string; lastName: string; title?: string };

type Grant = {
  person: string;
  endsAt: number;
  /** The secret it was bought with. */
  boughtWith?: string;
  /** The same for all secrets that one sign-in has been renewed with. */
  signIn?: string;
  /** Where that was, and when. */
  device?: string;
  since?: number;
  usedAt?: number;
};
/** A place at which somebody is signed in. */
export type SignIn = { id: string; device: string; since: number; usedAt: number; isThis: boolean };
type Stored = { added: Person[]; grants: Record<string, Grant> };

const GRANT_MS = 30 * DAY_MS;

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

  const signInOf = (secret: string) => stored.grants[hashOf(secret)]?.signIn;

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
    grant(person: Person, device: string, spent?: string): string {
      const secret = randomBytes(32).toString("base64url");
      const boughtWith = spent === undefined ? undefined : hashOf(spent);
      const renewed = boughtWith === undefined ? undefined : stored.grants[boughtWith];
      const received = boughtWith && stored.grants[boughtWith]?.boughtWith;
      const grants = grantsWithout((hash, grant) => {
        const isOfLastPurchase = hash === received || grant.boughtWith === received;
        return received !== undefined && isOfLastPurchase && hash !== boughtWith;
      });
      const now = clock.now();
      const grant: Grant = {
        person: person.id,
        endsAt: now + GRANT_MS,
        ...(boughtWith && { boughtWith }),
        signIn: renewed?.signIn ?? randomBytes(12).toString("hex"),
        device: renewed?.device ?? device,
        since: renewed?.since ?? now,
        usedAt: now,
      };
      store({ ...stored, grants: { ...grants, [hashOf(secret)]: grant } });
      return secret;
    },

    /** Where the person is signed in, the latest first. `secret`: what they came with. */
    signIns(person: Person, secret: string): SignIn[] {
      const found = new Map<string, SignIn>();
      for (const { signIn: id, device, since, usedAt, ...grant } of Object.values(stored.grants)) {
        if (grant.person !== person.id || grant.endsAt < clock.now() || id === undefined) continue;
        const last = Math.max(usedAt ?? 0, found.get(id)?.usedAt ?? 0);
        found.set(id, { id, device: device ?? "", since: since ?? 0, usedAt: last, isThis: id === signInOf(secret) });
      }
      return [...found.values()].sort((a, b) => b.usedAt - a.usedAt);
    },

    /** Ends one sign-in, or all but the one that the person came with. */
    endSignIns(person: Person, secret: string, id?: string): void {
      const own = signInOf(secret);
      // A secret kept from before sign-ins were told apart names none: it is nobody's own but its holder's.
      const isOwn = (hash: string, { signIn }: Grant) => (own ? signIn === own : hash === hashOf(secret));
      const isEnded = (hash: string, grant: Grant) => (id === undefined ? !isOwn(hash, grant) : grant.signIn === id);
      store({
        ...stored,
        grants: grantsWithout((hash, grant) => grant.person === person.id && isEnded(hash, grant)),
      });
    },

    revoke: (secret: string) => store({ ...stored, grants: grantsWithout((hash) => hash === hashOf(secret)) }),
  };
}

function hashOf(secret: string): string {
  return createHash("sha256").update(secret).digest("base64url");
}
