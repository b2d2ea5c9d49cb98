/** Records that cross the bridge between the window and the desktop process, and are no part of a stored row. */
import type { AgentUpdate } from "../shared/chat";
import type { CitationVerdict } from "../shared/legal/verifier/verdict";

export type AuthState = "signed-out" | "locked" | "unlocked";

export type SessionUser = {
  id: string;
  email: string;
  firstName?: string;
  lastName?: string;
  [field: string]: unknown;
};

/** What the window may know of the sign-in. The refresh token is never part of it. */
export type AuthSession = {
  state: AuthState;
  kind: string;
  protection: boolean;
  protectionLabel: string;
  unlockLabel: string;
  notice: string | null;
  hintEmail: string | null;
  accessToken?: string;
  user?: SessionUser;
};

export type UnlockRequest = { gestureId?: string; gestureIssuedAt?: number };
export type UnlockResult =
  { ok: true } | { ok: false; refused: string } | { ok: false; error: string; notice?: string };

export type RefreshOutcome =
  | { outcome: "ok"; accessToken: string }
  | { outcome: "locked" }
  | { outcome: "transient"; reason: string }
  | { outcome: "dead" };

export type ClientPolicyStatus = {
  state: "ok" | "soft" | "blocked";
  minVersion?: string;
  softMinVersion?: string;
  blockAt?: number;
  message?: string;
  currentVersion: string | null;
  action: "relaunch" | "download-page" | "downloading";
  downloadedVersion: string | null;
};

export type UpdateCheckResult = { status: string; version?: string; message: string };
export type SetChannelResult =
  { ok: false; beta: boolean } | { ok: true; beta: boolean; found: string | null; ready: boolean };
export type StallNotice = { failures: number; currentVersion: string; reason?: "check" | "download" };
export type RestartReport = { busy: string[]; touched: boolean };

export type WhatsNewEntry = {
  id: string;
  date: string;
  tag: string;
  area?: string;
  version?: string;
  title: string;
  body: string;
};
export type WhatsNew = { version: string; entries: WhatsNewEntry[] };

export type SaveResult = { savedPath: string } | { canceled: true };
export type PrintResult = { printedVia: "preview-dialog" | "viewer" | "revealed" };
export type HttpResult = { ok: boolean; status: number };
/** How long the whole file was when it was checked; of a part also its first and its last byte. */
export type FilePart = { fileSize: number; start?: number; end?: number };

export type PickedFile = { absPath: string; relativePath: string; name: string; size: number };
export type PickResult = { files: PickedFile[]; unreadable: string[]; capped: boolean; dir: string };
export type IntakeUpload = {
  absPath: string;
  url: string;
  headers: Record<string, string>;
  start?: number;
  end?: number;
  /** Only a few files of a batch are sent at once: the window may hand over more. */
  batch?: string;
};
/** `isChanged`: somebody saved into the file since it was chosen. */
export type IntakeUploadResult = HttpResult & { etag: string | null; isChanged?: boolean };

type CountedFolder = {
  name: string;
  absPath: string;
  fileCount: number;
  totalBytes: number;
  truncated: boolean;
  fingerprint?: string;
  anchors?: string[];
};
export type CaseFolder = CountedFolder & { directFileCount: number; subdirs: CountedFolder[] };
export type CaseFolderScan = { folders: CaseFolder[]; looseFiles: number; capped: boolean };
export type CaseFolderFiles = {
  files: { relativePath: string; size: number; mtimeMs: number }[];
  /** What could not be looked into; folders end in "/". */
  unreadable: string[];
  /** They lead elsewhere, perhaps out of the chosen folder, and are not followed. */
  links: string[];
  truncated: boolean;
};

export type WorkspaceEntry = { name: string; relativePath: string; isDirectory: boolean; isFile: boolean };
export type FileStat = { size: number; isFile: boolean; isDirectory: boolean; modified: string; created: string };
export type MirrorStats = {
  cacheBytes: number;
  fileCount: number;
  budgetBytes: number;
  meta: Record<string, unknown>;
};

export type CourtFormatViolation = {
  courtId: string;
  checkedAgainst: string;
  violations: { requirement: string; message: string }[];
  fixable: string[];
  remaining: string[];
};
export type ConformFileResult =
  | { ok: true; fixed: string[]; remaining: string[] }
  | {
      ok: false;
      reason: "not-a-filing" | "no-court" | "nothing-to-fix" | "file-in-use" | "failed";
      remaining: string[];
    };

export type ReviewHit = {
  pattern: string;
  match: string;
  unit: number;
  unitKind: "line" | "paragraph";
  snippet: string;
};
export type ReviewFlags = {
  scanned: boolean;
  hits: ReviewHit[];
  citationsSwept: boolean;
  emptyBody?: true;
  renderDefect?: { code: string; detail: string; rules?: string[] };
  pendingPageLimit?: { pages: number; label: string; rule: string };
  courtFormat?: CourtFormatViolation;
};

/** The chat, message and read documents that a generated file came from. */
export type FileProvenance = { chatId: string; messageId?: string; sourceDocumentIds: string[] };
/** The editor's own description of a document, carried inside the file as JSON, and the court it was set for. */
export type EditorStructure = {
  spec: string;
  court?: { id: string; font: string; fontSizePt: number; lineSpacing: number; rule?: string };
};

/** The version of a path that the firm got or gave last, and when: what lies there now is made from it. */
export type SavedVersion = {
  hash: string;
  cloudUpdatedAt: number;
  /** Sent since, while nobody knows whether the firm got it. */
  sent?: SentVersion[];
};
export type SentVersion = { hash: string; storageKey: string };
export type GeneratedFileEntry = {
  relativePath: string;
  fileName: string;
  fileSize: number;
  modified: string;
  /** Of the content that the checks looked at: empty when it changed meanwhile, absent when it could not be read. */
  hash?: string;
  /** When the firm got this very version; absent while it has not got it. */
  cloudUpdatedAt?: number;
  docType?: string;
  reviewFlags?: ReviewFlags;
  provenance?: FileProvenance;
  /** As a turn wrote it; absent when a person has changed it since. */
  byTurn?: true;
  /** Written while no turn ran, perhaps before the application was opened. */
  byPerson?: true;
  /** Where the paper lay before, and may still stand in the firm's list. */
  renamedFrom?: string;
  editorStructure?: EditorStructure | null;
};
export type DeskGeneratedFileEntry = {
  relativePath: string;
  fileName: string;
  fileSize: number;
  modified: string;
  deskChatId?: string;
};
export type WorkspaceFileEvent =
  | (GeneratedFileEntry & {
      matterId: string;
      event: "add" | "change";
      agentTurnRunning?: true;
    })
  | { matterId: string; event: "unlink"; relativePath: string; fileName: string };

export type ArchiveResult =
  { ok: true; path: string; fileCount: number } | { ok: false; error: string } | { ok: false; canceled: true };

export type Effort = "normal" | "turbo";
export type AgentStartParams = {
  conversationId: string;
  message: string;
  matterId?: string;
  organizationId?: string;
  matterName?: string;
  model?: string;
  effort?: Effort;
  turnId?: string;
  /** The stored message that the answer is written into. Without it nobody writes the turn down. */
  replyId?: string;
  /** Grows with every question of the chat: two windows may tell of theirs in the wrong order. */
  order?: number;
};

/** What a turn has said since its running reply began, for the window that writes it down. */
export type KeptTurn = {
  conversationId: string;
  turnId: string;
  replyId: string;
  events: { number: number; update: AgentUpdate }[];
  /** The number of the last event, which may be none of these: some are heard and not kept. */
  last: number;
};

/** A question that nobody has answered in time, or whose turn has ended. */
export type PermissionOver = { requestId: string; why: "unanswered" | "stopped" };

export type PermissionRequest = {
  requestId: string;
  matterId: string;
  tool: string;
  /** Present when the user may allow the site for good. */
  site: string | null;
  reason: string | null;
  input: unknown;
};

export type AskUserQuestion = {
  question: string;
  header: string;
  kind?: "address";
  prefill?: string;
  options: { label: string; description: string }[];
  multiSelect: boolean;
};
export type QuestionRequest = { requestId: string; matterId: string; chatId: string; questions: AskUserQuestion[] };
/** Each question's text with its answer; null when the user dismissed the card. */
export type QuestionAnswers = Record<string, string> | null;

type VoiceFailure = { error: string; code: string };
export type VoiceSessionPass = { ticket: string; url: string } | VoiceFailure;
export type VoiceSpeakResult = { audio: Uint8Array } | VoiceFailure;

/** `reloads`: the window stays, and its page begins anew. */
export type CloseQuestion = { id: number; title: string; lines: string[]; reloads?: true };
export type CitecheckResult = { results: CitationVerdict[] } | { error: string };
