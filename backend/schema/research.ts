/** The tables of web searches, court opinions, what was read of new clients, the audit log and usage. */
import { defineTable } from "convex/server";
import { v } from "convex/values";
import { maybeFlag, maybeNumber, maybeText, oneOf, texts } from "./fields";

const organizationId = v.id("organizations");
const matterId = v.id("projects");
const userId = v.id("users");
const investigationId = v.id("investigations");

export const sourceId = oneOf("web", "records", "dockets");
const pageTier = oneOf("official", "news", "review_social_forum", "web");
export const cadence = oneOf("daily", "weekly", "monthly");

/** Money is counted in billionths of a dollar, so that sums of any length are exact. */
const usageCost = v.object({ category: v.string(), units: v.number(), ticks: v.number() });

const passStatus = oneOf("running", "ready", "error");
export const readRole = oneOf(
  "client",
  "adverse",
  "opposing_counsel",
  "client_counsel",
  "insurer",
  "adjuster",
  "witness",
  "other",
);
const readSource = v.object({ documentId: v.id("documents"), page: v.number(), quote: v.string() });
const readPerson = v.object({ name: v.string(), basis: v.optional(readSource) });

export const clientReadNames = v.object({
  status: passStatus,
  readCount: maybeNumber,
  proposal: v.optional(
    v.object({
      client: v.optional(readPerson),
      candidate: v.optional(readPerson),
      parties: v.array(
        v.object({
          name: v.string(),
          role: readRole,
          source: readSource,
          /** Where a caption puts them: who the client is tells the sides apart. */
          side: v.optional(oneOf("plaintiff", "defendant")),
        }),
      ),
    }),
  ),
});
export const clientReadDetails = v.object({
  status: v.union(passStatus, v.literal("deferred")),
  proposal: v.optional(
    v.object({
      fields: v.array(v.object({ key: v.string(), value: maybeText, source: v.optional(readSource) })),
      suggested: v.object({
        matterName: maybeText,
        matterType: maybeText,
        courtSystem: maybeText,
        description: maybeText,
        medicalRecords: maybeFlag,
      }),
      parties: v.array(
        v.object({
          name: v.string(),
          role: readRole,
          entityType: v.optional(oneOf("organization", "individual")),
          source: v.optional(readSource),
        }),
      ),
      client: v.optional(v.object({ name: v.string() })),
      multipleMatters: maybeText,
    }),
  ),
});

/** A page as a search found it. */
export const foundPage = v.object({
  title: v.string(),
  snippet: maybeText,
  url: v.string(),
  host: v.string(),
  publishedAt: maybeText,
  tier: pageTier,
});

/** A court opinion that was read before; its text lies in object storage. */
export const keptOpinion = {
  clusterId: v.number(),
  citations: texts,
  caseName: maybeText,
  url: maybeText,
  storageKey: v.string(),
  length: v.number(),
};

export const hashes = v.object({ pdf: maybeText, png: maybeText, txt: maybeText, json: maybeText });

/** Searches outside the firm, what was read from files, and the counts behind bills and statistics. */
export const research = {
  /** Rows from before they carried their firm get it by `firmOfPlaces`. */
  investigations: defineTable({
    organizationId: v.optional(organizationId),
    matterId,
    title: v.string(),
    goal: v.string(),
    sources: v.array(sourceId),
    status: oneOf("suggested", "running", "done", "monitoring", "stopped", "dismissed"),
    refinements: texts,
    suggestedFromChatId: v.optional(v.id("chats")),
    monitoring: v.optional(v.object({ on: v.boolean(), cadence })),
    monitorPausedReason: maybeText,
    createdBy: userId,
    seenAt: maybeNumber,
    /** Of the run that is under way, or the last one. */
    startedAt: maybeNumber,
    nextRunAt: maybeNumber,
    failedRuns: maybeNumber,
  })
    .index("by_matter", ["matterId"])
    .index("by_org_status", ["organizationId", "status"]),

  investigationQueries: defineTable({
    investigationId,
    matterId,
    text: v.string(),
    source: sourceId,
    place: maybeText,
    status: oneOf("pending", "sent", "refused", "failed"),
    resultCount: v.number(),
    by: oneOf("attorney", "tolvo"),
    reason: maybeText,
    hidden: v.boolean(),
  })
    .index("by_investigation", ["investigationId"])
    .index("by_matter", ["matterId"]),

  investigationResults: defineTable({
    investigationId,
    queryId: v.id("investigationQueries"),
    matterId,
    ...foundPage.fields,
    fresh: v.boolean(),
    foundAt: v.number(),
    state: oneOf("new", "capturing", "ready", "accepted", "rejected", "failed"),
    failure: maybeText,
    canRetry: v.boolean(),
    removedFromFiles: v.boolean(),
    documentId: v.optional(v.id("documents")),
    evidenceId: v.optional(v.id("webEvidence")),
    /** Which capture is under way, or was the last. */
    captureRun: maybeText,
  })
    .index("by_investigation", ["investigationId"])
    .index("by_investigation_url", ["investigationId", "url"])
    .index("by_matter_state", ["matterId", "state"])
    .index("by_document", ["documentId"]),

  webEvidence: defineTable({
    matterId,
    resultId: v.id("investigationResults"),
    itemId: v.string(),
    version: v.number(),
    capturedAt: v.number(),
    finalUrl: v.string(),
    hasPdf: v.boolean(),
    /** Of the file that is filed: the PDF, else the text. */
    sizeBytes: v.number(),
    sha256: hashes,
    keys: hashes,
  }).index("by_result", ["resultId"]),

  /** What a firm has searched and captured in a month, against the service's ceiling. */
  webUsage: defineTable({
    organizationId,
    month: v.string(),
    queries: v.number(),
    pages: v.number(),
  }).index("by_org_month", ["organizationId", "month"]),

  investigationLog: defineTable({
    investigationId,
    matterId,
    at: v.number(),
    userId,
    event: oneOf("sent", "confirmed", "refused", "opened", "accepted", "rejected", "stopped"),
    text: maybeText,
    hits: v.optional(texts),
  })
    .index("by_investigation", ["investigationId"])
    .index("by_matter", ["matterId"]),

  opinions: defineTable(keptOpinion).index("by_cluster", ["clusterId"]),
  opinionCites: defineTable({ citation: v.string(), opinionId: v.id("opinions") }).index("by_citation", ["citation"]),

  statuteCheckTotals: defineTable({
    matterId,
    jurisdiction: v.string(),
    checks: v.number(),
    verified: v.number(),
    misquoted: v.number(),
    notFound: v.number(),
  }).index("by_matter_jurisdiction", ["matterId", "jurisdiction"]),
  unresolvedCitations: defineTable({
    matterId,
    pattern: v.string(),
    count: v.number(),
    lastAt: v.number(),
  }).index("by_matter_pattern", ["matterId", "pattern"]),

  /** What the intake read from the files of a matter that is still a draft. */
  clientReads: defineTable({
    matterId,
    names: v.optional(clientReadNames),
    details: v.optional(clientReadDetails),
    detailsFor: maybeText,
  }).index("by_matter", ["matterId"]),

  matterMaps: defineTable({
    matterId,
    status: oneOf("pending", "ready", "error"),
    requestedAt: maybeNumber,
    docCountAtRun: maybeNumber,
    /** How many of those it was made from: a large matter is not read whole, and a picture has no words. */
    docsCovered: maybeNumber,
    /** How many documents have been read since the map's own reading. */
    readSince: maybeNumber,
    /** When a document was deleted that the map still tells of. */
    goneAt: maybeNumber,
    matterType: maybeText,
    summary: maybeText,
    cast: v.optional(v.array(v.object({ name: v.string(), role: maybeText }))),
    timeline: v.optional(v.array(v.object({ date: v.string(), label: v.string() }))),
    missingDocs: v.optional(v.array(v.object({ description: v.string(), confidence: maybeNumber }))),
  }).index("by_matter", ["matterId"]),
  missingDocReviews: defineTable({
    matterId,
    key: v.string(),
    description: v.string(),
    verdict: oneOf("have_it", "not_needed"),
    note: maybeText,
    byGuest: maybeFlag,
  }).index("by_matter_key", ["matterId", "key"]),

  /** Who did what. The ids are plain texts: an entry outlives what it names. */
  auditEntries: defineTable({
    organizationId: v.optional(organizationId),
    matterId: maybeText,
    partyId: maybeText,
    documentId: maybeText,
    chatId: maybeText,
    actorUserId: v.optional(userId),
    action: v.string(),
    /** Somebody opened a file, and did nothing. Logs read these apart: anybody may open thousands. */
    isLook: v.optional(v.literal(true)),
    timestamp: v.number(),
    metadata: v.optional(v.record(v.string(), v.any())),
  })
    .index("by_matter", ["matterId", "isLook", "timestamp"])
    .index("by_party", ["partyId", "timestamp"])
    .index("by_org", ["organizationId", "isLook", "timestamp"])
    .index("by_actor", ["actorUserId", "action", "matterId", "timestamp"]),

  /** One row for each billed piece of the assistant's work. */
  usageEvents: defineTable({
    organizationId,
    userId: v.optional(userId),
    matterId: maybeText,
    chatId: maybeText,
    /** The answer it was made for; its first piece counts as the turn. */
    replyId: maybeText,
    at: v.number(),
    turn: v.boolean(),
    staff: v.optional(v.literal(true)),
    role: v.string(),
    effort: oneOf("normal", "turbo", ""),
    ticks: v.number(),
    costs: v.array(usageCost),
  })
    .index("by_org", ["organizationId", "at"])
    .index("by_matter", ["matterId", "at"])
    .index("by_reply", ["replyId"]),
  /** The sums of a day (UTC), so that a report over a month of calls reads a few rows. */
  usageDays: defineTable({
    organizationId,
    day: v.number(),
    userId: v.optional(userId),
    matterId: maybeText,
    role: v.string(),
    effort: oneOf("normal", "turbo", ""),
    turns: v.number(),
    ticks: v.number(),
    costs: v.array(usageCost),
  })
    .index("by_day", ["organizationId", "day", "userId", "matterId", "role", "effort"])
    .index("by_person", ["organizationId", "userId", "effort", "day"]),
  /** Of each matter what each month has cost, and under the month "all" the sum of those that say so. */
  usageTotals: defineTable({
    organizationId,
    matterId: maybeText,
    month: v.string(),
    ticks: v.number(),
    isInAll: v.optional(v.literal(true)),
  })
    .index("by_org_matter_month", ["organizationId", "matterId", "month"])
    .index("by_org_sum", ["organizationId", "isInAll", "month"])
    .index("by_sum", ["isInAll"]),
};
