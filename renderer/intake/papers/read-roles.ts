/** What somebody can be in the papers of a new client, and what that makes them on the matter. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { Doc } from "../../../backend/_generated/dataModel";

export type ClientRead = FunctionReturnType<typeof backend.intake.clientRead.get>;
export type NamesProposal = NonNullable<NonNullable<ClientRead["names"]>["proposal"]>;
export type DetailsProposal = NonNullable<NonNullable<ClientRead["details"]>["proposal"]>;
export type ReadParty = NamesProposal["parties"][number];
export type ReadSource = ReadParty["source"];
export type ReadRole = ReadParty["role"];
export type PartyRole = Doc<"matterParties">["role"];

type RoleFacts = {
  label: string;
  /** Where they stand among those who may be the client; without it they can't be. */
  rank?: number;
  /** Their name goes through the conflict check before anything more is read. */
  isChecked?: true;
  role: PartyRole;
  designation?: string;
};

const READ_ROLES: Record<ReadRole, RoleFacts> = {
  client: { label: "Client", rank: 1, role: "client" },
  adverse: { label: "Other side", rank: 2, isChecked: true, role: "opposing_party" },
  opposing_counsel: { label: "Their counsel", isChecked: true, role: "opposing_counsel" },
  client_counsel: { label: "Client's lawyer", role: "other", designation: "Client's lawyer" },
  insurer: { label: "Insurer", rank: 3, isChecked: true, role: "other", designation: "Insurer" },
  adjuster: { label: "Adjuster", role: "other", designation: "Adjuster" },
  witness: { label: "Witness", role: "witness" },
  other: { label: "Named", rank: 1, role: "other" },
};

/** A newer backend may know roles that this window doesn't. */
export const readRole = (role: string): RoleFacts =>
  role in READ_ROLES ? READ_ROLES[role as ReadRole] : { label: "Named", rank: 3, role: "other" };

export const PARTS: readonly Part[] = [
  { label: "Opposing party", role: "opposing_party", designation: "" },
  { label: "Their counsel", role: "opposing_counsel", designation: "" },
  { label: "Insurer", role: "other", designation: "Insurer" },
  { label: "Adjuster", role: "other", designation: "Adjuster" },
  { label: "Client’s lawyer", role: "other", designation: "Client's lawyer" },
  { label: "Witness", role: "witness", designation: "" },
  { label: "Other", role: "other", designation: "" },
];

export const partOf = ({ role, designation }: NamedPerson) =>
  PARTS.findIndex((part) => part.role === role && part.designation === designation);

export type Part = { label: string; role: PartyRole; designation: string };

export type NamedPerson = { name: string; role: PartyRole; designation: string; source?: ReadSource };
