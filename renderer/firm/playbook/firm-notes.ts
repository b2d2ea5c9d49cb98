/*
 * Keeps removed notes on screen long enough for their rows to close, and words where a note came
 * from. A new list is merged with the rows shown before, and those that it lacks are marked as
 * leaving. An effect then gives each of these a timer that drops it after CLOSE_MS. Lists are
 * compared by identity, so callers must pass the same array until the data changes.
 */
import type { FunctionReturnType } from "convex/server";
import { useEffect, useRef, useState } from "react";
import type { api as backend } from "../../../backend/_generated/api";
import { formatDate } from "../../kit";

export type FirmMemory = NonNullable<FunctionReturnType<typeof backend.memories.listFirm>>["pending"][number];

/** How long a row that left takes to close. */
export const CLOSE_MS = 300;

/** Who wrote the note, in which matter and when. */
export function source(note: Pick<FirmMemory, "writtenBy" | "inSessionOf" | "fromMatter" | "createdAt">): string {
  const { writtenBy, inSessionOf: person, fromMatter } = note;
  const byTolvo = person ? `Written by Tolvo while working with ${person}` : "Written by Tolvo";
  const byPerson = person ? `Saved by ${person}` : "Saved earlier";
  const parts = [writtenBy === "agent" ? byTolvo : byPerson, fromMatter && `in ${fromMatter}`];
  return [...parts, formatDate(note.createdAt, { year: true })].filter(Boolean).join(" · ");
}

type Row = { _id: string; createdAt: number };
type Shown<T> = T & { leaving: boolean };

/** The rows, newest first, with those that just left among them until they have closed. */
export function useLingering<T extends Row>(rows: readonly T[]): Shown<T>[] {
  const [shown, setShown] = useState<Shown<T>[]>(() => arrange(rows, []));
  const [seen, setSeen] = useState(rows);
  if (seen !== rows) {
    setSeen(rows);
    setShown(arrange(rows, shown));
  }
  const timers = useRef(new Map<string, ReturnType<typeof setTimeout>>());
  useEffect(() => {
    for (const { _id, leaving } of shown) {
      // The effect runs after each change of the rows, so the map prevents a second timer for the
      // same id.
      if (!leaving || timers.current.has(_id)) continue;
      const forget = () => {
        timers.current.delete(_id);
        // A row that came back in the meantime is no longer leaving and stays.
        setShown((now) => now.filter((row) => row._id !== _id || !row.leaving));
      };
      timers.current.set(_id, setTimeout(forget, CLOSE_MS));
    }
  }, [shown]);
  useEffect(() => {
    const pending = timers.current;
    // Kept apart from the effect above, whose cleanup would stop running timers at each change.
    return () => pending.forEach(clearTimeout);
  }, []);
  return shown;
}

function arrange<T extends Row>(rows: readonly T[], before: readonly Shown<T>[]): Shown<T>[] {
  const ids = new Set(rows.map((row) => row._id));
  const left = before.filter((row) => !ids.has(row._id)).map((row) => ({ ...row, leaving: true }));
  return [...rows.map((row) => ({ ...row, leaving: false })), ...left].sort((a, b) => b.createdAt - a.createdAt);
}
