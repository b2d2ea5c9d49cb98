/** The tables of chats, feedback, notes and playbooks. */
import { defineTable } from "convex/server";
import { v } from "convex/values";
import {
  DEVIATION_BASES,
  DEVIATION_DIRECTIONS,
  FEEDBACK_CATEGORIES,
  MEMORY_CATEGORIES,
} from "../../shared/record-words";
import { maybeFlag, maybeNumber, maybeText, oneOf, platform, texts } from "./fields";

const matterId = v.id("projects");
const chatId = v.id("chats");
const userId = v.id("users");

const askUserQuestion = v.object({
  question: v.string(),
  header: v.string(),
  options: v.array(v.object({ label: v.string(), description: v.string() })),
  multiSelect: v.boolean(),
  kind: v.optional(v.literal("address")),
  prefill: v.optional(v.any()),
});

export const contentBlock = v.union(
  v.object({ type: v.literal("text"), text: v.string() }),
  v.object({
    type: v.literal("tool_call"),
    id: v.string(),
    toolName: v.string(),
    status: oneOf("running", "done", "error", "blocked"),
    label: v.string(),
    detail: maybeText,
    questions: v.optional(v.array(askUserQuestion)),
    answers: v.optional(v.array(v.object({ question: v.string(), answer: v.string() }))),
    memoryProposalId: maybeText,
    resultId: maybeText,
  }),
  v.object({ type: v.literal("document"), path: v.string(), filename: v.string() }),
);

export const toolEvent = v.union(
  v.object({ kind: v.literal("call"), id: v.string(), name: v.string(), input: v.any() }),
  v.object({
    kind: v.literal("result"),
    id: v.string(),
    durationMs: v.number(),
    exitCode: v.optional(v.union(v.number(), v.null())),
    timedOut: v.optional(v.literal(true)),
  }),
  v.object({ kind: v.literal("error"), id: v.string(), error: v.string() }),
  v.object({ kind: v.literal("truncated"), dropped: v.number() }),
);

export const turnUsage = v.object({ inputTokens: v.number(), outputTokens: v.number() });
export const messageStatus = oneOf("streaming", "complete", "error");

/** What somebody reports about an answer or a screen. */
export const feedbackReport = {
  platform,
  appVersion: maybeText,
  source: oneOf("message", "screen"),
  rating: v.optional(oneOf("up", "down")),
  category: v.optional(oneOf(...FEEDBACK_CATEGORIES)),
  details: maybeText,
  route: maybeText,
  matterId: v.optional(matterId),
  chatId: v.optional(chatId),
  messageId: v.optional(v.id("chatMessages")),
  includeThread: maybeFlag,
  screenshotKey: maybeText,
};

/** Conversations with the assistant, and what people say about them. */
export const chats = {
  chats: defineTable({
    organizationId: v.id("organizations"),
    matterId: v.optional(matterId),
    ownerId: userId,
    /** Set exactly on the chats without a matter. */
    personalKind: v.optional(oneOf("desk", "setup")),
    title: maybeText,
    updatedAt: v.number(),
    preview: maybeText,
    archivedAt: maybeNumber,
    /** What came along from somebody's desk: a computer may have to bring its own copies after it. */
    filedDrafts: v.optional(
      v.array(
        v.object({
          /** The path on the desk, and the first one in the matter. */
          from: v.string(),
          to: v.string(),
          documentId: v.id("documents"),
          contentHash: maybeText,
          contentUpdatedAt: v.number(),
        }),
      ),
    ),
    /** Whose turn runs here. */
    driver: v.optional(v.object({ userId, assistantMessageId: v.id("chatMessages") })),
  })
    .index("by_matter", ["matterId", "updatedAt"])
    .index("by_desk", ["organizationId", "ownerId", "updatedAt"]),

  chatMessages: defineTable({
    chatId,
    matterId: v.optional(matterId),
    role: oneOf("user", "assistant"),
    status: messageStatus,
    content: v.union(v.string(), v.array(contentBlock)),
    /** Unique and rising in a chat; a note may be put between two others. */
    orderAt: v.number(),
    updatedAt: v.number(),
    /** Last sign of life of a running reply. On the message, since a write to the chat runs every chat list again. */
    liveAt: maybeNumber,
    awaitingUser: maybeFlag,
    /** The computer on which the turn of a reply runs. */
    placeId: maybeText,
    toolEvents: v.optional(v.array(toolEvent)),
    usage: v.optional(turnUsage),
    /** Who wrote the message; of a reply, who asked for it. */
    authorUserId: v.optional(userId),
    authorName: maybeText,
    /** Asked by somebody from outside the firm, or answered on their computer and with their rights. */
    byGuest: v.optional(v.literal(true)),
    /** Whose computer left this note of a check, in whichever chat of the matter: it makes nobody an author there. */
    checkedByUserId: v.optional(userId),
    model: maybeText,
    errorMessage: maybeText,
    stopReason: maybeText,
    /** Closed before its own turn had said its end, which may still come, once. */
    isCutOff: v.optional(v.literal(true)),
    autoContinued: maybeFlag,
    chainIndex: maybeNumber,
    /** The reply that ended at a note, and whose turn goes on in this one. */
    continuesId: v.optional(v.id("chatMessages")),
    queued: v.optional(v.literal(true)),
    attachedDocumentIds: v.optional(v.array(v.id("documents"))),
    filesRead: v.optional(v.array(v.object({ documentId: v.id("documents"), filename: v.string() }))),
    /** Only old rows carry it; a removed message is gone today. */
    deletedAt: maybeNumber,
  })
    .index("by_chat", ["chatId", "orderAt"])
    .index("by_chat_status", ["chatId", "status"])
    .index("by_chat_queued", ["chatId", "queued"])
    .index("by_chat_cut_off", ["chatId", "isCutOff", "authorUserId"]),

  /**
   * What a chat has brought so far. Lists show it for every chat of a matter, and must not read (or run again with)
   * all their messages.
   */
  chatSummaries: defineTable({
    chatId,
    matterId: v.optional(matterId),
    state: oneOf("working", "drafted", "stopped", "idle"),
    part: maybeNumber,
    drafts: v.array(v.object({ path: v.string(), filename: v.string() })),
    filesRead: v.array(v.object({ documentId: v.id("documents"), filename: v.string() })),
  }).index("by_chat", ["chatId"]),

  pulseRatings: defineTable({
    userId,
    chatId,
    score: v.union(v.literal(1), v.literal(2), v.literal(3), v.literal(4), v.literal(5)),
    comment: maybeText,
    trigger: maybeText,
    platform,
    appVersion: maybeText,
  }),

  feedback: defineTable({ userId, ...feedbackReport, failedTurn: v.optional(v.any()) }).index("by_matter", [
    "matterId",
  ]),

  featureRequests: defineTable({
    userId,
    description: v.string(),
    source: v.literal("voice"),
    appVersion: maybeText,
  }),
};

export const memoryScope = oneOf("user", "organization", "matter");
export const memoryCategory = oneOf(...MEMORY_CATEGORIES);
const deviationDirection = oneOf(...DEVIATION_DIRECTIONS);
const deviationBasis = oneOf(...DEVIATION_BASES);

/** Where a finished text departs from the firm's position on a clause. */
export const clauseDeviation = {
  matterId,
  clauseKey: v.string(),
  direction: deviationDirection,
  basis: deviationBasis,
  excludeFromPatterns: maybeFlag,
  detail: maybeText,
};

/** What the assistant and the firm remember. */
export const knowledge = {
  memories: defineTable({
    scope: memoryScope,
    /** The user, organisation or matter that the note is about. */
    ownerId: v.string(),
    category: memoryCategory,
    content: v.string(),
    state: oneOf("active", "pending", "dismissed"),
    writtenBy: oneOf("agent", "person"),
    byGuest: v.boolean(),
    authorUserId: userId,
    fromMatterId: v.optional(matterId),
  }).index("by_owner", ["scope", "ownerId", "state"]),

  /** The text of a firm or of one person: exactly one of the two ids is set. */
  playbooks: defineTable({
    organizationId: v.optional(v.id("organizations")),
    userId: v.optional(userId),
    markdown: v.string(),
    updatedAt: v.number(),
  })
    .index("by_org", ["organizationId"])
    .index("by_user", ["userId"]),

  clausePositions: defineTable({
    organizationId: v.id("organizations"),
    clauseKey: v.string(),
    label: v.string(),
    standardPosition: v.string(),
    /** Since then the firm's reviews are held against this wording. */
    adoptedAt: maybeNumber,
    acceptableFallbacks: texts,
    neverAccept: texts,
  }).index("by_org", ["organizationId", "clauseKey"]),

  clauseDeviations: defineTable({ organizationId: v.id("organizations"), userId, ...clauseDeviation })
    .index("by_org_clause", ["organizationId", "clauseKey"])
    .index("by_matter", ["matterId"]),

  playbookProposals: defineTable({
    organizationId: v.id("organizations"),
    clauseKey: v.string(),
    recommendation: oneOf("revise", "clarify", "flag_for_discussion"),
    direction: deviationDirection,
    count: v.number(),
    windowMonths: v.number(),
    matterCount: v.number(),
    basisCounts: v.array(v.object({ basis: deviationBasis, count: v.number() })),
    deviationIds: v.array(v.id("clauseDeviations")),
    state: oneOf("open", "verifying", "applied", "rejected", "deferred"),
    refusal: v.optional(v.object({ message: v.string(), text: v.string() })),
    /** The text that is being checked, and when the check last got on. */
    check: v.optional(v.object({ text: v.string(), at: v.number() })),
    views: v.number(),
  }).index("by_org_state", ["organizationId", "state"]),
};
