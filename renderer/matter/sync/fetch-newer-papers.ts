/** Puts the firm's newer version of a paper in the place of the copy here, where that is one that the firm has had. */
import type { ConvexReactClient } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { Api } from "../../../bridge/channels";
import { reportError } from "../../kit/report";
import type { CloudVersion } from "./reconcile-papers";
import type { SavedCopies } from "./saved-copies";

export type Fetching = {
  matterId: Id<"projects">;
  client: Pick<ConvexReactClient, "action">;
  files: Pick<Api["workspace"], "savedCopy" | "pullCloudFile">;
};

type Fetched = Pick<CloudVersion, "documentId" | "contentUpdatedAt">;

export function createPaperFetcher(
  { matterId, client, files }: Fetching,
  copies: Pick<SavedCopies, "note">,
  atPlace: (path: string, work: () => Promise<void>) => Promise<void>,
  onFetched: (path: string) => void,
) {
  /** Which of the firm's versions each paper was compared with last; absent until the matter has been compared. */
  let compared: Map<string, number> | undefined;
  const report = (error: unknown) => reportError("work-product-reconcile-pull", error, { matterId });

  /** `replaced`: the hash of the copy that it takes the place of. */
  async function pull(path: string, { documentId, contentUpdatedAt }: Fetched, replaced?: string): Promise<void> {
    const { downloadUrl } = await client.action(backend.storage.requestDownloadUrl, { documentId });
    const pulled = await files.pullCloudFile(matterId, path, downloadUrl, contentUpdatedAt, replaced);
    // Somebody works on it here: it comes later.
    if (!pulled) return void compared?.delete(path);
    await copies.note(path, { hash: pulled.hash, cloudUpdatedAt: contentUpdatedAt });
    onFetched(path);
    console.log(`[sync] "${path}" replaced with the cloud's newer version (${pulled.bytes} bytes)`);
  }

  return {
    begin(live: readonly CloudVersion[]): void {
      compared = new Map(live.map((row) => [row.sourcePath, row.contentUpdatedAt]));
    },

    compareAgain(path: string): void {
      compared?.delete(path);
    },

    fetch: (path: string, version: Fetched, replaced?: string): Promise<void> =>
      atPlace(path, () => pull(path, version, replaced)).catch(report),

    async fetchIfNewer(version: CloudVersion): Promise<void> {
      const { sourcePath: path, contentUpdatedAt } = version;
      if (!compared || compared.get(path) === contentUpdatedAt) return;
      compared.set(path, contentUpdatedAt);
      await atPlace(path, async () => {
        const here = await files.savedCopy(matterId, path);
        if (here && here.cloudUpdatedAt < contentUpdatedAt) await pull(path, version, here.hash);
      }).catch((error) => {
        compared?.delete(path);
        report(error);
      });
    },
  };
}
