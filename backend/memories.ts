/** What the assistant remembers of a person, matter or firm. For a whole firm it may only propose; people decide. */
import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, type QueryCtx, query } from "./_generated/server";
import {
  currentUser,
  findOrg,
  findRecord,
  forbid,
  isFirmAdmin,
  isGuest,
  isOfFirm,
  requireOrg,
  requireRecord,
  requireUser,
} from "./access";
import { invalid, notFound } from "./lib/errors";
import { guestsOf } from "./lib/guests/mattersAsGuest";
import { hasRoomForGuests } from "./lib/guests/roomForNotes";
import { notesOnClient, notesOnDocuments, notesOnMissing } from "./lib/matters/notesFromRecords";
import { mutation } from "./lib/mutation";
import { nameOfActor } from "./lib/namesakes";
import { refuseOverNewer, seenTexts } from "./lib/newerTexts";
import { sayIn } from "./lib/ownWords";
import { createRowReader } from "./lib/rowsWithRoom";
import { audit } from "./lib/writeAudit";
import { memoryCategory, memoryScope } from "./schema/chats";

type Memory = Doc<"memories">;
/**
 * Both bounds count the trimmed text and are inclusive: 8 and 1500 characters pass, 7 and 1501 are
 * refused. They hold only for notes that come through saveFromLoop; typed notes go by noteText.
 */
const MIN_LENGTH = 8;
const MAX_LENGTH = 1500;
/** The assistant reads every note at every turn: one that held a whole deposition would leave no room for anything else. */
const MAX_TYPED_LENGTH = 20_000;

const MOST_NOTES = 1000;

/** The oldest first. Of too many, or too long ones, the newest stay. */
async function notesOf(
  ctx: QueryCtx,
  scope: Memory["scope"],
  ownerId: string,
  state: Memory["state"] = "active",
  read = createRowReader(),
): Promise<Memory[]> {
  // The index fixes scope, owner and state, so what is left to sort by is creation time. Reading
  // in descending order means that a reader that stops early has dropped the oldest rows; the
  // reverse below then restores oldest first.
  const notes = ctx.db
    .query("memories")
    .withIndex("by_owner", (q) => q.eq("scope", scope).eq("ownerId", ownerId).eq("state", state))
    .order("desc");
  return (await read(notes, MOST_NOTES)).reverse();
}

/** What the assistant is told to remember on a matter. */
export const listForLoop = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    // A matter that can't be read, or a caller without an account, gets the full shape with empty
    // lists, so the caller of this query needs no separate case for it.
    const matter = await findRecord(ctx, "read", "projects", matterId);
    const user = matter && (await currentUser(ctx));
    if (!user) return { user: [], organization: [], matter: [], isFirmMember: false, hasGuests: false };
    const isFirmMember = await isOfFirm(ctx, matter.organizationId);
    // One reader serves the personal, firm and matter notes as well as notesOnMissing, where
    // notesOf would otherwise create a new one for each list. The awaits below run one after
    // another, so personal notes are read first, then the firm's, then the matter's.
    const read = createRowReader();
    const notes = async (scope: Memory["scope"], ownerId: string) =>
      (await notesOf(ctx, scope, ownerId, "active", read)).map(toNote);
    // Declared after the function that uses it, which works because that function is first called
    // in the return below. It leaves out the author's id and the matter a note came from.
    const toNote = ({ _id, content, category, writtenBy, byGuest }: Memory) => ({
      _id,
      content,
      category,
      writtenBy,
      byGuest,
    });
    // Someone from outside the firm gets neither the firm's notes nor those on the client, and
    // hasGuests stays false for them even if the matter has guests.
    return {
      user: await notes("user", user._id),
      organization: isFirmMember ? await notes("organization", matter.organizationId) : [],
      matter: [
        ...(isFirmMember ? await notesOnClient(ctx, matter) : []),
        ...(await notes("matter", matter._id)),
        ...(await notesOnDocuments(ctx, matter)),
        ...(await notesOnMissing(ctx, matter._id, read)),
      ],
      isFirmMember,
      // They read each answer, and aren't told all that the assistant is.
      hasGuests: isFirmMember && (await guestsOf(ctx, matter)).length > 0,
    };
  },
});

export const saveFromLoop = mutation({
  args: {
    matterId: v.optional(v.id("projects")),
    organizationId: v.optional(v.id("organizations")),
    scope: memoryScope,
    category: memoryCategory,
    content: v.string(),
  },
  handler: async (
    ctx,
    { matterId, organizationId, scope, category, content },
  ): Promise<
    { saved: true } | { proposed: true; memoryId: Id<"memories">; acceptedIn: string } | { error: string }
  > => {
    const user = await requireUser(ctx);
    const text = content.trim();
    // A bad length is returned as an error value, not raised, so the assistant's turn can go on
    // with the message.
    if (text.length < MIN_LENGTH || text.length > MAX_LENGTH) {
      return { error: `A note has ${MIN_LENGTH} to ${MAX_LENGTH} characters.` };
    }
    const note = { category, content: text, writtenBy: "agent" as const, authorUserId: user._id };
    // Without a matter there is only the organisation to check membership against, and only a
    // personal note can be stored. It carries no fromMatterId and writes no audit entry.
    if (!matterId) {
      if (!organizationId) return invalid("A note needs a matter or an organisation.");
      await requireOrg(ctx, "member", organizationId);
      if (scope !== "user") return { error: "Here only personal notes can be saved." };
      await ctx.db.insert("memories", { ...note, scope, ownerId: user._id, state: "active", byGuest: false });
      return { saved: true };
    }
    const matter = await requireRecord(ctx, "ask", matterId);
    const byGuest = await isGuest(ctx, matter);
    if (scope === "organization") {
      const say = await sayIn(ctx, matter.organizationId);
      if (byGuest) return { error: say("Guests can't propose notes for the firm.") };
      // The firm owns the proposal, while fromMatterId keeps the matter it arose in, which
      // listFirm shows and resolveProposal audits. As pending, it stays out of listForLoop, which
      // reads active notes, until an admin accepts it.
      const proposal = { ...note, scope, ownerId: matter.organizationId, byGuest, fromMatterId: matterId };
      const memoryId = await ctx.db.insert("memories", { ...proposal, state: "pending" });
      await audit(ctx, { action: "matter.memory.propose", matterId });
      return { proposed: true, memoryId, acceptedIn: say("Firm admin") };
    }
    // The room for guests is checked for matter notes only; a guest's personal note belongs to the
    // guest and doesn't count here.
    if (scope === "matter" && byGuest) await refuseMoreByGuests(ctx, matterId, text);
    const ownerId = scope === "user" ? user._id : matterId;
    await ctx.db.insert("memories", { ...note, scope, ownerId, state: "active", byGuest, fromMatterId: matterId });
    // Personal notes leave no audit entry. The system flag tells this entry from the one addNote
    // writes under the same action.
    if (scope === "matter") await audit(ctx, { action: "matter.memory.save", matterId, metadata: { system: true } });
    return { saved: true };
  },
});

/** Removes the caller's own note with these words; the answer holds those that are left. */
export const forgetOwn = mutation({
  args: { content: v.string() },
  handler: async (ctx, { content }) => {
    const user = await requireUser(ctx);
    // Makes the comparison blind to case and spacing: "  Short\n Replies " and "short replies"
    // both become "short replies".
    const plain = (text: string) => text.replace(/\s+/g, " ").trim().toLowerCase();
    const notes = await notesOf(ctx, "user", user._id);
    const found = notes.filter((memory) => plain(memory.content) === plain(content));
    // Duplicates with the same words all go at once. Notes beyond what notesOf returns are not
    // searched.
    for (const { _id } of found) await ctx.db.delete(_id);
    const left = notes.filter((memory) => !found.includes(memory));
    return { isForgotten: found.length > 0, notes: left.map((memory) => memory.content) };
  },
});

// Notes of a matter

export const listNotes = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    const user = matter && (await currentUser(ctx));
    if (!user) return [];
    const { organizationId } = matter;
    const isFromOutside = await isGuest(ctx, matter);
    const notes = await notesOf(ctx, "matter", matter._id);
    // notesOf gives the oldest first, so this reversal puts the newest on top. Promise.all keeps
    // that order however long each name takes to look up.
    return Promise.all(
      notes.reverse().map(async (memory) => {
        const { _id, content, writtenBy, byGuest, authorUserId, _creationTime } = memory;
        const isByTolvo = writtenBy === "agent";
        // That Tolvo has noted something for an outsider only their own computer says.
        const name = isByTolvo && !byGuest ? "" : await nameOfActor(ctx, { actorUserId: authorUserId, organizationId });
        // An empty name is filtered out, so the assistant's note stands under its name alone; with
        // a guest's name it reads "…, for" and that name. A typed note shows just the person.
        const author = isByTolvo ? ["Tolvo", name].filter(Boolean).join(", for ") : name;
        // Set only for guests, and left out of the result when false. Members of the firm get no
        // such mark, even on notes they wrote.
        const isOwn = isFromOutside && isGuestsNote(memory, user._id);
        return { _id, content, author, createdAt: _creationTime, ...(isOwn && { isOwn }) };
      }),
    );
  },
});

/** What a guest may change and take back. */
const isGuestsNote = ({ byGuest, authorUserId }: Memory, userId: Id<"users">) => byGuest && authorUserId === userId;

/**
 * Argument validators shared by updateNote and removeNote. The constant of the same name inside
 * saveFromLoop is a separate value.
 */
const note = { matterId: v.id("projects"), memoryId: v.id("memories") };

export const addNote = mutation({
  args: { matterId: v.id("projects"), content: v.string() },
  handler: async (ctx, { matterId, content }) => {
    const matter = await requireRecord(ctx, "contribute", matterId);
    const user = await requireUser(ctx);
    const text = noteText(content);
    const byGuest = await isGuest(ctx, matter);
    if (byGuest) await refuseMoreByGuests(ctx, matterId, text);
    await ctx.db.insert("memories", {
      scope: "matter",
      ownerId: matterId,
      category: "context",
      content: text,
      state: "active",
      writtenBy: "person",
      authorUserId: user._id,
      byGuest,
    });
    await audit(ctx, { action: "matter.memory.save", matterId });
  },
});

export const updateNote = mutation({
  args: { ...note, content: v.string(), seenTexts },
  handler: async (ctx, { matterId, memoryId, content, seenTexts }) => {
    const found = await requireNote(ctx, matterId, memoryId);
    if (!found) return notFound("This note is no longer there.");
    // Must run before the patch, while the stored text can still be compared with what the caller
    // had seen.
    await refuseOverNewer(found, { content }, seenTexts);
    const text = noteText(content);
    // Used as a test: null means the caller may contribute but not write, and the limit for guests
    // then applies. Passing the old note lets the check count it as replaced.
    const mayWrite = await findRecord(ctx, "write", "projects", matterId);
    if (!mayWrite) await refuseMoreByGuests(ctx, matterId, text, found);
    // Only the words change. Author, writtenBy and byGuest stay, so a note by the assistant still
    // counts as its own after a person edits it.
    await ctx.db.patch(memoryId, { content: text });
    await audit(ctx, { action: "matter.memory.update", matterId });
  },
});

export const removeNote = mutation({
  args: note,
  handler: async (ctx, { matterId, memoryId }) => {
    // A note that is already gone ends the call quietly, so removing twice does no harm, whereas
    // updateNote reports it.
    const found = await requireNote(ctx, matterId, memoryId);
    if (!found) return;
    // The firm keeps what an outsider has told it, though nobody reads it any more.
    if (await findRecord(ctx, "write", "projects", matterId)) await ctx.db.delete(memoryId);
    else await ctx.db.patch(memoryId, { state: "dismissed" });
    await audit(ctx, { action: "matter.memory.delete", matterId });
  },
});

async function refuseMoreByGuests(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  text: string,
  replaced?: Memory,
): Promise<void> {
  // A text no longer than the one it replaces passes even when the room is used up: 300 characters
  // cut to 280 skip the check, 320 go through it. For a new note the old length counts as 0.
  if (text.length <= (replaced?.content.length ?? 0)) return;
  if (!(await hasRoomForGuests(ctx, matterId, text, replaced)))
    invalid("Guests can't add more notes here. Remove one, or add a document to the matter's files.");
}

function noteText(content: string): string {
  const text = content.trim();
  if (!text) return invalid("The note is empty.");
  if (text.length <= MAX_TYPED_LENGTH) return text;
  return invalid("This is too long for a note. Add it to the matter's files, where Tolvo can look it up.");
}

async function requireNote(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  memoryId: Id<"memories">,
): Promise<Memory | null> {
  const matter = await requireRecord(ctx, "contribute", matterId);
  const found = await ctx.db.get(memoryId);
  // The id comes from the caller, so the note must belong to the very matter whose access was just
  // checked. Without the owner test, access to one matter would open the notes of another.
  // Dismissed notes count as gone.
  if (found?.scope !== "matter" || found.ownerId !== matterId || found.state !== "active") return null;
  const user = await requireUser(ctx);
  // Guests may touch only what they added themselves; anyone else who may contribute can change
  // every active note of the matter, including a guest's.
  if (!isGuestsNote(found, user._id) && (await isGuest(ctx, matter)))
    return forbid("write", await sayIn(ctx, matter.organizationId));
  return found;
}

// Notes of the firm, which the assistant may only propose

export const listFirm = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    // Null tells a caller who isn't an admin apart from a firm with two empty lists.
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    if (!firm) return null;
    const show = (notes: Memory[]) => Promise.all(notes.map((memory) => toFirmMemory(ctx, memory)));
    const read = createRowReader();
    // Active notes go through the shared reader before the pending ones.
    const active = await show(await notesOf(ctx, "organization", firm._id, "active", read));
    return { pending: await show(await notesOf(ctx, "organization", firm._id, "pending", read)), active };
  },
});

async function toFirmMemory(
  ctx: QueryCtx,
  { _id, ownerId, content, writtenBy, authorUserId: actorUserId, fromMatterId, _creationTime }: Memory,
) {
  const matter = fromMatterId && (await ctx.db.get(fromMatterId));
  // ownerId is a plain string because it holds ids of users, matters or firms, so it has to be
  // turned back into an organisation's id before the name lookup.
  const organizationId = ctx.db.normalizeId("organizations", ownerId) ?? undefined;
  const inSessionOf = (await nameOfActor(ctx, { actorUserId, organizationId })) || undefined;
  return {
    _id,
    content,
    writtenBy,
    inSessionOf,
    fromMatter: matter ? matter.name : undefined,
    createdAt: _creationTime,
  };
}

export const pendingFirmCount = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    // Counts the rows notesOf returns, so the number is capped as that list is. Callers who aren't
    // admins get 0.
    return firm ? (await notesOf(ctx, "organization", firm._id, "pending")).length : 0;
  },
});

export const proposalCard = query({
  args: { memoryId: v.string() },
  handler: async (ctx, { memoryId }) => {
    // The argument is a plain string, so a malformed id yields null and no card, where a typed id
    // would fail validation.
    const id = ctx.db.normalizeId("memories", memoryId);
    const memory = id && (await ctx.db.get(id));
    // ownerId is a firm only under this scope. Any member may see the card and its state;
    // canDecide is true for admins alone.
    const firm = memory?.scope === "organization" ? await findOrg(ctx, "member", memory.ownerId) : null;
    if (!memory || !firm) return null;
    const states = { pending: "waiting", active: "accepted", dismissed: "dismissed" } as const;
    return {
      organizationId: firm._id,
      content: memory.content,
      state: states[memory.state],
      canDecide: await isFirmAdmin(ctx, firm._id),
    };
  },
});

const firmNote = { organizationId: v.id("organizations"), memoryId: v.id("memories") };

export const resolveProposal = mutation({
  args: { ...firmNote, accept: v.boolean() },
  handler: async (ctx, { organizationId, memoryId, accept }): Promise<{ error?: string }> => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    const memory = await ctx.db.get(memoryId);
    // The first decision stands. Mutations run as transactions, so of two admins deciding at once
    // the second finds the note no longer pending. A deleted note or one of another firm gets the
    // same answer.
    if (memory?.scope !== "organization" || memory.ownerId !== organizationId || memory.state !== "pending") {
      return { error: "Somebody has already decided on this note." };
    }
    // A dismissed proposal is kept: it drops out of listFirm, but proposalCard can still show how
    // it ended.
    await ctx.db.patch(memoryId, { state: accept ? "active" : "dismissed" });
    const action = accept ? "matter.memory.accept" : "matter.memory.dismiss";
    await audit(ctx, { action, organizationId, matterId: memory.fromMatterId });
    return {};
  },
});

export const removeFirm = mutation({
  args: firmNote,
  handler: async (ctx, { organizationId, memoryId }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    const memory = await ctx.db.get(memoryId);
    // Works in any state, pending and dismissed included, and does nothing if the note is gone or
    // belongs elsewhere. Afterwards proposalCard returns null for it.
    if (memory?.scope === "organization" && memory.ownerId === organizationId) await ctx.db.delete(memoryId);
  },
});
