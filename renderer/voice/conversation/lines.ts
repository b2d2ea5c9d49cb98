/** What the talk window shows: one line for each turn, growing while its words arrive. */
import type { VoiceSessionEvent } from "../session/config";
import type { VoiceRole } from "../session/transcript";

export type VoiceLine = {
  turnId: string;
  role: VoiceRole;
  text: string;
  /** Its words may still change. */
  live: boolean;
  /** Known once its turn has ended: whether it was cut off. */
  interrupted?: boolean;
};

/** The texts received for each turn so far. */
export type TurnParts = Map<string, string[]>;

export function foldLine(
  lines: readonly VoiceLine[],
  { role, turnId, text: received, final, cumulative }: VoiceSessionEvent["transcript"],
  drafts: TurnParts,
  finals: TurnParts,
): readonly VoiceLine[] {
  const part = received.trim();
  if (!part) return lines;
  const bucket = final ? finals : drafts;
  const parts = bucket.get(turnId) ?? [];
  if (cumulative) bucket.set(turnId, [part]);
  else if (parts.at(-1) !== part) bucket.set(turnId, [...parts, part]);

  const text = (finals.get(turnId) ?? drafts.get(turnId) ?? []).join(" ");
  const isOwn = (line: VoiceLine) => line.turnId === turnId && line.role === role;
  if (!lines.some(isOwn)) return [...lines, { turnId, role, text, live: !final }];
  return lines.map((line) => (isOwn(line) ? { ...line, text, live: line.live && !final } : line));
}

export const endLine = (
  lines: readonly VoiceLine[],
  { role, turnId, interrupted = false }: VoiceSessionEvent["turn"],
): readonly VoiceLine[] =>
  lines.map((line) => (line.turnId === turnId && line.role === role ? { ...line, live: false, interrupted } : line));

/** Nobody finishes them any more: all lines, or those of one side. */
export const endLines = (lines: readonly VoiceLine[], side?: VoiceRole): readonly VoiceLine[] =>
  lines.map((line) => (line.live && line.role === (side ?? line.role) ? { ...line, live: false } : line));

/** For words of the user that come again, from their beginning. */
export const withoutUnfinished = (lines: readonly VoiceLine[]): readonly VoiceLine[] =>
  lines.filter(({ role, live }) => role === "assistant" || !live);

/** What the application tells the model stands in round brackets; it is neither shown nor taken for the user's words. */
export function isAppNote(text: string): boolean {
  const said = text.trim();
  return said.length > 2 && said.startsWith("(") && said.endsWith(")");
}
