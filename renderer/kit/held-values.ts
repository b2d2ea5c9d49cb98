/** Values that outlast a single drawing of their component. */
import { useEffect, useRef, useState } from "react";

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

/** A value that goes by itself after a while. */
export function usePassing<T>(shownMs: number) {
  const [value, setValue] = useState<T>();
  useEffect(() => {
    if (value === undefined) return;
    const timer = setTimeout(() => setValue(undefined), shownMs);
    return () => clearTimeout(timer);
  }, [value, shownMs]);
  return [value, setValue] as const;
}
