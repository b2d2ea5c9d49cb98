/** Whether this copy may still be used, and the way out when it may not. */
import type { ClientPolicyStatus } from "../../bridge/records";
import type { ReportError } from "../../shared/reports";
import type { UpdaterSnapshot } from "../updater";
import type { UpdaterLog } from "../updater/update-library";
import {
  CLIENT_UPDATE_REQUIRED_MESSAGE,
  type ClientVersionPolicy,
  evaluateDesktopVersion,
  type GatewayUpdateRefusal,
  reconcileWithGateway,
  type Verdict,
} from "./verdict";

const FIRST_POLL_MS = 3_000;
const POLL_EVERY_MS = 30 * 60_000;
const RETRY_MS = 2 * 60_000;
/**
 * Compared for equality, so a row of failures is reported once, at the third, and not again until
 * a successful read has reset the count.
 */
const REPORTED_FAILURE = 3;

export type ClientPolicyDependencies = {
  /** None in a development run that plays no version: there is nothing to judge then. */
  version: string | undefined;
  /**
   * Null means that there is no policy. A rejection means that it could not be read, and counts as
   * a failed poll.
   */
  fetchPolicy: () => Promise<ClientVersionPolicy | null>;
  updater: {
    snapshot: () => UpdaterSnapshot;
    setDowngradeMinimum: (version: string | undefined) => void;
    checkNow: () => Promise<unknown>;
  };
  send: (status: ClientPolicyStatus) => void;
  reportError: ReportError;
  log: UpdaterLog;
  now: () => number;
};

/**
 * Keeps its state in the closure: the policy last read and the gateway's refusal go in, and
 * publish() alone turns them into the status. Callers get a function for the status, because the
 * object is replaced at each publish.
 */
export function createClientPolicy(deps: ClientPolicyDependencies) {
  const { version, log } = deps;
  let status: ClientPolicyStatus = {
    state: "ok",
    currentVersion: null,
    action: "downloading",
    downloadedVersion: null,
  };
  let policy: ClientVersionPolicy | null = null;
  // Never cleared here. Its time lets reconcileWithGateway() ignore it once it is too old.
  let refusal: GatewayUpdateRefusal | undefined;
  // The status last sent, as JSON. publish() compares against it to stay silent when nothing
  // changed.
  let published = "";
  let failedPolls = 0;
  let timer: NodeJS.Timeout | undefined;

  return { start, publish, noteGatewayUpdateRequired, status: () => status, block };

  function start(): void {
    if (version) {
      schedulePoll(FIRST_POLL_MS);
      return;
    }
    log.info("[client-policy] no version to judge: not enforced in this run");
    publish();
  }

  function schedulePoll(ms: number): void {
    // Keeps a single timer. A gateway refusal starts a poll out of turn, and without this its
    // follow-up would run beside the one already planned.
    clearTimeout(timer);
    timer = setTimeout(poll, ms);
    // A waiting poll must not keep the process alive by itself.
    timer.unref();
  }

  async function poll(): Promise<void> {
    try {
      // When this throws, the assignment doesn't happen and the policy read earlier stays in
      // force.
      policy = await deps.fetchPolicy();
      failedPolls = 0;
    } catch (error) {
      log.warn(`[client-policy] could not be read: ${error instanceof Error ? error.message : error}`);
      failedPolls += 1;
      if (failedPolls === REPORTED_FAILURE) {
        deps.reportError("client-policy-fetch", error, { failedPolls: String(failedPolls) });
      }
    }
    // Needed after a failure too: time has passed, so a deadline may have been reached or a
    // refusal may have run out.
    publish();
    schedulePoll(failedPolls === 0 ? POLL_EVERY_MS : RETRY_MS);
  }

  function noteGatewayUpdateRequired({ minVersion, message }: { minVersion?: string; message?: string }): void {
    refusal = { at: deps.now(), ...(minVersion && { minVersion }), ...(message && { message }) };
    log.warn(`[client-policy] gateway refused this build (426)${minVersion ? ` — min ${minVersion}` : ""}`);
    // Published before the poll, so that the block holds at once and doesn't wait for the backend.
    publish();
    void poll();
  }

  /** Judges anew, and tells the window when that changed anything. */
  function publish(): void {
    // Taken before status is replaced, to recognise the step away from "ok" below.
    const before = status.state;
    const now = deps.now();
    const verdict = reconcileWithGateway({
      verdict: evaluateDesktopVersion({ policy, version, now }),
      gateway: refusal,
      now,
    });
    // Without a policy this passes undefined.
    deps.updater.setDowngradeMinimum(policy?.minVersion);
    const snapshot = deps.updater.snapshot();
    status = {
      ...verdict,
      currentVersion: version ?? null,
      action: resolveUpdateAction(snapshot),
      downloadedVersion: snapshot.downloadedVersion,
    };
    const text = JSON.stringify(status);
    if (text === published) return;
    published = text;
    if (status.state !== "ok") log.warn(`[client-policy] ${describe(verdict, version)} — action ${status.action}`);
    deps.send(status);
    // Asks for an update only on leaving "ok", so going from "soft" to "blocked" starts no second
    // check. A failed check is dropped here, as it would otherwise be an unhandled rejection.
    if (before === "ok" && status.state !== "ok" && snapshot.packaged) deps.updater.checkNow().catch(() => undefined);
  }

  /** What to tell whoever asks for an answer while this copy is blocked. */
  function block(): { message: string; minVersion?: string } | null {
    // Answers from the status last published and judges nothing anew. A "soft" status gives null,
    // since a warned copy may go on.
    if (status.state !== "blocked") return null;
    const { message = CLIENT_UPDATE_REQUIRED_MESSAGE, minVersion } = status;
    return { message, ...(minVersion && { minVersion }) };
  }
}

/**
 * The order decides: a downloaded version gives "relaunch" even when the updater has stalled.
 * Otherwise a packaged copy that isn't stalled is "downloading", and an unpackaged or stalled one
 * is sent to the download page.
 */
export function resolveUpdateAction(snapshot: UpdaterSnapshot): ClientPolicyStatus["action"] {
  if (snapshot.downloadedVersion) return "relaunch";
  return snapshot.packaged && !snapshot.stalled ? "downloading" : "download-page";
}

/**
 * Builds the log line, for example "blocked: v1.0.0 vs min 2.0.0 / soft 2.1.0".
 */
function describe({ state, minVersion, softMinVersion, blockAt }: Verdict, version = " (no version)"): string {
  const soft = softMinVersion ? ` / soft ${softMinVersion}` : "";
  const deadline = blockAt === undefined ? "" : ` (block at ${new Date(blockAt).toISOString()})`;
  return `${state}: v${version} vs min ${minVersion}${soft}${deadline}`;
}
