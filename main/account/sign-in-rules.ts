/**
 * The rules of the sign-in on this device: after how long without use it ends, what a launch does with it, and who may
 * unlock it.
 */
import type { AuthState, SessionUser } from "../../bridge/records";
import { tokenClaims, tokenExpiry } from "../../shared/access-token";
import { DAY_MS } from "../../shared/day-ms";
import { isRecord } from "../../shared/is-record";

/** Only the desktop process holds it, and the refresh token never leaves it. */
export type StoredTokens = { accessToken: string; refreshToken: string; user: SessionUser };

export const SIGN_IN_IDLE_LIMIT_MS = 30 * DAY_MS;
export const GESTURE_MAX_AGE_MS = 30_000;
const MAX_TOKEN_CHARS = 8192;
const MAX_USER_JSON_CHARS = 8192;
/** A token that runs out on its way is as good as expired. */
const EXPIRY_MARGIN_MS = 30_000;

/** Takes a pair in the web site's spelling or our own. */
export function parseStoredTokens(value: unknown): StoredTokens {
  if (!isRecord(value)) throw new Error("auth:storeTokens: payload must be an object");
  const accessToken = value.accessToken ?? value.access_token;
  const refreshToken = value.refreshToken ?? value.refresh_token;
  if (!isTokenString(accessToken)) throw new Error("auth:storeTokens: invalid accessToken");
  if (!isTokenString(refreshToken)) throw new Error("auth:storeTokens: invalid refreshToken");
  const { user } = value;
  if (!isRecord(user)) throw new Error("auth:storeTokens: user must be an object");
  const { id, email } = user;
  if (typeof id !== "string" || typeof email !== "string" || !id || !email) {
    throw new Error("auth:storeTokens: user.id and user.email are required");
  }
  if (JSON.stringify(user).length > MAX_USER_JSON_CHARS) throw new Error("auth:storeTokens: user record too large");
  return { accessToken, refreshToken, user: { ...user, id, email } };
}

export function isTokenString(value: unknown): value is string {
  return typeof value === "string" && value.length <= MAX_TOKEN_CHARS && /^[\w.~+/=-]+$/.test(value);
}

/** The organisation that the token was issued for. */
export function tokenOrgId(accessToken: string | undefined): string | undefined {
  const organization = tokenClaims(accessToken)?.org_id;
  return typeof organization === "string" && organization ? organization : undefined;
}

/** What cannot be read counts as expired: the web site then gives a token that can. */
export function isJwtExpired(accessToken: string, now: number = Date.now()): boolean {
  if (!tokenClaims(accessToken)) return true;
  const expiry = tokenExpiry(accessToken);
  return expiry !== undefined && expiry < now + EXPIRY_MARGIN_MS;
}

export type ProtectionTier = "secure-enclave" | "windows-hello" | "os-user" | "unavailable";

const PROTECTION_LABELS: Record<ProtectionTier, string> = {
  unavailable: "Not available on this device",
  "secure-enclave": "Touch ID (Secure Enclave)",
  "windows-hello": "Windows Hello",
  "os-user": "Standard (this device's user account)",
};

export const isProtectedKind = (kind: string) => kind === "secure-enclave" || kind === "windows-hello";
export const protectionActive = (kind: string, isDegraded: boolean) => isProtectedKind(kind) && !isDegraded;
export const protectionLabel = (tier: ProtectionTier) => PROTECTION_LABELS[tier];

export function protectionTier(kind: string, isDegraded: boolean): ProtectionTier {
  if (isDegraded) return "unavailable";
  return kind === "secure-enclave" || kind === "windows-hello" ? kind : "os-user";
}

export function unlockLabel(kind: string, isBiometryUnavailable: boolean): string {
  if (kind === "windows-hello") return "Unlock with Windows Hello";
  return isBiometryUnavailable ? "Unlock with your password" : "Unlock with Touch ID";
}

const NOTICES = {
  "try-again": "That didn't match. Try again.",
  "sign-in-again-on-this-mac": "Sign in again on this Mac.",
  "sign-in-expired": "It has been more than 30 days since you used Tolvo on this Mac. Sign in again.",
  "no-device-password": "Fingerprint protection isn't available on this device.",
  unexpected: "Couldn't unlock. Try again.",
};
export type Notice = keyof typeof NOTICES;
export const noticeCopy = (notice: Notice) => NOTICES[notice];

export type LaunchFacts = {
  kind: string;
  isDegraded: boolean;
  hasSealedPair: boolean;
  hasTokenFilePair: boolean;
  /** How long ago the pair was last sealed, where that is known. */
  sealedAgeMs?: number;
};
export type LaunchDecision = { state: AuthState; migrate?: true; expired?: true };

export function decideLaunch(facts: LaunchFacts): LaunchDecision {
  if (!protectionActive(facts.kind, facts.isDegraded)) {
    return { state: facts.hasTokenFilePair ? "unlocked" : "signed-out" };
  }
  if (facts.hasTokenFilePair) return { state: "unlocked", migrate: true };
  if (!facts.hasSealedPair) return { state: "signed-out" };
  const isIdle = facts.sealedAgeMs !== undefined && facts.sealedAgeMs > SIGN_IN_IDLE_LIMIT_MS;
  return isIdle ? { state: "signed-out", expired: true } : { state: "locked" };
}

export type UnlockFacts = {
  isProtected: boolean;
  state: AuthState;
  isUnlocking: boolean;
  isWindowFocused: boolean;
  gestureId?: string;
  gestureIssuedAt?: number;
  isGestureSpent: boolean;
  now: number;
};
export type UnlockRefusal =
  | "not-protected"
  | "already-unlocked"
  | "signed-out"
  | "in-flight"
  | "window-not-focused"
  | "no-gesture"
  | "gesture-replayed"
  | "gesture-expired";

/** Only a person in front of the window may bring up the system's prompt, once for each click. */
export function evaluateUnlockRequest(facts: UnlockFacts): UnlockRefusal | undefined {
  if (!facts.isProtected) return "not-protected";
  if (facts.state === "unlocked") return "already-unlocked";
  if (facts.state === "signed-out") return "signed-out";
  if (facts.isUnlocking) return "in-flight";
  if (!facts.isWindowFocused) return "window-not-focused";
  if (!facts.gestureId || facts.gestureIssuedAt === undefined) return "no-gesture";
  if (facts.isGestureSpent) return "gesture-replayed";
  if (Math.abs(facts.now - facts.gestureIssuedAt) > GESTURE_MAX_AGE_MS) return "gesture-expired";
}

export type UnlockFailure = {
  state: AuthState;
  notice?: Notice;
  /** The sealed pair can never be opened again. */
  discards?: true;
  /** The device has no protection to offer. */
  degrades?: true;
  isBiometryUnavailable?: true;
  report?: "info" | "error";
};

/** The store's failures are known by name alone. */
const UNLOCK_FAILURES: Record<string, UnlockFailure> = {
  UserCancelledError: { state: "locked" },
  AuthFailedError: { state: "locked", notice: "try-again" },
  BiometryUnavailableError: { state: "locked", isBiometryUnavailable: true },
  NoDevicePasswordError: {
    state: "signed-out",
    notice: "no-device-password",
    discards: true,
    degrades: true,
    isBiometryUnavailable: true,
    report: "info",
  },
  MachineChangedError: { state: "signed-out", notice: "sign-in-again-on-this-mac", discards: true, report: "info" },
  KeyNotFoundError: { state: "signed-out" },
};

export function classifyUnlockError(name: string): UnlockFailure {
  const known = Object.hasOwn(UNLOCK_FAILURES, name) ? UNLOCK_FAILURES[name] : undefined;
  return known ?? { state: "locked", notice: "unexpected", report: "error" };
}
