/** In which group of the people page a party of the matter stands: clients, co-counsel, opposing or others. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { sideOf } from "../../../shared/matters/party-sides";

type MatterParty = FunctionReturnType<typeof backend.matterParties.list>[number];
/** One whose record came along; the others are shown nowhere. */
export type PartyOnMatter = MatterParty & { party: NonNullable<MatterParty["party"]> };

export function groupParties(parties: readonly MatterParty[]) {
  const shown = parties.filter((row): row is PartyOnMatter => Boolean(row.party));
  return {
    clients: shown.filter(({ role }) => role === "client"),
    coCounsel: shown.filter(({ role }) => role === "co_counsel"),
    opposing: shown.filter(({ role }) => sideOf(role) === "opposing"),
    others: shown.filter(({ role }) => sideOf(role) === "neutral"),
  };
}
