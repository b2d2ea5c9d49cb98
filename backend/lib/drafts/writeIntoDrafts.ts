/**
 * Saves a file that the backend has written, such as an exported chat, among a matter's drafts, and names it after its
 * title.
 */
import { cutText } from "../../../shared/text/cut-text";
import { internal } from "../../_generated/api";
import type { Id } from "../../_generated/dataModel";
import type { ActionCtx } from "../../_generated/server";
import { writeObject } from "../documents/objectStorage";
import { DOCX_MIME, type Paragraph, writeWord } from "../word/wordFile";

type Paper = {
  matterId: Id<"projects">;
  filename: string;
  by: "Tolvo" | "person";
  /** The paper of which this is a new version. */
  replaces?: Id<"documents"> | undefined;
  /** The engagement letter whose text it is. */
  letterId?: Id<"engagementLetters">;
  /** Closed to guests. */
  isForFirm?: true;
};

/** Writes a Word file into the matter's drafts; a name that is taken gets a number. */
export const savePaper = (
  ctx: ActionCtx,
  { paragraphs, ...paper }: Paper & { paragraphs: readonly Paragraph[] },
): Promise<Id<"documents">> => saveFile(ctx, { ...paper, content: writeWord(paragraphs), contentType: DOCX_MIME });

export const saveFile = (
  ctx: ActionCtx,
  { content, ...paper }: Paper & { content: ArrayBuffer; contentType: string },
): Promise<Id<"documents">> =>
  saveMade(ctx, paper, async (storageKey) => {
    await writeObject(storageKey, content, paper.contentType);
    return content.byteLength;
  });

/** `make` stores the file under its key, and answers how many bytes it has. */
export async function saveMade(
  ctx: ActionCtx,
  { contentType, ...paper }: Paper & { contentType: string },
  make: (storageKey: string) => Promise<number>,
): Promise<Id<"documents">> {
  const { matterId, filename } = paper;
  const upload = { matterId, filename, contentType, sizeBytes: 0, kind: "generated" as const };
  const storageKey = await ctx.runMutation(internal.storage.issueForMatter, upload);
  const sizeBytes = await make(storageKey);
  return ctx.runMutation(internal.papers.register, { ...paper, storageKey, sizeBytes });
}

export function fileNameFrom(title: string): string {
  const plain = title
    .replace(/[<>:"|?*\\/\u0000-\u001f]+/g, " ")
    .replace(/\s+/g, " ")
    .trim();
  return cutText(plain, 100).replace(/[. ]+$/, "") || "Untitled";
}
