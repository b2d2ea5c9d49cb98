/** Carries out what somebody decided about two files that look alike, and says so when that failed. */
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { errName, isUserFacingBackendError, reportCaught } from "../../kit";

type Resolve = FunctionArgs<typeof backend.intake.dedup.resolveDuplicate>;
export type Decision = Resolve["decision"];

/** The sentence of the backend's own, or ours. */
export function failureOf(area: string, error: unknown, ids: Record<string, string>, fallback: string): string {
  reportCaught(area, errName(error), ids);
  return isUserFacingBackendError(error) ? error.data.message : fallback;
}

/** Settles one pair of files that look alike; the pair goes when the backend's list no longer holds it. */
export function useDuplicate() {
  const resolve = useMutation(backend.intake.dedup.resolveDuplicate);
  const [busyId, setBusyId] = useState<Resolve["relationshipId"]>();
  const [error, setError] = useState<string>();
  const decide = async (relationshipId: Resolve["relationshipId"], decision: Decision) => {
    setBusyId(relationshipId);
    setError(undefined);
    try {
      await resolve({ relationshipId, decision });
    } catch (failure) {
      const fallback = "Couldn't resolve this duplicate — try again.";
      setError(failureOf("dedupe", failure, { relationshipId }, fallback));
    } finally {
      setBusyId(undefined);
    }
  };
  return { busyId, error, setError, decide };
}
