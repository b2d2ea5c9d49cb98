/**
 * Which turns are at work on a matter, kept on disk: where the program ended in the middle of one, what it had written
 * is the assistant's. Every other change that is found at the next start was made by a person meanwhile.
 */
import type { ReportError } from "../../../shared/reports";
import type { KeyedJsonStore } from "../stores/keyed-json";

/** By chat. A turn that a dead program left open ended, at the latest, when the next one started. */
export type OpenTurns = Record<string, { from: number; to?: number }>;

export function createOpenTurns({
  store,
  reportError,
  startedAt = Date.now(),
  now = Date.now,
}: {
  store: KeyedJsonStore<OpenTurns>;
  reportError: ReportError;
  /** When this program began: earlier turns are not its own. */
  startedAt?: number;
  now?: () => number;
}) {
  async function load(matterId: string): Promise<OpenTurns> {
    const turns = await store.load(matterId);
    const cut = Object.values(turns).filter(({ from, to }) => to === undefined && from < startedAt);
    for (const turn of cut) turn.to = startedAt;
    if (cut.length > 0) await store.save(matterId, turns);
    return turns;
  }

  const change = (matterId: string, edit: (turns: OpenTurns) => void): Promise<void> =>
    load(matterId)
      .then((turns) => {
        edit(turns);
        return store.save(matterId, turns);
      })
      .catch((error) => reportError("open-turns", error));

  return {
    begin(matterId: string, chatId: string): Promise<void> {
      const from = now();
      return change(matterId, (turns) => {
        turns[chatId] = { from };
      });
    },
    end: (matterId: string, chatId: string): Promise<void> =>
      change(matterId, (turns) => {
        delete turns[chatId];
      }),
    /** Whether a turn that never ended was at work then. */
    wasCutShort: async (matterId: string, time: number): Promise<boolean> =>
      Object.values(await load(matterId)).some(({ from, to }) => to !== undefined && from <= time && time <= to),
  };
}
