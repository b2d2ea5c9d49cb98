/** Bar admissions while they are being edited: one row a state, with the number that papers are signed with. */
import { STATES } from "../../../shared/legal/courts/forum-rows";

export type BarRow = { key: string; state: string; number: string };

export const MAX_BAR_ROWS = 12;

let made = 0;

/** A new row; its key is never given again, so that a removed row's field is not taken for another's. */
export const barRow = (state = "", number = ""): BarRow => ({ key: `bar-${++made}`, state, number });

/** What is saved: the rows that are complete. */
export const filledBars = (rows: readonly BarRow[]): { state: string; number: string }[] =>
  rows
    .filter(({ state, number }) => state && number.trim())
    .map(({ state, number }) => ({ state, number: number.trim() }));

/** A state without its number, or a number without its state. */
export const isIncomplete = ({ state, number }: BarRow): boolean => Boolean(state) !== Boolean(number.trim());

/** The states that a row can still choose: each stands in one row only. */
export function statesLeftFor({ key }: BarRow, rows: readonly BarRow[]): (typeof STATES)[number][] {
  const taken = rows.filter((row) => row.key !== key).map(({ state }) => state);
  return STATES.filter(({ code }) => !taken.includes(code));
}
