/*
 * Checks that endSignIns spares the secret a person came with even when its stored grant names no
 * sign-in. The file has to be written before openPeople, which reads it once on opening.
 */
import { createHash } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createClock } from "../clock";
import { writeJsonFile } from "../files";
import { openPeople } from "./sign-ins";

test("signing out everywhere else also ends what was kept before sign-ins were told apart", () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-people-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const ann = { id: "user_ann", email: "ann@firm.example", firstName: "Ann", lastName: "Lind" };
  const bob = { ...ann, id: "user_bob", email: "bob@firm.example" };
  // Mirrors a stored grant without signIn or device. The key must be hashed just as openPeople
  // does it, or no secret would be found.
  const kept = (secret: string, person: string) => [
    createHash("sha256").update(secret).digest("base64url"),
    { person, endsAt: Date.now() + 60_000 },
  ];
  const grants = Object.fromEntries([kept("here", ann.id), kept("elsewhere", ann.id), kept("bob", bob.id)]);
  writeJsonFile(join(folder, "people.json"), { added: [], grants });
  const people = openPeople(folder, [ann, bob], createClock());
  const later = people.grant(ann, "Laptop");

  // “here” names no sign-in, so it is recognised by its hash; Ann's other two grants end, and
  // Bob's is left alone.
  people.endSignIns(ann, "here");
  const holders = ["here", "elsewhere", later, "bob"].map((secret) => people.whoHolds(secret)?.id);
  expect(holders).toEqual([ann.id, undefined, undefined, bob.id]);
});
