/** The tables of users, firms, offices, invitations, support access and referrals. */
import { defineTable } from "convex/server";
import { v } from "convex/values";
import {
  barAdmission,
  firmRole,
  maybeFlag,
  maybeNumber,
  maybeText,
  oneOf,
  platform,
  postalAddress,
  texts,
  workPlace,
} from "./fields";

const organizationId = v.id("organizations");
const userId = v.id("users");

export const seatType = oneOf("attorney", "paralegal", "view_only");

export const clientInfo = {
  platform,
  appVersion: v.string(),
  os: oneOf("darwin", "win32", "linux"),
  osVersion: v.string(),
  arch: v.string(),
};

/** What people say about themselves. */
export const ownProfile = {
  firstName: maybeText,
  lastName: maybeText,
  /** The name as the person signs. */
  displayName: maybeText,
  preferredName: maybeText,
  title: maybeText,
  phone: maybeText,
  extension: maybeText,
  website: maybeText,
  address: maybeText,
  mailingAddress: v.optional(postalAddress),
  barAdmissions: v.optional(v.array(barAdmission)),
};

/** What a signature block tells besides the signer's name. */
export const signatureFacts = {
  nameAsSigned: maybeText,
  barState: maybeText,
  barNumber: maybeText,
  email: maybeText,
  line1: maybeText,
  line2: maybeText,
  city: maybeText,
  postalCode: maybeText,
  phone: maybeText,
  fax: maybeText,
};

export const contactCard = v.object({
  name: v.string(),
  mobile: v.string(),
  title: maybeText,
  company: maybeText,
  office: maybeText,
  web: maybeText,
});

/** Where an office is, and its telephone. */
export const officeContact = {
  line1: maybeText,
  line2: maybeText,
  city: maybeText,
  state: maybeText,
  postalCode: maybeText,
  phone: maybeText,
};

/** What was read from the Word file of a letterhead. */
export const letterheadFile = {
  organizationId,
  fileName: v.string(),
  sizeBytes: v.number(),
  storageKey: v.string(),
  contentHash: v.string(),
  exemplarBodyText: v.string(),
  detectedTokens: v.array(v.object({ raw: v.string(), key: maybeText, locations: texts })),
  validationWarnings: texts,
};

/** What somebody tells about the firm and the person they refer. */
export const referral = {
  firmName: v.string(),
  contactName: v.string(),
  contactEmail: v.string(),
  contactRole: maybeText,
  contactPhone: maybeText,
  location: maybeText,
  firmSize: maybeText,
  howKnown: maybeText,
  introLine: maybeText,
  consent: v.boolean(),
  introRequested: v.boolean(),
};

/** Persons, the firms they belong to, and what they agreed to. */
export const people = {
  users: defineTable({
    /** The `sub` of the access token. */
    subject: v.string(),
    email: v.string(),
    /** As the latest token of this very address says it. What is meant for an address is open only to those who have proven it theirs. */
    isEmailVerified: maybeFlag,
    /** What stands behind the "@", unless anybody can have an address there. */
    mailDomain: maybeText,
    name: maybeText,
    ...ownProfile,
    serviceEmail: maybeText,
    picture: maybeText,
    pictureKey: maybeText,
    /** The role in the service, never in a firm. */
    role: oneOf("user", "staff", "admin"),
    accountStatus: oneOf("active", "disabled"),
    onboardingCompletedAt: maybeNumber,
    activeOrganizationId: v.optional(organizationId),
    reminderPrefs: v.optional(v.object({ deadlineDigest: maybeFlag })),
    betaOptIn: maybeFlag,
    avTranscriptNoticeAckAt: maybeNumber,
    voiceOff: maybeFlag,
    voiceBlockedMessage: maybeText,
  })
    .index("by_subject", ["subject"])
    .index("by_email", ["email"])
    .index("by_mail_domain", ["mailDomain"]),

  /** Apart from `users`: these change at every beat, and a person's own record is watched by every screen. */
  userStates: defineTable({
    userId,
    workPlace: v.optional(workPlace),
    workPlaceAt: maybeNumber,
    /** The chat whose turn was started from there last. */
    workPlaceChatId: v.optional(v.id("chats")),
    /** When the firm's admins last heard that the account works in two places at once. */
    twoPlacesToldAt: maybeNumber,
    pulse: v.optional(v.object({ lastAskedAt: maybeNumber, never: maybeFlag, turnsSinceAsk: v.number() })),
    seenNotices: v.optional(texts),
    /** How many letters they have had sent to others since that moment. */
    letters: v.optional(v.object({ since: v.number(), count: v.number() })),
    client: v.optional(v.object({ ...clientInfo, at: v.number() })),
  }).index("by_user", ["userId"]),

  organizations: defineTable({
    name: v.string(),
    isPersonal: v.boolean(),
    ownerUserId: v.optional(userId),
    slug: v.string(),
    edition: oneOf("firm", "in_house"),
    companyPartyId: v.optional(v.id("parties")),
    website: maybeText,
    email: maybeText,
    fax: maybeText,
    primaryState: maybeText,
    defaultJurisdiction: maybeText,
    timeZone: maybeText,
    practiceAreas: v.optional(texts),
    billingAnchorDay: maybeNumber,
    courtFont: maybeText,
    webSearchEnabled: maybeFlag,
    setupSkipped: v.optional(texts),
    ocrPagesPerMonth: maybeNumber,
  })
    .index("by_owner", ["ownerUserId"])
    .index("by_personal", ["isPersonal"])
    .index("by_slug", ["slug"]),

  organizationMembers: defineTable({
    organizationId,
    userId,
    role: firmRole,
    status: oneOf("active", "suspended"),
    seatType: v.optional(seatType),
    /** From where they sign; without one, or when it is gone, from the firm's primary office. */
    officeId: v.optional(v.id("firmLocations")),
    aiOverageCapCents: v.optional(v.union(v.number(), v.null())),
    /** Whether a colleague had the person's name before them. */
    hasNamesake: v.optional(v.literal(true)),
  })
    .index("by_org", ["organizationId"])
    .index("by_user", ["userId"])
    .index("by_org_user", ["organizationId", "userId"]),

  teamInvites: defineTable({
    organizationId,
    email: v.string(),
    role: oneOf("member", "admin"),
    inviterUserId: userId,
    status: oneOf("pending", "accepted", "revoked"),
    expiresAt: v.number(),
  })
    .index("by_org", ["organizationId"])
    .index("by_email_status", ["email", "status"]),

  joinRequests: defineTable({ organizationId, userId, status: oneOf("open", "approved", "declined") })
    .index("by_org_status", ["organizationId", "status"])
    .index("by_user_status", ["userId", "status"]),

  firmLocations: defineTable({
    organizationId,
    label: v.string(),
    ...officeContact,
    isPrimary: v.boolean(),
    position: v.number(),
  }).index("by_org", ["organizationId", "position"]),

  supportGrants: defineTable({
    organizationId,
    staffUserId: userId,
    initiatedBy: oneOf("staff", "firm"),
    reason: v.string(),
    status: oneOf("pending", "active", "declined", "ended"),
    /** For how long the firm opens itself; they count from its consent. */
    days: maybeNumber,
    expiresAt: maybeNumber,
    /** Absent or empty: the whole firm. */
    matterIds: v.optional(v.array(v.id("projects"))),
  })
    .index("by_org", ["organizationId"])
    .index("by_staff_status", ["staffUserId", "status"]),

  letterheads: defineTable({
    ...letterheadFile,
    previewKey: maybeText,
    previewFailed: maybeFlag,
    /** A line of an address that it still shows, though no office has it any more. */
    oldAddress: maybeText,
    updatedAt: v.number(),
    enabled: v.boolean(),
  })
    .index("by_org", ["organizationId"])
    .index("by_storage_key", ["storageKey"]),

  firmSkills: defineTable({
    organizationId,
    name: v.string(),
    skillMdText: v.string(),
    enabled: v.boolean(),
  }).index("by_org", ["organizationId"]),

  signerProposals: defineTable({
    organizationId,
    userId,
    state: oneOf("waiting", "resolved"),
    blockLines: texts,
    signerName: v.string(),
    ...signatureFacts,
    /** The state of the address; `state` is the proposal's own. */
    addressState: maybeText,
  }).index("by_user_org_state", ["userId", "organizationId", "state"]),

  legalDocuments: defineTable({
    docId: v.string(),
    version: v.string(),
    path: v.string(),
    title: v.string(),
    current: v.boolean(),
    graceUntil: maybeText,
  }).index("by_current", ["current"]),

  legalAcceptances: defineTable({
    userId,
    docId: v.string(),
    version: v.string(),
    platform: v.string(),
    surface: v.string(),
    userAgent: maybeText,
  }).index("by_user", ["userId"]),

  clientPolicies: defineTable({
    minVersion: v.string(),
    softMinVersion: maybeText,
    blockAt: maybeNumber,
    message: maybeText,
  }),

  platformSettings: defineTable({
    promptEnhancer: v.boolean(),
    webSearchKilled: v.boolean(),
    webCeilings: v.object({ queries: v.number(), pages: v.number() }),
    voice: v.boolean(),
    referralsOpen: v.boolean(),
    referralsSoon: v.boolean(),
    referralsNoFee: v.boolean(),
  }),

  referralAccounts: defineTable({
    userId,
    interested: v.boolean(),
    acceptedTermsVersion: maybeText,
    payoutMode: oneOf("cash", "firm_credit"),
    /** The firm for which credit was agreed. */
    creditTo: v.optional(organizationId),
    card: v.optional(contactCard),
    vcardKey: maybeText,
    linkMailedAt: maybeNumber,
  }).index("by_user", ["userId"]),

  referrals: defineTable({
    userId,
    ...referral,
    stage: oneOf("with_tolvo", "known", "lead", "demo", "sent", "trial", "paying", "closed"),
    closerName: maybeText,
    payTo: oneOf("none", "firm", "user"),
    /** The firm that gets the credit. */
    creditTo: v.optional(organizationId),
  }).index("by_user", ["userId"]),

  referralTerms: defineTable({
    title: v.string(),
    version: v.string(),
    text: v.string(),
    current: v.boolean(),
  }).index("by_current", ["current"]),
};
