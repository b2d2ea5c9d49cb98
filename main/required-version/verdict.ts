/**
 * Whether the running version is allowed, warned or blocked, by the published minimum and by what the gateway last
 * said of it.
 */
import { compareVersions, isValidVersion } from "./strict-versions";

export type ClientVersionPolicy = { minVersion: string; softMinVersion?: string; blockAt?: number; message?: string };
export type GatewayUpdateRefusal = { at: number; minVersion?: string; message?: string };
export type Verdict = { state: "ok" | "soft" | "blocked" } & Partial<ClientVersionPolicy>;

export const CLIENT_UPDATE_REQUIRED_MESSAGE = "Update Tolvo to continue — this version is no longer supported.";
const GATEWAY_REFUSAL_HOLDS_MS = 5 * 60_000;

/** A policy or a version that can't be read never blocks anybody. */
export function evaluateDesktopVersion(facts: {
  policy: ClientVersionPolicy | null | undefined;
  version: string | undefined;
  now: number;
}): Verdict {
  const { policy, version, now } = facts;
  if (!policy?.minVersion || !version || !isValidVersion(version) || !isValidVersion(policy.minVersion)) {
    return { state: "ok" };
  }
  const { minVersion, softMinVersion, blockAt, message } = policy;
  const base = { minVersion, ...(softMinVersion && { softMinVersion }), ...(blockAt !== undefined && { blockAt }) };
  const soft: Verdict = { state: "soft", ...base, ...(message && { message }) };

  if (compareVersions(version, minVersion) < 0) {
    if (blockAt !== undefined && now < blockAt) return soft;
    return { state: "blocked", ...base, message: message || CLIENT_UPDATE_REQUIRED_MESSAGE };
  }
  const isBelowSoft = softMinVersion && isValidVersion(softMinVersion) && compareVersions(version, softMinVersion) < 0;
  return isBelowSoft ? soft : { state: "ok", ...base };
}

/** The gateway refuses a build before the policy has reached it; its word holds for a few minutes. */
export function reconcileWithGateway(facts: {
  verdict: Verdict;
  gateway: GatewayUpdateRefusal | undefined;
  now: number;
}): Verdict {
  const { verdict, gateway, now } = facts;
  // A clock that was set back must not make them days.
  const isOver = Math.abs(now - (gateway?.at ?? 0)) > GATEWAY_REFUSAL_HOLDS_MS;
  if (!gateway || verdict.state === "blocked" || isOver) return verdict;
  const minVersion = gateway.minVersion || verdict.minVersion;
  return {
    ...verdict,
    state: "blocked",
    ...(minVersion && { minVersion }),
    message: gateway.message || verdict.message || CLIENT_UPDATE_REQUIRED_MESSAGE,
  };
}
