/** The lines of a machine transcript: their times, the captions made of them, and where quoted words stand. */
import type { QuoteOutcome } from "../text/check-quote";
import { locateQuote } from "../text/locate-quote";

const STAMP = /^\s*\[(\d\d):(\d\d):(\d\d)\]\s*/;

export function lineTimestampSeconds(line: string): number | undefined {
  const [, hours, minutes, seconds] = STAMP.exec(line) ?? [];
  return hours === undefined ? undefined : Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
}

/** "01:02:05" */
export function clock(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  return [whole / 3600, (whole / 60) % 60, whole % 60]
    .map((part) => String(Math.floor(part)).padStart(2, "0"))
    .join(":");
}

const LAST_CUE_S = 6;

/** A caption file of the stamped lines; undefined when there is nothing to show. */
export function buildCaptions(transcript: string): string | undefined {
  const lines = transcript.split("\n").flatMap((text) => {
    const start = lineTimestampSeconds(text);
    return start === undefined ? [] : [{ start, text }];
  });
  const cues = lines.flatMap(({ start, text }, index) => {
    const next = lines[index + 1];
    const end = next ? next.start : start + LAST_CUE_S;
    const words = text
      .replace(STAMP, "")
      .replace(/^spk_(\w+):/, "SPK $1:")
      .trim();
    return end > start && words ? [`${clock(start)}.000 --> ${clock(end)}.000\n${words}`] : [];
  });
  return cues.length > 0 ? `WEBVTT\n\n${cues.join("\n\n")}` : undefined;
}

export type Line = { t: number | undefined; text: string };

type QuotedLines = { places: Set<number>; outcome: QuoteOutcome };

/** Whoever speaks last may go on for a while. */
const LAST_TURN_S = 60;

/** The lines that are spoken at that second: their own stamps are no words of the numbered pages. */
function linesAt(lines: readonly Line[], second: number): QuotedLines {
  const turns = lines.flatMap(({ t }) => t ?? []);
  const turn = turns.findLast((start) => start <= second);
  const isOver = second > (turns.at(-1) ?? 0) + LAST_TURN_S;
  if (turn === undefined || isOver) return { places: new Set(), outcome: { found: "none" } };
  const places = lines.flatMap(({ t }, place) => (t === turn ? [place] : []));
  return { places: new Set(places), outcome: { found: "exact" } };
}

/** The line that holds the quoted words, or a quoted moment; when they run over several, all lines of those turns. */
export function quotedLines(lines: readonly Line[], quote: string): QuotedLines {
  const moment = lineTimestampSeconds(`[${quote}]`);
  if (moment !== undefined) return linesAt(lines, moment);
  const found = locateQuote(lines.map(({ text }) => text).join("\n"), quote);
  if (!found) return { places: new Set(), outcome: { found: "none" } };
  let offset = 0;
  const held = lines.flatMap(({ text }, place) => {
    const start = offset;
    offset += text.length + 1;
    return start < found.end && start + text.length > found.start ? [place] : [];
  });
  const turns = new Set(held.map((place) => lines[place]?.t));
  const places = held.length === 1 ? held : lines.flatMap(({ t }, place) => (turns.has(t) ? [place] : []));
  return { places: new Set(places), outcome: { found: found.isExact ? "exact" : "near" } };
}
