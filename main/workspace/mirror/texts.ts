/** Knows which of a matter's texts are not on this computer yet: a search among half of them finds half. */
import { statSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { inSlices } from "../../../shared/slices";
import { isArriving, textMirrorPath } from "../../../shared/text-mirror";
import type { CatalogDocument } from "../catalog";
import type { MatterDocuments } from "../documents";

const TEXTS_AT_ONCE = 8;
const LONGEST_WAIT_MS = 45_000;
/** A server that keeps silent must not hold up a mere list. */
const LONGEST_LOOK_MS = 10_000;

export type MatterTexts = {
  /** The documents that only a list of this computer's files would leave out. Throws when that can't be known. */
  notHere: () => Promise<string[]>;
  /** Fetches the missing texts, waits a while at most, and names the documents that are still without. */
  complete: (stop: AbortSignal) => Promise<string[]>;
};

type Placed = { document: CatalogDocument; path: string };

export function createMatterTexts({
  documents: { catalogs, bringText },
  matterRoot,
  reportError,
  longestWaitMs = LONGEST_WAIT_MS,
}: {
  documents: Pick<MatterDocuments, "catalogs" | "bringText">;
  matterRoot: (matterId: string) => string;
  reportError: (area: string, error: unknown, ids?: Record<string, string>) => void;
  longestWaitMs?: number;
}): (matterId: string) => MatterTexts {
  /** Photos and the like, each with the version that has no text. */
  const textless = new Map<string, number>();
  const isTextless = ({ id, changedAt }: CatalogDocument) => textless.get(id) === changedAt;

  async function placedWithoutText(matterId: string): Promise<Placed[]> {
    const catalog = await Promise.race([catalogs.get(matterId), delay(LONGEST_LOOK_MS, undefined, { ref: false })]);
    if (!catalog) throw new Error("The list of documents can't be had");
    const root = matterRoot(matterId);
    const missing: Placed[] = [];
    await inSlices(catalog.documents.values(), (document) => {
      const path = catalog.index.paths.get(document.id);
      if (path === undefined || catalog.related.pathByDoc.has(document.id)) return;
      if (document.status !== "ready" && !isArriving(document)) return;
      const written = statSync(join(root, textMirrorPath(path)), { throwIfNoEntry: false })?.mtimeMs ?? -1;
      if (written < (document.revisedAt ?? 0)) missing.push({ document, path });
    });
    return missing;
  }

  return (matterId) => ({
    notHere: async () =>
      (await placedWithoutText(matterId)).filter(({ document }) => !isArriving(document)).map(({ path }) => path),

    async complete(stop) {
      const missing = new Set((await placedWithoutText(matterId)).filter(({ document }) => !isTextless(document)));
      const end = AbortSignal.any([stop, AbortSignal.timeout(longestWaitMs)]);
      const queue = [...missing].filter(({ document }) => !isArriving(document)).values();
      const work = async () => {
        for (const placed of queue) {
          if (end.aborted) return;
          try {
            const hasText = await bringText(matterId, placed.document, placed.path);
            if (!hasText) textless.set(placed.document.id, placed.document.changedAt);
            missing.delete(placed);
          } catch (error) {
            reportError("mirror-text-hydrate", error, { matterId });
            return; // Without a connection the others would fail as well.
          }
        }
      };
      const ended = new Promise<void>((resolve) => {
        if (end.aborted) resolve();
        end.addEventListener("abort", () => resolve(), { once: true });
      });
      await Promise.race([Promise.all(Array.from({ length: TEXTS_AT_ONCE }, work)), ended]);
      return [...missing].map(({ path }) => path);
    },
  });
}
