/**
 * What this window remembers about its look, such as its size and the folded sidebar, in one entry that several screens
 * add to.
 */
import { useEffect, useState } from "react";
import { readStoredJson, writeStoredJson } from "../kit";

export type HomePrefs = { navMin?: boolean; uiScale?: number; [field: string]: unknown };

const KEY = "tolvo-home-prefs";

export function readPrefs(): HomePrefs {
  const stored = readStoredJson(KEY);
  return typeof stored === "object" && !Array.isArray(stored) ? (stored as HomePrefs) : {};
}

export function writePrefs(fields: HomePrefs): void {
  writeStoredJson(KEY, { ...readPrefs(), ...fields });
}

const clampScale = (scale: number) => Math.min(1.4, Math.max(0.8, scale));

export function readScale(): number {
  const { uiScale } = readPrefs();
  return typeof uiScale === "number" && Number.isFinite(uiScale) ? clampScale(uiScale) : 1;
}

export function applyScale(scale: number): void {
  try {
    api.app.setZoomFactor(clampScale(scale));
  } catch {
    // The window stays at the size it has.
  }
}

/** Whoever shows the size: the keys change it while the settings are open. */
const shown = new Set<(scale: number) => void>();

/** The size of everything in the window, from 0.8 to 1.4. */
export function useDisplayScale(): { scale: number; setScale: (scale: number) => void } {
  const [scale, show] = useState(readScale);
  useEffect(() => {
    shown.add(show);
    return () => void shown.delete(show);
  }, []);
  const setScale = (wanted: number) => {
    const next = clampScale(wanted);
    writePrefs({ uiScale: next });
    applyScale(next);
    for (const tell of shown) tell(next);
  };
  return { scale, setScale };
}
