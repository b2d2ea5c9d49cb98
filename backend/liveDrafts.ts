/** Several people editing one draft at once: who may, how their changes meet, and how edits are dropped. */
import { Slice } from "@tiptap/pm/model";
import { ReplaceStep, Step } from "@tiptap/pm/transform";
import { v } from "convex/values";
import { cleanRelPath } from "../shared/disk-file-names";
import { fromStored } from "../shared/editor/compact";
import { decided } from "../shared/editor/open-proposals";
import { paperSchema } from "../shared/editor/schema";
import { hasSuggestions } from "../shared/editor/suggest-changes";
import type { EditorNode } from "../shared/editor/to-sections";
import type { ParagraphLook } from "../shared/editor/word-look";
import { countNumbers } from "../shared/editor/word-numbering";
import type { Id } from "./_generated/dataModel";
import { type MutationCtx, type QueryCtx, query } from "./_generated/server";
import { cameAsGuestAt, findRecord, requireRecord, requireUser } from "./access";
import { type DraftState, draftState } from "./lib/drafts/draftState";
import {
  appendSteps,
  applyStep,
  documentAt,
  findDraft,
  type LiveDraft,
  newestSnapshot,
  refuseWhileWritten,
  replaceDraft,
  savedDocument,
  saveSnapshot,
  stepsBetween,
} from "./lib/drafts/draftSteps";
import { loadExternal, receiveExternal } from "./lib/drafts/externalVersions";
import { hasUnsavedEdits, noteSavedAgain, noteSavedAt } from "./lib/drafts/unsavedEdits";
import { readOldImport } from "./lib/drafts/wordReadings";
import { invalid, notFound } from "./lib/errors";
import { mutation } from "./lib/mutation";

const ofDocument = { documentId: v.id("documents") };

/** Whether and how a draft can be edited here; null for documents that are no draft. */
export const forDocument = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }): Promise<DraftState | null> => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    return (
      document && draftState(ctx, document, (await findRecord(ctx, "contribute", "documents", documentId)) !== null)
    );
  },
});

/** What the stored file of a draft may lack; nothing for a document that nobody edits here. */
export const missingInFile = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    const draft = document && (await findDraft(ctx, document._id));
    if (!draft) return null;
    return {
      canEdit: (await findRecord(ctx, "contribute", "documents", documentId)) !== null,
      hasUnsavedEdits: hasUnsavedEdits(draft),
      // A save leaves them out.
      hasUndecidedChanges: hasSuggestions(await documentAt(ctx, draft.syncId, draft.latestVersion)),
    };
  },
});

// The steps that open editors exchange

async function findSync(ctx: QueryCtx, syncId: string, right: "read" | "contribute"): Promise<LiveDraft | null> {
  const draft = await ctx.db
    .query("liveDrafts")
    .withIndex("by_sync", (q) => q.eq("syncId", syncId))
    .first();
  return draft && findRecord(ctx, right, "liveDrafts", draft._id);
}

async function requireSync(ctx: MutationCtx, syncId: string): Promise<LiveDraft> {
  const draft = await ctx.db
    .query("liveDrafts")
    .withIndex("by_sync", (q) => q.eq("syncId", syncId))
    .first();
  return draft ? requireRecord(ctx, "contribute", draft._id) : notFound("This draft is no longer there.");
}

/** When a guest came who came later than the draft: what was taken out of it until then was not for them. Else 0. */
async function cameLaterAt(ctx: QueryCtx, { matterId, _creationTime }: LiveDraft): Promise<number> {
  const cameAt = await cameAsGuestAt(ctx, matterId);
  return cameAt > _creationTime ? cameAt : 0;
}

/** The whole document as it was some steps ago, at the latest at the version `upTo`; for later guests as it is now. */
export const getSnapshot = query({
  args: { syncId: v.string(), upTo: v.optional(v.number()) },
  handler: async (ctx, { syncId, upTo }) => {
    const draft = await findSync(ctx, syncId, "read");
    if (!draft) return null;
    const { latestVersion: version } = draft;
    if (await cameLaterAt(ctx, draft)) {
      // Windows show the newer file, which the editor can't take up. What it replaced may not have been for them.
      if (draft.externalVersion?.held === "no-structure") return null;
      return { version, content: JSON.stringify((await documentAt(ctx, syncId, version)).toJSON()) };
    }
    const snapshot = await newestSnapshot(ctx, syncId, Math.min(upTo ?? version, version));
    return snapshot && { version: snapshot.version, content: JSON.stringify(fromStored(JSON.parse(snapshot.content))) };
  },
});

export const latestVersion = query({
  args: { syncId: v.string() },
  handler: async (ctx, { syncId }) => (await findSync(ctx, syncId, "read"))?.latestVersion ?? null,
});

/** An answer holds some megabytes; whoever is further behind asks again. */
const STEPS_AT_ONCE = 500;

export const getSteps = query({
  args: { syncId: v.string(), after: v.number() },
  handler: async (ctx, { syncId, after }) => {
    const draft = await findSync(ctx, syncId, "read");
    return draft ? stepsAfter(ctx, draft, after, await cameLaterAt(ctx, draft)) : NO_STEPS;
  },
});

const NO_STEPS = { steps: [], clientIds: [] };

async function stepsAfter(ctx: QueryCtx, { syncId, latestVersion: latest }: LiveDraft, after: number, since = 0) {
  const rows = await stepsBetween(ctx, syncId, after, Math.min(latest, after + STEPS_AT_ONCE));
  if (rows.some(({ _creationTime }) => _creationTime <= since)) return NO_STEPS;
  return { steps: rows.map(({ step }) => step), clientIds: rows.map(({ clientId }) => clientId) };
}

type Submitted = { ok: true; version: number } | { ok: false; steps: string[]; clientIds: string[] };

export const submitSteps = mutation({
  args: { syncId: v.string(), version: v.number(), clientId: v.string(), steps: v.array(v.string()) },
  handler: async (ctx, { syncId, version, clientId, steps }): Promise<Submitted> => {
    const draft = await requireSync(ctx, syncId);
    if (version < draft.latestVersion) return { ok: false, ...(await stepsAfter(ctx, draft, version)) };
    if (version > draft.latestVersion) return invalid("This draft isn't as far as your editor.");
    const before = await documentAt(ctx, syncId, version);
    const parsed = steps.map(readStep);
    const doc = parsed.reduce((current, step) => applyStep(current, step) ?? invalid(DOES_NOT_FIT), before);
    const { _id: userId } = await requireUser(ctx);
    const newVersion = await appendSteps(ctx, draft, doc, parsed, clientId, userId);
    await noteSavedAgain(ctx, draft, { before, after: doc, version: newVersion });
    return { ok: true, version: newVersion };
  },
});

const DOES_NOT_FIT = "This change doesn't fit the draft any more.";

function readStep(text: string): Step {
  try {
    return Step.fromJSON(paperSchema, JSON.parse(text));
  } catch {
    return invalid(DOES_NOT_FIT);
  }
}

/** An editor rests and thinks it a good moment for a whole copy. What the copy holds is taken from the steps. */
export const submitSnapshot = mutation({
  args: { syncId: v.string(), version: v.number(), content: v.string() },
  handler: async (ctx, { syncId, version }) => {
    const draft = await requireSync(ctx, syncId);
    if (version > draft.latestVersion || (await newestSnapshot(ctx, syncId, version))?.version === version) return;
    await saveSnapshot(ctx, syncId, version, await documentAt(ctx, syncId, version));
  },
});

const OPEN_MS = 90_000;

/** Every minute from each window in which somebody can edit the draft. */
export const keepOpen = mutation({
  args: ofDocument,
  handler: async (ctx, { documentId }) => {
    const draft = await findDraft(ctx, (await requireRecord(ctx, "contribute", documentId))._id);
    if (!draft) return;
    if ((draft.openUntil ?? 0) < Date.now()) await readOldImport(ctx, draft);
    await ctx.db.patch(draft._id, { openUntil: Date.now() + OPEN_MS });
  },
});

// Going back, and what was saved elsewhere

async function requireDraft(ctx: MutationCtx, documentId: Id<"documents">): Promise<LiveDraft> {
  await requireRecord(ctx, "contribute", documentId);
  return (await findDraft(ctx, documentId)) ?? notFound("This draft isn't open for editing.");
}

/**
 * Goes back to what was saved last, also by somebody elsewhere. With `clientIds` only what these editors wrote is
 * dropped: false when others have written, too.
 */
export const discardEdits = mutation({
  args: { ...ofDocument, clientIds: v.optional(v.array(v.string())) },
  handler: async (ctx, { documentId, clientIds }): Promise<boolean> => {
    const draft = await requireDraft(ctx, documentId);
    const unsaved = clientIds ? await stepsBetween(ctx, draft.syncId, draft.savedSyncVersion, draft.latestVersion) : [];
    if (unsaved.some(({ clientId }) => !clientIds?.includes(clientId))) return false;
    const saved = await savedDocument(ctx, draft);
    if (!saved) return invalid("The last saved version can't be opened here.");
    await noteSavedAt(ctx, draft, await replaceDraft(ctx, draft, saved));
    // A newer version had waited for these edits, or somebody had kept them over it.
    await receiveExternal(ctx, documentId);
    return true;
  },
});

export const discardEditsForExternal = mutation({
  args: ofDocument,
  handler: async (ctx, { documentId }) => {
    const draft = await requireDraft(ctx, documentId);
    // Everybody at work there is asked, also whoever has typed nothing.
    await refuseWhileWritten(ctx, documentId);
    if (!(await loadExternal(ctx, draft))) invalid("The newer version can't be opened here.");
  },
});

export const dismissExternalVersion = mutation({
  args: ofDocument,
  handler: async (ctx, { documentId }) => {
    const draft = await requireDraft(ctx, documentId);
    if (draft.externalVersion && !hasUnsavedEdits(draft)) {
      // The text shown is no longer the newest version: a step that changes nothing makes it one to save, and has
      // whoever prints or downloads the paper told so.
      const doc = await documentAt(ctx, draft.syncId, draft.latestVersion);
      await appendSteps(ctx, draft, doc, [new ReplaceStep(0, 0, Slice.empty)], "backend");
    }
    await ctx.db.patch(draft._id, { externalVersion: undefined });
  },
});

export const retryExternalVersion = mutation({
  args: ofDocument,
  handler: async (ctx, { documentId }) => {
    const draft = await requireDraft(ctx, documentId);
    if (draft.externalVersion) await loadExternal(ctx, draft);
  },
});

export const submitCourtRuleTip = mutation({
  args: { ...ofDocument, text: v.string() },
  handler: async (ctx, { documentId, text }) => {
    await requireRecord(ctx, "contribute", documentId);
    const { _id: userId } = await requireUser(ctx);
    if (text.trim().length < 3 || text.length > 1500) invalid("Write between 3 and 1,500 characters.");
    await ctx.db.insert("courtRuleTips", { documentId, userId, text });
  },
});

/** What somebody has typed into a draft and not saved yet; null when there is nothing. */
export const unsavedTextAt = query({
  args: { matterId: v.string(), path: v.string() },
  handler: async (ctx, { path, ...args }) => {
    const drafts = await draftsWithUnsavedEdits(ctx, args.matterId);
    const draft = drafts.find((each) => each.path === cleanRelPath(path));
    if (!draft) return null;
    if (!(await findRecord(ctx, "read", "liveDrafts", draft._id))) return null;
    const [now, saved] = await Promise.all(
      [draft.latestVersion, draft.savedSyncVersion].map((version) => documentAt(ctx, draft.syncId, version)),
    );
    const read = (doc: typeof now, open: "accepted" | "rejected") =>
      writtenText((doc && decided(doc, open))?.toJSON(), countNumbers()).trim();
    // A newer file comes in as proposals while the draft is open: nobody has typed anything, and the file has them all.
    return read(now, "rejected") === read(saved, "rejected") ? null : { text: read(now, "accepted") };
  },
});

/** The names of the matter's drafts whose files lack what was typed since they were saved. */
export const unsavedNames = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }): Promise<string[]> =>
    (await readableDocuments(ctx, await draftsWithUnsavedEdits(ctx, matterId))).map(({ filename }) => filename),
});

/** The papers of a matter that were ever edited here. `missingInFile` reads each whole, to tell what its file lacks. */
export const listByMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }): Promise<{ documentId: Id<"documents">; filename: string }[]> => {
    const documents = await readableDocuments(ctx, await draftsOf(ctx, matterId));
    return documents.flatMap(({ _id, filename, archivedAt }) => (archivedAt ? [] : [{ documentId: _id, filename }]));
  },
});

const readableDocuments = async (ctx: QueryCtx, drafts: LiveDraft[]) =>
  (await Promise.all(drafts.map(({ documentId }) => findRecord(ctx, "read", "documents", documentId)))).filter(
    (document) => document !== null,
  );

const draftsWithUnsavedEdits = async (ctx: QueryCtx, matterId: string): Promise<LiveDraft[]> =>
  (await draftsOf(ctx, matterId)).filter(hasUnsavedEdits);

async function draftsOf(ctx: QueryCtx, matterId: string): Promise<LiveDraft[]> {
  const matter = await findRecord(ctx, "read", "projects", matterId);
  if (!matter) return [];
  return ctx.db
    .query("liveDrafts")
    .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
    .collect();
}

/** Each paragraph ends its line; only paragraphs and the like hold words themselves. Those of a Word file have numbers. */
function writtenText(node: EditorNode, count: ReturnType<typeof countNumbers>): string {
  const { type, text, attrs, content = [] } = node;
  if (text !== undefined) return text;
  if (type === "hardBreak") return "\n";
  const number = (attrs?.look as ParagraphLook | null | undefined)?.number;
  const label = number && count(number)?.label;
  const inside = (label ? `${label} ` : "") + content.map((child) => writtenText(child, count)).join("");
  return content.length === 0 || content.some((child) => child.text !== undefined) ? `${inside}\n` : inside;
}
