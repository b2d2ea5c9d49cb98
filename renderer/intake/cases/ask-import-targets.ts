/** Finds out which of the folders to import the firm's matters hold already. */
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { BackendCalls } from "./copy-case-files";
import { decideAll, defaultChoice, type ImportTargets } from "./folder-to-matter";
import { readLocalLinks } from "./folders-imported-here";
import type { ImportRow } from "./proposed-cases";

/**
 * The most folders sent in one query: 450 rows go out as 200, 200 and 50.
 */
const PROBES_AT_ONCE = 200;

/** Compares the folders with the firm's matters. Later changes of a row's name or client decide nothing anew. */
export async function decideRows(
  rows: readonly ImportRow[],
  organizationId: Id<"organizations">,
  client: Pick<BackendCalls, "query">,
): Promise<ImportRow[]> {
  // Batches are awaited one after another, so the results stay in the order of the rows.
  // Everything below pairs them by place, which needs one result for each probe.
  const results: ImportTargets[] = [];
  for (let start = 0; start < rows.length; start += PROBES_AT_ONCE) {
    const probes = rows
      .slice(start, start + PROBES_AT_ONCE)
      .map(({ fingerprint, anchors, matterName: name }) => ({ name, ...(fingerprint && { fingerprint, anchors }) }));
    results.push(...(await client.query(backend.projects.importTargets, { organizationId, probes })));
  }
  const links = readLocalLinks(organizationId);
  // All rows are decided together, since a folder and its copy in the same import bear on each
  // other. A folder without a fingerprint has no local link to look up.
  const decisions = decideAll(
    rows.map((row, place) => ({
      ...row,
      result: results[place],
      localLink: row.fingerprint ? links.get(row.fingerprint) : undefined,
    })),
  );
  return rows.map((row, place) => {
    const decision = decisions[place] ?? row.decision;
    const { byFingerprint = [], byName = [], fingerprintHiddenCount: hiddenCount = 0 } = results[place] ?? {};
    const known = { matterIds: [...byFingerprint, ...byName].map(({ matterId }) => matterId), hiddenCount };
    // The choice follows the decision just made and replaces the row's earlier one.
    return { ...row, known, decision, targetChoice: defaultChoice(decision) };
  });
}
