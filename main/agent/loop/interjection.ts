/** Messages that the user or a teammate sends while the assistant works, as the model reads them. */
import { byTeammate } from "../../../shared/chats/by-teammate";
import { shorten } from "../../../shared/text/cut-text";
import type { InterjectionNote, QueryState } from "../conversation";

export type InterjectionPosition = "mid-reply" | "between-steps" | "after-reply";

/** Calls that the model had begun when its reply was cut, by id; the input is missing when it had not come whole. */
export type BegunCalls = Map<string, { toolName: string; input?: unknown }>;

const QUOTED_INPUT_CHARS = 200;

/** Takes all parked notes: `framed` is for the model, `note` for the screen. */
export function takeInterjection(
  state: QueryState,
  position: InterjectionPosition,
  begunCalls?: BegunCalls,
): { note: string; framed: string } {
  const notes = state.pendingInterjection ?? [];
  state.pendingInterjection = undefined;
  state.lastInterjectionAt = state.clock.now();
  return { note: notes.map(({ text }) => text).join("\n\n"), framed: frameInterjection(notes, position, begunCalls) };
}

export function frameInterjection(
  notes: readonly InterjectionNote[],
  position: InterjectionPosition,
  begunCalls: BegunCalls = new Map(),
): string {
  const isFromTeammates = notes.length > 0 && notes.every(({ from }) => from !== undefined);
  const sender = isFromTeammates ? "A teammate on this matter" : "The user";
  const lines: string[] = [];
  if (position === "mid-reply") {
    lines.push(
      `[${sender} sent this while you were replying — your reply above was cut at that point. Take it into account and continue; do not repeat what you already said.]`,
    );
  } else if (position === "between-steps") {
    lines.push(
      `[${sender} sent this while you were working. Take it into account before continuing; re-run a canceled step only if it is still needed.]`,
    );
  }
  if (begunCalls.size > 0) {
    const calls = Array.from(begunCalls.values(), ({ toolName, input }) => `${toolName}(${quoteInput(input)})`);
    lines.push(
      `[Tool calls you had started before the cut, NOT run: ${calls.join("; ")}. Re-issue only the ones that still matter.]`,
    );
  }
  const body = notes.map(({ text, from }) => (from === undefined ? text : byTeammate(from, text)));
  return [...(lines.length > 0 ? [lines.join("\n")] : []), ...body].join("\n\n");
}

function quoteInput(input: unknown): string {
  const json = input === undefined ? "" : JSON.stringify(input);
  return shorten(json, QUOTED_INPUT_CHARS);
}
