/// <reference types="vite/client" />
/** The firm that tests work in: one matter, and a person of each standing, from its owner to a stranger. */
import { convexTest } from "convex-test";
import type { Id } from "./_generated/dataModel";
import schema from "./schema";

/**
 * Convex functions are found by path in this map, as its loaders load lazily. The last pattern
 * drops names with a second dot, such as firm.test.ts and firm.fixture.ts, so that the backend
 * never loads a test as one of its modules.
 */
const modules = import.meta.glob(["./**/*.ts", "./_generated/*.js", "!./**/*.*.ts"]);

export type Person = "owner" | "lead" | "paralegal" | "outsider" | "guest" | "support" | "stranger";

/** A small firm with one matter. Everybody is signed in through `as(person)`. */
export async function openFirm() {
  const backend = convexTest({ schema, modules, transactionLimits: true });
  // The cast hides that the record starts empty, so the loop below has to name everybody in
  // Person: a name left out compiles, but its id is undefined.
  const people = {} as Record<Person, Id<"users">>;
  const ids = await backend.run(async (ctx) => {
    const now = Date.now();
    for (const name of ["owner", "lead", "paralegal", "outsider", "guest", "support", "stranger"] as const) {
      people[name] = await ctx.db.insert("users", {
        subject: `subject-${name}`,
        email: `${name}@firm.example`,
        isEmailVerified: true,
        firstName: name,
        role: name === "support" ? "staff" : "user",
        accountStatus: "active",
      });
    }
    const organizationId = await ctx.db.insert("organizations", {
      name: "Whitcombe & Okafor",
      isPersonal: false,
      slug: "whitcombe",
      edition: "firm",
    });
    // The guest, support and the stranger get no seat in the firm. The outsider has a seat, but no
    // row in matterTeam.
    for (const name of ["owner", "lead", "paralegal", "outsider"] as const) {
      const role = name === "owner" ? "owner" : "member";
      await ctx.db.insert("organizationMembers", { organizationId, userId: people[name], role, status: "active" });
    }
    const partyId = await ctx.db.insert("parties", {
      organizationId,
      name: "Harlow Freight Lines",
      entityType: "corporation",
      clientStatus: "active",
      isOnMatterAsClient: true,
    });
    const matterId = await ctx.db.insert("projects", {
      organizationId,
      name: "Harlow v. Ostrava",
      status: "active",
      clientPartyId: partyId,
      createdByUserId: people.lead,
      updatedAt: now,
    });
    await ctx.db.insert("matterParties", { organizationId, matterId, partyId, role: "client" });
    await ctx.db.insert("matterTeam", { organizationId, matterId, userId: people.lead, role: "lead_attorney" });
    await ctx.db.insert("matterTeam", { organizationId, matterId, userId: people.paralegal, role: "paralegal" });
    // This row is the guest's one tie to the matter.
    await ctx.db.insert("projectMembers", { matterId, userId: people.guest, role: "viewer" });
    return { organizationId, partyId, matterId };
  });
  // The subject has to match the one written to the user's row above. No email claim is passed, so
  // a test that needs one builds its own identity.
  const as = (person: Person) => backend.withIdentity({ subject: `subject-${person}` });
  return { backend, people, as, ...ids };
}

export const place = { id: "device-1", kind: "desktop" as const, label: "Linux desktop app" };

/** The code a refused call came back with, or "done". */
export async function codeOf(call: Promise<unknown>): Promise<string> {
  try {
    await call;
    return "done";
  } catch (error) {
    const data = (error as { data?: unknown }).data;
    // Error data may arrive as an object or as its JSON text: {"code":"FORBIDDEN"} gives FORBIDDEN
    // either way.
    const refusal = typeof data === "string" ? JSON.parse(data) : data;
    // An error without a code is no refusal. Throwing it on makes the test fail with the real
    // cause.
    if (!refusal?.code) throw error;
    return refusal.code;
  }
}
