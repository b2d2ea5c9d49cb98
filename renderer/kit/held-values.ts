/** Values that a component keeps from one drawing to the next, or only for a while. */
import { useCallback, useEffect, useRef, useState } from "react";

/** The newest value for a listener that stays in place while its callback changes. */
export function useLatest<T>(value: T) {
  const latest = useRef(value);
  useEffect(() => {
    latest.current = value;
  });
  return latest;
}

/** The value of before for as long as the new one says the same, so that nothing is drawn again for it. */
export function useSteady<T>(value: T, saysTheSame: (before: T, after: T) => boolean): T {
  const steady = useRef(value);
  if (!saysTheSame(steady.current, value)) steady.current = value;
  return steady.current;
}

/** A value that goes by itself after a while, counted from when it was last set. */
export function usePassing<T>(shownMs: number) {
  const [held, hold] = useState<{ value: T }>();
  useEffect(() => {
    if (!held) return;
    const timer = setTimeout(() => hold(undefined), shownMs);
    return () => clearTimeout(timer);
  }, [held, shownMs]);
  const setValue = useCallback((value: T | undefined) => hold(value === undefined ? undefined : { value }), []);
  return [held?.value, setValue] as const;
}
