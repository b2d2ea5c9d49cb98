/** A PDF that is named as pages of the record has to hold those pages, not a program's drawing of them. */
import { open } from "node:fs/promises";
import type { RenderDefect } from "../types";

const RECORD_NAME = /\b(?:appendix|appx|exhibits?|transcripts?|depositions?|depo|record|excerpts?)\b/i;
const DRAWN_BY = /reportlab|pymupdf|fpdf|wkhtmltopdf/i;
/** Our own packets of evidence hold the real pages. */
const PACKET_PRODUCER = "Tolvo evidence-packet";
/** A PDF tells who made it near its start or its end. */
const INFO_BYTES = 65_536;

export async function standInRecordDefect(path: string): Promise<RenderDefect | undefined> {
  const name = path.split(/[\\/]/).at(-1) ?? "";
  if (!RECORD_NAME.test(name.replace(/[_-]+/g, " "))) return undefined;
  const made = producersIn(await readEnds(path));
  if (made.some((producer) => producer.startsWith(PACKET_PRODUCER))) return undefined;
  const drawnBy = made.map((producer) => DRAWN_BY.exec(producer)?.[0]).find(Boolean);
  if (!drawnBy) return undefined;
  return {
    code: "stand_in_record",
    detail: `this PDF is named as record pages but its pages were drawn from scratch (${drawnBy}), not taken from the source file — a retyped transcript or exhibit must never stand in for the real one.`,
  };
}

async function readEnds(path: string): Promise<string> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const starts = [0, Math.max(0, size - INFO_BYTES)];
    const ends = await Promise.all(starts.map((position) => file.read({ buffer: Buffer.alloc(INFO_BYTES), position })));
    return ends.map(({ buffer, bytesRead }) => buffer.toString("latin1", 0, bytesRead)).join("\n");
  } finally {
    await file.close();
  }
}

function producersIn(info: string): string[] {
  return Array.from(info.matchAll(/\/Producer\s*\(([^)]*)/g), ([, producer = ""]) => producer);
}
