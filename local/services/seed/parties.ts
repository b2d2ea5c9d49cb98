/*
 * Holds the people and companies that the seeded firm deals with, as plain data under short keys.
 * The satisfies clause checks the entries against the row type of the parties table and still
 * keeps their literal keys, so a misspelt column fails to compile and PartyName stays an exact
 * union instead of widening to string. An employer is plain text and no link: the one in the
 * whitlock entry repeats the name in the lamont entry letter for letter, so whoever renames one
 * has to rename the other by hand to keep them in agreement.
 */
import type { Row } from "./insert";

/**
 * An entry can't give the three columns left out here: naming one is a type error. They don't
 * belong to a party on its own; clientOfFirm, for one, follows from the matters. A column that the
 * table comes to require has to be added to the entries, or this module stops compiling.
 */
type Party = Omit<Row<"parties">, "organizationId" | "relationshipAttorneyId" | "clientOfFirm">;

/** The example firm's directory. Clients are those that a matter names as one. */
export const parties = {
  hartwell: {
    name: "Hartwell Bakehouse LLC",
    entityType: "corporation",
    aliases: ["Hartwell Bakery"],
    legalForm: "limited liability company",
    stateOfOrganization: "District of Columbia",
    primaryContact: "Margaret Hartwell",
    email: "margaret@hartwellbakehouse.example",
    clientStatus: "active",
    phones: [{ kind: "work", number: "(202) 555-0148", preferred: true }],
    addresses: [{ kind: "work", value: "1418 Lamont Street NW, Washington, DC 20010", preferred: true }],
    notes: "Neighborhood bakery and café with eleven employees. Opens at seven; call before six or after three.",
  },
  reyes: {
    name: "Elena Reyes",
    email: "elena.reyes@mail.example",
    employer: "Howard Street Medical Center",
    clientStatus: "active",
    dateOfBirth: "1984-08-19",
    preferredContactMethod: "text",
    phones: [{ kind: "cell", number: "(202) 555-0172", preferred: true }],
    addresses: [{ kind: "home", value: "2013 13th Street NW, Apt 5, Washington, DC 20009", preferred: true }],
  },
  brightwater: {
    name: "Brightwater Analytics, Inc.",
    entityType: "corporation",
    legalForm: "corporation",
    stateOfOrganization: "Delaware",
    primaryContact: "Tom Brandt",
    email: "tbrandt@brightwater.example",
    clientStatus: "active",
    addresses: [{ kind: "work", value: "600 Massachusetts Avenue NW, Suite 310, Washington, DC 20001" }],
  },
  calloway: {
    name: "Calloway Farms, Inc.",
    entityType: "corporation",
    stateOfOrganization: "California",
    primaryContact: "June Calloway",
    email: "june@callowayfarms.example",
    clientStatus: "active",
  },
  northgate: {
    name: "Northgate Clinic, P.C.",
    entityType: "corporation",
    stateOfOrganization: "District of Columbia",
    primaryContact: "Dr. Samuel Hale",
    clientStatus: "active",
  },
  sofia: { name: "Sofia Lindqvist", email: "guest@firm.example", clientStatus: "active" },
  okonjo: { name: "Grace Okonjo", email: "grace.okonjo@mail.example", clientStatus: "inactive" },
  harborview: {
    name: "Harborview Tenants Association",
    entityType: "other",
    primaryContact: "Luis Ferrer",
    clientStatus: "prospect",
  },
  lamont: { name: "Lamont Street Holdings LLC", entityType: "corporation", stateOfOrganization: "Delaware" },
  corrigan: { name: "Thomas Corrigan", employer: "Corrigan & Vale PLLC", email: "tcorrigan@corriganvale.example" },
  whitlock: { name: "Dana Whitlock", employer: "Lamont Street Holdings LLC" },
  couriers: { name: "Capital Couriers, Inc.", entityType: "corporation", stateOfOrganization: "Virginia" },
  dale: { name: "Curtis Dale", employer: "Capital Couriers, Inc." },
  pike: { name: "Joanne Pike" },
  nwosu: { name: "Dr. Amara Nwosu", employer: "Howard Street Medical Center" },
  norvelle: { name: "Norvelle Group plc", entityType: "corporation" },
  meridian: { name: "Meridian Foods Corporation", entityType: "corporation", stateOfOrganization: "Illinois" },
  petty: { name: "Lorraine Petty", employer: "Meridian Foods Corporation" },
  erik: { name: "Erik Lindqvist" },
  calder: { name: "Ruth Calder", employer: "Northgate Clinic, P.C." },
  delmar: { name: "Delmar Staffing LLC", entityType: "corporation" },
} satisfies Record<string, Party>;

/**
 * A union of the keys above, such as "hartwell" or "couriers", so that code which takes a
 * PartyName can't ask for a party that is not in the directory.
 */
export type PartyName = keyof typeof parties;
