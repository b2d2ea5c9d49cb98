/**
 * Every road between the window and the desktop process, declared once: the preload script builds the page's
 * `api` from this table, the desktop process registers its handlers on it, and the types of both come from here.
 */
import type { AgentEvent } from "../shared/chat";
import type * as R from "./records";

// biome-ignore lint/suspicious/noExplicitAny: a call's own type narrows it wherever a channel is declared
type AnyCall = (...args: any[]) => unknown;

/** `Wire` differs from the call's own arguments where the bridge packs them into one record. */
export type Request<Call extends AnyCall = AnyCall, Wire extends unknown[] = Parameters<Call>> = {
  kind: "request";
  name: string;
  pack?: (...args: Parameters<Call>) => Wire;
  readonly call?: Call;
};
export type OneWay<Args extends unknown[] = unknown[]> = { kind: "oneWay"; name: string; readonly args?: Args };
export type Push<Payload = unknown> = { kind: "push"; name: string; readonly payload?: Payload };
export type Channel = Request | OneWay | Push;

/** How a request's outcome travels: thrown errors reach the page with their own message and nothing around it. */
export type Reply = { answer: unknown } | { error: string };

function request<Call extends AnyCall>(name: string): Request<Call>;
function request<Call extends AnyCall, Wire extends unknown[]>(
  name: string,
  pack: (...args: Parameters<Call>) => Wire,
): Request<Call, Wire>;
function request(name: string, pack?: (...args: unknown[]) => unknown[]): Request {
  return pack ? { kind: "request", name, pack } : { kind: "request", name };
}
const oneWay = <Args extends unknown[]>(name: string): OneWay<Args> => ({ kind: "oneWay", name });
const push = <Payload = void>(name: string): Push<Payload> => ({ kind: "push", name });

export const channels = {
  clipboard: {
    readFiles: request<() => { files: { name: string; bytes: Uint8Array }[]; note?: string }>("clipboard:readFiles"),
  },
  app: {
    captureScreenshot: request<() => string>("app:captureScreenshot"),
    getVersion: request<() => string>("app:getVersion"),
    quit: request<() => void>("app:quit"),
  },
  crash: {
    /** Answers the id under which the report can be found, or null where none are sent. */
    report: request<(message: string, tags: Record<string, string>, isFatal: boolean) => string | null>("crash:report"),
  },
  auth: {
    signIn: request<() => void>("auth:signIn"),
    signOut: request<() => void>("auth:signOut"),
    getSession: request<() => R.AuthSession>("auth:getSession"),
    unlock: request<(gesture: R.UnlockRequest) => R.UnlockResult>("auth:unlock"),
    refresh: request<() => R.RefreshOutcome>("auth:refresh"),
    forgetDevice: request<() => void>("auth:forgetDevice"),
    noteActivity: request<() => void>("auth:noteActivity"),
    onSession: push<R.AuthSession>("auth:session"),
  },
  updater: {
    onDownloaded: push<{ version: string; releaseNotes?: string }>("updater:downloaded"),
    onWithdrawn: push<{ version: string }>("updater:withdrawn"),
    onInstallStalled: push<{ version: string }>("updater:install-stalled"),
    quitAndInstall: request<(update: { version?: string }) => void>("updater:quit-and-install"),
    mainBusy: request<() => { turns: number; uploads: number; unsaved: boolean }>("updater:main-busy"),
    onAutoInstalling: push<{ version: string; why: string }>("updater:auto-installing"),
    onOpenCheck: push("updater:open-check"),
    checkNow: request<() => R.UpdateCheckResult>("updater:check-now"),
    getChannel: request<() => { beta: boolean; currentVersion: string; builtOn: string | null }>("updater:get-channel"),
    setChannel: request<(channel: { beta: boolean }) => R.SetChannelResult>("updater:set-channel"),
    installStatus: request<() => { failedVersion: string | null; currentVersion: string }>("updater:install-status"),
    onStalled: push<R.StallNotice | null>("updater:stalled"),
    onPolicy: push<R.ClientPolicyStatus>("updater:policy"),
    policy: request<() => R.ClientPolicyStatus>("updater:policy"),
  },
  whatsNew: {
    onShow: push<R.WhatsNew>("whatsnew:show"),
    pending: request<() => R.WhatsNew | null>("whatsnew:pending"),
  },
  nav: {
    onOpenPath: push<string>("nav:open-path"),
  },
  file: {
    fetch: request<(url: string) => Uint8Array>("file:fetch"),
    saveAs: request<(url: string, filename: string) => R.SaveResult>("file:save-as"),
    openTemp: request<(url: string, filename: string) => { openedPath: string }>("file:open-temp"),
    printNative: request<(url: string, filename: string) => R.PrintResult>("file:print-native"),
    put: request<(url: string, headers: Record<string, string>, bodyBase64: string) => R.HttpResult>("file:put"),
  },
  intake: {
    pick: request<(kind: "folder" | "files", matterId: string) => R.PickResult | null>("intake:pick"),
    rememberDir: request<(absPath: string, matterId: string) => void>("intake:rememberDir"),
    cancelPick: request<() => void>("intake:cancelPick"),
    hash: request<(absPaths: string[]) => Record<string, string>>("intake:hash"),
    /** Takes back an upload that still waits for a connection. */
    withdraw: request<(uploadUrl: string) => void>("intake:withdraw"),
  },
  caseImport: {
    chooseRoot: request<() => string | null>("import:chooseRoot"),
    scanRoot: request<() => R.CaseFolderScan | null>("import:scanRoot"),
    scanFolder: request<(absPath: string) => R.CaseFolderFiles | null>("import:scanFolder"),
    hashFiles: request<(folder: string, relativePaths: string[]) => Record<string, string>>("import:hashFiles"),
    /** Of a file that goes up in parts only those bytes go, and their ETag comes back. */
    uploadFile:
      request<
        (
          folder: string,
          relativePath: string,
          url: string,
          headers: Record<string, string>,
          part: R.FilePart,
        ) => R.HttpResult & { etag?: string | null }
      >("import:uploadFile"),
  },
  workspace: {
    resolve: request<(matterId: string) => { root: string; sources: string; generated: string }>("workspace:resolve"),
    readFileBase64: request<(matterId: string, path: string) => string>("workspace:readFileBase64"),
    /** The hash and size of what lies there, when the firm got it, if it did, and the version it is made from. */
    readVersion:
      request<
        (
          matterId: string,
          path: string,
        ) => { sizeBytes: number; hash: string; cloudUpdatedAt?: number; base?: R.SavedVersion }
      >("workspace:readVersion"),
    /** Uploads a generated file from the disk; throws unless the hash is that of its content from first to last. */
    sendVersion:
      request<
        (matterId: string, path: string, hash: string, url: string, headers: Record<string, string>) => R.HttpResult
      >("workspace:sendVersion"),
    /** `modified` dates the file, in milliseconds; without it the file is of now. */
    writeFile:
      request<(matterId: string, path: string, content: string, modified?: number) => string>("workspace:writeFile"),
    list: request<(matterId: string, folder: string) => R.WorkspaceEntry[]>("workspace:list"),
    stat: request<(matterId: string, path: string) => R.FileStat>("workspace:stat"),
    exists: request<(matterId: string, path: string) => boolean>("workspace:exists"),
    listLocalMatterIds: request<() => string[]>("workspace:listLocalMatterIds"),
    reclaimMatter: request<(matterId: string, isErased?: boolean) => boolean>("workspace:reclaimMatter"),
    mirrorStats: request<() => R.MirrorStats>("workspace:mirrorStats"),
    /** With a hash, the file goes only while that is its content. */
    deleteFile: request<(matterId: string, path: string, hash?: string) => void>("workspace:deleteFile"),
    /**
     * Removes what the mirror fetched to a path. What somebody wrote there himself stays; with `isClaimed` it gets another
     * name, since a document has its place.
     */
    removeCopy: request<(matterId: string, path: string, isClaimed: boolean) => boolean>("workspace:removeCopy"),
    courtFormatCheck:
      request<(matterId: string, path: string) => R.CourtFormatViolation | null>("workspace:courtFormatCheck"),
    conformCourtFormat:
      request<(matterId: string, path: string) => R.ConformFileResult>("workspace:conformCourtFormat"),
    watch: request<(matterId: string) => void>("workspace:watch"),
    unwatch: request<(matterId: string) => void>("workspace:unwatch"),
    listGenerated: request<(matterId: string) => R.GeneratedFileEntry[]>("workspace:listGenerated"),
    /** With the hash of a file, only that content is replaced; null while somebody works on it here. */
    pullCloudFile:
      request<
        (
          matterId: string,
          path: string,
          url: string,
          savedAt: number,
          replaced?: string,
        ) => { bytes: number; hash: string } | null
      >("workspace:pullCloudFile"),
    /** What the firm knows of the file as it lies here; undefined when it was changed since, or is gone. */
    savedCopy: request<(matterId: string, path: string) => R.SavedVersion | undefined>("workspace:savedCopy"),
    /** Before the firm is asked to take it: a power cut may swallow the answer. */
    noteSending: request<(matterId: string, path: string, sent: R.SentVersion) => void>("workspace:noteSending"),
    noteSaved: request<(matterId: string, path: string, saved: R.SavedVersion) => void>("workspace:noteSaved"),
    /** Before the firm's copy moves: until it is noted anew, nobody takes a file here for the firm's. */
    forgetSaved: request<(matterId: string, path: string) => R.SavedVersion | undefined>("workspace:forgetSaved"),
    exportArchive: request<(matterId: string, matterName: string) => R.ArchiveResult>("workspace:exportArchive"),
    listPersonalGenerated: request<(organizationId: string) => R.DeskGeneratedFileEntry[]>("personal:listGenerated"),
    readPersonalFileBase64: request<(organizationId: string, path: string) => string>("personal:readFileBase64"),
    measurePersonalFile:
      request<
        (
          organizationId: string,
          path: string,
        ) => { hash: string; sizeBytes: number; editorStructure?: R.EditorStructure }
      >("personal:measureFile"),
    /** Throws unless the hash is that of its content from first to last. */
    sendPersonalFile:
      request<
        (
          organizationId: string,
          path: string,
          hash: string,
          url: string,
          headers: Record<string, string>,
        ) => R.HttpResult
      >("personal:sendFile"),
    statPersonalSourceFile:
      request<(organizationId: string, path: string) => { size: number }>("personal:statSourceFile"),
    renderPersonalHeicPreview: request<(organizationId: string, path: string) => string>("personal:renderHeicPreview"),
    openPersonalSourcePath: request<(organizationId: string, path: string) => void>("personal:openSourcePath"),
    savePersonalFileAs: request<(organizationId: string, path: string) => R.SaveResult>("personal:saveFileAs"),
    printPersonalFile: request<(organizationId: string, path: string) => R.PrintResult>("personal:printFile"),
    printPersonalHtmlAsPdf: request<(html: string, filename: string) => R.PrintResult>("personal:printHtmlAsPdf"),
    savePersonalHtmlAsPdf: request<(html: string, filename: string) => R.SaveResult>("personal:saveHtmlAsPdf"),
    writePersonalSourceFile:
      request<(organizationId: string, filename: string, contentBase64: string) => string>("personal:writeSourceFile"),
    movePersonalToMatter:
      request<
        (
          organizationId: string,
          matterId: string,
          paths: string[],
          renamed?: Record<string, string>,
          /** What the firm has of each file since it was filed. */
          saved?: Record<string, R.SavedVersion>,
        ) => { moved: string[] }
      >("personal:moveToMatter"),
    onFileEvent: push<R.WorkspaceFileEvent>("workspace:fileEvent"),
    onTurnSettled: push<{ matterId: string }>("agent:turnSettled"),
  },
  agent: {
    start: request<(turn: R.AgentStartParams) => void>("agent:start"),
    /** With the id of a turn only as long as the chat has begun no newer one. */
    cancel: request<(conversationId: string, turnId?: string) => void>("agent:cancel"),
    interject: request<(conversationId: string, text: string, from?: string) => boolean>("agent:interject"),
    proceedWithImports: request<(conversationId: string) => void>("agent:proceed-imports"),
    importOverrideActive: request<(conversationId: string) => boolean>("agent:import-override"),
    onEvent: push<AgentEvent>("agent:event"),
    /** The turns that this window has to write down, for a page that was loading when they spoke. */
    keptTurns: request<() => R.KeptTurn[]>("agent:kept-turns"),
    /** The backend holds the turn's reply, whole; with `next`, the turn goes on in another after the event named. */
    replyStored:
      request<(turnId: string, next: { replyId: string; after: number } | null) => void>("agent:reply-stored"),
    /** Whether the chat's turn runs, is about to, or has said what the backend doesn't hold yet. */
    hasTurn: request<(conversationId: string) => boolean>("agent:has-turn"),
    onPermissionRequest: push<R.PermissionRequest>("agent:permission-request"),
    /** Nobody waits for this answer any more. */
    onPermissionOver: push<R.PermissionOver>("agent:permission-over"),
    /** What still waits for an answer, for a page that was loading when it was asked. */
    pendingPermissions: request<() => R.PermissionRequest[]>("agent:pending-permissions"),
    respondPermission: request<
      (requestId: string, approved: boolean, always?: boolean) => void,
      [{ requestId: string; approved: boolean; always: boolean }]
    >("agent:permission-response", (requestId, approved, always) => [{ requestId, approved, always: always === true }]),
    listWebSites: request<(matterId: string) => string[]>("agent:web-sites:list"),
    removeWebSite: request<(matterId: string, site: string) => void, [{ matterId: string; site: string }]>(
      "agent:web-sites:remove",
      (matterId, site) => [{ matterId, site }],
    ),
    onQuestionRequest: push<R.QuestionRequest>("agent:question-request"),
    respondQuestion: request<
      (requestId: string, answers: R.QuestionAnswers) => void,
      [{ requestId: string; answers: R.QuestionAnswers }]
    >("agent:question-response", (requestId, answers) => [{ requestId, answers }]),
    pendingQuestions:
      request<(matterId: string, chatId: string) => { requestId: string; questions: R.AskUserQuestion[] }[]>(
        "agent:pending-questions",
      ),
  },
  voice: {
    getSessionPass: request<() => R.VoiceSessionPass>("voice:sessionPass"),
    speak: request<(text: string) => R.VoiceSpeakResult>("voice:speak"),
    log: oneWay<[line: string]>("voice:log"),
    wake: {
      /** Whether this installation has what it takes to recognize the phrase. */
      isInstalled: request<() => boolean>("voice:wake-installed"),
      start: oneWay<[]>("voice:wake-start"),
      stop: oneWay<[]>("voice:wake-stop"),
      audio: oneWay<[bytes: Uint8Array]>("voice:wake-audio"),
      onWake: push("voice:wake"),
      onUnavailable: push("voice:wake-unavailable"),
    },
  },
  uploads: {
    setActiveCount: oneWay<[count: number]>("uploads:active-count"),
  },
  closeGuard: {
    /** Whether the window shows or has sent something that is not saved yet. */
    setUnsaved: oneWay<[isUnsaved: boolean]>("close-guard:unsaved"),
    onAsk: push<R.CloseQuestion>("close-guard:ask"),
    shown: oneWay<[id: number]>("close-guard:shown"),
    answer: oneWay<[id: number, close: boolean]>("close-guard:answer"),
  },
  citecheck: {
    verify: request<(text: string) => R.CitecheckResult>("citecheck:verify"),
  },
};

/** Channels behind the members that the preload script writes by hand. */
export const innerChannels = {
  restartCheck: push<{ id: number }>("updater:restart-check"),
  restartCheckReply: oneWay<[reply: { id: number } & R.RestartReport]>("updater:restart-check-reply"),
  intakePut: request<(upload: R.IntakeUpload & { token: string }) => R.IntakeUploadResult>("intake:put"),
  intakeProgress: push<{ token: string; sent: number }>("intake:progress"),
};

/** Members that are answered in the window's own process, or do more than pass a call on. */
export type HandWrittenMembers = {
  app: {
    platform: "darwin" | "win32" | "linux";
    remoteSession: boolean;
    osVersion: string;
    arch: string;
    setZoomFactor: (factor: number) => void;
    getZoomFactor: () => number;
  };
  updater: { onRestartCheck: (report: () => R.RestartReport) => () => void };
  intake: {
    pathForFile: (file: File) => string;
    put: (upload: R.IntakeUpload, onProgress?: (sentBytes: number) => void) => Promise<R.IntakeUploadResult>;
  };
};

type Member<C> =
  C extends Request<infer Call, infer _Wire>
    ? (...args: Parameters<Call>) => Promise<Awaited<ReturnType<Call>>>
    : C extends OneWay<infer Args>
      ? (...args: Args) => void
      : C extends Push<infer Payload>
        ? (callback: (payload: Payload) => void) => () => void
        : { [Name in keyof C]: Member<C[Name]> };

/** The object that the page finds as `api`. */
export type Api = { [Family in keyof typeof channels]: Member<(typeof channels)[Family]> } & HandWrittenMembers;
