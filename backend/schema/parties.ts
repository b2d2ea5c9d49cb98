/** The tables of the firm's directory: persons, organisations and their web sites. */
import { defineTable } from "convex/server";
import { v } from "convex/values";
import { maybeFlag, maybeNumber, maybeText, oneOf, partyRole, texts } from "./fields";

const organizationId = v.id("organizations");
const matterId = v.id("projects");
const partyId = v.id("parties");
const matterNamed = v.object({ matterId, matterName: v.string() });

export const entityType = oneOf("individual", "corporation", "government", "other");
export const clientStatus = oneOf("active", "prospect", "inactive");
export const contactMethod = oneOf("email", "phone", "text");
export const partyPhone = v.object({
  kind: oneOf("cell", "home", "work", "other"),
  number: v.string(),
  extension: maybeText,
  preferred: maybeFlag,
  notes: maybeText,
});
const partyAddress = v.object({
  kind: oneOf("home", "work", "mailing", "other"),
  value: v.string(),
  preferred: maybeFlag,
  notes: maybeText,
});
const partyWebsite = v.object({ url: v.string(), keepUpdated: maybeFlag });

/** What the firm enters about a party and may change, besides its name. */
export const partyFacts = {
  entityType: v.optional(entityType),
  clientStatus: v.optional(clientStatus),
  employer: maybeText,
  aliases: v.optional(texts),
  dateOfBirth: maybeText,
  legalName: maybeText,
  legalForm: maybeText,
  stateOfOrganization: maybeText,
  primaryContact: maybeText,
  email: maybeText,
  knowledgeNote: maybeText,
  notes: maybeText,
  phones: v.optional(v.array(partyPhone)),
  addresses: v.optional(v.array(partyAddress)),
  websites: v.optional(v.array(partyWebsite)),
};

/** What a look through the directory finds. */
export const hygieneFindings = {
  counts: v.object({
    duplicates: v.number(),
    roleConflicts: v.number(),
    doubledLinks: v.number(),
    noEngagement: v.number(),
  }),
  duplicates: v.array(v.object({ key: v.string(), parties: v.array(v.object({ partyId, name: v.string() })) })),
  roleConflicts: v.array(
    v.object({
      partyId,
      name: v.string(),
      clientOn: v.array(matterNamed),
      adverseOn: v.array(v.object({ matterId, matterName: v.string(), role: partyRole })),
      /** The other record of the same person, when it is that one which stands against the firm. */
      adverseAs: v.optional(v.object({ partyId, name: v.string() })),
    }),
  ),
  doubledLinks: v.array(v.object({ matterId, matterName: v.string(), partyId, name: v.string(), rows: v.number() })),
  noEngagement: v.array(v.object({ partyId, name: v.string() })),
};

/** The firm's directory of persons and organisations. A client is a party with a client mark. */
export const parties = {
  parties: defineTable({
    organizationId,
    name: v.string(),
    ...partyFacts,
    preferredContactMethod: v.optional(contactMethod),
    relationshipAttorneyId: v.optional(v.id("users")),
    clientOfFirm: v.optional(v.object({ since: v.number(), byUserId: v.optional(v.id("users")), source: maybeText })),
    benchmark: maybeFlag,
    /** Stands, or stood, on a matter as client. By it lists find clients among the many others in one range. */
    isOnMatterAsClient: v.optional(v.literal(true)),
    archivedAt: maybeNumber,
    deletedAt: maybeNumber,
    deletedByUserId: v.optional(v.id("users")),
    mergedInto: v.optional(partyId),
    /** Where the firm was against them, who no longer stand there: conflict checks go on finding it. */
    formerlyAgainst: v.optional(v.array(v.object({ matterId, role: partyRole }))),
    /** Spellings that a correction replaced: nobody needs to read them as long as a check finds the party by them. */
    replacedNames: v.optional(texts),
    /** The version of the keys under which `partyNames` holds the party's names. */
    namesFiledAs: maybeNumber,
  })
    .index("by_org", ["organizationId", "name"])
    .index("by_org_client", ["organizationId", "isOnMatterAsClient", "clientStatus"])
    .index("by_names_filed", ["namesFiledAs", "organizationId"])
    .index("by_org_deleted", ["organizationId", "deletedAt"])
    .index("by_deletedAt", ["deletedAt"]),

  /** Long texts about somebody: lists read thousands of records without them. `withNotes` gives the whole record. */
  notesOnParties: defineTable({ partyId, notes: maybeText, knowledgeNote: maybeText }).index("by_party", ["partyId"]),

  /** Each name of each party, under every key by which a conflict check looks for it. */
  partyNames: defineTable({ organizationId, key: v.string(), partyId, name: v.string(), isOwn: v.boolean() })
    .index("by_key", ["organizationId", "key"])
    .index("by_party", ["partyId"]),

  /** Who stands on a matter. Rows from before they carried their firm get it by `firmOfPlaces`. */
  matterParties: defineTable({
    organizationId: v.optional(organizationId),
    matterId,
    partyId,
    role: partyRole,
    /** Where they came to the matter in another one. */
    roleSince: maybeNumber,
    designation: maybeText,
    matterNotes: maybeText,
  })
    .index("by_matter", ["matterId"])
    .index("by_party", ["partyId"])
    .index("by_org_role", ["organizationId", "role"]),

  partyDocuments: defineTable({ matterId, partyId, documentId: v.id("documents") })
    .index("by_matter_party", ["matterId", "partyId"])
    .index("by_document", ["documentId"]),

  partyHygieneReports: defineTable({ organizationId, computedAt: v.number(), ...hygieneFindings }).index("by_org", [
    "organizationId",
  ]),

  /** What was read on one web site of a party. */
  companySites: defineTable({
    organizationId,
    partyId,
    url: v.string(),
    comment: maybeText,
    state: oneOf("queued", "reading", "ready", "error"),
    runDone: v.number(),
    runTotal: v.number(),
    runChanged: v.number(),
    pageCount: v.number(),
    skippedPages: v.number(),
    startedAt: maybeNumber,
    lastCheckedAt: maybeNumber,
    lastChangedAt: maybeNumber,
    lastErrorAt: maybeNumber,
    lastError: maybeText,
    brief: v.optional(
      v.object({
        text: v.string(),
        shared: v.boolean(),
        sites: texts,
        pageCount: v.number(),
        createdAt: v.number(),
        edited: v.boolean(),
        /** In the site's own words, because no model was there. */
        isQuoted: maybeFlag,
      }),
    ),
    held: v.optional(v.object({ text: v.string(), heldReason: maybeText, changeNote: maybeText })),
  }).index("by_party", ["partyId"]),
};
