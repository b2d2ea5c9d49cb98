/** What the settings of a client hold, and what a save of them sends. */
import type { FunctionArgs } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { Client } from "./client-facts";

export type ClientForm = {
  entityType: NonNullable<Client["entityType"]>;
  clientStatus: NonNullable<Client["clientStatus"]>;
  leadId: string;
  contactMethod: NonNullable<Client["preferredContactMethod"]> | "";
};

export const formOf = (client: Client): ClientForm => ({
  entityType: client.entityType ?? "individual",
  clientStatus: client.clientStatus ?? "active",
  leadId: client.relationshipAttorneyId ?? "",
  contactMethod: client.preferredContactMethod ?? "",
});

/** The form with whatever a colleague has changed on the record since, and nobody has changed here. */
export function withNewer(client: Client, taken: ClientForm, form: ClientForm): ClientForm {
  const changed = Object.entries(form).filter(([field, value]) => value !== taken[field as keyof ClientForm]);
  return { ...formOf(client), ...Object.fromEntries(changed) };
}

export function clientChanges(client: Client, form: ClientForm): FunctionArgs<typeof backend.parties.update> {
  const { entityType, clientStatus, leadId, contactMethod } = form;
  return {
    partyId: client._id,
    entityType,
    clientStatus,
    relationshipAttorneyId: leadId ? (leadId as Id<"users">) : null,
    // A person can't have any.
    ...(entityType === "individual" && client.websites.length > 0 && { websites: [] }),
    // The empty text takes a stored method off the record; leaving it out would keep it.
    ...((contactMethod || client.preferredContactMethod) && { preferredContactMethod: contactMethod }),
  };
}

type CompanySettings = { primaryState: string; timeZone: string };

/** Nothing when all is as it was saved. */
export function companyChanges(saved: CompanySettings, form: CompanySettings): Partial<CompanySettings> | undefined {
  const changes = {
    ...(form.primaryState !== "" && form.primaryState !== saved.primaryState && { primaryState: form.primaryState }),
    ...(form.timeZone !== saved.timeZone && { timeZone: form.timeZone }),
  };
  return Object.keys(changes).length > 0 ? changes : undefined;
}
