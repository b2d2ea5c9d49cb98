/** Shows Word files where their own look can't be shown. */
import { v } from "convex/values";
import { escapeXml } from "../shared/xml";
import { api } from "./_generated/api";
import { action } from "./_generated/server";
import { findToRead } from "./lib/documents/findToRead";
import { notFound } from "./lib/errors";
import { readAsHtml } from "./lib/word/wordService";

const ONLY_TEXT = "These are the words of the file. Download it to see its layout and pictures.";
const ONLY_BEGINNING = "This file is long: only the words of its beginning are shown. Download it to read on.";
/** The longest text that a window lays out at once. */
const MAX_SHOWN = 2_000_000;

/** A Word file as plain HTML, for reading where its own look can't be shown. */
export const renderDocxHtml = action({
  args: { documentId: v.id("documents") },
  handler: async (ctx, args): Promise<{ html: string; warnings: string[] }> => {
    const { document } = (await findToRead(ctx, args.documentId)) ?? {};
    if (!document) return notFound("This document is no longer there, or not open to you.");
    const rendered = await readAsHtml(document.storageKey);
    if (rendered.html) return rendered;
    // Papers from before 2007, for example: their words have been read, and only their look is unknown.
    const pages = await ctx.runQuery(api.documents.getExtractedPages, args);
    const text = pages.map((page) => page.text ?? "").join("\n");
    const html = textToHtml(text.slice(0, MAX_SHOWN));
    const isCut = text.length > MAX_SHOWN || pages.at(-1)?.goesOn;
    return html ? { html, warnings: [isCut ? ONLY_BEGINNING : ONLY_TEXT] } : rendered;
  },
});

/** Words that were read from a file in some other way, a paragraph for each line. */
function textToHtml(text: string): string {
  const lines = text.split(/[\n\f]/).filter((line) => line.trim() !== "");
  // In running text a tab is no wider than a blank, and the cells of a table would run together.
  return lines.map((line) => `<p>${escapeXml(line.trimEnd()).replaceAll("\t", "\u2003")}</p>`).join("");
}
