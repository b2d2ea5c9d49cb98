/** The tables of documents, their versions and checks, uploads and drafts. */
import { defineTable } from "convex/server";
import { v } from "convex/values";
import { DOC_TYPES } from "../../shared/documents/kind-by-filename";
import { VERDICTS } from "../../shared/legal/verifier/verdict";
import { maybeFlag, maybeNumber, maybeText, oneOf, texts } from "./fields";

const organizationId = v.id("organizations");
const matterId = v.id("projects");
const documentId = v.id("documents");
const userId = v.id("users");

export const fileType = oneOf("pdf", "docx", "doc", "xlsx", "pptx", "image", "audio", "video", "eml", "msg", "other");
const documentSource = oneOf("upload", "generated", "web_capture", "file_request");
export const documentStatus = oneOf(
  "pending",
  "processing",
  "processing_ocr",
  "processing_transcribe",
  "queued",
  "ocr_hold",
  "needs_ocr",
  "ready",
  "error",
  "deleted",
);
export const provenance = oneOf("received", "firm_work_product", "court_filing", "tolvo_generated");
export const privilegeFlag = oneOf("none", "maybe", "attorney_client", "work_product");
export const docType = oneOf(...DOC_TYPES);
const reviewItem = v.object({
  pattern: v.string(),
  match: v.string(),
  /** 0 stands for the whole file. */
  unit: v.number(),
  unitKind: oneOf("line", "paragraph"),
  snippet: v.string(),
});

export const reviewFlags = v.object({
  scanned: v.boolean(),
  citationsSwept: v.boolean(),
  emptyBody: v.optional(v.literal(true)),
  pendingPageLimit: v.optional(v.object({ pages: v.number(), label: v.string(), rule: v.string() })),
  count: v.number(),
  items: v.array(reviewItem),
  /** Whose words an edit took out of the text: they count again where a version brings them back. */
  mended: v.optional(v.array(reviewItem)),
  scannedAt: v.number(),
});

/** What somebody was shown before they agreed to an upload. */
export const uploadConsent = {
  matterId,
  decision: v.literal("upload_confirmed"),
  fileCount: v.number(),
  totalSizeBytes: v.number(),
  shownClientName: maybeText,
  shownMatterName: maybeText,
  shownAsNewMatter: maybeFlag,
};

export const courtStyle = v.object({
  id: v.string(),
  font: v.string(),
  fontSizePt: v.number(),
  lineSpacing: v.number(),
  rule: maybeText,
});
export const editorStructure = v.object({ spec: v.string(), court: v.optional(courtStyle) });
export const setKind = oneOf("exhibits", "evidence", "custom");
export const evidenceStatus = oneOf("evidence", "not_usable");
const duplicateType = oneOf("duplicate_of", "export_of", "version_of", "supersedes", "attachment_of");
export const duplicateDecision = oneOf("skip", "keep_both", "dismiss");
export const extractionMethod = oneOf(
  "pdf_text",
  "pdf_ocr",
  "docx_mammoth",
  "docx_image_ocr",
  "email_parse",
  "image_ocr",
  "excel_csv",
  "transcript",
  "plain_text",
);

export const publishedCiteCheck = v.object({
  raw: v.string(),
  display: maybeText,
  kind: v.string(),
  jurisdiction: maybeText,
  corpus: maybeText,
  verdict: oneOf(...VERDICTS),
  detail: maybeText,
  disclaimer: maybeText,
  temporalBasis: maybeText,
  coverageMiss: maybeFlag,
  quoteUnchecked: maybeFlag,
  sourceUrl: maybeText,
  versionLabel: maybeText,
  contentHash: maybeText,
  retrievedAt: v.optional(v.union(v.string(), v.number())),
});

/** A place of the matter's own documents that a draft cites. */
export const recordCite = v.object({
  raw: v.string(),
  filename: maybeText,
  page: maybeNumber,
  quote: maybeText,
  status: oneOf("verified", "misquoted", "fabricated", "unresolvable"),
  detail: maybeText,
  citedDocumentId: v.optional(documentId),
});
export const legalCite = v.object({
  raw: v.string(),
  status: oneOf("verified", "not_found", "ambiguous", "unverifiable"),
  caseName: maybeText,
  url: maybeText,
  detail: maybeText,
  /** The words quoted from the case were compared with nothing. */
  quoteUnchecked: maybeFlag,
  /** Nobody looked whether the case has the page that is cited. */
  pageUnchecked: maybeFlag,
});
export const proseQuote = v.object({
  quote: v.string(),
  status: oneOf("verified", "not_found", "unattributed", "unverifiable"),
  foundIn: maybeText,
  foundInId: v.optional(documentId),
  detail: maybeText,
});
export const holding = v.object({
  cite: v.string(),
  caseName: maybeText,
  verdict: oneOf("supports", "contradicts", "unrelated", "partial", "cannot_determine"),
  grounded: maybeFlag,
  /** Whether the opinion holds everything that the paper quotes beside the case. */
  quotesFound: maybeFlag,
  draftQuote: maybeText,
  opinionQuote: maybeText,
  explanation: v.string(),
  url: maybeText,
  /** What the paper says of the case: for as long as it stays the same, nobody is asked again. */
  asked: maybeText,
});
export const lintVerdict = v.object({
  pass: v.boolean(),
  rules: v.array(v.object({ rule: v.string(), pass: v.boolean(), detail: maybeText })),
});

const passOrFail = oneOf("pass", "fail");

/** Files of matters and client libraries, and everything made from them. */
export const documents = {
  /** Belongs to a matter or to a client's library: exactly one of matterId and clientPartyId is set. */
  documents: defineTable({
    organizationId,
    matterId: v.optional(matterId),
    clientPartyId: v.optional(v.id("parties")),
    filename: v.string(),
    fileType,
    sizeBytes: v.number(),
    storageKey: v.string(),
    contentHash: maybeText,
    /** Of a PDF as it was sent, before it was unlocked: people still have that file, and may send it again. */
    lockedHash: maybeText,
    relativePath: maybeText,
    status: documentStatus,
    statusDetail: maybeText,
    errorMessage: maybeText,
    /** Somebody decided that reading it is not worth the allowance. */
    isReadingDeclined: maybeFlag,
    source: documentSource,
    provenance: v.optional(provenance),
    proposedProvenance: v.optional(provenance),
    provenanceConfidence: maybeNumber,
    uploadedBy: userId,
    /** Rises with any change; caches of the text lean on it. */
    updatedAt: v.number(),
    contentUpdatedAt: maybeNumber,
    archivedAt: maybeNumber,
    evidenceStatus: v.optional(evidenceStatus),
    /** Its sender was a guest then, whatever they are by now. */
    byGuest: v.optional(v.literal(true)),
    /** Sent by a guest, and quoted or cited in a paper of the firm. */
    isCitedByFirm: v.optional(v.literal(true)),
    displayTitle: maybeText,
    suggestedTitle: maybeText,
    suggestedTitleDismissed: maybeFlag,
    agentNote: maybeText,
    /** The assistant is told whose word the note is. */
    agentNoteByGuest: maybeFlag,
    pageCount: maybeNumber,
    passwordLocked: maybeFlag,
    unlockDeclined: maybeFlag,
    unlockTries: v.optional(v.object({ count: v.number(), at: v.number() })),
    injectionFlag: maybeFlag,
    folderMappingAppliedAt: maybeNumber,
    privilegeFlag: v.optional(privilegeFlag),
    privilegeConfidence: maybeNumber,
    privilegeState: v.optional(oneOf("proposed", "confirmed")),
    pdfRenditionStatus: v.optional(oneOf("pending", "ready", "failed", "unavailable")),
    pdfRenditionKey: maybeText,
    imageRenditionKey: maybeText,
    /** The work that will end a passing status; when it broke off for good, that has to be said. */
    ingestJob: v.optional(v.id("_scheduled_functions")),
    renditionJob: v.optional(v.id("_scheduled_functions")),
    manifestLite: v.optional(v.object({ summary: maybeText, documentClass: maybeText, dates: v.optional(texts) })),
    webCapture: v.optional(
      v.object({
        capturedAt: v.number(),
        finalUrl: v.string(),
        itemId: v.string(),
        pdfSha256: maybeText,
        evidenceId: v.optional(v.id("webEvidence")),
      }),
    ),
    transcriptDocId: v.optional(documentId),
    transcriptPdfDocId: v.optional(documentId),
    /** When speakers last got or lost their names, which moves the lines of the transcript's papers. */
    speakersNamedAt: maybeNumber,
    evidenceLogDocId: v.optional(documentId),
    sidecar: v.optional(
      v.object({
        needed: v.boolean(),
        attempts: v.number(),
        lastAttemptAt: maybeNumber,
        audioKeys: v.optional(texts),
        segmentOffsetsSec: v.optional(v.array(v.number())),
        durationMs: maybeNumber,
      }),
    ),
    /** Where a generated document lies in the matter's folder: the same path again is a new version of it. */
    sourcePath: maybeText,
    /** The matter, and that path as disks compare them: two papers of one key would be one file on some computers. */
    diskPlace: maybeText,
    /** The path of the paper that somebody else changed at the same time: this is the other one's text. */
    besides: maybeText,
    docType: v.optional(docType),
    versionMeta: v.optional(
      v.object({
        versionNumber: v.number(),
        revisedBy: v.string(),
        /** Whoever saved it, or asked Tolvo to; of the first version it is who uploaded the document. */
        actorUserId: v.optional(userId),
        revisedAt: v.number(),
        note: maybeText,
      }),
    ),
    reviewFlags: v.optional(reviewFlags),
    generatedFromChatId: v.optional(v.id("chats")),
    generatedFromMessageId: v.optional(v.id("chatMessages")),
    sourceDocumentIds: v.optional(v.array(documentId)),
  })
    .index("by_org", ["organizationId"])
    .index("by_org_source", ["organizationId", "source"])
    .index("by_matter", ["matterId"])
    .index("by_matter_source", ["matterId", "source"])
    .index("by_matter_provenance", ["matterId", "provenance"])
    .index("by_matter_status", ["matterId", "status"])
    .index("by_matter_sidecar", ["matterId", "sidecar.needed"])
    .index("by_matter_note", ["matterId", "agentNote"])
    .index("by_matter_privilege", ["matterId", "privilegeState", "privilegeFlag"])
    .index("by_matter_proposed_origin", ["matterId", "privilegeState", "proposedProvenance"])
    .index("by_matter_hash", ["matterId", "contentHash"])
    .index("by_matter_locked_hash", ["matterId", "lockedHash"])
    .index("by_matter_path", ["matterId", "sourcePath"])
    .index("by_disk_place", ["diskPlace", "sourcePath"])
    .index("by_matter_filename", ["matterId", "filename"])
    .index("by_matter_place", ["matterId", "relativePath"])
    .index("by_client", ["clientPartyId"])
    .index("by_client_hash", ["clientPartyId", "contentHash"])
    .index("by_client_locked_hash", ["clientPartyId", "lockedHash"])
    .index("by_client_status", ["clientPartyId", "status"])
    .index("by_uploader_locked", ["uploadedBy", "passwordLocked"]),

  documentPages: defineTable({
    documentId,
    pageNumber: v.number(),
    text: maybeText,
    extractionMethod,
    ocrConfidence: maybeNumber,
  }).index("by_document", ["documentId", "pageNumber"]),

  documentVersions: defineTable({
    documentId,
    versionNumber: v.number(),
    source: oneOf(
      "upload",
      "generated",
      "assistant_edit",
      "editor",
      "restore",
      "user_upload",
      "user_accept",
      "user_reject",
    ),
    storageKey: v.string(),
    sizeBytes: v.number(),
    contentHash: maybeText,
    byAgent: v.boolean(),
    actorUserId: v.optional(userId),
    /** Who typed what is new in it: not always the person who saved it. */
    writerIds: v.optional(v.array(userId)),
    note: maybeText,
    syncVersion: maybeNumber,
  })
    .index("by_document", ["documentId", "versionNumber"])
    .index("by_key", ["storageKey"]),

  /** Apart from the version because of its size. */
  editorStructures: defineTable({
    documentId,
    versionId: v.id("documentVersions"),
    spec: v.string(),
    court: v.optional(courtStyle),
  })
    .index("by_document", ["documentId"])
    .index("by_version", ["versionId"]),

  documentViews: defineTable({ userId, matterId, documentId, at: v.number() })
    .index("by_user_matter", ["userId", "matterId"])
    .index("by_document", ["documentId"]),

  documentManifests: defineTable({
    documentId,
    matterId,
    summary: v.string(),
    documentClass: maybeText,
    pageCount: maybeNumber,
    topics: v.optional(texts),
    dates: v.optional(texts),
    madeAt: v.number(),
    /** The version of the rules by which it was made; one made by older rules is made anew. */
    rules: maybeNumber,
  })
    .index("by_matter", ["matterId"])
    .index("by_document", ["documentId"]),

  documentSets: defineTable({ matterId, name: v.string(), kind: setKind }).index("by_matter", ["matterId"]),

  documentSetMembers: defineTable({
    matterId,
    setId: v.id("documentSets"),
    documentId,
    /** Where it is missing, the document itself tells. */
    inFiles: maybeFlag,
  })
    .index("by_matter", ["matterId"])
    .index("by_set_document", ["setId", "documentId"])
    .index("by_document", ["documentId"]),

  duplicateRelationships: defineTable({
    matterId,
    /** The newer copy, or the earlier version: it steps aside, and `targetId` stays. */
    documentId,
    targetId: documentId,
    type: duplicateType,
    confidence: v.number(),
    confidenceBand: v.optional(oneOf("high", "medium", "low")),
    skipRecommended: maybeFlag,
    decision: v.optional(duplicateDecision),
  })
    .index("by_matter_decision", ["matterId", "decision"])
    .index("by_document", ["documentId"])
    .index("by_target", ["targetId"])
    .index("by_judgement", ["type", "decision", "confidenceBand"]),

  /** `movedTo`: the paper got another name, and was not deleted. */
  generatedTombstones: defineTable({
    matterId,
    sourcePath: v.string(),
    deletedAt: v.number(),
    movedTo: v.optional(documentId),
    byGuest: maybeFlag,
    wasLetter: maybeFlag,
  }).index("by_matter", ["matterId", "sourcePath"]),

  /** What was deleted for good: an older reply that cites it must not open another file of that name. */
  deletedDocuments: defineTable({
    matterId,
    deletedId: v.string(),
    filename: v.string(),
    relativePath: maybeText,
    sourcePath: maybeText,
    source: documentSource,
    contentHash: maybeText,
    byGuest: v.optional(v.literal(true)),
    createdAt: v.number(),
    deletedAt: v.number(),
  }).index("by_matter", ["matterId"]),

  /** Every storage key that was given out, so that nobody registers a file that isn't theirs. */
  uploadTickets: defineTable({
    storageKey: v.string(),
    purpose: oneOf("matter", "generated", "derived-audio", "client", "desk", "avatar", "letterhead", "feedback"),
    userId: v.optional(userId),
    organizationId: v.optional(organizationId),
    matterId: v.optional(matterId),
    partyId: v.optional(v.id("parties")),
    filename: maybeText,
    contentType: v.string(),
    sizeBytes: v.number(),
    uploadId: maybeText,
    partBytes: maybeNumber,
    state: oneOf("issued", "registered", "aborted"),
  })
    .index("by_key", ["storageKey"])
    .index("by_state", ["state"])
    .index("by_matter_state", ["matterId", "state"]),

  uploadConsents: defineTable({ userId, ...uploadConsent }).index("by_matter", ["matterId"]),

  fileRequests: defineTable({
    matterId,
    createdByUserId: userId,
    recipientName: v.string(),
    recipientEmail: v.string(),
    note: maybeText,
    expiresAt: v.number(),
    state: oneOf("live", "revoked", "expired"),
    /** Only the hash of the link's secret is kept. */
    tokenHash: v.string(),
    /** Rises with each new link; the one before it stops working. */
    linkNumber: v.number(),
    lastUploadAt: maybeNumber,
  })
    .index("by_matter", ["matterId"])
    .index("by_token", ["tokenHash"]),

  requestedUploads: defineTable({
    requestId: v.id("fileRequests"),
    matterId,
    filename: v.string(),
    fromName: v.string(),
    uploadedAt: v.number(),
    sizeBytes: v.number(),
    storageKey: v.string(),
    state: oneOf("pending", "accepted", "declined"),
  })
    .index("by_matter_state", ["matterId", "state"])
    .index("by_request_state", ["requestId", "state"]),

  avSpeakers: defineTable({
    documentId,
    status: oneOf("proposed", "confirmed"),
    proposedAt: v.number(),
    confirmedAt: maybeNumber,
    speakers: v.array(v.object({ key: v.string(), name: maybeText, role: maybeText, evidence: maybeText })),
    /** Who speaks each line of a transcript that names no voices. */
    turns: v.optional(texts),
  }).index("by_document", ["documentId"]),

  photoMetadata: defineTable({
    documentId,
    lines: v.array(v.object({ label: v.string(), value: v.string() })),
  }).index("by_document", ["documentId"]),

  citationReports: defineTable({
    documentId,
    placeholderCount: v.number(),
    recheckingSince: maybeNumber,
    recordCites: v.array(recordCite),
    legalCites: v.array(legalCite),
    proseQuotes: v.optional(v.array(proseQuote)),
    /** Cites of testimony that quote none of it. */
    testimonyUnchecked: maybeNumber,
    holdings: v.optional(v.array(holding)),
  }).index("by_document", ["documentId"]),

  /** Without `documentId` the paper wasn't in the matter yet when it was checked. */
  corpusCiteChecks: defineTable({
    matterId,
    documentId: v.optional(documentId),
    filename: v.string(),
    asOf: maybeText,
    cites: v.array(publishedCiteCheck),
  })
    .index("by_matter_file", ["matterId", "filename"])
    .index("by_document", ["documentId"]),

  docQuality: defineTable({
    documentId,
    matterId,
    healing: maybeFlag,
    lintVerdict: v.optional(lintVerdict),
    visionVerdict: v.optional(
      v.object({
        status: oneOf("pass", "fail", "unavailable"),
        reason: maybeText,
        titleScale: passOrFail,
        captionPlacement: passOrFail,
        margins: passOrFail,
        whitespace: passOrFail,
        overallProfessional: passOrFail,
      }),
    ),
    humanVerdict: v.optional(v.object({ status: oneOf("accepted", "reformat_requested") })),
    /** What in a court paper's file the editor can't carry, in words for the user. */
    obstacles: v.optional(texts),
  }).index("by_document", ["documentId"]),

  /** A draft's shared editor document. */
  liveDrafts: defineTable({
    documentId,
    matterId,
    path: v.string(),
    syncId: v.string(),
    savedSyncVersion: v.number(),
    latestVersion: v.number(),
    baseVersionId: v.id("documentVersions"),
    /** The length of the saved text: a text of another length surely differs from it. */
    savedSize: maybeNumber,
    /** Somebody who may change it has it on the screen until then, unless their window tells so again. */
    openUntil: maybeNumber,
    externalVersion: v.optional(
      v.object({
        versionNumber: v.number(),
        held: oneOf("no-structure", "edits-refused", "load-failed"),
        reason: v.optional(
          oneOf(
            "no-structure",
            "filing-awaits-editor-update",
            "too-large",
            "not-editable",
            "unsaved-edits",
            "undecided",
            "by-person",
          ),
        ),
      }),
    ),
  })
    .index("by_document", ["documentId"])
    .index("by_sync", ["syncId"])
    .index("by_matter", ["matterId"]),

  draftSnapshots: defineTable({ syncId: v.string(), version: v.number(), content: v.string() }).index(
    "by_sync_version",
    ["syncId", "version"],
  ),

  draftSteps: defineTable({
    syncId: v.string(),
    version: v.number(),
    step: v.string(),
    clientId: v.string(),
    /** Of those that somebody typed. */
    userId: v.optional(userId),
  }).index("by_sync_version", ["syncId", "version"]),

  courtRuleTips: defineTable({ documentId, userId, text: v.string() }),

  /** A draft record of a matter, or a private one of somebody's desk (without matterId). */
  workProduct: defineTable({
    organizationId,
    matterId: v.optional(matterId),
    userId,
    title: v.string(),
    kind: v.string(),
    status: oneOf("draft", "reviewed", "final", "superseded"),
    documentId: v.optional(documentId),
    contentUpdatedAt: maybeNumber,
    fileName: maybeText,
    storageKey: maybeText,
    sizeBytes: maybeNumber,
    contentHash: maybeText,
    generatedFromChatId: v.optional(v.id("chats")),
  })
    .index("by_matter", ["matterId"])
    .index("by_desk", ["organizationId", "userId"])
    .index("by_document", ["documentId"]),

  /** What the editor needs of a draft on somebody's desk, for the matter that it may move to. */
  deskStructures: defineTable({ draftId: v.id("workProduct"), ...editorStructure.fields }).index("by_draft", [
    "draftId",
  ]),
};
