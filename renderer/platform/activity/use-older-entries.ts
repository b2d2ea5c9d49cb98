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
  /** What was on the screen when older ones were last asked for, and those. */
  const [read, setRead] = useState<{ entries: readonly Entry[]; isWhole: boolean }>({ entries: [], isWhole: false });
  const [isLoading, setIsLoading] = useState(false);
  const { entries, isJoined } = joinEntries(newest, read.entries, idOf);
  const last = entries.at(-1);
  const onMore = async () => {
    if (!last || isLoading) return;
    setIsLoading(true);
    try {
      const older = await load(idOf(last));
      setRead({ entries: [...entries, ...older], isWhole: older.length === 0 });
    } catch (error) {
      tellFailure("activity-older")(error);
      setRead({ entries, isWhole: true });
    }
    setIsLoading(false);
  };
  const goesOn = newest.length === most && !(isJoined && read.isWhole);
  return { entries, more: goesOn ? { isLoading, onMore } : undefined };
}

/** What has come since stands above what was read before; with a gap between them, only the newest are shown. */
export function joinEntries<Entry>(newest: readonly Entry[], read: readonly Entry[], idOf: (entry: Entry) => string) {
  const known = new Set(read.map(idOf));
  const added = newest.filter((entry) => !known.has(idOf(entry)));
  const isJoined = added.length < newest.length;
  return { entries: isJoined ? [...added, ...read] : newest, isJoined };
}
