/** Keeps a row that has left its list in view until it has closed. */
import { useEffect, useRef, useState } from "react";

/** How long a row that left takes to close. */
export const CLOSE_MS = 300;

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
      if (!leaving || timers.current.has(_id)) continue;
      const forget = () => {
        timers.current.delete(_id);
        setShown((now) => now.filter((row) => row._id !== _id || !row.leaving));
      };
      timers.current.set(_id, setTimeout(forget, CLOSE_MS));
    }
  }, [shown]);
  useEffect(() => {
    const pending = timers.current;
    return () => pending.forEach(clearTimeout);
  }, []);
  return shown;
}

function arrange<T extends Row>(rows: readonly T[], before: readonly Shown<T>[]): Shown<T>[] {
  const ids = new Set(rows.map((row) => row._id));
  const left = before.filter((row) => !ids.has(row._id)).map((row) => ({ ...row, leaving: true }));
  return [...rows.map((row) => ({ ...row, leaving: false })), ...left].sort((a, b) => b.createdAt - a.createdAt);
}
