/** Puts the example firm's matters into the backend, each with its team, parties, calendar, tasks and conversations. */
import type { Id } from "../../../backend/_generated/dataModel";
import { DAY_MS } from "../../../shared/day-ms";
import type { SeedChat } from "./chats";
import { entries, type Firm, type Ids, keys, leadOf, named, pick } from "./firm";
import { type MatterName, matters, type PersonName, type SeedMatter } from "./matters";
import { insertPapers } from "./papers";
import { seededPeople } from "./people";

/**
 * Writes all matters in one insert and returns their ids under the matters' own keys. The firm's
 * parties and people must be in the backend first, because each row cites the client's and the
 * lead's id.
 */
export async function insertMatters(firm: Firm): Promise<Ids<MatterName, "projects">> {
  const { insert, organizationId, now } = firm;
  // The index sets matters five hours apart: the first was last active at `now`, the eighth 7 * 5
  // = 35 hours earlier.
  const rows = entries(matters).map(([, matter], i) => ({
    ...pick(matter, ["name", "matterType", "court", "courtSystem", "caseNumber", "description", "incidentDate"]),
    organizationId,
    status: matter.status ?? ("active" as const),
    clientPartyId: firm.parties[matter.client],
    jurisdiction: matter.jurisdiction ?? "DC",
    phiStatus: matter.phiStatus ?? ("none" as const),
    setupConfirmedAt: now - 30 * DAY_MS,
    createdByUserId: firm.people[leadOf(matter)],
    updatedAt: now - i * 5 * 3600_000,
    lastActivityAt: now - i * 5 * 3600_000,
  }));
  // Ids are matched to keys by position, so rows and keys must come from the same object in the
  // same order.
  return named(keys(matters), await insert("projects", rows));
}

/**
 * Needs the id that insertMatters gave for this same matter. Optional fields are spread in only
 * when set, so a missing one leaves no key in the row.
 */
export async function fillMatter(firm: Firm, matter: SeedMatter, matterId: Id<"projects">): Promise<void> {
  const { insert, now, organizationId, people } = firm;
  const lead = people[leadOf(matter)];
  // Rounds down to midnight UTC, so that adding whole days to it lands on a calendar date whatever
  // the hour of the start.
  const today = Math.floor(now / DAY_MS) * DAY_MS;
  const clientRole = { organizationId, matterId, partyId: firm.parties[matter.client], role: "client" as const };
  await insert(
    "matterTeam",
    entries(matter.team).map(([person, role]) => ({ organizationId, matterId, userId: people[person], role })),
  );
  // A guest becomes a viewer in `projectMembers` and gets no row in `matterTeam`.
  if (matter.guest) await insert("projectMembers", [{ matterId, userId: people[matter.guest], role: "viewer" }]);
  await insert("matterParties", [
    clientRole,
    ...entries(matter.parties).map(([party, [role, designation]]) => ({
      organizationId,
      matterId,
      partyId: firm.parties[party],
      role,
      ...(designation && { designation }),
    })),
  ]);
  // The fee goes in first because the draft engagement letter must cite its id.
  const [feeArrangementId] = await insert("feeArrangements", [{ matterId, ...matter.fee }]);
  if (feeArrangementId) await insert("engagementLetters", [{ matterId, feeArrangementId, status: "draft" }]);
  // Date and time are joined as text and read as UTC: with a start on December 20, day 6 at 10:00
  // becomes 2026-12-26T10:00Z.
  await insert(
    "matterCalendarEvents",
    matter.events.map(({ at, time = "00:00", title, type, rule, isProposed }) => ({
      organizationId,
      matterId,
      title,
      eventType: type,
      startAt: Date.parse(`${new Date(today + at * DAY_MS).toISOString().slice(0, 10)}T${time}Z`),
      source: isProposed ? ("ai_generated" as const) : ("user_entered" as const),
      ...(rule && { ruleReference: rule }),
      ...(!isProposed && { createdBy: lead }),
    })),
  );
  // `setHours` puts the due time at noon in the process's own time zone and returns milliseconds.
  // The test against undefined lets day 0 count as a due date.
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
  await insert("auditEntries", [
    {
      organizationId,
      matterId,
      actorUserId: lead,
      action: "matter.create",
      timestamp: now - 30 * DAY_MS,
    },
  ]);
  await insertPapers(firm, matter, matterId);
}

/**
 * The chat row comes first, since its audit entry and messages all carry its id.
 */
export async function insertChat(firm: Firm, chat: SeedChat, matterId: Id<"projects">): Promise<void> {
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
  // Messages stand one minute apart and end a minute before `now`: four of them start at minus
  // four minutes and finish at minus one.
  const firstAt = now - chat.messages.length * 60_000;
  await insert("auditEntries", [
    {
      organizationId,
      matterId,
      chatId,
      actorUserId: people[chat.owner],
      action: "chat.create",
      timestamp: firstAt,
      metadata: { title: chat.title, chatId },
    },
  ]);
  // A person's message holds plain text, the assistant's a list of text parts. Output tokens are
  // estimated at four characters each, so 401 characters count as 101.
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

function fullName(name: PersonName): string {
  const person = seededPeople.find((each) => each.name === name);
  return `${person?.firstName} ${person?.lastName}`;
}
