/** Goes on from the newest entries of a log, which the backend sends anew with each change, to all older ones. */
import { useState } from "react";
import { tellFailure } from "../../kit";

type Entries<Entry> = {
  newest: readonly Entry[] | undefined;
  /** How many these can be. */
  most: number;
  idOf: (entry: Entry) => string;
  load: (olderThan: string) => Promise<readonly Entry[]>;
};

export function useOlderEntries<Entry>({ newest = [], most, idOf, load }: Entries<Entry>) {
  /** What was read when older ones were last asked for, and those. */
  const [read, setRead] = useState<{ entries: readonly Entry[]; isWhole: boolean }>({ entries: [], isWhole: false });
  const [isLoading, setIsLoading] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const { entries, unbroken, isJoined } = joinEntries(newest, read.entries, idOf);
  const last = unbroken.at(-1);
  const onMore = async () => {
    if (!last || isLoading) return;
    setIsLoading(true);
    try {
      const older = await load(idOf(last));
      setRead({ entries: [...unbroken, ...older], isWhole: older.length === 0 });
      setHasFailed(false);
    } catch (error) {
      tellFailure("activity-older")(error);
      setHasFailed(true);
    }
    setIsLoading(false);
  };
  const goesOn = newest.length === most && !(isJoined && read.isWhole);
  return { entries, more: goesOn ? { isLoading, hasFailed, onMore } : undefined };
}

/**
 * What has come since stands above what was read before; with a gap between them, only the newest are shown. These leave
 * out entries of which there are many, so the log is read on from the first: `unbroken` lacks nothing.
 */
export function joinEntries<Entry>(newest: readonly Entry[], read: readonly Entry[], idOf: (entry: Entry) => string) {
  const known = new Set(read.map(idOf));
  const joint = newest.findIndex((entry) => known.has(idOf(entry)));
  if (joint < 0) return { entries: newest, unbroken: newest.slice(0, 1), isJoined: false };
  const unbroken = [...newest.slice(0, joint), ...read];
  const below = newest.slice(joint).filter((entry) => !known.has(idOf(entry)));
  return { entries: [...unbroken, ...below], unbroken, isJoined: true };
}
