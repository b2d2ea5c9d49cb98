/** A small product for the backend's own tests: notebooks with notes, and functions that go wrong on purpose. */
import {
  actionGeneric as action,
  cronJobs,
  defineSchema,
  defineTable,
  type GenericActionCtx,
  type GenericDataModel,
  type GenericMutationCtx,
  type GenericQueryCtx,
  internalMutationGeneric as internalMutation,
  makeFunctionReference,
  mutationGeneric as mutation,
  paginationOptsValidator,
  queryGeneric as query,
} from "convex/server";
import { ConvexError, type GenericId, v } from "convex/values";

type Reading = GenericQueryCtx<GenericDataModel>;
type Writing = GenericMutationCtx<GenericDataModel>;
type Acting = GenericActionCtx<GenericDataModel>;

export const schema = defineSchema({
  notes: defineTable({
    book: v.string(),
    text: v.string(),
    rank: v.optional(v.number()),
    parent: v.optional(v.id("notes")),
  })
    .index("by_book", ["book"])
    .index("by_book_rank", ["book", "rank"])
    .searchIndex("search_text", { searchField: "text", filterFields: ["book"] }),
  authors: defineTable({ name: v.string() }),
});

const addNote = makeFunctionReference<"mutation">("notes:add");

const runs = { counting: 0 };

export const notes = {
  add: mutation({
    args: { book: v.string(), text: v.string(), rank: v.optional(v.number()), parent: v.optional(v.id("notes")) },
    handler: (ctx: Writing, note) => ctx.db.insert("notes", note),
  }),
  sign: mutation({
    args: { book: v.string(), text: v.string() },
    handler: async (ctx: Writing, { book, text }) => {
      const author = (await ctx.auth.getUserIdentity())?.subject;
      await ctx.db.insert("notes", { book, text: `${author}: ${text}` });
    },
  }),
  edit: mutation({
    args: { id: v.id("notes"), text: v.string() },
    handler: (ctx: Writing, { id, text }) => ctx.db.patch(id, { text }),
  }),
  remove: mutation({
    args: { id: v.id("notes") },
    handler: (ctx: Writing, { id }) => ctx.db.delete(id),
  }),
  list: query({
    args: { book: v.string() },
    handler: async (ctx: Reading, { book }) => {
      runs.counting += 1;
      const found = await ctx.db
        .query("notes")
        .withIndex("by_book", (q) => q.eq("book", book))
        .collect();
      return found.map((note) => note.text);
    },
  }),
  page: query({
    args: { book: v.string(), paginationOpts: paginationOptsValidator },
    handler: (ctx: Reading, { book, paginationOpts }) =>
      ctx.db
        .query("notes")
        .withIndex("by_book_rank", (q) => q.eq("book", book))
        .order("desc")
        .paginate(paginationOpts),
  }),
  search: query({
    args: { book: v.string(), words: v.string() },
    handler: async (ctx: Reading, { book, words }) => {
      const found = await ctx.db
        .query("notes")
        .withSearchIndex("search_text", (q) => q.search("text", words).eq("book", book))
        .collect();
      return found.map((note) => note.text);
    },
  }),
  /** Removes while it reads. */
  clear: mutation({
    args: { book: v.string() },
    handler: async (ctx: Writing, { book }) => {
      const found = ctx.db.query("notes").withIndex("by_book", (q) => q.eq("book", book));
      for await (const note of found) await ctx.db.delete(note._id as GenericId<"notes">);
    },
  }),
  insertAny: internalMutation({
    args: { table: v.string(), row: v.any() },
    handler: (ctx: Writing, { table, row }) => ctx.db.insert(table, row),
  }),
  addPair: mutation({
    args: { book: v.string(), text: v.string() },
    handler: async (ctx: Writing, note) => {
      await ctx.db.insert("notes", note);
      await ctx.db.insert("notes", note);
    },
  }),
  /** Writes first and refuses then: nothing of it may stay. */
  addAndRefuse: mutation({
    args: { book: v.string() },
    handler: async (ctx: Writing, { book }) => {
      await ctx.db.insert("notes", { book, text: "never stored" });
      throw new ConvexError({ code: "CONFLICT", message: "This book is closed." });
    },
  }),
  crash: mutation({
    args: { book: v.string() },
    handler: async (ctx: Writing, { book }) => {
      await ctx.db.insert("notes", { book, text: "never stored" });
      throw Object.assign(new Error("the secret is 42"), { data: { code: "secret" } });
    },
  }),
  /** A part of the mutation fails alone. */
  addTwoKeepOne: mutation({
    args: { book: v.string() },
    handler: async (ctx: Writing, { book }) => {
      await ctx.db.insert("notes", { book, text: "kept" });
      const crash = makeFunctionReference<"mutation">("notes:addAndRefuse");
      await ctx.runMutation(crash, { book }).catch((error: ConvexError<{ code: string }>) => {
        if (error.data.code !== "CONFLICT") throw error;
      });
    },
  }),
  whoAmI: query({
    args: {},
    handler: async (ctx: Reading) => (await ctx.auth.getUserIdentity())?.subject ?? null,
  }),
  copy: action({
    args: { from: v.string(), to: v.string() },
    handler: async (ctx: Acting, { from, to }): Promise<number> => {
      const texts: string[] = await ctx.runQuery(makeFunctionReference<"query">("notes:list"), { book: from });
      for (const text of texts) await ctx.runMutation(addNote, { book: to, text });
      return texts.length;
    },
  }),
  addLater: mutation({
    args: { book: v.string(), text: v.string(), afterMs: v.number() },
    handler: (ctx: Writing, { afterMs, ...note }) =>
      ctx.scheduler.runAfter(afterMs, makeFunctionReference<"mutation">("notes:addHidden"), note),
  }),
  /** Work in many steps, each of which calls the next. */
  countDown: mutation({
    args: { book: v.string(), left: v.number() },
    handler: async (ctx: Writing, { book, left }) => {
      await ctx.db.insert("notes", { book, text: String(left) });
      if (left === 1) return;
      await ctx.scheduler.runAfter(0, makeFunctionReference<"mutation">("notes:countDown"), { book, left: left - 1 });
    },
  }),
  /** Cancels whatever is scheduled, itself included when it runs as scheduled. */
  cancelAll: mutation({
    args: { afterMs: v.optional(v.number()) },
    handler: async (ctx: Writing, { afterMs }) => {
      if (afterMs !== undefined) {
        await ctx.scheduler.runAfter(afterMs, makeFunctionReference<"mutation">("notes:cancelAll"), {});
        return;
      }
      const jobs = await ctx.db.system.query("_scheduled_functions").collect();
      for (const { _id } of jobs) await ctx.scheduler.cancel(_id);
      await ctx.db.insert("notes", { book: "log", text: `cancelled ${jobs.length}` });
    },
  }),
  cancelLater: mutation({
    args: { job: v.id("_scheduled_functions") },
    handler: (ctx: Writing, { job }) => ctx.scheduler.cancel(job as never),
  }),
  addHidden: internalMutation({
    args: { book: v.string(), text: v.string() },
    handler: (ctx: Writing, note) => ctx.db.insert("notes", { ...note, rank: Date.now() }),
  }),
  copyLater: mutation({
    args: { from: v.string(), to: v.string() },
    handler: (ctx: Writing, args) =>
      ctx.scheduler.runAfter(0, makeFunctionReference<"action">("notes:copySlowly"), args),
  }),
  copySlowly: action({
    args: { from: v.string(), to: v.string() },
    handler: async (ctx: Acting, args) => {
      await new Promise((done) => setTimeout(done, 1000));
      await ctx.runAction(makeFunctionReference<"action">("notes:copy"), args);
    },
  }),
};

const crons = cronJobs();
crons.daily("nightly", { hourUTC: 3 }, makeFunctionReference<"mutation">("notes:addHidden"), {
  book: "nightly",
  text: "swept",
});

export const modules = { notes, crons: { default: crons } };

/** How often `notes:list` ran. */
export const countRuns = () => runs.counting;
