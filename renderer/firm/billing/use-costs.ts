import { useAction } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { useFetched } from "./use-fetched";

/** What the firm's AI work cost from one moment to another, by client and by matter; both come together. */
export function useCosts(organizationId: Id<"organizations">, sinceMs: number, untilMs: number) {
  const firmClientCosts = useAction(backend.spendLimits.firmClientCosts);
  const firmMatterCosts = useAction(backend.spendLimits.firmMatterCosts);
  const span = { organizationId, sinceMs, untilMs };
  const { answer, hasFailed } = useFetched(
    Object.values(span).join(" "),
    () => Promise.all([firmClientCosts(span), firmMatterCosts(span)]),
    { area: "client-costs", ids: { organizationId } },
  );
  const [clients, matters] = answer ?? [];
  return { clients, matters, hasFailed };
}
