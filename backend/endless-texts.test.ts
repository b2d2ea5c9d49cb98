/** Whatever somebody stores, everybody else's pages still open. */
import { type FunctionArgs, makeFunctionReference } from "convex/server";
import { getDocumentSize } from "convex/values";
import { expect, onTestFinished, test, vi } from "vitest";
import { DAY_MS } from "../shared/day-ms";
import { api, internal } from "./_generated/api";
import { fill, functions, type Ids, tables } from "./every-function.fixture";
import { codeOf, openFirm } from "./firm.fixture";

/**
 * Checks that long texts and masses of rows from one person leave other people's calls working.
 * Each test opens a firm of its own, fills it through public mutations under some role or, for
 * bulk, straight through backend.run, and then calls the functions as somebody else. Input that is
 * too long must be refused with INVALID, while lists over too much data must come back shortened
 * instead of failing. Larger fills are split over several backend.run calls, since each call is
 * one transaction.
 */
const ENDLESS = "a".repeat(600_000);
/** These say themselves how long they may be. */
const WITH_OWN_LIMIT = /"(content|toolEvents|markdown|spec|steps|seen)":/;

test("no call that changes something takes an endless text", async () => {
  const { backend, as, people, organizationId, partyId, matterId } = await openFirm();
  // The rows that openFirm made are given here, so the loop below leaves those tables alone and
  // arguments point at a firm that really exists.
  const ids: Ids = { organizations: organizationId, users: people.lead, parties: partyId, projects: matterId };
  // Twice, because rows need each other's ids.
  for (const { tableName, documentType } of [...tables, ...tables]) {
    if (tableName in ids) continue;
    const row = fill(documentType, ids, "y") as never;
    // An insert that fails, for instance because it needs the id of a table still to come, is
    // passed over. The second round tries again just the tables without an id.
    const id = await backend.run((ctx) => ctx.db.insert(tableName, row)).catch(() => undefined);
    if (id) ids[tableName] = id;
  }
  const taking: string[] = [];
  let tried = 0;
  for (const { name, kind, isPublic, args } of functions) {
    if (kind !== "mutation" || !isPublic) continue;
    const given = JSON.stringify(fill(args, ids));
    // Functions without a plain text argument have nothing to lengthen, and fields that set their
    // own limit are left out by name. A new field of that kind must be added to the pattern, or
    // its function shows up in taking.
    if (!given.includes('"x"') || WITH_OWN_LIMIT.test(given)) continue;
    tried++;
    const call = as("owner").mutation(
      makeFunctionReference<"mutation">(name),
      JSON.parse(given.replaceAll('"x"', `"${ENDLESS}"`)),
    );
    // Errors that codeOf does not turn into a code become plain text here, so they are listed with
    // the function's name instead of ending the loop at the first one.
    const code = await codeOf(call).catch(String);
    if (code !== "INVALID") taking.push(`${name}: ${code.slice(0, 200)}`);
  }
  expect(taking).toEqual([]);
  // Without this floor the test would also pass if the filters above skipped every function.
  expect(tried).toBeGreaterThan(50);
});

test("everybody's lists open, however many of the longest texts a colleague has stored", async () => {
  const { backend, as, people, organizationId, matterId } = await openFirm();
  // The euro sign is one character but three bytes in UTF-8, so 20,000 of them weigh 60,000 bytes.
  // A limit counted in characters is thus met with three times the bytes of plain letters.
  const [text, remark] = ["€".repeat(20_000), "€".repeat(5000)];
  const [member, lead] = [as("paralegal"), as("lead")];
  await member.mutation(api.memories.addNote, { matterId, content: text });
  await member.mutation(api.tasks.create, { matterId, title: "Call", description: text });
  const date = { matterId, title: "Hearing", eventType: "hearing", startAt: 1, source: "user_entered" } as const;
  await member.mutation(api.matterCalendarEvents.create, { ...date, description: remark });
  const answer = { matterId, description: "The lease", verdict: "have_it", note: text } as const;
  await member.mutation(api.intake.matterMap.reviewMissingDoc, answer);
  const partyId = await member.mutation(api.parties.create, { organizationId, name: "Quill Mutual" });
  const address = { kind: "work", value: "1 Elm St", notes: "€".repeat(5000) } as const;
  await member.mutation(api.parties.update, { partyId, addresses: [address] });

  const names = { filename: `${"€".repeat(1000)}.pdf`, relativePath: "€".repeat(1000), sourcePath: "€".repeat(1000) };
  // This row is inserted directly, with its status set by hand, so no file has to be stored or
  // read for it.
  const facts = { storageKey: "key", sizeBytes: 1, fileType: "pdf", source: "generated", status: "error" } as const;
  await backend.run((ctx) =>
    ctx.db.insert("documents", {
      matterId,
      organizationId,
      uploadedBy: people.guest,
      updatedAt: 1,
      ...names,
      ...facts,
    }),
  );

  // More than one transaction may read.
  for (const table of [
    "memories",
    "tasks",
    "matterCalendarEvents",
    "missingDocReviews",
    "parties",
    "documents",
  ] as const) {
    // The newest row is the one stored just above, which makes it the pattern even where openFirm
    // has already put rows in the table.
    const [stored] = await backend.run((ctx) => ctx.db.query(table).order("desc").take(1));
    if (!stored) throw new Error(`Nothing is stored in ${table}.`);
    // The system fields must go, because an insert does not accept _id or _creationTime from
    // outside.
    const { _id, _creationTime, ...row } = stored;
    // Aims at 18 million bytes whatever the row weighs: at 60,000 bytes each that is 300 copies,
    // while a lighter row gets more. The loop below works in hundreds, so 301 would become 400.
    const copies = Math.ceil(18e6 / getDocumentSize(stored));
    for (let done = 0; done < copies; done += 100) {
      await backend.run(async (ctx) => {
        for (let count = 0; count < 100; count++) await ctx.db.insert(table, row as never);
      });
    }
  }
  const lists = [
    await lead.query(api.memories.listNotes, { matterId }),
    (await lead.query(api.memories.listForLoop, { matterId })).matter,
    await lead.query(api.tasks.listByMatter, { matterId }),
    await lead.query(api.matterCalendarEvents.list, { matterId }),
    await lead.query(api.intake.matterMap.listMissingReviews, { matterId }),
    await lead.query(api.parties.list, { organizationId }),
    await lead.query(api.documents.listGenerated, { matterId }),
  ];
  // Opening is not enough, since an empty list would open as well. More than 40 rows must come
  // through after the cut.
  for (const list of lists) expect(list.length).toBeGreaterThan(40);
  expect(await lead.query(api.documents.importGateStatus, { matterId })).toMatchObject({ truncated: true });
});

test("whatever a colleague writes of people with a client's name, conflict checks read all of them", async () => {
  const { backend, as, organizationId, partyId: clientPartyId, people } = await openFirm();
  const [member, lead] = [as("paralegal"), as("lead")];
  const partyId = await member.mutation(api.parties.create, { organizationId, name: "June Marlow" });
  // Answers with "done" or the error code, so accepted and refused writes can be checked alike.
  // Refused writes leave the person as the last accepted one made it, and that state is copied
  // below.
  const write = (facts: Partial<FunctionArgs<typeof api.parties.update>>) =>
    codeOf(member.mutation(api.parties.update, { partyId, ...facts }));
  const text = "a".repeat(20_000);
  const address = { kind: "home", value: "1 Elm St", notes: text } as const;
  expect(await write({ notes: text })).toBe("done");
  expect(await write({ knowledgeNote: text })).toBe("INVALID");
  expect(await write({ addresses: [address] })).toBe("INVALID");
  expect(await write({ aliases: Array.from({ length: 101 }, (_, number) => `Marlow ${number}`) })).toBe("INVALID");
  expect(await write({ knowledgeNote: "a".repeat(10_000) })).toBe("done");
  // Cutting off the first 5000 characters leaves 15,000. Together with 20,000 in notes and 10,000
  // in knowledgeNote, the person now carries about 45,000 characters of text.
  expect(await write({ addresses: [{ ...address, notes: text.slice(5000) }] })).toBe("done");

  const clients = await backend.run(async (ctx) => {
    const stored = await ctx.db.get(partyId);
    if (!stored) throw new Error("The person is not on file.");
    const { _id, _creationTime, ...party } = stored;
    // The name row is taken as the mutation filed it, so the copies match in the same way as a
    // name entered by hand.
    const [filed] = await ctx.db
      .query("partyNames")
      .withIndex("by_party", (q) => q.eq("partyId", partyId))
      .collect();
    if (!filed) throw new Error("The name is not filed.");
    const { _id: _row, _creationTime: _filed, ...name } = filed;
    // Starting at 1 makes 399 copies, each marked as a client. At about 45,000 bytes apiece the
    // parties weigh some 18 million bytes, though their name rows are separate.
    for (let count = 1; count < 400; count++) {
      const clientOfFirm = { since: 1, byUserId: people.lead };
      await ctx.db.insert("partyNames", {
        ...name,
        partyId: await ctx.db.insert("parties", { ...party, clientOfFirm }),
      });
    }
    return 399;
  });
  // The exact number matters here: a shortened list would do for a page, but a conflict check that
  // leaves out one match would be wrong.
  expect(await lead.query(api.conflicts.preview, { organizationId, names: ["June Marlow"] })).toHaveLength(clients);
  const matter = { organizationId, clientPartyId, name: "Harlow v. Marlow", opposingPartyNames: ["June Marlow"] };
  const open = (conflictResolution?: string) =>
    codeOf(lead.mutation(api.projects.create, { ...matter, conflictResolution }));
  // The calls run one after the other. The first must stop at the conflict, and the second differs
  // from it just by the written resolution.
  expect([await open(), await open("Another June Marlow.")]).toEqual(["CONFLICT_REVIEW_REQUIRED", "done"]);
});

test("Today and the deadlines open, whatever a colleague puts on somebody's calendar and list of tasks", async () => {
  const { backend, as, organizationId, matterId, people } = await openFirm();
  const [member, text] = [as("paralegal"), "€".repeat(5000)];
  // Rounds down to midnight UTC, so the real deadline lies at the very start of the day.
  const today = Math.floor(Date.now() / DAY_MS) * DAY_MS;
  const date = { matterId, eventType: "filing_deadline", source: "user_entered", description: text } as const;
  await as("lead").mutation(api.matterCalendarEvents.create, { ...date, title: "Answer due", startAt: today });
  await as("lead").mutation(api.tasks.create, { matterId, title: "Call the court" });
  for (let day = 0; day < 30; day++) {
    await backend.run(async (ctx) => {
      for (let count = 0; count < 60; count++) {
        // Days run from 25 before today to 4 after it. The extra millisecond puts today's noise
        // right behind the real deadline, which shares the day but comes first in order.
        const startAt = today + (day - 25) * DAY_MS + 1;
        await ctx.db.insert("matterCalendarEvents", { ...date, organizationId, title: "Noise", startAt });
        const task = { matterId, title: "Noise", description: text.repeat(4), createdBy: people.paralegal } as const;
        // Ten tasks on each of 30 days make 300, and at 60,000 bytes of description each they come
        // to 18 million bytes. The 1800 events add 27 million.
        if (count < 10) {
          const state = { status: "open", priority: "normal", kind: "todo" } as const;
          await ctx.db.insert("tasks", { ...task, ...state, assigneeId: people.lead });
        }
      }
    });
  }
  // The rows above went in past the public mutations, so the firm's counts are rebuilt before any
  // page is asked for.
  await backend.mutation(internal.firmCounts.recount, { organizationId });
  for (const who of ["lead", "owner"] as const) {
    const { weekEvents, isCut } = await as(who).query(api.home.overview, { organizationId });
    // The deadline has to survive the cut: isCut alone would also hold if the noise had pushed it
    // out.
    expect(weekEvents.map(({ title }) => title)).toContain("Answer due");
    expect(isCut).toBe(true);
    expect((await as(who).query(api.home.deadlinesAll, { organizationId })).at(-1)).toMatchObject({ goesOn: true });
  }
  const tasks = await as("lead").query(api.home.tasksAll, { organizationId });
  expect(tasks.map(({ title }) => title)).toContain("Call the court");
  expect(await codeOf(member.query(api.home.overview, { organizationId }))).toBe("done");
});

test("the firm's matters are listed, however much a colleague wrote on his", async () => {
  const { backend, as, organizationId, partyId, people } = await openFirm();
  const text = "€".repeat(5000);
  // Makes 700 matters with two texts of 15,000 bytes each, about 21 million bytes in all.
  for (let part = 0; part < 14; part++) {
    await backend.run(async (ctx) => {
      const matter = { organizationId, name: "Noise", clientPartyId: partyId, status: "active", updatedAt: 1 } as const;
      const texts = { description: text, providedAuthorities: text, createdByUserId: people.paralegal };
      for (let count = 0; count < 50; count++) await ctx.db.insert("projects", { ...matter, ...texts });
    });
  }
  const matters = await as("owner").query(api.projects.list, { organizationId });
  expect(matters.length).toBeGreaterThan(200);
  // The last entry says that the list goes on, so a reader can tell a shortened list from a whole
  // one.
  expect(matters.at(-1)).toMatchObject({ goesOn: true });

  const importSource = (count: number) => {
    const anchors = Array.from({ length: count }, () => "a".repeat(16));
    return { kind: "folder" as const, fingerprint: "fp1", anchors, rootName: "Cases" };
  };
  const bring = (count: number) =>
    codeOf(
      as("lead").mutation(api.projects.create, {
        organizationId,
        name: "Marlow",
        clientPartyId: partyId,
        importSource: importSource(count),
      }),
    );
  // The same import is refused with 100 anchors and taken with 32, so the number of anchors
  // decides and not their length.
  expect([await bring(100), await bring(32)]).toEqual(["INVALID", "done"]);
});

test("however often somebody outside asks, invites or founds, a firm goes on with its work", async () => {
  const { backend, as, people, organizationId, matterId } = await openFirm();
  // The stranger's invitations and the owner's own ones below go to this same address, so a lookup
  // by address alone would meet all 33,000 pending rows.
  const email = "expert@elsewhere.example";
  const otherId = await as("stranger")
    .mutation(api.organizations.found, { name: "Hale", edition: "firm" })
    .then(async () => (await as("stranger").query(api.organizations.listForUser, {}))[0]?._id);
  if (!otherId) throw new Error("The other firm is missing.");
  const theirs = { organizationId: otherId, updatedAt: 1, createdByUserId: people.stranger };
  const sent = { email, role: "member", inviterUserId: people.stranger, status: "pending" } as const;
  const search = { title: "Rain", goal: "rain", sources: [], refinements: [], createdBy: people.stranger };
  const STEP = 1000;
  for (let done = 0; done < 33_000; done += STEP) {
    await backend.run(async (ctx) => {
      for (let count = done; count < done + STEP; count++) {
        await ctx.db.insert("teamInvites", { ...sent, organizationId: otherId, expiresAt: 9e12 });
        // Invitations go on to 33,000, while matters, memberships, investigations and firms stop
        // at 5000.
        if (count >= 5000) continue;
        const id = await ctx.db.insert("projects", { ...theirs, name: "Hale", status: "active" });
        await ctx.db.insert("projectMembers", { matterId: id, userId: people.stranger, role: "viewer" });
        await ctx.db.insert("investigations", {
          ...search,
          organizationId: otherId,
          matterId: id,
          status: "monitoring",
        });
        const firm = { name: "Hale", isPersonal: false, edition: "firm" } as const;
        // The slugs hale-2 to hale-5001 are taken here, so the owner who founds another Hale below
        // meets a long run of used ones.
        await ctx.db.insert("organizations", { ...firm, slug: `hale-${count + 2}` });
      }
    });
  }
  await as("stranger").mutation(api.joinRequests.ask, { handle: "whitcombe" });
  const owner = as("owner");
  expect(await owner.query(api.joinRequests.listForFirm, { organizationId })).toHaveLength(1);
  await owner.mutation(api.teamInvites.create, { organizationId, email, role: "member" });
  await owner.mutation(api.projectInvites.create, { matterId, email, role: "member" });
  await owner.mutation(api.investigations.setFirmWebSearch, { organizationId, enabled: false });
  await owner.mutation(api.organizations.found, { name: "Hale", edition: "firm" });

  const propose = () =>
    codeOf(as("support").mutation(api.supportAccess.propose, { handle: "whitcombe", reason: "A scan stays unread." }));
  const answers = [];
  for (let count = 0; count < 6; count++) answers.push(await propose());
  // Repeated proposals must end in a refusal instead of piling up. The test looks at the sixth
  // answer alone and leaves open where the refusals begin.
  expect(answers.at(-1)).toBe("ALREADY_THERE");
});

test("what one firm leaves behind keeps nobody else's deleted matters from being erased", async () => {
  // The clock is replaced before anything is stored, so the deletion, the jump of 31 days and the
  // scheduled work share one time. It is set back even when the test fails.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { backend, as, matterId } = await openFirm();
  await as("owner").mutation(api.projects.softDelete, { matterId });
  const organizationId = await as("stranger")
    .mutation(api.organizations.found, { name: "Hale", edition: "firm" })
    .then(async () => (await as("stranger").query(api.organizations.listForUser, {}))[0]?._id);
  if (!organizationId) throw new Error("The other firm is missing.");
  const place = { organizationId, ...(await as("stranger").mutation(api.intake.drafts.create, { organizationId })) };
  // Leaves 5000 parties with as many links to the other firm's draft, which the same erasing run
  // may have to work through.
  for (let step = 0; step < 5; step++) {
    await backend.run(async (ctx) => {
      for (let count = 0; count < 1000; count++) {
        const partyId = await ctx.db.insert("parties", { organizationId, name: `Client ${step} ${count}` });
        await ctx.db.insert("matterParties", { ...place, partyId, role: "client" });
      }
    });
  }
  vi.advanceTimersByTime(31 * DAY_MS);
  await backend.mutation(internal.retention.erase, {});
  // Erasing may go on in scheduled steps, and one step can schedule the next. Running the timers
  // until none is left lets the whole chain end before the matter is looked up.
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  expect(await backend.run((ctx) => ctx.db.get(matterId))).toBeNull();
});

test("whoever works on two matters closes nothing to the rest of the firm", async () => {
  const { backend, as, people, organizationId, matterId } = await openFirm();
  const otherId = await backend.run(async (ctx) => {
    const row = {
      organizationId,
      name: "Second",
      status: "active",
      createdByUserId: people.lead,
      updatedAt: 1,
    } as const;
    const id = await ctx.db.insert("projects", row);
    await ctx.db.insert("matterTeam", { organizationId, matterId: id, userId: people.paralegal, role: "paralegal" });
    // Each check carries 45 names of 3000 bytes, so 135,000 bytes. The hundred here and the
    // hundred copies below come to about 27 million bytes, written in two transactions.
    const names = Array.from({ length: 45 }, () => "€".repeat(1000));
    const check = { organizationId, matterId: id, status: "cleared", byUserId: people.paralegal } as const;
    for (let count = 0; count < 100; count++)
      await ctx.db.insert("conflictChecks", { ...check, hits: [], queryPartyNames: names });
    return id;
  });
  await backend.run(async (ctx) => {
    const { _id, _creationTime, ...check } = (await ctx.db.query("conflictChecks").first()) ?? {};
    for (let count = 0; count < 100; count++) await ctx.db.insert("conflictChecks", check as never);
  });
  expect((await as("owner").query(api.conflicts.listForOrg, { organizationId })).length).toBeGreaterThan(10);
  const pool = { name: "Family", matterIds: [matterId, otherId] };
  const answers = [];
  for (let count = 0; count < 21; count++)
    answers.push(await codeOf(as("paralegal").mutation(api.matterPools.createPool, pool)));
  // Of 21 equal requests the twentieth is still accepted and the next refused, so what is limited
  // is the number of pools, not what one of them holds.
  expect(answers.slice(-2)).toEqual(["done", "INVALID"]);
});
