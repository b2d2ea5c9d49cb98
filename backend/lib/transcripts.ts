/*
 * Turns a transcript into printed pages. Each line of the text is matched against the turn
 * pattern, given its start time and speaker's name, and wrapped. The printed lines then form one
 * list that is cut into pages, so a long turn may run on over a page's end.
 */
import type { Doc } from "../_generated/dataModel";

export type PrintedLine = { t: number; text: string };
export type PrintedPage = { startSec: number; endSec: number; lines: PrintedLine[] };

const LINES_ON_PAGE = 25;
const LINE_LENGTH = 60;
const TURN = /^\[(\d+):(\d\d):(\d\d)\] (spk_\w+): ?(.*)$/;

type Speakers = Pick<Doc<"avSpeakers">, "status" | "speakers"> | null;

/** The transcript as lawyers quote it: numbered pages of 25 lines, the same on screen, in Word and in the PDF. */
export function layOutTranscript(text: string, speakers: Speakers): PrintedPage[] {
  const confirmed = speakers?.status === "confirmed" ? speakers.speakers : [];
  const names = new Map(confirmed.map((speaker) => [speaker.key, speaker.name || speaker.role]));
  const lines = text.split("\n").flatMap((turn): PrintedLine[] => {
    const [, hours, minutes, seconds, key = "", words = ""] = TURN.exec(turn) ?? [];
    if (hours === undefined) return turn.trim() ? wrap(turn.trim()).map((line) => ({ t: 0, text: line })) : [];
    const t = Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
    // A confirmed name is looked up by the full key, then by the key without its prefix. Otherwise
    // spk_1 prints as SPEAKER 1.
    const name = names.get(key) || names.get(key.replace("spk_", "")) || `Speaker ${key.replace("spk_", "")}`;
    return wrap(`${name.toUpperCase()}: ${words}`).map((line) => ({ t, text: line }));
  });
  const pages: PrintedPage[] = [];
  for (let from = 0; from < lines.length; from += LINES_ON_PAGE) {
    const own = lines.slice(from, from + LINES_ON_PAGE);
    const next = lines[from + LINES_ON_PAGE];
    pages.push({ startSec: own[0]?.t ?? 0, endSec: next?.t ?? own.at(-1)?.t ?? 0, lines: own });
  }
  return pages;
}

function wrap(text: string): string[] {
  const lines = [""];
  for (const word of text.split(/\s+/)) {
    const line = lines.at(-1) ?? "";
    // The joining space counts: after 50 characters a word of 9 still fits, one of 10 starts a new
    // line. A word longer than a line stays whole.
    if (line && line.length + word.length >= LINE_LENGTH) lines.push(word);
    else lines[lines.length - 1] = line ? `${line} ${word}` : word;
  }
  return lines;
}
