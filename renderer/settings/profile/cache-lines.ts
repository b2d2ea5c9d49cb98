import type { MirrorStats } from "../../../bridge/records";

const inGb = (bytes: number) => `${(bytes / 2 ** 30).toFixed(1)} GB`;

/** How much of its budget the copy of the matters' files takes, and when it was last tidied. */
export function cacheLines({ cacheBytes, budgetBytes, fileCount, meta }: MirrorStats) {
  const figure = (name: string) => (typeof meta[name] === "number" ? (meta[name] as number) : 0);
  const trimmedAt = figure("lastEvictionAt");
  const freed = trimmedAt
    ? ` (${figure("lastEvictionCount").toLocaleString()} files, ${inGb(figure("lastEvictionFreedBytes"))})`
    : "";
  return {
    size: `${inGb(cacheBytes)} of ${inGb(budgetBytes)} · ${fileCount.toLocaleString()} files.`,
    swept: `Last trim: ${timeOf(trimmedAt)}${freed} · Purge sweep: ${timeOf(figure("lastReclaimSweepAt"))}`,
  };
}

const timeOf = (at: number): string =>
  at ? new Date(at).toLocaleString(undefined, { dateStyle: "medium", timeStyle: "short" }) : "never";
