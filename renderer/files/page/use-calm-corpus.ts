/**
 * How soon the Files page shows that documents have changed: the longer the list, the later, so that the page stays
 * quick.
 */
import { useEffect, useMemo, useRef, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { useLatest } from "../../kit";
import { type LiteDoc, useCorpusLite } from "../../platform/matter/lite-docs";
import type { IngestProgressMap } from "../ingest/reading-progress";
import { useIngestProgress } from "../ingest/use-ingest-progress";

/** All that is made of so many rows takes about a millisecond, and others want to work too. */
const ROWS_PER_MS = 400;
/** While the list is still coming in, its count may lag behind. */
const ARRIVING_ROWS_PER_MS = 20;
const MIN_LAG_MS = 80;
const MAX_LAG_MS = 3000;

export type Corpus = { rows?: LiteDoc[]; isWhole: boolean; progress: IngestProgressMap };

/** Every document of the matter and how far each has been read, passed on less often than they change. */
export function useCalmCorpus(matterId: Id<"projects">): Corpus {
  const { rows, complete: isWhole } = useCorpusLite(matterId);
  const progress = useIngestProgress(matterId);
  return useCalm(useMemo(() => ({ rows, isWhole, progress }), [rows, isWhole, progress]));
}

/** A folder that is arriving changes the list many times a second, and a long list takes long to work through. */
function useCalm(corpus: Corpus): Corpus {
  const [calm, setCalm] = useState(corpus);
  const latest = useLatest(corpus);
  const planned = useRef<{ timer: ReturnType<typeof setTimeout>; isWhole: boolean }>(undefined);
  const { isWhole } = corpus;
  useEffect(() => {
    // The end of the list does not wait for what was planned at its beginning.
    if (corpus === calm || planned.current?.isWhole === isWhole) return;
    clearTimeout(planned.current?.timer);
    const pass = () => {
      planned.current = undefined;
      setCalm(latest.current);
    };
    const lag = calm.rows ? Math.max(MIN_LAG_MS, calm.rows.length / (isWhole ? ROWS_PER_MS : ARRIVING_ROWS_PER_MS)) : 0;
    planned.current = { timer: setTimeout(pass, Math.min(lag, MAX_LAG_MS)), isWhole };
  }, [corpus, calm, isWhole, latest]);
  useEffect(() => () => clearTimeout(planned.current?.timer), []);
  return calm;
}
