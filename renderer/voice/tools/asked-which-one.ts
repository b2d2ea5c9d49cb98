/** Several things fitted and the user was asked which: their next words may be "the second one". */
import { type Position, positionSaid } from "../words/answers";
import type { ToolAnswer } from "./tool-list";
import type { VoiceWorld } from "./world";

type TiedPlace = { label: string; open: () => void };

const TIE_MS = 120_000;
export const TIE_HELP =
  "than one fits. Say the names in askWhich, in that order; names that are the same are told apart by their times. They can answer the first, the second, or either.";
export const TIE_MESSAGE = `Nothing was opened: more ${TIE_HELP}`;

/** "Open my last chat" and "show me the latest deadlines" are requests of their own, not "the last one". */
const speaksOfOthers = (said: string, labels: string): boolean => {
  const isAbout = (things: RegExp, kind: string) => things.test(said) && !labels.includes(kind);
  return (
    isAbout(/\b(?:chat|thread|conversation)s?\b/i, "the chat") ||
    isAbout(/\b(?:draft|document|file|note|email|deadline|task)s?\b/i, "the document")
  );
};

export function createTies({ said }: Pick<VoiceWorld, "said">) {
  let tie: { places: readonly TiedPlace[]; at: number } | undefined;
  let asked: { ids: string[]; at: number } | undefined;

  /** Only the first words after the question answer it. */
  const firstWordsSince = (at: number): string => {
    const since = said().filter((words) => words.at > at);
    return since.length === 1 ? (since[0]?.text ?? "") : "";
  };
  const answeredSince = (at: number): Position | undefined => positionSaid(firstWordsSince(at));

  return {
    remember(places: readonly TiedPlace[]): void {
      tie = { places, at: Date.now() };
    },
    /** Opens the place that the user has chosen; nothing when they speak of something else. */
    open(which: string): ToolAnswer | undefined {
      if (!tie || Date.now() - tie.at > TIE_MS) return undefined;
      const { places, at } = tie;
      const labels = places.map(({ label }) => label).join(" ");
      const isOwnRequest = speaksOfOthers(firstWordsSince(at), labels);
      const position = positionSaid(which) ?? (isOwnRequest ? undefined : answeredSince(at));
      if (position === undefined || places.length === 0) return undefined;
      const place = places.at(position === "either" ? 0 : position);
      if (!place) return { ok: false, message: `There are only ${places.length}. Ask which one.` };
      tie = undefined;
      place.open();
      return { ok: true, opened: place.label };
    },
    /**
     * Asks about these rows, or tells which of them the user has chosen since they were asked about the same ones. What
     * they were told was "the second" then stays the second.
     */
    settle<Row extends { _id: string }>(rows: readonly Row[]): { chosen?: Row; isAskedAgain: boolean } {
      const ids = rows.map(({ _id }) => _id);
      const before = asked;
      asked = { ids, at: Date.now() };
      const isSame = before?.ids.length === ids.length && ids.every((id) => before.ids.includes(id));
      if (!isSame || asked.at - before.at > TIE_MS) return { isAskedAgain: false };
      asked.ids = before.ids;
      const position = answeredSince(before.at);
      const chosenId = typeof position === "number" ? before.ids.at(position) : undefined;
      return { chosen: rows.find(({ _id }) => _id === chosenId), isAskedAgain: true };
    },
  };
}
