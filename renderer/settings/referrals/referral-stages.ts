/** How the stages of a referral are named, and which count as in progress or as paying. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";

export type MyReferrals = FunctionReturnType<typeof backend.referrals.mine>;
export type ReferralItem = MyReferrals["items"][number];

const STAGE_LABEL: Partial<Record<string, string>> = {
  with_tolvo: "With Tolvo",
  known: "Already known",
  lead: "Lead",
  demo: "Demo done",
  sent: "Trial sent",
  trial: "Trial active",
  paying: "Paying",
  closed: "Closed",
};

export const stageLabel = (stage: string): string => STAGE_LABEL[stage] ?? stage;

/** A stage that this version does not know yet is one on the way. */
export const totalsOf = (items: readonly { stage: string }[]) => ({
  referred: items.length,
  inProgress: items.filter(({ stage }) => !["paying", "known", "closed"].includes(stage)).length,
  paying: items.filter(({ stage }) => stage === "paying").length,
});

export const helperOf = ({ stage, closerName }: ReferralItem): string =>
  stage === "known" ? "Already working with Tolvo" : closerName || "Being assigned";

export function earnerOf({ stage, payTo, creditedFirm }: ReferralItem, firmName: string): string {
  if (stage === "known") return "—";
  if (payTo === "none") return "No fee";
  return payTo === "firm" ? `${creditedFirm ?? firmName} credit` : "You";
}
