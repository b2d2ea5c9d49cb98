/** The size and place that the main window had last, kept in a small file. */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { app, type BrowserWindow, screen } from "electron";

const SAVE_DELAY_MS = 400;
const MIN = { width: 900, height: 600 };
const MAX_DEFAULT = { width: 1680, height: 1050 };
const FALLBACK = { width: 1280, height: 860 };
/** How far a window may stick out of a display and still keep its place. */
const SLACK = 64;

export type Area = { x: number; y: number; width: number; height: number };
export type SavedBounds = { width: number; height: number; x?: number; y?: number; isMaximized: boolean };

export function getSavedWindowBounds(): SavedBounds {
  return fitBounds(readState(), displays());
}

/** Keeps the file current while the window lives. */
export function trackWindowState(window: BrowserWindow): void {
  let timer: NodeJS.Timeout | undefined;
  const save = () => {
    if (window.isDestroyed()) return;
    const state = { ...window.getNormalBounds(), isMaximized: window.isMaximized() };
    const { width, height, x, y, isMaximized } = state;
    try {
      writeFileSync(stateFile(), JSON.stringify({ width, height, x, y, isMaximized }));
    } catch {
      // A window that opens at its default size next time is no reason to trouble anybody.
    }
  };
  const saveSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(save, SAVE_DELAY_MS);
  };
  window.on("resize", saveSoon);
  window.on("move", saveSoon);
  window.on("close", save);
}

/** `areas` are the displays' work areas, the primary one first; none when they can't be read. */
export function fitBounds(saved: SavedBounds | undefined, areas: Area[]): SavedBounds {
  const [primary] = areas;
  if (!saved) return { ...(primary ? defaultSize(primary) : FALLBACK), isMaximized: false };
  const width = primary ? Math.max(MIN.width, Math.min(saved.width, primary.width)) : saved.width;
  const height = primary ? Math.max(MIN.height, Math.min(saved.height, primary.height)) : saved.height;
  const { x, y, isMaximized } = saved;
  const hasPlace = x !== undefined && y !== undefined && areas.some((area) => isInside({ x, y, width, height }, area));
  return { width, height, ...(hasPlace ? { x, y } : {}), isMaximized };
}

/** The parts of a stored state that can be trusted. */
export function parseState(text: string): SavedBounds | undefined {
  let state: Record<string, unknown> | null;
  try {
    state = JSON.parse(text);
  } catch {
    return undefined;
  }
  const { width, height, x, y, isMaximized } = state ?? {};
  if (typeof width !== "number" || typeof height !== "number") return undefined;
  return {
    width,
    height,
    ...(typeof x === "number" ? { x } : {}),
    ...(typeof y === "number" ? { y } : {}),
    isMaximized: isMaximized === true,
  };
}

function defaultSize(area: Area) {
  const share = (side: "width" | "height") =>
    Math.max(MIN[side], Math.min(MAX_DEFAULT[side], Math.round(0.9 * area[side])));
  return { width: share("width"), height: share("height") };
}

function isInside(window: Area, area: Area): boolean {
  return (
    window.x >= area.x - SLACK &&
    window.y >= area.y - SLACK &&
    window.x + window.width <= area.x + area.width + SLACK &&
    window.y + window.height <= area.y + area.height + SLACK
  );
}

function displays(): Area[] {
  try {
    const primary = screen.getPrimaryDisplay();
    const others = screen.getAllDisplays().filter(({ id }) => id !== primary.id);
    return [primary, ...others].map(({ workArea }) => workArea);
  } catch {
    return [];
  }
}

function readState(): SavedBounds | undefined {
  try {
    return parseState(readFileSync(stateFile(), "utf8"));
  } catch {
    return undefined; // the first start
  }
}

const stateFile = () => join(app.getPath("userData"), "window-state.json");
