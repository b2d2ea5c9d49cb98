/** Finds the matters that a folder was brought into before. A firm asks about hundreds of folders among its thousands. */
import { groupBy } from "../../../shared/group-by";
import type { Doc } from "../../_generated/dataModel";

type Matter = Doc<"projects">;
type Probe = { fingerprint?: string; anchors?: string[] };

/**
 * Both groupings are built once, so each probe costs a few lookups instead of a pass over the
 * matters.
 */
export function findImported(matters: readonly Matter[]) {
  const imported = matters.filter((matter) => matter.importSource);
  const byFingerprint = groupBy(imported, ({ importSource }) => importSource?.fingerprint);
  // The Set keeps an anchor that a matter stores twice from counting twice towards its share.
  const byAnchor = groupBy(
    imported.flatMap((matter) => [...new Set(matter.importSource?.anchors)].map((anchor) => ({ anchor, matter }))),
    ({ anchor }) => anchor,
  );

  return ({ fingerprint, anchors = [] }: Probe): { matter: Matter; matchedBy: "fingerprint" | "anchors" }[] => {
    // Without a fingerprint nothing is looked up here, and the probe can match by its anchors
    // alone.
    const exact = (fingerprint && byFingerprint.get(fingerprint)) || [];
    const asked = new Set(anchors);
    // Counts the asked anchors found on each matter. Half of the longer list must agree: with 4
    // asked and 6 stored, 3 shared are enough (6 >= 6), 2 are not (4 < 6).
    const shared = new Map<Matter, number>();
    for (const anchor of asked) {
      for (const { matter } of byAnchor.get(anchor) ?? []) shared.set(matter, (shared.get(matter) ?? 0) + 1);
    }
    // A few files may have changed since.
    const nearly = [...shared].flatMap(([matter, count]) =>
      count * 2 >= Math.max(asked.size, matter.importSource?.anchors.length ?? 0) && !exact.includes(matter)
        ? [matter]
        : [],
    );
    return [
      ...exact.map((matter) => ({ matter, matchedBy: "fingerprint" as const })),
      ...nearly.map((matter) => ({ matter, matchedBy: "anchors" as const })),
    ];
  };
}
