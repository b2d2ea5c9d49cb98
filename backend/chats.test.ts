// @vitest-environment edge-runtime
import type { PaginationOptions } from "convex/server";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { untilDone } from "../shared/until-done";
import { api, internal } from "./_generated/api";
import { codeOf, openFirm, type Person, place } from "./firm.fixture";
import { momentOf } from "./lib/firm/firmDays";

// The clock stands at March 8, 2027, 09:00 UTC (months count from 0) and moves only when a test
// moves it, so times can be compared exactly.
beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2027, 2, 8, 9) }));
afterEach(() => void vi.useRealTimers());

/**
 * The content of a reply is a list of blocks, while that of a question is a plain string. Several
 * tests tell them apart by that.
 */
const text = (words: string) => [{ type: "text" as const, text: words }];

/** With `guestAsks` the matter's guest may ask in its chats, too. */
async function openChat({ guestAsks = false } = {}) {
  const firm = await openFirm();
  if (guestAsks) {
    // Changes the seat in the database itself. It takes the first row of projectMembers, so the
    // fixture has to keep the guest's seat there.
    await firm.backend.run(async (ctx) => {
      const seat = await ctx.db.query("projectMembers").first();
      if (seat) await ctx.db.patch(seat._id, { role: "admin" });
    });
  }
  const chatId = await firm.as("lead").mutation(api.chats.createChat, { matterId: firm.matterId, title: "Deadlines" });
  // Starts a turn, which writes the question and an empty reply that is streaming. Only the
  // reply's id is handed back, so a test can spread the result into a patch or compare it as a
  // whole.
  const ask = async (who: Person, content: string, at = place) => {
    const question = { chatId, content, place: at };
    const { assistantMessageId } = await firm.as(who).mutation(api.chats.startLocalTurn, question);
    return { assistantMessageId };
  };
  // Looks as the lead, whoever has asked, and gives the oldest of the messages first.
  const tail = () => firm.as("lead").query(api.chats.tail, { chatId, limit: 40 });
  return { ...firm, chatId, ask, tail };
}

test("a turn is asked, streamed and finished, and the chat shows it", async () => {
  const { as, chatId, matterId, ask, tail } = await openChat();
  const { assistantMessageId } = await ask("lead", "When is the answer due?");
  // The asker holds the chat's lock from the start of the turn, before any word of the reply has
  // come.
  expect(await as("lead").query(api.threadDriverLock.getForChat, { chatId })).toMatchObject({
    held: true,
    isMine: true,
  });
  const patch = { assistantMessageId, toolEvents: [] };
  // A patch carries the whole content so far and not the words that were added: "In" is followed
  // by "In 21 days.".
  await as("lead").mutation(api.chats.patchAssistantMessage, { ...patch, content: text("In"), status: "streaming" });
  await as("lead").mutation(api.chats.patchAssistantMessage, {
    ...patch,
    content: [
      ...text("In 21 days."),
      { type: "document", path: "Generated Documents/Answer.docx", filename: "Answer.docx" },
    ],
    status: "complete",
  });
  expect((await tail()).map(({ role, status }) => [role, status])).toEqual([
    ["user", "complete"],
    ["assistant", "complete"],
  ]);
  // Completing the reply also gives the lock back; no further call is needed.
  expect(await as("lead").query(api.threadDriverLock.getForChat, { chatId })).toMatchObject({ held: false });
  const [chat] = await as("lead").query(api.chats.listChats, { matterId });
  expect(chat).toMatchObject({ title: "Deadlines", createdByName: "lead", sharedMatter: true });
  // The last reply brought a document with it, and the matter's overview shows the chat as
  // drafted.
  expect(await as("lead").query(api.chats.workbenchStatus, { matterId })).toEqual([{ chatId, state: "drafted" }]);
  // Once complete, a reply can't be set back to streaming, for example by a patch that arrives
  // late.
  expect(
    await codeOf(as("lead").mutation(api.chats.patchAssistantMessage, { ...patch, content: [], status: "streaming" })),
  ).toBe("PRECONDITION_FAILED");
});

test("a chat without a name is called after its first question", async () => {
  const { as, matterId } = await openFirm();
  const chatId = await as("lead").mutation(api.chats.createChat, { matterId });
  // Queues the question without starting a turn: naming the chat doesn't need an answer.
  const ask = (content: string) => as("lead").mutation(api.chats.queueUserMessage, { chatId, content });
  await ask("When is the answer due?");
  await ask("And the reply?");
  // The second question leaves the name alone.
  expect(await as("lead").query(api.chats.getChat, { chatId })).toMatchObject({ title: "When is the answer due?" });
  // The entry was written when the chat had no name yet, and still shows the one that it got
  // later. With a limit of 1 this also proves that queued questions add no newer entry.
  const [begun] = await as("lead").query(api.audit.listForMatter, { matterId, limit: 1 });
  expect(begun).toMatchObject({ action: "chat.create", metadata: { title: "When is the answer due?" } });
});

test("a saved answer says that it was stopped, and bears the time of the firm's clock", async () => {
  const { backend, as, chatId, matterId, ask } = await openChat();
  // The zone is set on the organization, where chatExport.read looks it up through the matter.
  await backend.run(async (ctx) => {
    const matter = await ctx.db.get(matterId);
    if (matter) await ctx.db.patch(matter.organizationId, { timeZone: "America/Chicago" });
  });
  const { assistantMessageId } = await ask("lead", "When is the answer due?");
  const patch = { assistantMessageId, toolEvents: [], content: text("It is due on") };
  await as("lead").mutation(api.chats.patchAssistantMessage, {
    ...patch,
    status: "complete",
    stopReason: "User aborted",
  });
  // Calls the internal query directly, so the words can be checked without opening a Word file.
  const read = () => as("lead").query(internal.chatExport.read, { chatId });
  const saved = await read();
  const part = "It is due on\n\n*This answer was stopped before it was finished.*";
  expect(saved?.messages.at(-1)?.text).toBe(part);
  // "User aborted" is in chatExport's own list of stop reasons. "budget_steps" isn't, so here the
  // remark has to come from wasCutShort.
  await backend.run((ctx) => ctx.db.patch(assistantMessageId, { stopReason: "budget_steps" }));
  expect((await read())?.messages.at(-1)?.text).toBe(part);
  // 09:00 UTC is 3:00 in Chicago, six hours behind, since daylight time begins there only on March
  // 14. White space is made plain because the formatter may put a special space before "AM".
  expect(momentOf(saved?.messages[0]?.at ?? 0, saved?.timeZone).replace(/\s/g, " ")).toBe(
    "March 8, 2027 at 3:00 AM CST",
  );
});

test("two people in one chat: the second waits, and a queued question isn't answered before its turn", async () => {
  const { as, chatId, ask, tail } = await openChat();
  const { assistantMessageId } = await ask("lead", "First");
  // A colleague can't start a turn while the lead's is running; the question has to be queued
  // instead.
  expect(await codeOf(ask("owner", "Second"))).toBe("CONFLICT");
  const { userMessageId } = await as("owner").mutation(api.chats.queueUserMessage, { chatId, content: "Second" });
  // Queued before the second question gets its reply, and yet it must end up below that reply.
  await as("paralegal").mutation(api.chats.queueUserMessage, { chatId, content: "Third" });
  await as("lead").mutation(api.chats.patchAssistantMessage, {
    assistantMessageId,
    content: text("1"),
    toolEvents: [],
    status: "complete",
  });
  // With existingUserMessageId the turn takes up the question that is waiting and doesn't write it
  // a second time.
  const second = { chatId, content: "Second", existingUserMessageId: userMessageId, place };
  await as("owner").mutation(api.chats.startLocalTurn, second);
  // Another window of hers sees the question waiting too.
  expect(await codeOf(as("owner").mutation(api.chats.startLocalTurn, second))).toBe("PRECONDITION_FAILED");
  // Each reply stands right below its own question. "Third" still waits at the end, without a
  // reply.
  expect((await tail()).map(({ role, content }) => (role === "user" ? content : "reply"))).toEqual([
    "First",
    "reply",
    "Second",
    "reply",
    "Third",
  ]);
});

test("nobody has their own turn answer a colleague's question", async () => {
  const { as, chatId, tail } = await openChat();
  const { userMessageId } = await as("lead").mutation(api.chats.queueUserMessage, { chatId, content: "Is it due?" });
  // The paralegal's turn names the lead's waiting question as if it were the one being asked.
  const question = { chatId, content: "And the costs?", existingUserMessageId: userMessageId, place };
  await as("paralegal").mutation(api.chats.startLocalTurn, question);
  // The paralegal's words become a question of their own with the new reply below it. The lead's
  // question keeps its words and its place in the queue.
  expect((await tail()).map(({ role, content, queued }) => [role, content, queued])).toEqual([
    ["user", "And the costs?", undefined],
    ["assistant", [], undefined],
    ["user", "Is it due?", true],
  ]);
});

test("a turn goes on with the messages that it was given, and others still wait below it", async () => {
  const { as, ask, chatId, tail } = await openChat();
  const { assistantMessageId } = await ask("lead", "When?");
  const queue = (who: Person, content: string) => as(who).mutation(api.chats.queueUserMessage, { chatId, content });
  // Chosen to mislead a simple comparison: the first note has a blank line inside, and "costs" is
  // also a part of "Also costs".
  for (const note of ["The renewal.\n\nOnly that.", "Also costs", "costs"]) await queue("owner", note);
  // The turn is given one text in which notes are joined by blank lines. Splitting it there would
  // tear the first note in two, and searching for parts of it would take "Also costs" along. Only
  // notes that are in it as a whole may be taken.
  const next = await as("lead").mutation(api.chats.continueLocalTurn, {
    chatId,
    interruptedAssistantMessageId: assistantMessageId,
    note: "The renewal.\n\nOnly that.\n\ncosts",
  });
  // Comes after the turn was carried on, so the running reply hasn't been given it.
  await queue("lead", "Stop it");
  // Puts "waits" before what is queued. A reply without content becomes an empty string.
  const shown = async () =>
    (await tail()).map(({ queued, content }) => [queued ? "waits" : "", content].join(" ").trim());
  // The notes that were taken stand between the interrupted reply and the new one. The other two
  // wait below, in the order they were written.
  expect(await shown()).toEqual([
    "When?",
    "",
    "The renewal.\n\nOnly that.",
    "costs",
    "",
    "waits Also costs",
    "waits Stop it",
  ]);

  // Whoever stops the turn also means the notes they put into it, and nobody else's question.
  await as("lead").mutation(api.chats.patchAssistantMessage, {
    ...next,
    content: [],
    toolEvents: [],
    status: "complete",
    stopReason: "Stopped by user",
  });
  // Stopping takes the lead's own "Stop it" out of the queue, while the owner's "Also costs" goes
  // on waiting.
  expect((await shown()).slice(-2)).toEqual(["waits Also costs", "Stop it"]);
});

// Each row names who runs the turn, who writes meanwhile, and whether that question still waits
// after the turn was carried on with it. Undefined means that it was taken in.
test.each([
  ["a guest's question waits for a turn of theirs", "lead", "guest", true],
  ["a guest's turn answers no question of the firm", "guest", "lead", true],
  ["a colleague's question goes into the running turn", "lead", "owner", undefined],
] as const)("%s", async (_, asking, writing, queued) => {
  const { as, chatId, ask, tail } = await openChat({ guestAsks: true });
  const { assistantMessageId } = await ask(asking, "When?");
  const content = "What do we earn?";
  await as(writing).mutation(api.chats.queueUserMessage, { chatId, content });
  // The note repeats the question word for word, so what decides is who wrote it and not a failed
  // comparison.
  const turn = { chatId, interruptedAssistantMessageId: assistantMessageId, note: content };
  await as(asking).mutation(api.chats.continueLocalTurn, turn);
  expect((await tail()).find((message) => message.content === content)?.queued).toBe(queued);
});

// The guest has one answered question and one that was cancelled, then the firm asks and is
// answered. What the guest's computer sends afterwards has to find its way past the firm's
// messages.
test("what a guest's computer answers stands below the guest's question, not below the firm's", async () => {
  const { as, chatId, ask, tail } = await openChat({ guestAsks: true });
  const guest = as("guest");
  const end = { toolEvents: [], status: "complete" as const };
  const first = await ask("guest", "One");
  await guest.mutation(api.chats.patchAssistantMessage, { ...first, ...end, content: text("1") });
  await ask("guest", "Two");
  // Ends the second turn without an answer, so a late one has something to belong to.
  await guest.mutation(api.chats.cancelStreamingTurn, { chatId });
  const firms = await ask("lead", "Is it due on June 3?");
  await as("lead").mutation(api.chats.patchAssistantMessage, { ...firms, ...end, content: text("Yes.") });

  const before = { chatId, interruptedAssistantMessageId: first.assistantMessageId };
  // Carrying on from the first reply starts nothing new, because later turns have followed. The id
  // that comes back is the one that was sent.
  expect(await guest.mutation(api.chats.continueLocalTurn, before)).toEqual(first);
  const late = { chatId, content: text("No, on June 30."), toolEvents: [], stopReason: "" };
  await guest.mutation(api.chats.appendLateCompletion, late);
  // The first three messages are skipped: "One", its answer and "Two". The late answer stands
  // after the empty reply to "Two" and before the firm's question, so it can't read as a denial of
  // the firm's "Yes.".
  expect((await tail()).slice(3).map(({ content }) => content)).toEqual([
    [],
    late.content,
    "Is it due on June 3?",
    text("Yes."),
  ]);
});

test("a reply without a sign of life is closed as what it is, and its steps don't read as running", async () => {
  const { backend, as, ask, chatId, tail } = await openChat();
  const { assistantMessageId } = await ask("lead", "Read everything");
  await as("lead").mutation(api.chats.patchAssistantMessage, {
    assistantMessageId,
    content: [{ type: "tool_call", id: "1", toolName: "run", status: "running", label: "Running analysis" }],
    toolEvents: [],
    status: "streaming",
  });
  // The reply has only just been patched, so the repair must leave it alone.
  await as("lead").mutation(api.chats.repairStaleStreaming, { chatId });
  expect((await tail()).at(-1)?.status).toBe("streaming");

  // Ten minutes pass without a patch or a heartbeat.
  vi.advanceTimersByTime(10 * 60_000);
  // Moving the clock may have set off scheduled functions. They have to end before the repair is
  // tried.
  await backend.finishInProgressScheduledFunctions();
  await as("lead").mutation(api.chats.repairStaleStreaming, { chatId });
  // The reply is closed with the reason "stream_died", and its step turns from "running" to
  // "error".
  expect((await tail()).at(-1)).toMatchObject({
    status: "complete",
    stopReason: "stream_died",
    content: [{ status: "error" }],
  });
  // A window that is still at work learns from this answer that its reply was closed.
  expect(await as("lead").mutation(api.chats.markLocalTurnAlive, { assistantMessageId })).toEqual({ live: false });

  // The work did finish, only too late for a patch. It is added at the end of the chat and marked
  // as a late completion.
  await as("lead").mutation(api.chats.appendLateCompletion, {
    chatId,
    content: text("Done after all"),
    toolEvents: [],
    stopReason: "",
  });
  expect((await tail()).at(-1)).toMatchObject({ stopReason: "late_completion", status: "complete" });
});

test("a reply that waits for documents doesn't read as interrupted, and one that says nothing more does", async () => {
  const { as, ask, chatId, tail } = await openChat();
  const { assistantMessageId } = await ask("lead", "Read everything");
  // The same step is sent twice, first as running and then as done, so only its status can make
  // the difference.
  const step = { type: "tool_call" as const, id: "1", toolName: "waitForImports", label: "Waiting for 2 documents" };
  const changed: boolean[] = [];
  for (const status of ["running", "done"] as const) {
    const reply = { assistantMessageId, content: [{ ...step, status }], toolEvents: [], status: "streaming" as const };
    await as("lead").mutation(api.chats.patchAssistantMessage, reply);
    // Read after the patch, which may change the time itself. Only the heartbeat lies between the
    // two values.
    const before = (await tail()).at(-1)?.updatedAt;
    // On a clock that stands still a heartbeat would leave the same time behind and couldn't be
    // noticed.
    vi.advanceTimersByTime(60_000);
    await as("lead").mutation(api.chats.heartbeatStreaming, { chatId });
    changed.push((await tail()).at(-1)?.updatedAt !== before);
  }
  // While the step runs, the heartbeat renews updatedAt. Once it is done the time stays, so a
  // reply that says nothing more can be taken for interrupted.
  expect(changed).toEqual([true, false]);
});

test("a note carries the turn on in a new reply, also after the first part had ended", async () => {
  const { as, chatId, ask, tail } = await openChat();
  const { assistantMessageId } = await ask("lead", "Draft it");
  // Closes the first reply with the content that is sent along, and opens a second one for what
  // follows.
  const second = await as("lead").mutation(api.chats.continueLocalTurn, {
    chatId,
    interruptedAssistantMessageId: assistantMessageId,
    content: text("So far"),
    toolEvents: [],
  });
  await as("lead").mutation(api.chats.patchAssistantMessage, {
    assistantMessageId: second.assistantMessageId,
    content: text("Part two"),
    toolEvents: [],
    status: "complete",
  });
  // The second reply is already complete, and still a third one opens after it.
  await as("lead").mutation(api.chats.continueLocalTurn, {
    chatId,
    interruptedAssistantMessageId: second.assistantMessageId,
  });
  // A window that was loaded anew doesn't know that it has asked.
  expect(
    await as("lead").mutation(api.chats.continueLocalTurn, {
      chatId,
      interruptedAssistantMessageId: assistantMessageId,
    }),
  ).toEqual(second);
  // Leaves out the question. There are three replies and not four: the repeated request from the
  // first one got the second back instead of opening another.
  expect((await tail()).slice(1).map(({ status, stopReason, content }) => [status, stopReason, content])).toEqual([
    ["complete", "interrupted", text("So far")],
    ["complete", undefined, text("Part two")],
    ["streaming", undefined, []],
  ]);
});

// Here the same person asks twice. Unlike a colleague's, the new question isn't refused but ends
// the turn that was running.
test("a question asked in another window ends the turn before it: its note waits, and an answer that was done still lands", async () => {
  const { as, chatId, matterId, ask, tail } = await openChat();
  const { assistantMessageId } = await ask("lead", "Draft it");
  await as("lead").mutation(api.chats.queueUserMessage, { chatId, content: "In Spanish" });
  await ask("lead", "When is it due?");
  // The first window knows nothing of the newer question and tries to go on with the note.
  const next = await as("lead").mutation(api.chats.continueLocalTurn, {
    chatId,
    interruptedAssistantMessageId: assistantMessageId,
    note: "In Spanish",
  });
  // The same id comes back, so no new reply was opened for the turn that had ended.
  expect(next).toEqual({ assistantMessageId });

  // codeOf gives "done" for a call that succeeds and otherwise the code of its error, so one
  // comparison covers both.
  const end = (words: string, stopReason: string) =>
    codeOf(
      as("lead").mutation(api.chats.patchAssistantMessage, {
        assistantMessageId,
        content: text(words),
        toolEvents: [],
        status: "complete",
        stopReason,
      }),
    );
  // The answer had been finished on the computer, so it may still fill the reply that the newer
  // question closed.
  expect(await end("The whole", "end_turn")).toBe("done");
  expect(await end("Half", "stream_died")).toBe("PRECONDITION_FAILED"); // As a window guesses that saw less.
  // The note was not used up by the attempt to carry on: it still waits, below the newer question
  // and its reply.
  expect((await tail()).map(({ status, queued, content }) => [queued ? "waits" : status, content])).toEqual([
    ["complete", "Draft it"],
    ["complete", text("The whole")],
    ["complete", "When is it due?"],
    ["streaming", []],
    ["waits", "In Spanish"],
  ]);
  // The newer reply is still streaming, and that decides the state of the chat.
  expect(await as("lead").query(api.chats.workbenchStatus, { matterId })).toEqual([{ chatId, state: "working" }]);
});

test("an answer that was finished stays as it is, and only who misses an answer can add one later", async () => {
  const { as, chatId, ask, tail } = await openChat();
  const { assistantMessageId } = await ask("paralegal", "When is it due?");
  const reply = (words: string) => ({ content: text(words), toolEvents: [], stopReason: "end_turn" });
  const end = (words: string) =>
    codeOf(
      as("paralegal").mutation(api.chats.patchAssistantMessage, {
        assistantMessageId,
        status: "complete",
        ...reply(words),
      }),
    );
  // Both patches claim a regular end, but the first has already completed the reply. The second
  // can't change the date in it.
  expect([await end("December 1."), await end("December 31.")]).toEqual(["done", "PRECONDITION_FAILED"]);
  // Two other ways by which the changed answer might get in: as content sent along when carrying
  // on, and as a late completion.
  const others = [
    as("paralegal").mutation(api.chats.continueLocalTurn, {
      chatId,
      interruptedAssistantMessageId: assistantMessageId,
      content: text("December 31."),
      toolEvents: [],
    }),
    as("paralegal").mutation(api.chats.appendLateCompletion, { chatId, ...reply("December 31.") }),
  ];
  // Carrying on is allowed but doesn't write what was sent along. The late completion is refused,
  // as no answer is missing.
  expect(await Promise.all(others.map(codeOf))).toEqual(["done", "PRECONDITION_FAILED"]);
  // The date stays December 1. The empty list at the end is the reply that carrying on has opened.
  expect((await tail()).map(({ content }) => content)).toEqual(["When is it due?", text("December 1."), []]);
});

test("who may not delete a chat starts it over only as far as nobody else has spoken, and the log says so", async () => {
  const { backend, as, people, organizationId, chatId, matterId, tail } = await openChat();
  // Queues questions only, so each message in the chat is one that a person has written.
  const say = (who: Person, content: string) => as(who).mutation(api.chats.queueUserMessage, { chatId, content });
  const first = await say("paralegal", "One");
  await say("lead", "Two");
  const last = await say("paralegal", "Three");
  // What a colleague's computer has noted of a paper isn't theirs to keep.
  await as("lead").mutation(api.chats.appendCoverageGapNote, { matterId, filename: "Motion.docx", gaps: ["A date."] });
  const restart = (who: Person, { userMessageId: messageId }: typeof first) =>
    codeOf(as(who).mutation(api.chats.restartFromMessage, { messageId }));
  // Starting over at "One" would also take away the lead's "Two". From "Three" on, nothing but the
  // note follows.
  expect([await restart("paralegal", first), await restart("paralegal", last)]).toEqual(["FORBIDDEN", "done"]);
  expect((await tail()).map(({ content }) => content)).toEqual(["One", "Two"]);
  // The lead may remove what others have written.
  expect(await restart("lead", first)).toBe("done");
  // Gives the support person the role of an admin and an active seat in the organization, directly
  // in the database, so that the next call counts as support at work in the firm.
  await backend.run(async (ctx) => {
    await ctx.db.patch(people.support, { role: "admin" });
    const seat = { organizationId, userId: people.support, role: "member" as const, status: "active" as const };
    await ctx.db.insert("organizationMembers", seat);
  });
  await as("support").mutation(api.chats.clearMessages, { chatId });
  // The newest entry comes first. Clearing a chat is logged as a restart like the others, and for
  // support the use of its access is logged as well.
  const log = await as("owner").query(api.audit.listForMatter, { matterId, limit: 4 });
  expect(log.map(({ action, actor }) => [action, actor.name])).toEqual([
    ["chat.restart", "support"],
    ["support.access_used", "support"],
    ["chat.restart", "lead"],
    ["chat.restart", "paralegal"],
  ]);
});

test("a guest puts a chat aside that they began, and deletes nothing of what the firm has asked there", async () => {
  const { as, matterId } = await openChat({ guestAsks: true });
  const guest = as("guest");
  // The guest begins this chat, so the refusals below can't come from the chat being somebody
  // else's.
  const chatId = await guest.mutation(api.chats.createChat, { matterId });
  const ask = (who: Person) => as(who).mutation(api.chats.queueUserMessage, { chatId, content: "When?" });
  // The array awaits one call after the other, so the lead's question lies between the guest's
  // two.
  const [, firms, last] = [await ask("guest"), await ask("lead"), await ask("guest")];
  const restart = (from: typeof last) =>
    guest.mutation(api.chats.restartFromMessage, { messageId: from.userMessageId });
  // Deleting the chat and starting over at the lead's question would both remove the firm's words.
  // The guest's last question has nothing of the firm below it. Archiving removes nothing.
  const tried = [
    await codeOf(guest.mutation(api.chats.deleteChat, { chatId })),
    await codeOf(restart(firms)),
    await codeOf(restart(last)),
    await codeOf(guest.mutation(api.chats.setChatArchived, { chatId, archived: true })),
  ];
  expect(tried).toEqual(["FORBIDDEN", "FORBIDDEN", "done", "done"]);
});

test("what guests leave waiting in a chat keeps nobody of the firm from asking there", async () => {
  const { as, ask, chatId } = await openChat({ guestAsks: true });
  // One question of 890,000 characters is still accepted by itself, so a refusal comes from what
  // has piled up.
  const wait = () => codeOf(as("guest").mutation(api.chats.queueUserMessage, { chatId, content: "a".repeat(890_000) }));
  const answers = [];
  for (let count = 0; count < 12; count++) answers.push(await wait());
  // Twelve tries would come to 10,680,000 characters. The set holds both results: some questions
  // were taken, and at some point the next was refused.
  expect(new Set(answers)).toEqual(new Set(["done", "INVALID"]));
  // The test fails if this throws; that the lead can still ask is what it is about.
  await ask("lead", "When?");
});

test("an outsider's computer tells of its checks only below an answer that they got themselves", async () => {
  const { as, chatId, matterId, ask, tail } = await openChat({ guestAsks: true });
  const answer = async (who: Person) => {
    const { assistantMessageId } = await ask(who, "Draft it.");
    const reply = { content: text("Done."), toolEvents: [], status: "complete" as const };
    await as(who).mutation(api.chats.patchAssistantMessage, { assistantMessageId, ...reply });
  };
  // Sends both kinds of note as the guest's computer would, and lists the stop reasons in the
  // chat, by which notes are told from answers.
  const note = async () => {
    const paper = { matterId, filename: "Motion.docx", anchorMs: Date.now() };
    const filled = ["Doe v. Roe, 1 U.S. 1"];
    await as("guest").mutation(api.chats.appendCitationResolutionNote, { ...paper, before: 1, remaining: [], filled });
    await as("guest").mutation(api.chats.appendCoverageGapNote, { ...paper, gaps: ["A date."] });
    return (await tail()).map(({ stopReason }) => stopReason).filter(Boolean);
  };
  // Without any answer there is nothing the notes could stand below. The calls don't throw; they
  // just add nothing.
  expect(await note()).toEqual([]);
  await answer("lead");
  // An answer that the lead got doesn't count for the guest.
  expect(await note()).toEqual([]);
  await answer("guest");
  // Now the guest has an answer of their own. The note sent last stands first, as each is put
  // right below the answer.
  expect(await note()).toEqual(["coverage_gap_note", "citation_resolution_note"]);
  // The lead's question and answer, then the guest's question and answer and the two notes, which
  // are marked as the guest's too.
  expect((await tail()).map(({ byGuest = false }) => byGuest)).toEqual([false, false, true, true, true, true]);
  // A match with a list of one also proves that the notes didn't open a chat of their own.
  expect(await as("lead").query(api.chats.listChats, { matterId })).toMatchObject([{ _id: chatId }]);
});

test("what a step was given is told to nobody but whose turn it was, and guests don't hear of other matters", async () => {
  const { as, chatId, ask } = await openChat();
  const { assistantMessageId } = await ask("lead", "Remember that for the firm.");
  // The words to keep from others lie in the input of a step, not in the reply that everybody
  // reads.
  const input = { tier: "firm", content: "We never go below 30 %." };
  const toolEvents = [{ kind: "call" as const, id: "1", name: "remember", input }];
  // The label names a paper of another matter, which the firm's people may see and guests may not.
  const label = "Reading Related Matters/Sale of Harlow/Offer.pdf";
  const step = { type: "tool_call" as const, id: "2", toolName: "readDocument", status: "done" as const, label };
  const content = [step, ...text("Proposed.")];
  const reply = { assistantMessageId, content, toolEvents, status: "complete" as const };
  await as("lead").mutation(api.chats.patchAssistantMessage, reply);
  const paginationOpts = { numItems: 9, cursor: null };
  // All three ways of reading a chat have to keep the same rule. Pages come with the newest
  // message first, so the page is turned round to compare the last message alike.
  const told = async (who: Person) => [
    await as(who).query(api.chats.listMessages, { chatId }),
    await as(who).query(api.chats.tail, { chatId, limit: 9 }),
    (await as(who).query(api.chats.listMessagesPage, { chatId, paginationOpts })).page.reverse(),
  ];
  for (const messages of await told("lead")) expect(messages.at(-1)).toMatchObject({ toolEvents });
  // Colleagues get the whole content with its label, but not what the step was given.
  for (const messages of await told("paralegal")) {
    expect(messages.at(-1)).toMatchObject({ content });
    // Searches the whole answer as text, so the words would be found in any field.
    expect(JSON.stringify(messages)).not.toContain("30 %");
  }
  for (const messages of await told("guest")) {
    // The guest still sees that a document was read, but not which one.
    expect(messages.at(-1)).toMatchObject({ content: [{ toolName: "readDocument" }, ...text("Proposed.")] });
    expect(JSON.stringify(messages)).not.toMatch(/30 %|Sale of Harlow/);
  }
});

test("an account works in one place until it is claimed for another", async () => {
  const { as, ask } = await openChat();
  // The same place with another id and label, so nothing else can be the reason for the refusal.
  const home = { ...place, id: "device-9", label: "Mac desktop app" };
  await ask("lead", "At work");
  expect(await codeOf(ask("lead", "At home", home))).toBe("IN_USE_ELSEWHERE");
  // Claiming is what moves the account: the same question that was refused before now passes.
  await as("lead").mutation(api.workPlaces.claim, { place: home });
  expect(await codeOf(ask("lead", "At home", home))).toBe("done");
  // The claim works both ways, as the former place is now the one that is refused.
  expect(await codeOf(ask("lead", "Back at work"))).toBe("IN_USE_ELSEWHERE");
});

test("who may read, ask and start over", async () => {
  const { as, chatId, matterId, ask, tail } = await openChat();
  // The lead's second question ends the first turn, so both pass and the chat holds four messages.
  await ask("lead", "One");
  await ask("lead", "Two");
  const [first] = await tail();
  expect(await as("guest").query(api.chats.listMessages, { chatId })).toHaveLength(4);
  // Without access the lists are empty and not an error, and neither is a string that is no id.
  expect(await as("outsider").query(api.chats.listMessages, { chatId })).toEqual([]);
  expect(await as("outsider").query(api.chats.listChats, { matterId })).toEqual([]);
  expect(await as("lead").query(api.chats.listMessages, { chatId: "no id" })).toEqual([]);
  expect(await codeOf(ask("guest", "May I?"))).toBe("FORBIDDEN");
  expect(await codeOf(ask("outsider", "May I?"))).toBe("FORBIDDEN");
  // The sign takes two bytes in UTF-8, so this is 1,000,000 bytes in 500,000 characters. Counted
  // in characters it would be shorter than the 890,000 that pass in another test.
  expect(await codeOf(ask("lead", "§".repeat(500_000)))).toBe("INVALID");
  // Starting over removes the chosen message too, so the chat is blank from here on. The calls
  // that follow depend on that.
  if (first) await as("lead").mutation(api.chats.restartFromMessage, { messageId: first._id });
  expect(await tail()).toEqual([]);
  await as("guest").mutation(api.chats.discardIfBlank, { chatId }); // A guest who reads takes nothing away.
  // Notes the lead as present in this chat, which keeps it from being discarded by somebody else.
  await as("lead").mutation(api.matterPresence.heartbeat, { matterId, chatId });
  await as("owner").mutation(api.chats.discardIfBlank, { chatId }); // The lead is still there.
  expect(await as("lead").query(api.chats.getChat, { chatId })).not.toBeNull();
  // The lead's own presence doesn't hold the lead back. The second call finds no chat any more and
  // must not throw.
  await as("lead").mutation(api.chats.discardIfBlank, { chatId });
  await as("lead").mutation(api.chats.discardIfBlank, { chatId });
  expect(await as("lead").query(api.chats.getChat, { chatId })).toBeNull();
});

test("who works in two firms moves no chat of one to a matter of the other", async () => {
  const { as, organizationId } = await openFirm();
  const lead = as("lead");
  const chatId = await lead.mutation(api.chats.createDeskChat, { organizationId, title: "Harlow's limit" });
  // The lead founds the second firm and so has full rights in both. Any refusal below can't be for
  // lack of access.
  await lead.mutation(api.organizations.found, { name: "Second Firm", edition: "firm" });
  const other = (await lead.query(api.organizations.listForUser, {})).find(({ name }) => name === "Second Firm")?._id;
  if (!other) throw new Error("The firm is missing.");
  const clientPartyId = await lead.mutation(api.parties.create, { organizationId: other, name: "Velt" });
  const opened = await lead.mutation(api.projects.create, { organizationId: other, name: "Velt lease", clientPartyId });
  // Creating a matter may also give a result without an id. The test stops here then, instead of
  // failing later for another reason.
  if (!("matterId" in opened)) throw new Error("The matter was not opened.");
  const { matterId } = opened;
  // A chat from the desk belongs to no matter but to a firm, and that firm has to be the matter's.
  expect(await codeOf(lead.action(api.deskNode.fileToMatter, { chatId, matterId }))).toBe("INVALID");
  expect(await lead.query(api.chats.listChats, { matterId })).toEqual([]);
});

test("a chat of many long replies can be read, saved, moved, started over and deleted", async () => {
  const { as, backend, matterId, organizationId } = await openFirm();
  // Runs timers until no scheduled function is left, also those that were scheduled by another.
  const settle = () => backend.finishAllScheduledFunctions(vi.runAllTimers);
  const chatId = await as("lead").mutation(api.chats.createDeskChat, { organizationId, title: "Long" });
  const path = "Generated Documents/First.docx";
  const draft = { type: "document" as const, path, filename: "First.docx" };
  const row = { chatId, status: "complete" as const, updatedAt: 1 };
  // Eighteen replies of 900,000 characters make 16,200,000, so that no single transaction can
  // handle the whole chat. The positions run from 0 to 35, with each question right before its
  // reply. Only the very first reply has a draft.
  for (let i = 0; i < 18; i++) {
    await backend.run(async (ctx) => {
      await ctx.db.insert("chatMessages", { ...row, role: "user", content: `Question ${i}`, orderAt: 2 * i });
      const content = [...text("a".repeat(900_000)), ...(i === 0 ? [draft] : [])];
      await ctx.db.insert("chatMessages", { ...row, role: "assistant", content, orderAt: 2 * i + 1 });
    });
  }
  const readAll = async () => {
    const found = [];
    // A part may hold fewer messages than asked for, so the loop goes by isDone and not by the
    // number that came.
    for (let cursor: string | null = null, isDone = false; !isDone; ) {
      const paginationOpts: PaginationOptions = { numItems: 50, cursor };
      const part = await as("lead").query(api.chats.listMessagesPage, { chatId, paginationOpts });
      found.push(...part.page);
      ({ continueCursor: cursor, isDone } = part);
    }
    return found;
  };
  expect(await readAll()).toHaveLength(36);
  // The list without pages may leave out old messages, but has to end with the newest question and
  // its reply.
  expect((await as("lead").query(api.chats.listMessages, { chatId })).at(-2)?.content).toBe("Question 17");

  await as("lead").action(api.deskNode.fileToMatter, { chatId, matterId });
  await settle();
  // One value in the set means that every message was moved, including those that had to wait for
  // a later step.
  expect(new Set((await readAll()).map((message) => message.matterId))).toEqual(new Set([matterId]));
  const transcript = await as("lead").query(internal.chatExport.read, { chatId });
  // The export also stops before the beginning of the chat and says where to go on.
  expect(transcript?.before).toBeGreaterThan(0);

  await as("lead").mutation(api.chats.startLocalTurn, { chatId, content: "Go on", place });
  await settle();
  // The draft of the very first reply belongs to the chat, though no transaction sees both ends of it.
  expect((await as("lead").query(api.chats.chatContext, { chatId })).drafts).toMatchObject([{ path }]);

  // Compares the whole content, so "Question 10" and those after it don't match.
  const second = (await readAll()).find(({ content }) => content === "Question 1");
  // One call can't remove everything below the question, so it is repeated until it reports that
  // it is done.
  if (second) await untilDone(() => as("lead").mutation(api.chats.restartFromMessage, { messageId: second._id }));
  // "Question 0" and its reply remain, with the newest first.
  expect((await readAll()).map(({ role }) => role)).toEqual(["assistant", "user"]);
  await as("lead").mutation(api.chats.deleteChat, { chatId });
  await settle();
  // Looks into the table itself, because a deleted chat would read as empty even if some of its
  // messages were left behind.
  expect(await backend.run((ctx) => ctx.db.query("chatMessages").first())).toBeNull();
});
