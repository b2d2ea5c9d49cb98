/** What the updater needs of the library that fetches and installs updates, and what that library is taught first. */
import type { AppUpdater, NsisUpdater } from "electron-updater";
import type { ReportCaught } from "../../shared/reports";

export type UpdaterLog = { info: (line: string) => void; warn: (line: string) => void };

/** Resolves with null when the installer is accepted, with the refusal's text when it is not. */
export type SignatureVerifier = (publisherNames: string[], file: string) => Promise<string | null>;
export type OfferedUpdate = { version: string; releaseNotes?: unknown };
export type UpdateCheck = {
  isUpdateAvailable: boolean;
  updateInfo: OfferedUpdate;
  /** The download that the check has started. */
  downloadPromise?: Promise<unknown> | null;
};

export type UpdateEngine = Pick<
  AppUpdater,
  | "autoDownload"
  | "autoInstallOnAppQuit"
  | "allowDowngrade"
  | "allowPrerelease"
  | "channel"
  | "isUpdateSupported"
  | "checkForUpdates"
  | "downloadUpdate"
  | "quitAndInstall"
  | "setFeedURL"
  | "on"
  | "off"
>;

type RequestFactory = { createRequest: (options: unknown, answer: (response: NodeJS.EventEmitter) => void) => unknown };
/** Members that the library keeps to itself. */
type Inner = { httpExecutor?: RequestFactory | null; verifySignature?: (file: string) => Promise<string | null> };

const guarded = new WeakSet<RequestFactory>();

/** A connection that drops on an answer already dealt with must not surface as an uncaught error. */
export function guardUpdaterResponses(updater: AppUpdater, log: UpdaterLog, report: ReportCaught): void {
  const factory = (updater as unknown as Inner).httpExecutor;
  if (typeof factory?.createRequest !== "function") {
    report("updater-response-guard", "no-executor");
    return;
  }
  if (guarded.has(factory)) return;
  guarded.add(factory);
  const createRequest = factory.createRequest.bind(factory);
  factory.createRequest = (options, answer) =>
    createRequest(options, (response) => {
      response.on("error", (error: Error) =>
        log.info(`[updater] connection dropped on an answer already dealt with: ${error.message}`),
      );
      answer(response);
    });
}

/** Every installer for Windows has to pass; the library would let one through when no publisher is configured. */
export function requireSignature(updater: NsisUpdater, verify: SignatureVerifier, publisherNames: string[]): void {
  updater.disableWebInstaller = true; // its package carries no signature
  updater.verifyUpdateCodeSignature = (_names, file) => verify(publisherNames, file);
  (updater as unknown as Inner).verifySignature = (file) => verify(publisherNames, file);
}
