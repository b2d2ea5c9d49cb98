/** Answers questions about the firm's data, in lists that are short enough to be spoken. */
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { startOfLocalDay, startOfTodayUtc } from "../../kit";
import { chatName } from "../../platform/matter/chat-name";
import { addDays, clockOf, dayOf, type Entry, entriesOn, homeDays } from "../../platform/own-days";
import { closest, nameOf, rank } from "./best-match";
import type { Finder } from "./find-client-or-matter";
import { type Client, dayText, type Matter } from "./records";
import type { Given, Handlers, ToolAnswer } from "./tool-list";
import type { VoiceWorld } from "./world";

/**
 * Answers each kind of question with a small plain object, cut to the limits below. The look_up
 * tool makes sure a firm is open and picks the entry of lookUps that the question names. Questions
 * about one matter pass through ofMatter, which settles the matter first and puts its name into
 * the answer. Days and clock times follow two rules throughout: events are read in UTC, tasks in
 * the user's own time.
 */
const MOST = { rankedClients: 5, rankedMatters: 8, listed: 15, files: 40, tasks: 20, attached: 200 };
type Look = (given: Given<"look_up">, organizationId: Id<"organizations">) => Promise<ToolAnswer>;

export function createLookUpTool(world: VoiceWorld, finder: Finder): Handlers<"look_up"> {
  const { records, findMatter, findClient, refuse } = finder;
  const { server, screen } = world;

  /** A question about one matter, which may be the one on the screen. */
  const ofMatter =
    (look: (matterId: string) => Promise<ToolAnswer>): Look =>
    async ({ matter }) => {
      const match = await findMatter(matter);
      // No match and a tie both end here as a refusal, so a look only ever runs with the id of one
      // settled matter.
      if (match.kind !== "one") return refuse(match, "matter", matter);
      return { matter: match.row.name, ...(await look(match.row._id)) };
    };

  const lookUps: Readonly<Record<string, Look>> = {
    async clients({ client: heard }) {
      const known = await records.clients();
      if (!heard) return { clients: known.slice(0, MOST.listed).map(toClientFacts) };
      // The whole list is ranked before it is cut, so a client beyond the first fifteen can still
      // be found by name.
      const found = rank(heard, known, nameOf).slice(0, MOST.rankedClients);
      if (found.length > 0) return { clients: found.map(({ row }) => toClientFacts(row)) };
      const message = `No client sounds like "${heard}". Offer the closest names, or ask the user to spell it.`;
      return { clients: [], message, closest: closest(heard, known, nameOf) };
    },
    async matters({ client, matter: heard }) {
      // With no matter named, a named client or a client's page on screen turns this into a
      // question about that client's matters. Once a matter is named, the client plays no part and
      // all matters are ranked.
      if (!heard && (client || screen().clientId)) {
        const found = await findClient(client);
        if (!("client" in found)) return found.refusal;
        const matters = await records.clientMatters(found.client._id);
        // The id is dropped because it means nothing when spoken. This list is not cut, so its
        // length is the true total.
        return { client: found.client.name, matters: matters.map(({ id, ...shown }) => shown), total: matters.length };
      }
      const known = await records.matters();
      // The total counts every known matter, not those listed: with 40 matters and no name heard,
      // 15 are listed and the total is 40.
      const total = known.length;
      if (!heard) return { matters: known.slice(0, MOST.listed).map(toMatterFacts), total };
      const found = rank(heard, known, nameOf).slice(0, MOST.rankedMatters);
      const matters = found.map(({ row }) => toMatterFacts(row));
      return { matters, total, ...(found.length === 0 && { closest: closest(heard, known, nameOf) }) };
    },
    matter_files: ofMatter(async (matterId) => {
      const { page, isDone } = await server.query(backend.documents.listLite, {
        matterId,
        paginationOpts: { numItems: MOST.files, cursor: null },
      });
      // Archived files are taken out after the page is fetched, so a page of 40 with 3 archived
      // gives 37 names. Whether there are more is therefore read from isDone, not from the number
      // of names.
      const files = page.filter(({ archivedAt }) => !archivedAt).map(({ filename }) => filename);
      return { files, ...(!isDone && { more: true }) };
    }),
    async chat_files() {
      const { chatId, matterId } = screen();
      if (!chatId) {
        const message = "No chat is open on screen. Ask the user to open the chat, or use matter_files.";
        return { ok: false, message };
      }
      const messages = await server.query(backend.chats.listMessages, { chatId });
      // A document attached to several messages is listed once, at its first place. Messages
      // without attachments may lack the field altogether.
      const attached = [...new Set(messages.flatMap(({ attachedDocumentIds = [] }) => attachedDocumentIds))];
      if (attached.length === 0) return { files: [], message: "No files are attached in this chat." };
      const paginationOpts = { numItems: MOST.attached, cursor: null };
      // Messages hold only document ids, so the names come from the first 200 documents of the
      // matter. A document beyond those, or any in a chat without a matter on screen, is called "a
      // file" below, which keeps the number of files right.
      const known = matterId ? (await server.query(backend.documents.listLite, { matterId, paginationOpts })).page : [];
      const names = new Map<string, string>(known.map(({ _id, filename }) => [_id, filename]));
      return { files: attached.map((id) => names.get(id) ?? "a file") };
    },
    matter_chats: ofMatter(async (matterId) => ({
      chats: (await records.chats(matterId)).slice(0, MOST.listed).map(chatName),
    })),
    matter_tasks: ofMatter(async (matterId) => {
      // A task without a due date passes its empty value through to dueText and gets no due at
      // all. For the others, dayOf is told whether the row is a task, since that decides how its
      // day is read.
      const tasks = await server.query(backend.tasks.listByMatter, { matterId });
      return {
        tasks: tasks.slice(0, MOST.tasks).map(({ title, status, dueAt, isTask }) => ({
          title,
          status,
          due: dueText(dueAt && dayOf({ startAt: dueAt, isTask })),
        })),
        ...moreThan(MOST.tasks, tasks),
      };
    }),
    async my_tasks(_, organizationId) {
      // The full list is fetched and cut here, so its length shows whether anything was left out:
      // 21 tasks give 20 and "more".
      const tasks = await server.query(backend.home.tasksAll, { organizationId });
      return {
        tasks: tasks
          .slice(0, MOST.tasks)
          .map(({ title, matterName, status, dueAt }) => ({ title, matter: matterName, status, due: dueText(dueAt) })),
        ...moreThan(MOST.tasks, tasks),
      };
    },
    async schedule(_, organizationId) {
      const today = startOfLocalDay(Date.now());
      const days = homeDays(today);
      const { weekEvents, unlisted } = await server.query(backend.home.overview, { organizationId, days });
      // Listed events count as one each, while an unlisted entry brings its own count. Two listed
      // events tomorrow and an unlisted entry of 3 later in the week make laterThisWeek 5. Entries
      // of today or earlier are filtered out by their day.
      const later = [...weekEvents.map((entry) => ({ ...entry, count: 1 })), ...unlisted].filter(
        (entry) => dayOf(entry) >= addDays(today, 1),
      );
      const entries = entriesOn(today, weekEvents).map((entry) => ({
        title: entry.title,
        time: clockText(entry),
        matter: entry.matterName,
      }));
      return {
        today: entries,
        laterThisWeek: later.reduce((sum, { count }) => sum + count, 0),
        ...(entries.length === 0 && { message: "Nothing is scheduled today." }),
      };
    },
    async deadlines({ matter }, organizationId) {
      const all = await server.query(backend.home.deadlinesAll, { organizationId, today: startOfTodayUtc() });
      // The matter is looked up only when it was named. Unlike the questions that go through
      // ofMatter, this one stays about the whole firm even with a matter on screen.
      const match = matter ? await findMatter(matter) : undefined;
      if (match && match.kind !== "one") return refuse(match, "matter", matter);
      // Those of one matter may lie behind the first twenty of the firm.
      const rows = match ? all.filter(({ matterId }) => matterId === match.row._id) : all;
      // Both the cut and "more" work on the narrowed rows, so a matter with one deadline is told
      // without "more" however many the firm has.
      return {
        deadlines: rows.slice(0, MOST.tasks).map(({ title, matterName, startAt, isOverdue, confirmed }) => ({
          title,
          matter: matterName,
          date: dayText(dayOf({ startAt, isTask: false })),
          overdue: isOverdue,
          confirmed,
        })),
        ...moreThan(MOST.tasks, rows),
      };
    },
    matter_team: ofMatter(async (matterId) => {
      const team = await server.query(backend.matterTeam.list, { matterId });
      return { team: team.map(({ user, role }) => ({ name: teamName(user), role })) };
    }),
  };

  return {
    async look_up(given) {
      // The firm is read anew for each question, so the tool follows the user from one firm to
      // another.
      const organizationId = world.organizationId();
      if (!organizationId) return { ok: false, message: "No firm is open." };
      // A plain object also inherits names such as "constructor". Looking only at its own keys
      // makes such a word an unknown lookup instead of a call to something else.
      const look = Object.hasOwn(lookUps, given.what) ? lookUps[given.what] : undefined;
      return look ? look(given, organizationId) : { ok: false, message: `Unknown lookup "${given.what}".` };
    },
  };
}

/** Without it "nothing else is due" would be said of a list that goes on. */
const moreThan = (most: number, rows: readonly unknown[]) => (rows.length > most ? { more: true } : {});

const toClientFacts = ({ name, status, activeMatters, matters, since, email }: Client) => ({
  name,
  status,
  openMatters: activeMatters,
  totalMatters: matters,
  clientSince: since,
  email,
});

const toMatterFacts = ({ name, leadName }: Matter) => ({ name, lead: leadName });

/**
 * A missing date, null or zero all give undefined, and dayText is never called on them.
 */
const dueText = (dueAt: number | null | undefined) => (dueAt ? dayText(dueAt) : undefined);

type TeamMember = { firstName?: string; lastName?: string; email?: string } | null;
/**
 * One name alone is enough. Empty strings fall through like missing ones, first to the email and
 * then to the general words, which also serve for a member whose user is null.
 */
const teamName = (user: TeamMember): string =>
  [user?.firstName, user?.lastName].filter(Boolean).join(" ") || user?.email || "a team member";

/** "1:05 PM" */
function clockText(entry: Entry): string {
  if (!clockOf(entry)) return "all day";
  // An event's clock time is held as if in UTC, so it is read back in UTC: 13:05 is "1:05 PM"
  // everywhere. A task is due at a real moment and is shown in the user's zone.
  const zone = entry.isTask ? {} : { timeZone: "UTC" };
  const clock = new Date(entry.startAt).toLocaleTimeString("en-US", { hour: "numeric", minute: "2-digit", ...zone });
  // Some runtimes put a narrow no-break space before AM and PM. It becomes a plain space, so the
  // text is the same everywhere.
  return clock.replace(/\s/g, " ");
}
