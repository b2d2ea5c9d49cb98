/** Knows which of a matter's texts are not on this computer yet: a search among half of them finds half. */
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { isArriving, isUnread } from "../../../shared/documents/being-read";
import { textMirrorPath } from "../../../shared/documents/text-mirror";
import { firstSignal } from "../../../shared/first-signal";
import { inSlices } from "../../../shared/slices";
import type { Catalog, CatalogDocument } from "../document-catalog";
import { firstTextTime, type MatterDocuments } from "../fetch-documents";
import { copiedAt } from "../files-on-disk";

const TEXTS_AT_ONCE = 8;
const LONGEST_WAIT_MS = 45_000;
/** A server that keeps silent must not hold up a mere list. */
const LONGEST_LOOK_MS = 10_000;

export type MatterTexts = {
  /** The documents that only a list of this computer's files would leave out. Throws when that can't be known. */
  notHere: () => Promise<string[]>;
  /** The documents without text that no search looks into, such as scans that wait for somebody's OK. */
  unread: () => Promise<string[]>;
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

  async function catalogOf(matterId: string): Promise<Catalog> {
    const catalog = await Promise.race([catalogs.get(matterId), delay(LONGEST_LOOK_MS, undefined, { ref: false })]);
    if (!catalog) throw new Error("The list of documents can't be had");
    return catalog;
  }

  /** The matter's own documents of one kind, and where each belongs. */
  async function placed(matterId: string, isWanted: (place: Placed) => boolean): Promise<Placed[]> {
    const { documents, index, related } = await catalogOf(matterId);
    const found: Placed[] = [];
    await inSlices(documents.values(), (document) => {
      const path = index.paths.get(document.id);
      if (path === undefined || related.pathByDoc.has(document.id)) return;
      if (isWanted({ document, path })) found.push({ document, path });
    });
    return found;
  }

  function placedWithoutText(matterId: string): Promise<Placed[]> {
    const root = matterRoot(matterId);
    return placed(matterId, ({ document, path }) => {
      if (document.status !== "ready" && !isArriving(document)) return false;
      return (copiedAt(join(root, textMirrorPath(path))) ?? -1) < firstTextTime(document);
    });
  }

  return (matterId) => ({
    notHere: async () =>
      (await placedWithoutText(matterId)).filter(({ document }) => !isArriving(document)).map(({ path }) => path),

    unread: async () =>
      (await placed(matterId, ({ document }) => isUnread(document) || document.isKeptUnread === true)).map(
        ({ path }) => path,
      ),

    async complete(stop) {
      const missing = new Set((await placedWithoutText(matterId)).filter(({ document }) => !isTextless(document)));
      const end = firstSignal(stop, AbortSignal.timeout(longestWaitMs));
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
