/** The tables of matters: their teams, people, dates, tasks, fees and conflict checks. */
import { defineTable } from "convex/server";
import { v } from "convex/values";
import {
  courtSystem,
  eventType,
  matterStatus,
  matterType,
  maybeFlag,
  maybeNumber,
  maybeText,
  oneOf,
  partyRole,
  teamRole,
  texts,
} from "./fields";

const organizationId = v.id("organizations");
const matterId = v.id("projects");
const userId = v.id("users");
const partyId = v.id("parties");

/** Which folder of somebody's computer a matter was made from. */
export const importSource = v.object({
  kind: v.literal("folder"),
  fingerprint: v.string(),
  anchors: texts,
  rootName: v.string(),
});

export const formRow = v.object({ text: v.string(), bold: maybeFlag, indentIn: maybeNumber });
export const filingForm = v.object({
  captionLeft: v.array(formRow),
  captionRight: v.array(formRow),
  footerTitle: maybeFlag,
  signatureLines: texts,
  signatureIndentIn: maybeNumber,
  certificateText: maybeText,
});

const conflictHit = v.object({
  matchedPartyId: partyId,
  matchedPartyName: v.string(),
  /** The name exactly as it was asked for: callers match their own list by it. */
  matchedQueryName: v.string(),
  matchType: oneOf("exact", "alias", "fuzzy"),
  score: v.number(),
  matchedRole: partyRole,
  /** Absent for a client of the firm who stands on no matter. */
  matchedMatterId: v.optional(matterId),
  /** Looked for because the matter's own name has them on the other side. */
  isOpponent: v.optional(v.literal(true)),
  /** Stood there once, and was taken off since. */
  isFormer: v.optional(v.literal(true)),
  /** A client who was deleted, and can still come back. */
  isDeleted: v.optional(v.literal(true)),
  /** So many people of such names, this one first, were too many to look at: each may be anybody, also an opponent. */
  notCompared: v.optional(v.number()),
});
export const conflictStatus = oneOf("pending", "escalated", "cleared", "waived", "declined");

export const linkType = oneOf("same_incident", "related_litigation", "appeal_of", "consolidated_with");

/** What its people enter about a matter and may change, besides its name and kind. */
export const matterFacts = {
  firmRole: v.optional(oneOf("counsel", "observer")),
  /** Absent: nobody has said yet, so the matter is treated as holding health information. */
  phiStatus: v.optional(oneOf("none", "phi")),
  courtSystem: v.optional(courtSystem),
  court: maybeText,
  jurisdiction: maybeText,
  caseNumber: maybeText,
  venue: maybeText,
  incidentDate: maybeText,
  solWaived: maybeFlag,
  businessUnit: maybeText,
  clientLibrary: v.optional(oneOf("on", "off")),
  description: maybeText,
  providedAuthorities: maybeText,
};

export const feeArrangement = {
  matterId,
  arrangementType: oneOf("contingency", "hourly", "flat_fee", "retainer", "hybrid", "pro_bono"),
  contingencyBps: maybeNumber,
  hourlyRateCents: maybeNumber,
  flatFeeCents: maybeNumber,
  retainerCents: maybeNumber,
  notes: maybeText,
};

const calendarEvent = {
  organizationId,
  matterId,
  title: v.string(),
  eventType,
  /** Wall-clock time written as UTC; midnight means the whole day. */
  startAt: v.number(),
  endAt: maybeNumber,
  source: oneOf("user_entered", "ai_generated"),
  description: maybeText,
  ruleReference: maybeText,
  caveat: maybeText,
  confirmedAt: maybeNumber,
  /** A deadline that was met, or was never needed. It stays on the matter's calendar and is overdue nowhere. */
  closed: v.optional(oneOf("done", "dismissed")),
  createdBy: v.optional(userId),
};

const clientChosen = v.optional(v.object({ byUserId: userId, at: v.number() }));

/** Matters, who works on them, and what binds them together. */
export const matters = {
  projects: defineTable({
    organizationId,
    name: v.string(),
    status: matterStatus,
    clientPartyId: v.optional(partyId),
    /** Who made this one the client, and when; absent for the client that the matter was opened for. */
    clientChosen,
    clientReference: maybeText,
    matterType: v.optional(matterType),
    ...matterFacts,
    webSearchEnabled: maybeFlag,
    setupConfirmedAt: maybeNumber,
    synthetic: v.optional(v.literal(true)),
    createdByUserId: userId,
    updatedAt: v.number(),
    lastActivityAt: maybeNumber,
    archivedAt: maybeNumber,
    deletedAt: maybeNumber,
    statusBeforeDelete: v.optional(matterStatus),
    deletedWithPartyId: v.optional(partyId),
    importSource: v.optional(importSource),
  })
    .index("by_org_status", ["organizationId", "status"])
    .index("by_org_activity", ["organizationId", "status", "lastActivityAt", "updatedAt"])
    .index("by_client", ["clientPartyId"])
    .index("by_fingerprint", ["organizationId", "importSource.fingerprint"])
    .index("by_deletedAt", ["deletedAt"])
    .index("by_status_updated", ["status", "updatedAt"]),

  /** What Today counts in a whole firm. Where a row or number is missing, nobody has counted yet, and Today reads. */
  openMatterCounts: defineTable({ organizationId, count: v.number(), drafts: maybeNumber }).index("by_org", [
    "organizationId",
  ]),
  /** Of a calendar day: `count` deadlines among so many dates. */
  deadlineDays: defineTable({ organizationId, day: v.number(), count: v.number(), dates: maybeNumber }).index(
    "by_org_day",
    ["organizationId", "day"],
  ),

  favorites: defineTable({ userId, kind: oneOf("matter", "client", "chat"), targetId: v.string() }).index(
    "by_user_kind_target",
    ["userId", "kind", "targetId"],
  ),

  /** The firm's own people on a matter. Rows from before they carried their firm get it by `firmOfPlaces`. */
  matterTeam: defineTable({ organizationId: v.optional(organizationId), matterId, userId, role: teamRole })
    .index("by_matter", ["matterId"])
    .index("by_org_role", ["organizationId", "role"])
    .index("by_user", ["userId"])
    .index("by_matter_user", ["matterId", "userId"]),

  projectMembers: defineTable({ matterId, userId, role: oneOf("viewer", "member", "admin") })
    .index("by_matter", ["matterId"])
    .index("by_user", ["userId"])
    .index("by_matter_user", ["matterId", "userId"]),

  projectInvites: defineTable({
    matterId,
    email: v.string(),
    role: oneOf("viewer", "member"),
    inviterUserId: userId,
    status: oneOf("pending", "accepted", "revoked"),
  })
    .index("by_matter_status", ["matterId", "status"])
    .index("by_email_status", ["email", "status"]),

  matterPresence: defineTable({
    matterId,
    userId,
    seenAt: v.number(),
    chatId: v.optional(v.id("chats")),
    typingInChatId: v.optional(v.id("chats")),
    typingAt: maybeNumber,
  })
    .index("by_matter", ["matterId"])
    .index("by_matter_user", ["matterId", "userId"]),

  matterAgentLocks: defineTable({ matterId, userId, at: v.number() }).index("by_matter_user", ["matterId", "userId"]),

  reclaimAcks: defineTable({ userId, matterId: v.string(), at: v.number() }).index("by_user_matter", [
    "userId",
    "matterId",
  ]),

  feeArrangements: defineTable(feeArrangement).index("by_matter", ["matterId"]),

  /** Those without a fee only say that a paper is closed to guests. */
  engagementLetters: defineTable({
    matterId,
    feeArrangementId: v.optional(v.id("feeArrangements")),
    status: oneOf("draft", "sent", "signed", "rejected", "superseded"),
    documentId: v.optional(v.id("documents")),
  }).index("by_matter", ["matterId"]),

  filingForms: defineTable({
    matterId,
    sourceTitle: v.string(),
    state: oneOf("pending", "confirmed", "declined", "stopped"),
    decidedAt: maybeNumber,
    proposedByUserId: userId,
    form: filingForm,
  }).index("by_matter_state", ["matterId", "state"]),

  setupConfirmations: defineTable({
    matterId,
    at: v.number(),
    byUserId: userId,
    undoneAt: maybeNumber,
    before: v.object({
      clientPartyId: v.optional(partyId),
      clientChosen,
      jurisdiction: maybeText,
      setupConfirmedAt: maybeNumber,
      team: v.array(v.object({ userId, role: teamRole })),
      parties: v.array(v.object({ partyId, role: partyRole, designation: maybeText, matterNotes: maybeText })),
    }),
  }).index("by_matter", ["matterId"]),

  conflictChecks: defineTable({
    organizationId,
    matterId: v.optional(matterId),
    queryPartyNames: texts,
    hits: v.array(conflictHit),
    status: conflictStatus,
    resolvedAt: maybeNumber,
    resolution: maybeText,
    byUserId: userId,
  })
    .index("by_org", ["organizationId"])
    .index("by_matter", ["matterId"]),

  matterAssociations: defineTable({
    fromMatterId: matterId,
    toMatterId: matterId,
    type: linkType,
    shareCorpus: v.boolean(),
    note: maybeText,
    conflictReviewed: v.boolean(),
  })
    .index("by_from", ["fromMatterId"])
    .index("by_to", ["toMatterId"]),

  matterPools: defineTable({
    organizationId,
    name: v.string(),
    memberIds: v.array(matterId),
    conflictReviewed: v.boolean(),
  }).index("by_org", ["organizationId"]),

  tasks: defineTable({
    organizationId: v.optional(organizationId),
    /** Absent: a personal task. */
    matterId: v.optional(matterId),
    createdBy: userId,
    assigneeId: v.optional(userId),
    title: v.string(),
    description: maybeText,
    kind: v.union(v.literal("todo"), eventType),
    status: oneOf("open", "in_progress", "done", "dismissed"),
    priority: oneOf("high", "normal"),
    dueAt: maybeNumber,
    ruleReference: maybeText,
    sourceRef: v.optional(v.array(v.object({ type: v.string(), id: v.string() }))),
    sourceKey: maybeText,
  })
    .index("by_matter_status", ["matterId", "status"])
    .index("by_creator", ["createdBy", "status"])
    .index("by_assignee", ["assigneeId", "status"]),

  matterCalendarEvents: defineTable(calendarEvent)
    .index("by_matter", ["matterId", "startAt"])
    .index("by_org", ["organizationId", "startAt"])
    .index("by_org_type", ["organizationId", "eventType"]),
  /** Kept for as long as the removal can be undone. */
  removedCalendarEvents: defineTable(calendarEvent).index("by_matter", ["matterId"]),
};
