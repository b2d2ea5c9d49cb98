/** Who is signed in, as the backend knows them, and the organisations they work in. */
import { useAction, useConvexAuth, useMutation, useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { ConvexError } from "convex/values";
import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { reportError } from "../../kit/report";
import { createValueStore } from "../../kit/value-store";
import { useAuth } from "./auth";
import { atOrLast } from "./token-refresh-rules";

export type UserRecord = NonNullable<FunctionReturnType<typeof backend.users.me>>;
export type UserOrganization = FunctionReturnType<typeof backend.organizations.listForUser>[number];

export type UserContextValue = {
  /** Absent while loading, null while the backend has no record of this sign-in yet. */
  user: UserRecord | null | undefined;
  orgs: UserOrganization[] | undefined;
  activeOrg: UserOrganization | null;
  isLoading: boolean;
  /** Why the backend refuses this sign-in, in its own words. */
  signInRefusal: string | null;
};

/** The waits before an account is asked for again. */
export const SYNC_RETRY_DELAYS_MS = [2_000, 5_000, 15_000, 30_000];

export const UserContext = createContext<UserContextValue | null>(null);

export function useUser(): UserContextValue {
  const value = useContext(UserContext);
  if (!value) throw new Error("useUser must be used within UserProvider");
  return value;
}

export function UserProvider({ children }: { children: ReactNode }) {
  const { tokens } = useAuth();
  const { isAuthenticated } = useConvexAuth();
  const isSignedIn = tokens !== null;
  // Not only when the backend has accepted the sign-in: they travel with it, and are answered together.
  const stored = useQuery(backend.users.me, isSignedIn ? {} : "skip");
  const orgs = useQuery(backend.organizations.listForUser, isSignedIn ? {} : "skip");
  const user = useUserHere(stored, orgs);
  const acceptedUserId = isAuthenticated ? tokens?.user.id : undefined;
  const signInRefusal = useProvisioning(acceptedUserId, Boolean(user));
  // At a person's first sign-in there is no record to note it on until the account has been made.
  useClientNote(user ? acceptedUserId : undefined);

  const value = useMemo(
    () => ({
      user,
      orgs,
      activeOrg: findActiveOrg(orgs, user),
      isLoading: isSignedIn && (user === undefined || orgs === undefined),
      signInRefusal,
    }),
    [user, orgs, isSignedIn, signInRefusal],
  );
  return <UserContext value={value}>{children}</UserContext>;
}

/** The firm in which this window works. */
const firmHere = createValueStore<Id<"organizations"> | undefined>(undefined);

/**
 * The record as it holds for this window. Somebody of two firms may work in each of them in a window of its own: what
 * they do in one must not take the other along, with what is half written there.
 */
function useUserHere(user: UserRecord | null | undefined, orgs: UserOrganization[] | undefined) {
  const here = firmHere.use();
  // Whoever has no firm yet goes along to their first one, and whoever lost theirs is told so before they go on elsewhere.
  const isInOwnPlace = orgs?.some(({ _id, isPersonal }) => _id === here && isPersonal);
  const activeOrganizationId = here && !isInOwnPlace ? here : user?.activeOrganizationId;
  useEffect(() => {
    if (orgs) firmHere.set(activeOrganizationId);
  }, [orgs, activeOrganizationId]);
  return useMemo(() => user && { ...user, activeOrganizationId }, [user, activeOrganizationId]);
}

/** The firm of this window, when it has ended the user's access. */
export function useEndedSeat() {
  const organizationId = useUser().user?.activeOrganizationId;
  return useQuery(backend.organizationMembers.myEndedSeat, organizationId ? { organizationId } : "skip");
}

/** Takes this window to another of the user's firms, where the next window begins, too. */
export function useEnterFirm() {
  const enter = useMutation(backend.users.setActiveOrganization);
  return useCallback(
    async (firm: { organizationId: Id<"organizations"> }) => {
      await enter(firm);
      firmHere.set(firm.organizationId);
    },
    [enter],
  );
}

function findActiveOrg<Org extends { _id: string }>(
  orgs: Org[] | undefined,
  user: { activeOrganizationId?: string } | null | undefined,
): Org | null {
  return orgs?.find((organization) => organization._id === user?.activeOrganizationId) ?? orgs?.[0] ?? null;
}

/** Has the backend make or refresh the record of who signed in; gives the words of a refusal. */
function useProvisioning(userId: string | undefined, hasRecord: boolean): string | null {
  const sync = useAction(backend.usersNode.syncFromWorkos);
  const [refusal, setRefusal] = useState<string | null>(null);
  const [retryTick, setRetryTick] = useState(0);
  const failures = useRef(0);
  const isThere = useRef(hasRecord);
  isThere.current = hasRecord;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the tick starts the next attempt
  useEffect(() => {
    if (!userId) return;
    let isCurrent = true;
    let timer: ReturnType<typeof setTimeout>;
    sync().then(
      () => {
        if (!isCurrent) return;
        failures.current = 0;
        setRefusal(null);
      },
      (error) => {
        if (!isCurrent) return;
        const refused = refusalOf(error);
        if (refused) return setRefusal(refused);
        const failure = failures.current++;
        if (failure === 0) {
          console.warn("[user] syncFromWorkos failed (will retry):", error);
          reportError("user-provisioning", error, undefined, { message: true });
        }
        if (isThere.current) return;
        timer = setTimeout(() => setRetryTick((tick) => tick + 1), atOrLast(SYNC_RETRY_DELAYS_MS, failure));
      },
    );
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [userId, retryTick, sync]);

  return refusal;
}

function refusalOf(error: unknown): string | undefined {
  if (!(error instanceof ConvexError)) return undefined;
  return error.data?.code === "FORBIDDEN" && typeof error.data.message === "string" ? error.data.message : undefined;
}

/** Notes once which build and system the person works with. */
function useClientNote(userId: string | undefined): void {
  const noteClient = useMutation(backend.users.noteClient);
  const isNoted = useRef(false);
  useEffect(() => {
    if (!userId || isNoted.current) return;
    isNoted.current = true;
    const { platform: os, osVersion, arch } = api.app;
    api.app
      .getVersion()
      .then((appVersion) => noteClient({ platform: "desktop", appVersion, os, osVersion, arch }))
      .catch((error) => {
        isNoted.current = false;
        reportError("client-note", error, undefined, { message: true });
      });
  }, [userId, noteClient]);
}
