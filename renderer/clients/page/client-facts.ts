/** How a client's page words its type, phone, address and lead attorney, and since when it is a client. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { formatPhone } from "../../kit/fields/phone";
import { displayHost } from "../../knowledge/websites/site-reading";
import { isClient } from "../../people/directory";

export type Client = NonNullable<FunctionReturnType<typeof backend.parties.get>>;
export type FirmMember = FunctionReturnType<typeof backend.organizationMembers.list>[number];

export const ENTITY_LABEL: Readonly<Record<string, string>> = {
  individual: "Individual",
  corporation: "Organization",
  government: "Government",
  other: "Other",
};

export const isOrganization = (client: Pick<Client, "entityType">): boolean =>
  (client.entityType ?? "individual") !== "individual";

type ContactFact = { label: "Email" | "Phone" | "Address"; value: string | undefined };

/** How the client is reached; without a value where nothing is on file. */
export function contactFacts({
  email,
  phones,
  addresses,
}: Pick<Client, "email" | "phones" | "addresses">): ContactFact[] {
  const phone = phones.find(({ preferred }) => preferred) ?? phones[0];
  const address = addresses.find(({ preferred }) => preferred) ?? addresses[0];
  const number = phone && formatPhone(phone.number);
  return [
    { label: "Email", value: email?.trim() || undefined },
    { label: "Phone", value: number && (phone.extension ? `${number} x${phone.extension}` : number) },
    { label: "Address", value: address?.value.trim() || undefined },
  ];
}

/** A member's name, or the address of somebody who gave none. */
export const memberName = (members: readonly FirmMember[] | undefined, userId: string | undefined) => {
  const member = userId ? members?.find((each) => each.userId === userId) : undefined;
  return member && (member.name || member.email);
};

/** Since when, through whom, and with whom the client is with the firm. Opponents have such a page, too. */
export function clientSince(client: Client, members: readonly FirmMember[] | undefined): string {
  if (!isClient(client)) return "not a client of the firm";
  const mark = client.clientOfFirm;
  const day = new Date(mark?.since ?? client._creationTime).toISOString().slice(0, 10);
  const marker = memberName(members, mark?.byUserId);
  const lead = memberName(members, client.relationshipAttorneyId);
  const isLeadAwaited = client.relationshipAttorneyId !== undefined && members === undefined;
  return [
    `${client.clientStatus === "prospect" ? "prospect" : "client"} since ${day}`,
    marker ? `added by ${marker}` : mark?.source === "migration" && "on record before Sept 2026",
    lead ? `lead ${lead}` : !isLeadAwaited && "no lead attorney assigned",
  ]
    .filter(Boolean)
    .join(" · ");
}

/** In place of that line on the page of an in-house department's company. */
export const companyLine = ({ employer, websites }: Client): string =>
  ["the company on every matter", employer, websites[0] && displayHost(websites[0].url)].filter(Boolean).join(" · ");

type FirstDocuments = { page: readonly { archivedAt?: number }[]; isDone: boolean };

export function documentsLabel(documents: FirstDocuments | undefined, isCompany: boolean): string {
  const label = isCompany ? "Company documents" : "Documents";
  const live = documents?.page.filter(({ archivedAt }) => archivedAt === undefined).length ?? 0;
  if (live === 0) return label;
  return `${label} · ${documents?.isDone ? live : "200+"}`;
}
