/**
 * Makes the papers of a recording: its transcript as Word and PDF, and the evidence log that tells where it comes from.
 */
import { v } from "convex/values";
import { SAY } from "../shared/edition-words";
import type { Edition } from "../shared/editions";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { type ActionCtx, action, internalMutation, internalQuery, type QueryCtx } from "./_generated/server";
import { findRecord, forbid } from "./access";
import { contentTimeOf, latestVersion } from "./lib/documents/documentVersions";
import { withExtension } from "./lib/documents/paths";
import { saveFile, savePaper } from "./lib/drafts/writeIntoDrafts";
import { invalid, notFound } from "./lib/errors";
import { askModel } from "./lib/gateway";
import { findSpeakers, SPEAKERS_PROMPT } from "./lib/reading/speakers";
import { layOutTranscript, type PrintedPage } from "./lib/reading/transcripts";
import type { Paragraph } from "./lib/word/wordFile";
import { oneOf } from "./schema/fields";

/**
 * What the actions get from read in one go, because an action can't query the database itself.
 */
type Recording = {
  document: Doc<"documents">;
  matterId: Id<"projects">;
  text: string;
  speakers: Doc<"avSpeakers"> | null;
  /**
   * Kept apart from the right to read: readers may fetch a paper that exists, but making one needs
   * the right to write.
   */
  canWrite: boolean;
  edition: Edition;
  /** Papers whose lines speakers' names have moved since. */
  outdated: Id<"documents">[];
};

const args = { documentId: v.id("documents") };

export const read = internalQuery({
  args,
  handler: async (ctx, { documentId }): Promise<Recording | null> => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    // The papers are filed in the recording's matter, so without a matter there is nothing to work
    // with.
    if (!document?.matterId) return null;
    const pages = await ctx.db
      .query("documentPages")
      .withIndex("by_document", (q) => q.eq("documentId", documentId))
      .collect();
    const speakers = await ctx.db
      .query("avSpeakers")
      .withIndex("by_document", (q) => q.eq("documentId", documentId))
      .first();
    const canWrite = (await findRecord(ctx, "write", "documents", documentId)) !== null;
    const edition = (await ctx.db.get(document.organizationId))?.edition ?? "firm";
    // A page without text still adds its line break, so the pages stay apart.
    const text = pages.map((page) => page.text ?? "").join("\n");
    const outdated: Id<"documents">[] = [];
    // Settles for each paper whether the stored id still holds. Clearing a field changes only the
    // object that is handed back, not the database, and tells the actions that there is no paper
    // to return or replace. The evidence log bears no speakers' names, so new names don't make it
    // outdated. If names were never confirmed, the time compared with is 0 and no transcript is
    // outdated.
    for (const kind of ["transcriptDocId", "transcriptPdfDocId", "evidenceLogDocId"] as const) {
      const made = document[kind];
      const paper = made && (await ctx.db.get(made));
      // A paper that somebody has deleted is made again.
      if (!paper) document[kind] = undefined;
      else if (kind !== "evidenceLogDocId" && contentTimeOf(paper) < (document.speakersNamedAt ?? 0)) {
        // What somebody has corrected in it stays theirs: the new names get a paper of their own.
        if (await isAsMade(ctx, paper)) outdated.push(paper._id);
        else document[kind] = undefined;
      }
    }
    return { document, matterId: document.matterId, text, speakers, canWrite, edition, outdated };
  },
});

/**
 * True while the newest version is one that was generated and not by an agent. Only then may the
 * paper be replaced; a paper without any version counts as changed.
 */
async function isAsMade(ctx: QueryCtx, { _id }: Doc<"documents">): Promise<boolean> {
  const latest = await latestVersion(ctx, _id);
  return latest?.source === "generated" && !latest.byAgent;
}

/** A paper that has been made already is there for whoever may read. */
async function requireTranscript(
  ctx: ActionCtx,
  documentId: Id<"documents">,
  kind?: "transcriptDocId" | "transcriptPdfDocId",
): Promise<Recording> {
  const recording = await ctx.runQuery(internal.avArtifactsNode.read, { documentId });
  if (!recording) return notFound("This recording is no longer there, or not open to you.");
  // Without a kind there is no paper to fall back on, so callers such as proposeSpeakers need the
  // right to write.
  const made = kind && recording.document[kind];
  // An outdated paper counts as not made, because bringing it up to date means writing.
  const isMade = made !== undefined && !recording.outdated.includes(made);
  if (!recording.canWrite && !isMade) return forbid("write", SAY[recording.edition]);
  // Comes after the check of rights, so whoever may not write hears of that first and not of the
  // missing text.
  return recording.text.trim() ? recording : invalid("This recording has no transcript yet.");
}

export const getTranscriptPages = action({
  args,
  handler: async (ctx, request): Promise<{ firstPageNumber: number; pages: PrintedPage[] }> => {
    const recording = await ctx.runQuery(internal.avArtifactsNode.read, request);
    // A recording that is gone or closed gives no pages instead of an error, unlike the actions
    // that make papers.
    return { firstPageNumber: 1, pages: recording ? layOutTranscript(recording.text, recording.speakers) : [] };
  },
});

export const generateTranscriptDocx = action({
  args,
  handler: async (ctx, { documentId }): Promise<Id<"documents">> => {
    const { document, matterId, text, speakers, outdated } = await requireTranscript(
      ctx,
      documentId,
      "transcriptDocId",
    );
    const { transcriptDocId: replaces } = document;
    // A paper that is up to date is returned as it is, so asking twice makes one paper. Past this
    // line replaces is either an outdated paper that nobody has corrected, or undefined.
    if (replaces && !outdated.includes(replaces)) return replaces;
    // Each printed page becomes a bold heading and one paragraph of lines. Numbers start again at
    // 1 on every page, so the third line of page 2 reads "3", a tab and its words.
    const paragraphs: Paragraph[] = [
      { text: `Transcript of ${document.filename}`, style: "title" },
      ...layOutTranscript(text, speakers).flatMap((page, index): Paragraph[] => [
        { text: `Page ${index + 1}`, bold: true },
        { text: page.lines.map((line, row) => `${row + 1}\t${line.text}`).join("\n") },
      ]),
    ];
    const filename = `Transcript - ${withExtension(document.filename, "docx")}`;
    const made = await savePaper(ctx, { matterId, filename, paragraphs, by: "person", replaces });
    // Noted only after the paper is saved. If saving fails, the recording keeps the id that it
    // had, and the next call tries again.
    await ctx.runMutation(internal.avArtifactsNode.note, { documentId, kind: "transcriptDocId", made });
    return made;
  },
});

export const generateTranscriptPdf = action({
  args,
  handler: async (ctx, { documentId }): Promise<Id<"documents">> => {
    const { document, matterId, text, speakers, outdated } = await requireTranscript(
      ctx,
      documentId,
      "transcriptPdfDocId",
    );
    const { transcriptPdfDocId: replaces } = document;
    // The same rule as for the Word paper, but each kind has its own id: one may be up to date
    // while the other has to be made.
    if (replaces && !outdated.includes(replaces)) return replaces;
    // Passes on the bare lines of each page, without the numbers that the Word paper writes into
    // its text.
    const pages = layOutTranscript(text, speakers).map((page) => ({ lines: page.lines.map((line) => line.text) }));
    // "Transcript of " takes 14 of the 60 characters, which leaves 46 for the name of the file.
    // The filename below isn't shortened.
    const title = `Transcript of ${document.filename}`.slice(0, 60);
    const content = await ctx.runAction(internal.pdfs.writeLined, { title, pages });
    const filename = `Transcript - ${withExtension(document.filename, "pdf")}`;
    const paper = { matterId, filename, content, contentType: "application/pdf", by: "person" as const, replaces };
    const made = await saveFile(ctx, paper);
    await ctx.runMutation(internal.avArtifactsNode.note, { documentId, kind: "transcriptPdfDocId", made });
    return made;
  },
});

/** What is known of the recording itself, for whoever has to prove where it comes from. */
export const generateEvidenceLog = action({
  args,
  handler: async (ctx, { documentId }): Promise<null> => {
    // Reads directly and not through requireTranscript, so a recording without a transcript can
    // have its log as well.
    const recording = await ctx.runQuery(internal.avArtifactsNode.read, { documentId });
    if (!recording) return notFound("This recording is no longer there, or not open to you.");
    if (!recording.canWrite) return forbid("write", SAY[recording.edition]);
    const { document, matterId } = recording;
    // An id that is still here belongs to a paper that exists, since read clears those of deleted
    // papers. The log is made once and not renewed.
    if (document.evidenceLogDocId) return null;
    // A fact that is missing is named as missing and not left out. A length of 61,499 ms reads "61
    // s"; none, or 0, reads "not measured".
    const facts = [
      ["File", document.filename],
      ["Size", `${document.sizeBytes.toLocaleString("en-US")} bytes`],
      ["SHA-256", document.contentHash ?? "not recorded at upload"],
      ["Received", new Date(document._creationTime).toISOString()],
      ["Folder", document.relativePath ?? "-"],
      ["Length", document.sidecar?.durationMs ? `${Math.round(document.sidecar.durationMs / 1000)} s` : "not measured"],
    ];
    const paragraphs: Paragraph[] = [
      { text: `Evidence log: ${document.filename}`, style: "title" },
      { rows: facts },
      {
        text: "The original file is kept unchanged. Transcripts are made by machine and have to be checked against it.",
      },
    ];
    const filename = `Evidence log - ${withExtension(document.filename, "docx")}`;
    const made = await savePaper(ctx, { matterId, filename, paragraphs, by: "person" });
    await ctx.runMutation(internal.avArtifactsNode.note, { documentId, kind: "evidenceLogDocId", made });
    return null;
  },
});

export const note = internalMutation({
  args: { ...args, kind: oneOf("transcriptDocId", "transcriptPdfDocId", "evidenceLogDocId"), made: v.id("documents") },
  handler: async (ctx, { documentId, kind, made }) => {
    // The recording may have been deleted while its paper was being made. Patching a missing row
    // would throw, so the id is then dropped.
    if (await ctx.db.get(documentId)) await ctx.db.patch(documentId, { [kind]: made, updatedAt: Date.now() });
  },
});

export const proposeSpeakers = action({
  args,
  handler: async (ctx, { documentId }): Promise<{ proposed: boolean; reason?: string }> => {
    const { text, matterId } = await requireTranscript(ctx, documentId);
    // findSpeakers gets the call to the model as a function, and the matter is named as the one
    // that pays.
    const found = await findSpeakers(text, (prompt) =>
      askModel({ role: "manifest", payer: { matterId }, system: SPEAKERS_PROMPT, prompt, maxTokens: 8000 }),
    );
    // Finding no speakers is an answer with its reason, not an error, and leaves the stored names
    // untouched.
    if ("reason" in found) return { proposed: false, reason: found.reason };
    // What was found is spread into the arguments, so its fields have to match those that propose
    // accepts: speakers and turns. The validator refuses others.
    await ctx.runMutation(internal.avSpeakers.propose, { documentId, ...found });
    return { proposed: true };
  },
});
