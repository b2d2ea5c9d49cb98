/** What is typed of a new client, and what is sent of it. */
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { Doc, Id } from "../../../backend/_generated/dataModel";
import { normalizePhone } from "../../kit";
import type { ConflictHit } from "../../people/conflicts/name-conflict-rules";

type Create = typeof backend.clients.createWithOptionalMatter;
export type FirmMember = FunctionReturnType<typeof backend.organizationMembers.list>[number];
export type MatterTypeId = NonNullable<Doc<"projects">["matterType"]>;

export type ClientForm = {
  isOrganization: boolean;
  name: string;
  primaryContact: string;
  email: string;
  phone: string;
  leadId: Id<"users"> | "";
  status: "prospect" | "active";
  opensMatter: boolean;
  matterName: string;
  matterType: MatterTypeId;
};

export const EMPTY_CLIENT: ClientForm = {
  isOrganization: false,
  name: "",
  primaryContact: "",
  email: "",
  phone: "",
  leadId: "",
  status: "prospect",
  opensMatter: false,
  matterName: "",
  matterType: "other",
};

export const changeClient = (form: ClientForm, changed: Partial<ClientForm>): ClientForm => ({
  ...form,
  ...changed,
  // Whoever has a matter is no prospect any more.
  ...(changed.opensMatter && { status: "active" as const }),
});

export const isComplete = ({ name, opensMatter, matterName }: ClientForm): boolean =>
  name.trim() !== "" && (!opensMatter || matterName.trim() !== "");

export const isBegun = ({ name, primaryContact, email, phone, matterName }: ClientForm): boolean =>
  [name, primaryContact, email, phone, matterName].some((text) => text.trim() !== "");

/** Fields that are hidden keep what was typed into them, but aren't sent. */
export function toClientArgs(form: ClientForm): Omit<FunctionArgs<Create>, "organizationId"> {
  const email = form.email.trim();
  const phone = normalizePhone(form.phone);
  const primaryContact = form.isOrganization && form.primaryContact.trim();
  return {
    name: form.name.trim(),
    entityType: form.isOrganization ? "corporation" : "individual",
    ...(primaryContact && { primaryContact }),
    ...(email && { email }),
    ...(phone && { phone }),
    ...(form.leadId && { relationshipAttorneyId: form.leadId }),
    clientStatus: form.status,
    openMatter: form.opensMatter,
    ...(form.opensMatter && { matterName: form.matterName.trim(), matterType: form.matterType }),
  };
}

/** "This is the same client" says nothing about other people of that name, nor about where the client is opposed. */
export const hitsBesides = (hits: readonly ConflictHit[], partyId: string): ConflictHit[] =>
  hits.filter((hit) => hit.matchedPartyId !== partyId || hit.matchedRole !== "client");

/** Those who left can't take a client on. */
export const mayLead = ({ status }: FirmMember): boolean => status !== "suspended";

/** People whose name can be put beside a client. */
export const leadOptions = (members: readonly FirmMember[], none: string) => [
  { value: "", label: none },
  ...members.filter(mayLead).map(({ userId, name, email }) => ({ value: userId, label: name || email })),
];
