/** The shared editor document of a draft: the steps that people's editors sent, and a whole copy now and then. */
import type { Node } from "@tiptap/pm/model";
import { Step } from "@tiptap/pm/transform";
import { compactJson, fromStored, storedForm } from "../../../shared/editor/compact";
import { paperToDoc, readPaper } from "../../../shared/editor/paper";
import { replaceDocument } from "../../../shared/editor/replace-document";
import { paperSchema } from "../../../shared/editor/schema";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { findUser } from "../caller";
import { latestVersion } from "../documents/documentVersions";
import { invalid, refuse } from "../errors";
import { nameOfUser } from "../people";

export type LiveDraft = Doc<"liveDrafts">;

/** As many steps are applied at most to have the document before us. */
const STEPS_PER_SNAPSHOT = 100;
/** A row holds a megabyte. */
const MAX_CONTENT_BYTES = 900_000;
const MAX_STEP_BYTES = 1_000_000;

const bytesOf = (text: string) => new TextEncoder().encode(text).length;

/** Nobody could open a draft with this text. */
export const isTooLarge = (doc: Node): boolean => bytesOf(storedText(doc)) > MAX_CONTENT_BYTES;

const storedText = (doc: Node): string => JSON.stringify(storedForm(compactJson(doc)));

export function findDraft(ctx: QueryCtx, documentId: Id<"documents">): Promise<LiveDraft | null> {
  return ctx.db
    .query("liveDrafts")
    .withIndex("by_document", (q) => q.eq("documentId", documentId))
    .first();
}

export function newestSnapshot(ctx: QueryCtx, syncId: string, upTo: number): Promise<Doc<"draftSnapshots"> | null> {
  return ctx.db
    .query("draftSnapshots")
    .withIndex("by_sync_version", (q) => q.eq("syncId", syncId).lte("version", upTo))
    .order("desc")
    .first();
}

export function stepsBetween(ctx: QueryCtx, syncId: string, after: number, upTo: number): Promise<Doc<"draftSteps">[]> {
  return ctx.db
    .query("draftSteps")
    .withIndex("by_sync_version", (q) => q.eq("syncId", syncId).gt("version", after).lte("version", upTo))
    .collect();
}

export async function documentAt(ctx: QueryCtx, syncId: string, version: number): Promise<Node> {
  const snapshot = await newestSnapshot(ctx, syncId, version);
  if (!snapshot) throw new Error("A live draft has no content.");
  const steps = await stepsBetween(ctx, syncId, snapshot.version, version);
  return steps.reduce(
    (doc, { step }) => applyStep(doc, Step.fromJSON(paperSchema, JSON.parse(step))) ?? doc,
    paperSchema.nodeFromJSON(fromStored(JSON.parse(snapshot.content))),
  );
}

/** Nothing when the step doesn't fit the document. */
export function applyStep(doc: Node, step: Step): Node | undefined {
  try {
    return step.apply(doc).doc ?? undefined;
  } catch (error) {
    // Some steps say so by a place that isn't there.
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

/** Everybody's editors receive these steps. */
export async function appendSteps(
  ctx: MutationCtx,
  draft: LiveDraft,
  doc: Node,
  steps: readonly Step[],
  clientId: string,
  userId?: Id<"users">,
): Promise<number> {
  const { syncId } = draft;
  let version = draft.latestVersion;
  for (const step of steps) {
    version++;
    const text = JSON.stringify(step.toJSON());
    if (bytesOf(text) > MAX_STEP_BYTES) invalid("This is too much for one change. Paste it in smaller pieces.");
    await ctx.db.insert("draftSteps", { syncId, version, step: text, clientId, userId });
  }
  await ctx.db.patch(draft._id, { latestVersion: version });
  const snapshot = await newestSnapshot(ctx, syncId, version);
  if (version - (snapshot?.version ?? 0) >= STEPS_PER_SNAPSHOT) await saveSnapshot(ctx, syncId, version, doc);
  return version;
}

/** A paper that is deleted, or leaves the drafts, takes along what a colleague is writing in it: that is saved or dropped first. */
export async function refuseWhileWritten(ctx: MutationCtx, documentId: Id<"documents">): Promise<void> {
  const draft = await findDraft(ctx, documentId);
  if (!draft || (draft.openUntil ?? 0) < Date.now()) return;
  const self = await findUser(ctx);
  const unsaved = await stepsBetween(ctx, draft.syncId, draft.savedSyncVersion, draft.latestVersion);
  const writerId = unsaved.find(({ userId }) => userId && userId !== self?._id)?.userId;
  if (!writerId) return;
  const name = (await nameOfUser(ctx, writerId)) ?? "A colleague";
  refuse("PRECONDITION_FAILED", `${name} is writing in this paper. Try again once those changes are saved or dropped.`);
}

export async function saveSnapshot(ctx: MutationCtx, syncId: string, version: number, doc: Node): Promise<void> {
  const content = storedText(doc);
  // Without a copy the steps still tell the whole document.
  if (bytesOf(content) > MAX_CONTENT_BYTES) return;
  await ctx.db.insert("draftSnapshots", { syncId, version, content });
}

/** Puts another text in the place of the present one, in every open editor. */
export async function replaceDraft(ctx: MutationCtx, draft: LiveDraft, wanted: Node): Promise<number> {
  const steps = replaceDocument(await documentAt(ctx, draft.syncId, draft.latestVersion), wanted);
  return appendSteps(ctx, draft, wanted, steps, "backend");
}

export type PaperRow = Pick<Doc<"editorStructures">, "spec" | "court" | "versionId">;

/** The editable form of the newest version, if it has one. */
export async function currentPaper(ctx: QueryCtx, documentId: Id<"documents">): Promise<PaperRow | undefined> {
  const version = await latestVersion(ctx, documentId);
  return version ? paperOf(ctx, version) : undefined;
}

export async function paperOf(
  ctx: QueryCtx,
  { _id }: Pick<Doc<"documentVersions">, "_id">,
): Promise<PaperRow | undefined> {
  const rows = ctx.db.query("editorStructures").withIndex("by_version", (q) => q.eq("versionId", _id));
  return (await rows.order("desc").first()) ?? undefined;
}

/** Nothing for a paper that the editor can't open. */
export function docOfPaper(paper: PaperRow | undefined): Node | undefined {
  const doc = wholeDocOf(paper);
  return doc && !isTooLarge(doc) ? doc : undefined;
}

export function wholeDocOf(paper: PaperRow | undefined): Node | undefined {
  const spec = paper && readPaper(paper.spec);
  return spec && paperToDoc(spec);
}

/** Whether its text is that of a Word file, and not one that our builder sets. */
export const isChangedInPlace = (paper: PaperRow | undefined): boolean =>
  paper !== undefined && readPaper(paper.spec)?.document !== undefined;

/** The text that the draft goes back to when its unsaved edits are dropped. */
export async function savedDocument(ctx: QueryCtx, draft: LiveDraft): Promise<Node | undefined> {
  const base = await ctx.db.get(draft.baseVersionId);
  // Proposals that nobody had decided when it was saved are in the draft's own steps only.
  if (!base || base.syncVersion === draft.savedSyncVersion)
    return documentAt(ctx, draft.syncId, draft.savedSyncVersion);
  return docOfPaper(await paperOf(ctx, base));
}
