/** After how many failed downloads an update counts as stuck, and the user is told that this copy may fall behind. */
import type { StallNotice } from "../../bridge/records";

const DOWNLOAD_STALL_AFTER = 3;
const TRANSIENT_DROPS_REPORT_AFTER = 6;

export type DownloadFailure = { version: string; code: string; at: number; count: number };
export type DownloadState = {
  /** The version whose download is under way. */
  downloading: string | null;
  failure: DownloadFailure | null;
  /** How often the network dropped during this download. */
  drops: number;
};

export const initialDownloadState = (): DownloadState => ({ downloading: null, failure: null, drops: 0 });

export function noteDownloadStarted(state: DownloadState, version: string): DownloadState {
  return {
    downloading: version,
    failure: downloadFailureFor(state, version) ?? null,
    drops: state.downloading === version ? state.drops : 0,
  };
}

/** `stalled` is true only for the failure that makes the download count as stalled. */
export function noteDownloadFailed(
  state: DownloadState,
  failure: Omit<DownloadFailure, "count">,
): { state: DownloadState; stalled: boolean } {
  const count = (downloadFailureFor(state, failure.version)?.count ?? 0) + 1;
  return { state: { ...state, failure: { ...failure, count } }, stalled: count === DOWNLOAD_STALL_AFTER };
}

/** `report` is true only for the drop that is worth telling the makers. */
export function noteTransientDrop(state: DownloadState): { state: DownloadState; report: boolean } {
  const drops = state.drops + 1;
  return { state: { ...state, drops }, report: drops === TRANSIENT_DROPS_REPORT_AFTER };
}

export function downloadFailureFor(state: DownloadState, version: string | undefined): DownloadFailure | undefined {
  return version !== undefined && state.failure?.version === version ? state.failure : undefined;
}

export const isDownloadStalled = ({ failure }: DownloadState): boolean =>
  failure !== null && failure.count >= DOWNLOAD_STALL_AFTER;

/** A failing check says more than a failing download: it comes first. */
export function resolveStall(facts: {
  checkFailures: number;
  checkStallAfter: number;
  download: DownloadState;
  currentVersion: string;
}): Required<StallNotice> | undefined {
  const { checkFailures, checkStallAfter, download, currentVersion } = facts;
  if (checkFailures >= checkStallAfter) return { failures: checkFailures, currentVersion, reason: "check" };
  if (!isDownloadStalled(download)) return undefined;
  return { failures: download.failure?.count ?? 0, currentVersion, reason: "download" };
}
