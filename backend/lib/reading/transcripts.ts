/** How a transcript is laid out to be quoted: numbered pages of 25 lines, each turn with its time and speaker. */
import type { Doc } from "../../_generated/dataModel";

export type PrintedLine = { t: number; text: string };
export type PrintedPage = { startSec: number; endSec: number; lines: PrintedLine[] };

const LINES_ON_PAGE = 25;
const LINE_LENGTH = 60;
const TURN = /^\[(\d+):(\d\d):(\d\d)\] (?:(spk_\w+): ?)?(.*)$/;

/** A line as transcripts are stored: "[00:01:05] the words". */
export const stampedLine = (second: number, words: string): string =>
  `[${[second / 3600, (second / 60) % 60, second % 60].map((part) => String(Math.floor(part)).padStart(2, "0")).join(":")}] ${words}`;

type Speakers = Pick<Doc<"avSpeakers">, "status" | "speakers" | "turns"> | null;

/** The transcript as lawyers quote it: numbered pages of 25 lines, the same on screen, in Word and in the PDF. */
export function layOutTranscript(text: string, speakers: Speakers): PrintedPage[] {
  const isConfirmed = speakers?.status === "confirmed";
  const names = new Map(isConfirmed ? speakers.speakers.map(({ key, name, role }) => [key, name || role]) : []);
  const turns = isConfirmed ? (speakers.turns ?? []) : [];
  let spoken = 0;
  let before: string | undefined;
  const lines = text.split("\n").flatMap((turn): PrintedLine[] => {
    const [, hours, minutes, seconds, label, words = ""] = TURN.exec(turn) ?? [];
    if (hours === undefined) return turn.trim() ? wrap(turn.trim()).map((line) => ({ t: 0, text: line })) : [];
    const t = Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
    // Where the sound didn't tell the voices apart, whoever was found in the words speaks this line.
    const key = label ?? turns[spoken];
    spoken++;
    const isNewVoice = key !== undefined && (label !== undefined || key !== before);
    before = key;
    const name = key === "" ? "Unidentified" : names.get(key ?? "") || `Speaker ${key?.replace("spk_", "")}`;
    return wrap(isNewVoice ? `${name}: ${words}` : words).map((line) => ({ t, text: line }));
  });
  const pages: PrintedPage[] = [];
  for (let from = 0; from < lines.length; from += LINES_ON_PAGE) {
    const own = lines.slice(from, from + LINES_ON_PAGE);
    const next = lines[from + LINES_ON_PAGE];
    pages.push({ startSec: own[0]?.t ?? 0, endSec: next?.t ?? own.at(-1)?.t ?? 0, lines: own });
  }
  return pages;
}

/** The lines that somebody speaks, in the order in which `turns` counts them. */
export const spokenLines = (text: string): string[] => text.split("\n").filter((line) => TURN.test(line));

function wrap(text: string): string[] {
  const lines = [""];
  for (const word of text.split(/\s+/)) {
    const line = lines.at(-1) ?? "";
    if (line && line.length + word.length >= LINE_LENGTH) lines.push(word);
    else lines[lines.length - 1] = line ? `${line} ${word}` : word;
  }
  return lines;
}
