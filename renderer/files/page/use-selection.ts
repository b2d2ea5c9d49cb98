import { useState } from "react";
import { keysBetween, type Ticks } from "../../kit";
import type { CaseFileRow } from "./case-file";

/**
 * The ticked documents. They stay ticked while a filter, a search or a folder hides them, so that papers from many places
 * can be gathered; the bar says how many there are.
 */
export function useSelection(documents: {
  /** All that can be ticked, whatever the filters. */
  known: readonly { _id: string }[];
  /** Those that the filters and the search leave, in folders that are open or not. */
  listed: readonly { _id: string }[];
  /** The rows on the page, from the top down. */
  shown: readonly CaseFileRow[];
}): Ticks {
  const { known, listed } = documents;
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set());
  const [anchor, setAnchor] = useState<string>();
  const ticked = chosen.size > 0 ? known.flatMap(({ _id }) => (chosen.has(_id) ? [_id] : [])) : [];
  return {
    ticked,
    has: (id) => chosen.has(id),
    tick: (id, isOn, isRange = false) => {
      const ids = documents.shown.flatMap((row) => (row.kind === "file" ? row.rowKey : []));
      const next = new Set(chosen);
      for (const each of isRange ? keysBetween(ids, anchor, id) : [id]) {
        if (isOn) next.add(each);
        else next.delete(each);
      }
      setChosen(next);
      setAnchor(id);
    },
    tickAll: (isOn) => setChosen(new Set(isOn ? listed.map(({ _id }) => _id) : [])),
    clear: () => setChosen(new Set()),
    isAll: listed.length > 0 && ticked.length >= listed.length,
  };
}
