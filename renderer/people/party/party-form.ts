/** A party's record as a form that edits it, and what the form sends back. */
import type { FunctionArgs } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { formatPhone, normalizePhone } from "../../kit";
import type { PartyRecord } from "../directory";
import type { EntityType } from "../party-roles";
import { withAddedMeanwhile } from "./added-meanwhile";

export type PhoneRow = PartyRecord["phones"][number];
export type AddressRow = PartyRecord["addresses"][number];
export type EditForm = {
  name: string;
  /** One a line: names of companies hold commas. */
  aliases: string;
  entityType: EntityType;
  email: string;
  phones: PhoneRow[];
  addresses: AddressRow[];
  dateOfBirth: string;
  employer: string;
  preferredContactMethod: "" | "email" | "phone" | "text";
  notes: string;
};

export const formFromParty = (party: PartyRecord): EditForm => ({
  name: party.name,
  aliases: party.aliases.join("\n"),
  entityType: party.entityType ?? "individual",
  email: party.email ?? "",
  phones: party.phones.map((phone) => ({ ...phone, number: formatPhone(phone.number) })),
  addresses: party.addresses,
  dateOfBirth: party.dateOfBirth ?? "",
  employer: party.employer ?? "",
  preferredContactMethod: party.preferredContactMethod ?? "",
  notes: party.notes ?? "",
});

/** Two forms are the same when their keys are. */
export const formKey = (form: EditForm): string => JSON.stringify(Object.values(form));

export const hasDetails = (form: EditForm): boolean =>
  [form.aliases, form.dateOfBirth, form.employer, form.preferredContactMethod, form.notes].some(Boolean);

type UpdateArgs = Omit<FunctionArgs<typeof backend.parties.update>, "partyId">;

/** What was changed. The rest may be newer on the record than in the form, and a changed list may have grown there. */
export function saveRequest(form: EditForm, taken: EditForm, stored = taken): UpdateArgs {
  const [edited, before, now] = [toArgs(form), toArgs(taken), toArgs(stored)];
  const isChanged = ([field, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(before[field as keyof typeof before]);
  const changed: UpdateArgs = Object.fromEntries(Object.entries(edited).filter(isChanged));
  const { aliases, phones, addresses } = changed;
  if (aliases) changed.aliases = withAddedMeanwhile(aliases, before.aliases, now.aliases, (alias) => alias);
  if (phones) changed.phones = withAddedMeanwhile(phones, before.phones, now.phones, ({ number }) => number);
  if (addresses)
    changed.addresses = withAddedMeanwhile(addresses, before.addresses, now.addresses, ({ value }) => value);
  if (changed.notes !== undefined) changed.seenTexts = { notes: before.notes };
  return changed;
}

export const filledPhones = (rows: readonly PhoneRow[]): PhoneRow[] =>
  rows
    .map((phone) => ({
      ...phone,
      number: normalizePhone(phone.number),
      extension: phone.extension?.trim() || undefined,
      notes: phone.notes?.trim() || undefined,
    }))
    .filter(({ number }) => number !== "");

export const filledAddresses = (rows: readonly AddressRow[]): AddressRow[] =>
  rows
    .map((address) => ({ ...address, value: address.value.trim(), notes: address.notes?.trim() || undefined }))
    .filter(({ value }) => value !== "");

/** An empty text takes the field off the record. */
const toArgs = (form: EditForm) => ({
  name: form.name.trim(),
  aliases: form.aliases
    .split(/\r?\n/)
    .map((alias) => alias.trim())
    .filter(Boolean),
  entityType: form.entityType,
  email: form.email.trim(),
  phones: filledPhones(form.phones),
  addresses: filledAddresses(form.addresses),
  dateOfBirth: form.dateOfBirth.trim(),
  employer: form.employer.trim(),
  preferredContactMethod: form.preferredContactMethod,
  notes: form.notes.trim(),
});

/** One is preferred at a time; it loses the star only to another. */
export const star = <Row extends { preferred?: boolean }>(rows: readonly Row[], place: number): Row[] =>
  rows.map((row, index) => ({ ...row, preferred: index === place }));
