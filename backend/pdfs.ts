"use node";

/** Writes transcripts as PDF pages with numbered lines. */
import { v } from "convex/values";
import { internalAction } from "./_generated/server";
import { PLEX_MONO } from "./lib/plexMono";
import { texts } from "./schema/fields";

/**
 * In points, 72 to an inch: 8.5 by 11 inches.
 */
const PAGE: [number, number] = [612, 792];
const TOP = 92;
/**
 * Row 0 stands at 92 and row 24 at 668. Nothing here breaks a long page: row 30 would be at 812,
 * below the edge at 792, so the caller has to divide the lines.
 */
const LEADING = 24;

type Piece = keyof typeof PLEX_MONO;

/** The characters that each piece of the font draws; the first that fits counts. */
const DRAWN: [Piece, string][] = [
  ["latin", "\\u0020-\\u00ff\\u0131\\u0152\\u0153\\u02c6\\u02dc\\u2010-\\u2044\\u20ac\\u2122\\u2212"],
  ["vietnamese", "\\u0102\\u0103\\u0110\\u0111\\u0128\\u0129\\u0168\\u0169\\u01a0\\u01a1\\u01af\\u01b0\\u1ea0-\\u1ef9"],
  ["latinExtended", "\\u0100-\\u024f\\u1e00-\\u1e9f"],
  ["cyrillic", "\\u0400-\\u045f\\u0490\\u0491\\u2116"],
  ["cyrillicExtended", "\\u0460-\\u052f"],
];
/**
 * One group for each piece, in the order of DRAWN, so that the number of the group that matched is
 * the index of its piece.
 */
const RUNS = new RegExp(DRAWN.map(([, characters]) => `([${characters}]+)`).join("|"), "g");
/**
 * With the "u" flag a character beyond the basic plane is replaced by one question mark, not by
 * two.
 */
const UNKNOWN = new RegExp(`[^${DRAWN.map(([, characters]) => characters).join("")}]`, "gu");

/** A PDF of typed pages with numbered lines, as transcripts have them. */
export const writeLined = internalAction({
  args: { title: v.string(), pages: v.array(v.object({ lines: texts })) },
  handler: async (_, { title, pages }): Promise<ArrayBuffer> => {
    // The library takes its time to load, and few ever need it.
    const { default: PDFDocument } = await import("pdfkit");
    const paper = new PDFDocument({ size: PAGE, margin: 0, font: bytesOf("latin"), info: { Title: title } });
    for (const [piece] of DRAWN) paper.registerFont(piece, bytesOf(piece));
    paper.fontSize(11);
    const write = (x: number, y: number, line: string) => {
      let at = x;
      // NFC joins a letter and its separate accent into the one character that the font has;
      // otherwise the accent could become a question mark.
      for (const run of line.normalize("NFC").replace(UNKNOWN, "?").matchAll(RUNS)) {
        const [piece] = DRAWN[run.slice(1).findIndex(Boolean)] ?? ["latin"];
        paper.font(piece).text(run[0], at, y, { lineBreak: false, baseline: "alphabetic" });
        // Measures in the font that was just set, so it must come after the text is drawn.
        at += paper.widthOfString(run[0]);
      }
    };
    for (const [index, { lines }] of pages.entries()) {
      if (index > 0) paper.addPage();
      write(72, 50, title);
      write(520, 50, String(index + 1));
      for (const [row, line] of lines.entries()) {
        write(72, TOP + row * LEADING, String(row + 1).padStart(2));
        write(108, TOP + row * LEADING, line);
      }
    }
    // Without this the stream would never end, and neither would the loop below.
    paper.end();
    const chunks: Uint8Array<ArrayBuffer>[] = [];
    for await (const chunk of paper) chunks.push(chunk);
    return new Blob(chunks).arrayBuffer();
  },
});

const bytesOf = (piece: Piece) => Uint8Array.from(atob(PLEX_MONO[piece]), (character) => character.charCodeAt(0));
