/*
 * Builds the example data from the ground up, because later rows carry the ids of earlier ones.
 * People come first, then the office with its members, then the parties, and these ids travel on
 * together in one Firm value. A second organization for the same owner is added beside it. The
 * matters have to exist before decisions, papers and chats can be hung on them, and only that last
 * part runs side by side. Ids come back as plain lists, and names are tied to them by position, so
 * rows and names must keep the same order.
 */
import type { Id } from "../../../backend/_generated/dataModel";
import { DAY_MS } from "../../../shared/day-ms";
import type { Backend } from "../backend";
import type { Objects } from "../storage/objects";
import { chats, longReview } from "./chats";
import { entries, type Firm, type Ids, keys, leadOf, named, pick } from "./firm";
import { createInsert, type Insert } from "./insert";
import { fillMatter, insertChat, insertMatters } from "./matter-rows";
import { matters, type PersonName } from "./matters";
import { insertDecisions } from "./office";
import { parties } from "./parties";
import { seededPeople } from "./people";
import { referralTerms } from "./referral-terms";

const MESSAGES_OF_THE_LONG_CHAT = 2000;

const PLAYBOOK = `# How we work

- Letters are short, name the section relied on, and ask for one thing with a date.
- We cite the record by document and page.
- Residuals clauses are struck. Terms of confidentiality run five years, for trade secrets without end.
`;

/** Fills an empty backend with a small firm at work: its people, clients, matters, papers and conversations. */
export async function seedFirm(options: { backend: Backend; objects: Objects; now: number }): Promise<void> {
  const insert = createInsert(options.backend);
  await insert("referralTerms", [referralTerms]);
  const people = await insertPeople(insert, options.now);
  const organizationId = await insertOffice(insert, people, options.now);
  // The parties are awaited inside this value, so whoever receives a Firm can count on all its ids
  // being there.
  const firm: Firm = {
    ...options,
    insert,
    people,
    organizationId,
    parties: await insertParties(insert, organizationId, people, options.now),
  };
  await insertLegalDepartment(insert, people, options.backend);
  // Gives back the ids by matter name, which the decisions, the contents and the chats all look
  // up.
  const matterIds = await insertMatters(firm);
  await insertDecisions(firm, matterIds);
  // These run at the same time and end in any order, so none may need what another one writes. If
  // one fails, seedFirm fails, though the others may still be writing.
  await Promise.all([
    ...entries(matters).map(([name, matter]) => fillMatter(firm, matter, matterIds[name])),
    ...[...chats, longReview(MESSAGES_OF_THE_LONG_CHAT)].map((chat) => insertChat(firm, chat, matterIds[chat.matter])),
  ]);
}

async function insertPeople(insert: Insert, now: number): Promise<Ids<PersonName, "users">> {
  const ids = await insert(
    "users",
    seededPeople.map((person) => ({
      ...pick(person, ["email", "firstName", "lastName", "title"]),
      subject: person.id,
      name: `${person.firstName} ${person.lastName}`,
      ...("barNumber" in person && { barAdmissions: [{ state: "DC", number: person.barNumber }] }),
      role: "role" in person ? person.role : ("user" as const),
      accountStatus: "active" as const,
      isEmailVerified: true,
      onboardingCompletedAt: now,
    })),
  );
  // The same list in the same order as the rows above. Filtering or sorting only one of them would
  // give people each other's ids.
  return named(
    seededPeople.map((person) => person.name),
    ids,
  );
}

async function insertOffice(insert: Insert, people: Ids<PersonName, "users">, now: number) {
  const [organizationId] = await insert("organizations", [
    {
      name: "Whitcombe Hale LLP",
      isPersonal: false,
      slug: "whitcombe-hale",
      edition: "firm",
      website: "https://firm.example",
      email: "service@firm.example",
      fax: "(202) 555-0101",
      primaryState: "District of Columbia",
      defaultJurisdiction: "DC",
      timeZone: "America/New_York",
      practiceAreas: ["litigation", "real_estate", "employment", "probate"],
    },
  ]);
  // The insert gives a list, here of one id. Stopping here keeps the members, the location and the
  // playbook from being written without an office.
  if (!organizationId) throw new Error("The backend gave no id for the firm.");
  // A person's role in the office and the kind of seat are separate: the owner sits as an
  // attorney, and so do two of the members.
  const seat = (person: PersonName, role: "owner" | "admin" | "member", seatType: "attorney" | "paralegal") => ({
    organizationId,
    userId: people[person],
    role,
    status: "active" as const,
    seatType,
  });
  await insert("organizationMembers", [
    seat("owner", "owner", "attorney"),
    // A member, not an admin: admins reach every matter, and the team's limits would never show.
    seat("attorney", "member", "attorney"),
    seat("second", "member", "attorney"),
    seat("paralegal", "member", "paralegal"),
  ]);
  const office = { organizationId, state: "DC", city: "Washington" };
  await insert("firmLocations", [
    {
      ...office,
      label: "Main office",
      line1: "1750 K Street NW",
      line2: "Suite 900",
      postalCode: "20006",
      phone: "(202) 555-0100",
      isPrimary: true,
      position: 0,
    },
  ]);
  await insert("playbooks", [{ organizationId, markdown: PLAYBOOK, updatedAt: now }]);
  return organizationId;
}

/** A second place of work for the firm's owner, with the other edition of the application. */
async function insertLegalDepartment(insert: Insert, people: Ids<PersonName, "users">, backend: Backend) {
  // This organization has its own rows for membership and company, and shares only the owner's
  // user with the firm.
  const [organizationId] = await insert("organizations", [
    {
      name: "Brightwater Analytics Legal",
      isPersonal: false,
      slug: "brightwater-legal",
      edition: "in_house",
      timeZone: "America/New_York",
    },
  ]);
  if (!organizationId) throw new Error("The backend gave no id for the legal department.");
  // The same company also goes in among the firm's parties, so it ends up as two rows, one for
  // each organization.
  const [companyPartyId = ""] = await insert("parties", [{ ...parties.brightwater, organizationId }]);
  // Comes last of the three, as it needs both ids: the party can't be written before its
  // organization exists, nor named to it before the party does.
  await backend.runInternal("seed:setCompany", { organizationId, companyPartyId });
  await insert("organizationMembers", [
    { organizationId, userId: people.owner, role: "owner", status: "active", seatType: "attorney" },
  ]);
}

async function insertParties(insert: Insert, organizationId: Id<"organizations">, people: Firm["people"], now: number) {
  // A client with several matters gets the lead of the one listed last, since a later entry in the
  // map replaces the earlier.
  const leads = new Map(entries(matters).map(([, matter]) => [matter.client, leadOf(matter)]));
  const rows = entries(parties).map(([name, party]) => {
    // Undefined for a party that is no matter's client. Such a row gets neither an attorney nor a
    // date; a client's row says that it has been one for 300 days.
    const lead = leads.get(name);
    return {
      ...party,
      organizationId,
      ...(lead && { relationshipAttorneyId: people[lead], clientOfFirm: { since: now - 300 * DAY_MS } }),
    };
  });
  // keys and entries go through the same object in the same order, which is what ties each id to
  // its party.
  return named(keys(parties), await insert("parties", rows));
}
