/** Whether this machine takes beta versions, kept in the user-data folder. */
import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

export type ChannelPref = { beta: boolean };
export type ChannelPrefProblem = "unreadable" | "invalid-json" | "not-an-object" | "missing-beta-flag";
type Read = { pref: ChannelPref; problem?: ChannelPrefProblem };

const STABLE: ChannelPref = { beta: false };

export const channelPrefPath = (folder: string): string => join(folder, "update-channel.json");

/** A file that can't be used means the stable channel; a missing one is no problem. */
export function readChannelPref(folder: string): Read {
  try {
    return parseChannelPref(readFileSync(channelPrefPath(folder), "utf8"));
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === "ENOENT";
    return isMissing ? { pref: STABLE } : { pref: STABLE, problem: "unreadable" };
  }
}

export function parseChannelPref(text: string): Read {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    return { pref: STABLE, problem: "invalid-json" };
  }
  if (typeof value !== "object" || value === null || Array.isArray(value)) {
    return { pref: STABLE, problem: "not-an-object" };
  }
  const { beta } = value as { beta?: unknown };
  return typeof beta === "boolean" ? { pref: { beta } } : { pref: STABLE, problem: "missing-beta-flag" };
}

/** A save that fails leaves the earlier choice in place. */
export function saveChannelPref(folder: string, { beta }: ChannelPref): void {
  const path = channelPrefPath(folder);
  mkdirSync(folder, { recursive: true });
  writeFileSync(`${path}.part`, JSON.stringify({ beta }));
  renameSync(`${path}.part`, path);
}
