/** Shows Word files where their own look can't be shown. */
import { v } from "convex/values";
import { escapeXml } from "../shared/xml";
import { api } from "./_generated/api";
import { action } from "./_generated/server";
import { notFound } from "./lib/errors";
import { findToRead } from "./lib/findToRead";
import { readAsHtml } from "./lib/word/wordService";

const ONLY_TEXT = "These are the words of the file. Download it to see its layout and pictures.";

/** A Word file as plain HTML, for reading where its own look can't be shown. */
export const renderDocxHtml = action({
  args: { documentId: v.id("documents") },
  handler: async (ctx, args): Promise<{ html: string; warnings: string[] }> => {
    const document = await findToRead(ctx, args.documentId);
    if (!document) return notFound("This document is no longer there, or not open to you.");
    const rendered = await readAsHtml(document.storageKey);
    if (rendered.html) return rendered;
    // Papers from before 2007, for example: their words have been read, and only their look is unknown.
    const pages = await ctx.runQuery(api.documents.getExtractedPages, args);
    const html = textToHtml(pages.flatMap(({ text }) => text ?? []));
    return html ? { html, warnings: [ONLY_TEXT] } : rendered;
  },
});

/** Words that were read from a file in some other way, a paragraph for each line. */
function textToHtml(pages: readonly string[]): string {
  const lines = pages.flatMap((page) => page.split(/[\n\f]/)).filter((line) => line.trim() !== "");
  // In running text a tab is no wider than a blank, and the cells of a table would run together.
  return lines.map((line) => `<p>${escapeXml(line.trimEnd()).replaceAll("\t", "\u2003")}</p>`).join("");
}
