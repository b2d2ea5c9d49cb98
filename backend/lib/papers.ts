/*
 * Builds a Word file in memory, has a mutation issue a storage key for it, writes the bytes under
 * that key and registers the document, whose id is returned.
 */
import { internal } from "../_generated/api";
import type { Id } from "../_generated/dataModel";
import type { ActionCtx } from "../_generated/server";
import { writeObject } from "./storage";
import { DOCX_MIME, type Paragraph, writeWord } from "./word";

/** Writes a Word file into the matter's drafts; a name that is taken gets a number. */
export async function savePaper(
  ctx: ActionCtx,
  paper: { matterId: Id<"projects">; filename: string; paragraphs: readonly Paragraph[]; by: "Tolvo" | "person" },
): Promise<Id<"documents">> {
  const { matterId, filename, by } = paper;
  const content = writeWord(paper.paragraphs);
  const sizeBytes = content.byteLength;
  const upload = { matterId, filename, contentType: DOCX_MIME, sizeBytes, kind: "generated" as const };
  const storageKey = await ctx.runMutation(internal.storage.issueForMatter, upload);
  // Comes before the registration: if the write throws, no document is registered without its
  // content.
  await writeObject(storageKey, content, DOCX_MIME);
  return ctx.runMutation(internal.papers.register, { matterId, filename, storageKey, sizeBytes, by });
}

/**
 * "Motion: A/B" becomes "Motion A B"; a title with nothing usable left becomes "Untitled".
 */
export const fileNameFrom = (title: string): string =>
  title
    .replace(/[<>:"|?*\\/\u0000-\u001f]+/g, " ")
    .replace(/\s+/g, " ")
    .trim()
    .slice(0, 100) || "Untitled";
