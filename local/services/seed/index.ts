import { createHash, randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { basename, extname, join } from "node:path";
import type { Doc, Id } from "../../../backend/_generated/dataModel";
import type { Backend } from "../backend";
import { projectFolder } from "../files";
import type { Objects } from "../storage/objects";
import { extractText } from "../texts";
import { chats, longReview, type SeedChat } from "./chats";
import { createInsert, type Insert } from "./insert";
import { type MatterName, matters, type PersonName, type SeedMatter, type SeedPaper } from "./matters";
import { type PartyName, parties } from "./parties";
import { seededPeople } from "./people";

const DAY_MS = 24 * 3600_000;
const MESSAGES_OF_THE_LONG_CHAT = 2000;

type Ids<Name extends string, Table extends "users" | "parties" | "projects"> = Record<Name, Id<Table>>;
type Firm = {
  insert: Insert;
  objects: Objects;
  now: number;
  organizationId: Id<"organizations">;
  people: Ids<PersonName, "users">;
  parties: Ids<PartyName, "parties">;
};

/** Fills an empty backend with a small firm at work: its people, clients, matters, papers and conversations. */
export async function seedFirm(options: { backend: Backend; objects: Objects; now: number }): Promise<void> {
  const insert = createInsert(options.backend);
  const people = await insertPeople(insert, options.now);
  const organizationId = await insertOffice(insert, people, options.now);
  const firm: Firm = {
    ...options,
    insert,
    people,
    organizationId,
    parties: await insertParties(insert, organizationId, people, options.now),
  };
  const matterIds = await insertMatters(firm);
  await Promise.all([
    ...entries(matters).map(([name, matter]) => fillMatter(firm, matter, matterIds[name])),
    ...[...chats, longReview(MESSAGES_OF_THE_LONG_CHAT)].map((chat) => insertChat(firm, chat, matterIds[chat.matter])),
  ]);
}

async function insertPeople(insert: Insert, now: number): Promise<Ids<PersonName, "users">> {
  const ids = await insert(
    "users",
    seededPeople.map(({ id, name: _, ...person }) => ({
      ...person,
      subject: id,
      name: `${person.firstName} ${person.lastName}`,
      role: "user" as const,
      accountStatus: "active" as const,
      onboardingCompletedAt: now,
    })),
  );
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
  if (!organizationId) throw new Error("The backend gave no id for the firm.");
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

async function insertParties(insert: Insert, organizationId: Id<"organizations">, people: Firm["people"], now: number) {
  const leads = new Map(entries(matters).map(([, matter]) => [matter.client, leadOf(matter)]));
  const rows = entries(parties).map(([name, party]) => {
    const lead = leads.get(name);
    return {
      ...party,
      organizationId,
      ...(lead && { relationshipAttorneyId: people[lead], clientOfFirm: { since: now - 300 * DAY_MS } }),
    };
  });
  return named(keys(parties), await insert("parties", rows));
}

async function insertMatters(firm: Firm): Promise<Ids<MatterName, "projects">> {
  const { insert, organizationId, now } = firm;
  const rows = entries(matters).map(([, matter], i) => ({
    ...pick(matter, ["name", "matterType", "court", "courtSystem", "caseNumber", "description", "incidentDate"]),
    organizationId,
    status: matter.status ?? ("active" as const),
    clientPartyId: firm.parties[matter.client],
    jurisdiction: "DC",
    phiStatus: matter.phiStatus ?? ("none" as const),
    setupConfirmedAt: now - 30 * DAY_MS,
    createdByUserId: firm.people[leadOf(matter)],
    updatedAt: now - i * 5 * 3600_000,
    lastActivityAt: now - i * 5 * 3600_000,
  }));
  return named(keys(matters), await insert("projects", rows));
}

async function fillMatter(firm: Firm, matter: SeedMatter, matterId: Id<"projects">): Promise<void> {
  const { insert, now, organizationId, people } = firm;
  const lead = people[leadOf(matter)];
  const today = Math.floor(now / DAY_MS) * DAY_MS;
  const clientRole = { matterId, partyId: firm.parties[matter.client], role: "client" as const };
  await insert(
    "matterTeam",
    entries(matter.team).map(([person, role]) => ({ matterId, userId: people[person], role })),
  );
  if (matter.guest) await insert("projectMembers", [{ matterId, userId: people[matter.guest], role: "viewer" }]);
  await insert("matterParties", [
    clientRole,
    ...entries(matter.parties).map(([party, [role, designation]]) => ({
      matterId,
      partyId: firm.parties[party],
      role,
      ...(designation && { designation }),
    })),
  ]);
  await insert("feeArrangements", [{ matterId, ...matter.fee }]);
  await insert(
    "matterCalendarEvents",
    matter.events.map(({ at, time = "00:00", title, type, rule, isProposed }) => ({
      matterId,
      title,
      eventType: type,
      startAt: Date.parse(`${new Date(today + at * DAY_MS).toISOString().slice(0, 10)}T${time}Z`),
      source: isProposed ? ("ai_generated" as const) : ("user_entered" as const),
      ...(rule && { ruleReference: rule }),
      ...(!isProposed && { createdBy: lead }),
    })),
  );
  await insert(
    "tasks",
    matter.tasks.map((task) => ({
      organizationId,
      matterId,
      createdBy: lead,
      assigneeId: people[task.for],
      title: task.title,
      kind: "todo" as const,
      status: task.isDone ? ("done" as const) : ("open" as const),
      priority: task.isUrgent ? ("high" as const) : ("normal" as const),
      ...(task.at !== undefined && { dueAt: new Date(now + task.at * DAY_MS).setHours(12, 0, 0, 0) }),
    })),
  );
  await insert(
    "memories",
    matter.notes.map((content) => ({
      scope: "matter" as const,
      ownerId: matterId,
      category: "fact" as const,
      content,
      state: "active" as const,
      writtenBy: "person" as const,
      byGuest: false,
      authorUserId: lead,
    })),
  );
  await insertPapers(firm, matter, matterId);
}

async function insertPapers(firm: Firm, matter: SeedMatter, matterId: Id<"projects">): Promise<void> {
  const { insert, objects, now, organizationId } = firm;
  const uploadedBy = firm.people[leadOf(matter)];
  const papers = await Promise.all(matter.papers.map((paper) => storePaper(objects, organizationId, matterId, paper)));
  const ids = await insert(
    "documents",
    papers.map(({ paper, file, pages }, i) => ({
      ...file,
      organizationId,
      matterId,
      uploadedBy,
      source: "upload" as const,
      status: paper.isScan ? ("needs_ocr" as const) : ("ready" as const),
      updatedAt: now - i * 60_000,
      pageCount: pages.length,
      ...(paper.folder && { relativePath: `${paper.folder}/${file.filename}` }),
      ...(paper.provenance && { provenance: paper.provenance }),
      ...(paper.privilege && { privilegeFlag: paper.privilege, privilegeState: "confirmed" as const }),
      manifestLite: {
        summary: paper.summary,
        documentClass: paper.documentClass,
        ...(paper.date && { dates: [paper.date] }),
      },
    })),
  );
  const each = papers.flatMap((paper, i) => {
    const documentId = ids[i];
    return documentId ? [{ ...paper, documentId }] : [];
  });
  await insert(
    "documentVersions",
    each.map(({ documentId, file }) => ({
      documentId,
      versionNumber: 1,
      source: "upload" as const,
      ...pick(file, ["storageKey", "sizeBytes", "contentHash"]),
      byAgent: false,
      actorUserId: uploadedBy,
    })),
  );
  await insert(
    "documentManifests",
    each.map(({ documentId, paper, pages }) => ({
      documentId,
      matterId,
      ...pick(paper, ["summary", "documentClass"]),
      pageCount: pages.length,
      madeAt: now,
    })),
  );
  await insert(
    "documentPages",
    each.flatMap(({ documentId, paper, file, pages }) =>
      paper.isScan
        ? []
        : pages.map((text, i) => ({
            documentId,
            pageNumber: i + 1,
            text,
            extractionMethod: EXTRACTION_METHODS[file.fileType] ?? ("plain_text" as const),
          })),
    ),
  );
}

async function storePaper(
  objects: Objects,
  organizationId: Id<"organizations">,
  matterId: Id<"projects">,
  paper: SeedPaper,
) {
  const filename = basename(paper.file);
  const bytes = await readFile(join(projectFolder, "local/services/seed/files", paper.file));
  const storageKey = `org_${organizationId}/matter_${matterId}/${randomUUID()}/${filename}`;
  const extension = extname(filename).slice(1);
  const fileType = FILE_TYPES[extension] ?? "other";
  await objects.put(storageKey, [bytes], CONTENT_TYPES[extension] ?? "text/plain; charset=utf-8");
  const { pages } = await extractText(objects, storageKey, fileType);
  const contentHash = createHash("sha256").update(bytes).digest("hex");
  return { paper, pages, file: { filename, fileType, storageKey, sizeBytes: bytes.length, contentHash } };
}

async function insertChat(firm: Firm, chat: SeedChat, matterId: Id<"projects">): Promise<void> {
  const { insert, now, organizationId, people } = firm;
  const [chatId] = await insert("chats", [
    {
      organizationId,
      matterId,
      ownerId: people[chat.owner],
      title: chat.title,
      updatedAt: now,
      preview: chat.messages.at(-1)?.text.slice(0, 140),
    },
  ]);
  if (!chatId) throw new Error("The backend gave no id for a chat.");
  const firstAt = now - chat.messages.length * 60_000;
  await insert(
    "chatMessages",
    chat.messages.map(({ user, text }, i) => ({
      chatId,
      matterId,
      status: "complete" as const,
      orderAt: firstAt + i * 60_000,
      updatedAt: firstAt + i * 60_000,
      ...(user
        ? { role: "user" as const, content: text, authorUserId: people[user], authorName: fullName(user) }
        : {
            role: "assistant" as const,
            content: [{ type: "text" as const, text }],
            usage: { inputTokens: 5200, outputTokens: Math.ceil(text.length / 4) },
          }),
    })),
  );
}

const FILE_TYPES: Record<string, Doc<"documents">["fileType"]> = { pdf: "pdf", docx: "docx", xlsx: "xlsx", eml: "eml" };
const CONTENT_TYPES: Record<string, string> = {
  pdf: "application/pdf",
  docx: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  xlsx: "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
  eml: "message/rfc822",
};
const EXTRACTION_METHODS: Record<string, Doc<"documentPages">["extractionMethod"]> = {
  pdf: "pdf_text",
  docx: "docx_mammoth",
  xlsx: "excel_csv",
  eml: "email_parse",
};

const PLAYBOOK = `# How we work

- Letters are short, name the section relied on, and ask for one thing with a date.
- We cite the record by document and page.
- Residuals clauses are struck. Terms of confidentiality run five years, for trade secrets without end.
`;

function leadOf(matter: SeedMatter): PersonName {
  return entries(matter.team).find(([, role]) => role === "lead_attorney")?.[0] ?? "owner";
}

function fullName(name: PersonName): string {
  const person = seededPeople.find((each) => each.name === name);
  return `${person?.firstName} ${person?.lastName}`;
}

function entries<Key extends string, Value>(record: Partial<Record<Key, Value>>): [Key, Value][] {
  return Object.entries(record) as [Key, Value][];
}

function keys<Key extends string>(record: Record<Key, unknown>): Key[] {
  return Object.keys(record) as Key[];
}

function named<Name extends string, Value>(names: readonly Name[], values: Value[]): Record<Name, Value> {
  return Object.fromEntries(names.map((name, i) => [name, values[i]])) as Record<Name, Value>;
}

function pick<Item extends object, Key extends keyof Item>(item: Item, names: Key[]): Pick<Item, Key> {
  return Object.fromEntries(names.flatMap((name) => (item[name] === undefined ? [] : [[name, item[name]]]))) as Pick<
    Item,
    Key
  >;
}
