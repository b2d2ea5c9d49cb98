/** Brings a paper to this computer that only the firm has, such as a colleague's: its file can then be changed in place. */
import type { ReportCaught } from "../../../shared/reports";
import type { LocalResult } from "../fetch-when-absent";
import type { FirmCopies } from "./firm-copies";

type FirmPaper = { documentId: string; contentUpdatedAt: number };

export function createPaperFetcher({
  findPaper,
  downloadUrl,
  firmCopies,
  reportCaught,
}: {
  /** Nothing when the matter has no paper there, or nobody is signed in. */
  findPaper: (matterId: string, path: string) => Promise<FirmPaper | undefined>;
  downloadUrl: (documentId: string) => Promise<string | null>;
  firmCopies: Pick<FirmCopies, "pull" | "noteSaved">;
  reportCaught: ReportCaught;
}) {
  /** A packet that is long in coming is asked for again with each part of its text that the assistant reads. */
  const fetching = new Map<string, Promise<LocalResult>>();

  async function fetchPaper(matterId: string, path: string): Promise<LocalResult> {
    try {
      const paper = await findPaper(matterId, path);
      const url = paper && (await downloadUrl(paper.documentId));
      if (!paper || !url) return { ok: false, reason: "the matter has no such paper" };
      const pulled = await firmCopies.pull(matterId, path, url, paper.contentUpdatedAt);
      if (!pulled) return { ok: false, reason: "somebody has the file open" };
      await firmCopies.noteSaved(matterId, path, { hash: pulled.hash, cloudUpdatedAt: paper.contentUpdatedAt });
      return { ok: true };
    } catch (error) {
      reportCaught("paper-fetch", (error instanceof Error && error.name) || "unknown", { matterId });
      return { ok: false, reason: "fetch failed — check connection and retry" };
    }
  }

  return (matterId: string, path: string): Promise<LocalResult> => {
    const key = `${matterId}/${path}`;
    const running = fetching.get(key) ?? fetchPaper(matterId, path).finally(() => fetching.delete(key));
    fetching.set(key, running);
    return running;
  };
}
