/** Keeps the user's token pair on this device, and knows whether the application is signed out, locked or unlocked. */
import { existsSync, readFileSync, statSync } from "node:fs";
import type { AuthState, UnlockResult } from "../../bridge/records";
import { DAY_MS } from "../../shared/day-ms";
import type { ReportCaught, ReportError } from "../../shared/reports";
import type { AccountSeal, OpenSealedStore, SealedStore } from "./sealed-store";
import {
  classifyUnlockError,
  decideLaunch,
  evaluateUnlockRequest,
  GESTURE_MAX_AGE_MS,
  type Notice,
  parseStoredTokens,
  protectionActive,
  protectionLabel,
  protectionTier,
  type StoredTokens,
  unlockLabel,
} from "./sign-in-rules";
import { createTokenFile } from "./token-file";
import { createTokenFiles } from "./token-files";

const SERVICE = "tolvo-law-desktop";
const TOKEN_ID = "session";

export type TokenStore = ReturnType<typeof createTokenStore>;

export type TokenStoreDependencies = {
  /** The application's user-data folder. */
  folder: string;
  slug: string;
  openSealedStore: OpenSealedStore;
  accountSeal: AccountSeal;
  isWindowFocused: () => boolean;
  /** Told after every change of the state or its notice. */
  onChange: () => void;
  reportCaught: ReportCaught;
  reportError: ReportError;
  now: () => number;
};

export function createTokenStore(dependencies: TokenStoreDependencies) {
  const { accountSeal, reportCaught, reportError, now } = dependencies;
  const files = createTokenFiles(dependencies.folder, dependencies.slug, reportCaught);
  const tokenFile = createTokenFile(files, accountSeal, reportError);
  const spentGestures = new Map<string, number>();

  let sealed: SealedStore | undefined;
  let isDegraded = false;
  let state: AuthState = "signed-out";
  let notice: Notice | undefined;
  let isBiometryUnavailable = false;
  let isUnlocking = false;
  /** With protection: the pair after an unlock. It may outlive the state for the refresh that is to spend it. */
  let unlocked: StoredTokens | undefined;
  /** Without protection: the pair itself. */
  let inMemory: StoredTokens | undefined;

  const storeKind = () => sealed?.kind ?? "none";
  const isProtectionActive = () => protectionActive(storeKind(), isDegraded);

  const currentState = (): AuthState => {
    if (isProtectionActive()) return state;
    return inMemory ? "unlocked" : "signed-out";
  };
  const rotationTokens = () => (isProtectionActive() ? unlocked : inMemory);
  const currentTokens = () => (currentState() === "unlocked" ? rotationTokens() : undefined);

  const setState = (next: AuthState, nextNotice?: Notice) => {
    state = next;
    notice = nextNotice;
    dependencies.onChange();
  };

  /** Opens the store and settles how this launch starts. */
  const open = async () => {
    isDegraded = existsSync(files.protectionOff);
    try {
      sealed = await dependencies.openSealedStore({ service: SERVICE, storage: files.storage, accountSeal });
    } catch (error) {
      reportError("token-store-open", error, undefined, { message: true });
    }
    const tier = protectionTier(storeKind(), isDegraded);
    console.log(`[token-store] kind=${storeKind()} tier=${tier} slug=${dependencies.slug}`);
    try {
      await openSession(tokenFile.read());
      console.log(`[auth] session state=${currentState()} protection=${isProtectionActive()}`);
    } catch (error) {
      reportError("auth-init", error, { severity: "high" }, { message: true });
    }
  };

  const openSession = async (pair: StoredTokens | undefined) => {
    const sealedAgeMs = sealedPairAge();
    const decision = decideLaunch({
      kind: storeKind(),
      isDegraded,
      hasSealedPair: existsSync(files.sealedPair),
      hasTokenFilePair: pair !== undefined,
      sealedAgeMs,
    });
    if (!isProtectionActive()) {
      inMemory = pair;
    } else if (decision.migrate && pair) {
      if (!(await seal(pair))) return;
      tokenFile.erase();
      console.log("[auth] migrated the 0600 token file into the secure store");
    } else if (decision.expired) {
      const days = sealedAgeMs === undefined ? "?" : Math.floor(sealedAgeMs / DAY_MS);
      console.log(
        `[token-store] stored sign-in unused for ${days} days: past the idle limit, asking for a fresh sign-in`,
      );
      await forgetSession();
      setState("signed-out", "sign-in-expired");
    } else {
      state = decision.state;
    }
  };

  const persistTokens = async (tokens: StoredTokens) => {
    if (isProtectionActive()) {
      await seal(tokens);
      // Left there when it could not be sealed, a spent pair would take the place of this one at the next start.
      tokenFile.erase();
    } else {
      inMemory = tokens;
      tokenFile.write(tokens);
    }
    dependencies.onChange();
  };

  /** False when the pair lives only as long as the application. */
  const seal = async (tokens: StoredTokens): Promise<boolean> => {
    unlocked = tokens;
    if (!sealed) return false;
    let isSealed = true;
    try {
      await sealed.put(TOKEN_ID, Buffer.from(JSON.stringify(tokens)));
    } catch (error) {
      // A full disk costs the next start its sign-in, but not this one. The pair that lies there is spent.
      isSealed = false;
      reportError("token-store-seal", error, undefined, { message: true });
      if (unlocked === tokens) await dropSealedPair();
    }
    if (unlocked !== tokens) {
      // Signed out while the store was writing: what it wrote must not bring the sign-in back.
      if (!unlocked) await dropSealedPair();
      return false;
    }
    try {
      files.writePrivate(files.hint, JSON.stringify({ email: tokens.user.email }));
    } catch (error) {
      reportError("token-store-hint", error, undefined, { message: true });
    }
    if (state !== "unlocked") setState("unlocked");
    return isSealed;
  };

  const clearAuthState = async () => {
    inMemory = undefined;
    tokenFile.erase();
    await forgetSession();
    dependencies.onChange();
  };

  const forgetSession = async () => {
    unlocked = undefined;
    // At once: an unlock that waits for the system's prompt looks at the state when it returns.
    setState("signed-out");
    files.erase(files.hint);
    await dropSealedPair();
  };

  const forgetDevice = async () => {
    inMemory = undefined;
    tokenFile.erase();
    await forgetSession();
    files.erase(files.keyRecord);
    files.erase(files.accountRecord);
    dependencies.onChange();
  };

  const dropSealedPair = async () => {
    if (isProtectionActive()) {
      await sealed
        ?.delete(TOKEN_ID)
        .catch((error) => reportError("token-store-forget", error, undefined, { message: true }));
    }
    files.erase(files.sealedPair);
  };

  const unlock = async (request: {
    gestureId?: string;
    gestureIssuedAt?: number;
    reason?: string;
  }): Promise<UnlockResult> => {
    const { gestureId = "", gestureIssuedAt } = request;
    for (const [id, spentAt] of spentGestures) {
      if (now() - spentAt > 2 * GESTURE_MAX_AGE_MS) spentGestures.delete(id);
    }
    const refused = evaluateUnlockRequest({
      isProtected: isProtectionActive(),
      state,
      isUnlocking,
      isWindowFocused: dependencies.isWindowFocused(),
      gestureId,
      gestureIssuedAt,
      isGestureSpent: spentGestures.has(gestureId),
      now: now(),
    });
    if (refused === "window-not-focused" || refused === "no-gesture") {
      reportCaught("token-store-unlock-refused", refused);
    }
    if (refused || !sealed) return { ok: false, refused: refused ?? "not-protected" };

    spentGestures.set(gestureId, now());
    isUnlocking = true;
    try {
      const bytes = await sealed.get(TOKEN_ID, { reason: request.reason ?? "Unlock Tolvo Law", userGesture: true });
      // A sign-out during the prompt stands.
      if (state !== "locked") return { ok: false, refused: "signed-out" };
      unlocked = parseStoredTokens(JSON.parse(Buffer.from(bytes).toString("utf8")));
      isBiometryUnavailable = false;
      setState("unlocked");
      return { ok: true };
    } catch (error) {
      if (state !== "locked") return { ok: false, refused: "signed-out" };
      return failUnlock(error instanceof Error ? error.name : "unknown");
    } finally {
      isUnlocking = false;
    }
  };

  const failUnlock = (name: string): UnlockResult => {
    const failure = classifyUnlockError(name);
    isBiometryUnavailable = failure.isBiometryUnavailable ?? false;
    if (failure.degrades) markDegraded(name);
    if (failure.discards) {
      unlocked = undefined;
      files.erase(files.sealedPair);
      files.erase(files.hint);
      if (name === "MachineChangedError") files.erase(files.keyRecord);
    }
    if (failure.report) {
      reportCaught("token-store-unlock", name, { severity: failure.report === "error" ? "high" : "info" });
    }
    setState(failure.state, failure.notice);
    return { ok: false, error: name, notice: failure.notice };
  };

  /** For good: later launches find the marker. */
  const markDegraded = (reason: string) => {
    isDegraded = true;
    try {
      files.writePrivate(files.protectionOff, JSON.stringify({ reason, at: new Date(now()).toISOString() }));
    } catch (error) {
      reportError("token-store-degrade", error, undefined, { message: true });
    }
  };

  /** How long ago a pair was last sealed: the time of the last sign-in or refresh. */
  const sealedPairAge = (): number | undefined => {
    const written = statSync(files.sealedPair, { throwIfNoEntry: false })?.mtimeMs;
    return written === undefined ? undefined : now() - written;
  };

  /** The address of who was last signed in, for the lock screen. */
  const sessionHint = (): string | undefined => {
    try {
      const { email } = JSON.parse(readFileSync(files.hint, "utf8"));
      return typeof email === "string" ? email : undefined;
    } catch {
      return undefined;
    }
  };

  return {
    open,
    persistTokens,
    clearAuthState,
    forgetSession,
    forgetDevice,
    unlock,
    currentState,
    currentTokens,
    /** The pair that a refresh may spend. */
    rotationTokens,
    sealedPairAge,
    sessionHint,
    storeKind,
    isProtectionActive,
    isLocked: () => currentState() === "locked",
    getStoredAccessToken: () => currentTokens()?.accessToken,
    protectionSentence: () => protectionLabel(protectionTier(storeKind(), isDegraded)),
    currentUnlockLabel: () => unlockLabel(storeKind(), isBiometryUnavailable),
    currentNotice: () => notice,
  };
}
