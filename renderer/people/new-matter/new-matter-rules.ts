/**
 * What the form that opens a matter takes and sends: its limits, when health records are assumed, and who joins the
 * team in which role.
 */
import type { FunctionArgs } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { Say } from "../../../shared/edition-words";
import { type Edition, showsForum } from "../../../shared/editions";
import { STATES } from "../../../shared/legal/courts/forum-rows";
import { stateCodeFor } from "../../../shared/legal/courts/forums";
import type { SearchSelectOption } from "../../kit";
import type { OtherRole } from "../team-roles";

export const NAME_MAX = 120;
/** Whoever works in another firm, or signs in here next, has other matters. */
export const lastJurisdictionKey = (organizationId: string) => `tolvo.lastJurisdiction.${organizationId}`;

type CreateArgs = FunctionArgs<typeof backend.projects.create>;
export type MatterForm = {
  name: string;
  firmRole: "counsel" | "observer";
  matterType: NonNullable<CreateArgs["matterType"]> | "";
  jurisdiction: string;
  phi: "none" | "phi";
  /** Once somebody has said it, the type of matter no longer does. */
  isPhiSaid: boolean;
  courtSystem: "none" | NonNullable<CreateArgs["courtSystem"]>;
  court: string;
  /** One name a line. */
  opposing: string;
  notes: string;
  businessUnit: string;
  isTest: boolean;
};

/** What follows from a choice: another forum has other courts, and an injury has health records. */
export function changeForm(form: MatterForm, change: Partial<MatterForm>, edition: Edition): MatterForm {
  const next = { ...form, ...change };
  const movesForum = next.jurisdiction !== form.jurisdiction || next.courtSystem !== form.courtSystem;
  if (movesForum && change.court === undefined) next.court = "";
  if (change.matterType !== undefined && edition === "firm" && !next.isPhiSaid) {
    next.phi = change.matterType === "pi" ? "phi" : "none";
  }
  return next;
}

/** Whoever leaves then is warned: something was typed, and would be lost. */
export const isBegun = ({ name, opposing, notes, businessUnit }: MatterForm): boolean =>
  [name, opposing, notes, businessUnit].some((text) => text.trim() !== "");

export const namesIn = (text: string): string[] =>
  text
    .split(/\r?\n/)
    .map((name) => name.trim())
    .filter(Boolean);

/** What is sent to open the matter; whatever was left empty stays out. */
export function toCreateArgs(form: MatterForm, edition: Edition, isStaff: boolean) {
  const hasForum = showsForum(edition, form.matterType || undefined);
  const opposing = namesIn(form.opposing);
  return {
    name: form.name.trim(),
    matterType: form.matterType || undefined,
    phiStatus: form.phi,
    jurisdiction: form.jurisdiction.trim() || undefined,
    courtSystem: hasForum && form.courtSystem !== "none" ? form.courtSystem : undefined,
    court: (hasForum && form.court) || undefined,
    businessUnit: (edition === "in_house" && form.businessUnit.trim()) || undefined,
    description: form.notes.trim() || undefined,
    opposingPartyNames: opposing.length > 0 ? opposing : undefined,
    synthetic: isStaff && form.isTest ? (true as const) : undefined,
    firmRole: edition === "firm" && form.firmRole === "observer" ? ("observer" as const) : undefined,
  };
}

/** The states; a stored text that names none of them stands first, so that the field can show it. */
export function jurisdictionOptions(
  jurisdiction: string,
  firmDefault: string | undefined,
  say: Say,
  ofLastMatter?: string,
): SearchSelectOption[] {
  const [usual, last] = [stateCodeFor(firmDefault), stateCodeFor(ofLastMatter)];
  const states = STATES.map(({ code, name }) => ({
    id: code,
    label: name,
    ...(code === last && { tag: "Last matter" }),
    ...(code === usual && { tag: say("Firm default") }),
  }));
  const isUnknown = jurisdiction.trim() !== "" && !stateCodeFor(jurisdiction);
  return isUnknown ? [{ id: jurisdiction, label: jurisdiction }, ...states] : states;
}

/** Whoever opens the matter and hands over the lead stays on it. */
export const roleOnTeam = (chosen: OtherRole | "" | undefined, isSelf: boolean): OtherRole | "" =>
  chosen || (isSelf ? "second_chair" : "");

/** What somebody is on a matter at first, by their seat in the firm. */
export const usualRole = ({ seatType }: { seatType?: string }): OtherRole =>
  seatType === "paralegal" ? "paralegal" : "second_chair";

/** What has to be sent so that the matter's team is as chosen, given what this dialog stored before. */
export function teamChanges<UserId extends string>(
  chosen: { lead: UserId | undefined; others: ReadonlyMap<UserId, OtherRole | ""> },
  stored: { lead: UserId | undefined; assigned: ReadonlySet<UserId> },
) {
  const others = [...chosen.others].flatMap(([userId, role]) =>
    role && userId !== chosen.lead ? [{ userId, role }] : [],
  );
  const stays = new Set([chosen.lead, ...others.map(({ userId }) => userId)]);
  return {
    lead: chosen.lead === stored.lead ? undefined : chosen.lead,
    others,
    off: [...stored.assigned].filter((userId) => !stays.has(userId)),
  };
}
