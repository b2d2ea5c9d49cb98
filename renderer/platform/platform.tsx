/** The one object through which screens reach files, printing, the assistant and the address of the window. */
import {
  type AnchorHTMLAttributes,
  type ComponentType,
  type Context,
  createContext,
  type ReactNode,
  useContext,
} from "react";
import { Link } from "react-router";
import { swapView } from "../kit/swap-view";
import { AskTolvoButton } from "./ask-button";
import { arrayBufferToBase64, base64ToBytes, fetchAsAddress } from "./bytes";
import { workProductSyncPlatform } from "./sync-failures";
import { openWeb } from "./web";

export type ParamOptions = { replace?: boolean };

/**
 * Taken from what the factory returns, so a member added there reaches the screens' type by
 * itself. The header members are not made there: whoever builds the platform has to add them.
 */
export type WorkspacePlatform = ReturnType<typeof createDesktopPlatform> & HeaderMembers & MatterMembers;

/** What other areas put into the headers of the screens. */
export type HeaderMembers = {
  /** The spoken conversation, while there is one. */
  HeaderAsk: ComponentType;
  TalkToTolvo: ComponentType;
};

/** Present only below the screen of a matter. */
type MatterMembers = {
  /**
   * Optional, so a screen has to check that it is there before it calls it.
   */
  deleteWorkspaceFile?: (matterId: string, path: string) => Promise<void>;
  openCourtFormatFix?: (matterId: string, path: string, fileName: string) => Promise<boolean>;
};

declare global {
  // It has to be `var`: `let` or `const` would not become a property of `globalThis` for the
  // compiler.
  var __tolvoWorkspacePlatformContext: Context<WorkspacePlatform | null> | undefined;
}

/** One for the whole window, so that a second copy of the screens' code finds the same platform. */
globalThis.__tolvoWorkspacePlatformContext ??= createContext<WorkspacePlatform | null>(null);
/**
 * Read back from `globalThis`, not from a call of `createContext`: each such call makes a separate
 * context, and a provider of one copy would be invisible to `usePlatform` of the other.
 */
export const PlatformContext = globalThis.__tolvoWorkspacePlatformContext;

/**
 * Everyone who reads the context is drawn again when `platform` is another object, so the caller
 * should keep the same one until something in it changes.
 */
export function PlatformProvider({ platform, children }: { platform: WorkspacePlatform; children: ReactNode }) {
  return <PlatformContext value={platform}>{children}</PlatformContext>;
}

export function usePlatform(): WorkspacePlatform {
  const platform = useContext(PlatformContext);
  if (!platform) throw new Error("usePlatform must be used within a PlatformProvider");
  return platform;
}

/**
 * The router's part, handed in so that the factory needs no hooks. `searchParams` is the address
 * at one moment: after a change the platform has to be built again, or the next change would start
 * from the old parameters.
 */
export type WindowRouter = {
  navigate: (to: string, options?: ParamOptions) => void;
  searchParams: URLSearchParams;
  setSearchParams: (params: URLSearchParams, options?: ParamOptions) => void;
};

export const DesktopLink = ({ href, ...rest }: AnchorHTMLAttributes<HTMLAnchorElement> & { href: string }) => (
  <Link to={href} {...rest} />
);

/**
 * Members such as `api.file.saveAs` are picked up while this runs, so `api` must be there by then,
 * and replacing it later would not reach them. Those wrapped in a function look it up at each
 * call.
 */
export function createDesktopPlatform({ navigate, searchParams, setSearchParams }: WindowRouter, appVersion?: string) {
  // Changes that belong together have to go into one call. Two calls on the same platform both
  // start from the same `searchParams`, so the second would leave out what the first has set.
  const setSearchParamsBatch = (entries: Record<string, string | null>, options?: ParamOptions) => {
    // A copy, because the router's own object must not change under the screens that read it.
    const next = new URLSearchParams(searchParams);
    // Null takes the key out, while an empty string stays as a key without a value. From
    // `tab=files&q=x`, the entries `{ q: null, page: "2" }` make `tab=files&page=2`.
    for (const [key, value] of Object.entries(entries)) value === null ? next.delete(key) : next.set(key, value);
    swapView(() => setSearchParams(next, { replace: options?.replace }), "page");
  };
  return {
    host: { kind: "desktop" as const, appVersion },
    navigate: (to: string, options?: ParamOptions) => navigate(to, { replace: options?.replace }),
    openWeb,
    searchParams,
    setSearchParam: (key: string, value: string | null, options?: ParamOptions) =>
      setSearchParamsBatch({ [key]: value }, options),
    setSearchParamsBatch,
    Link: DesktopLink as ComponentType<AnchorHTMLAttributes<HTMLAnchorElement> & { href: string }>,
    resolveFileUrl: fetchAsAddress,
    saveFileAs: api.file.saveAs,
    openFileExternally: async (url: string, filename: string) => {
      await api.file.openTemp(url, filename);
    },
    printFileNative: api.file.printNative,
    // Bytes travel to the desktop process as base64 text. They are encoded here and in `save`
    // below, and decoded in `read` and `renderHeicPreview`, so screens only ever handle bytes.
    putSignedUrl: (url: string, headers: Record<string, string>, bytes: ArrayBuffer | Uint8Array) =>
      api.file.put(url, headers, arrayBufferToBase64(bytes)),
    allowedWebSites: { list: api.agent.listWebSites, remove: api.agent.removeWebSite },
    exportMatterArchive: api.workspace.exportArchive,
    intake: api.intake,
    caseImport: api.caseImport,
    readClipboardFiles: api.clipboard.readFiles,
    personalAttachments: {
      save: async (organizationId: string, fileName: string, bytes: ArrayBuffer | Uint8Array) => ({
        relPath: await api.workspace.writePersonalSourceFile(organizationId, fileName, arrayBufferToBase64(bytes)),
      }),
      read: async (organizationId: string, path: string) =>
        base64ToBytes(await api.workspace.readPersonalFileBase64(organizationId, path)),
      stat: api.workspace.statPersonalSourceFile,
      openInSystemViewer: api.workspace.openPersonalSourcePath,
      renderHeicPreview: async (organizationId: string, path: string) =>
        base64ToBytes(await api.workspace.renderPersonalHeicPreview(organizationId, path)),
    },
    personalGenerated: {
      list: api.workspace.listPersonalGenerated,
      saveAs: api.workspace.savePersonalFileAs,
      print: api.workspace.printPersonalFile,
      printHtmlAsPdf: api.workspace.printPersonalHtmlAsPdf,
      saveHtmlAsPdf: api.workspace.savePersonalHtmlAsPdf,
    },
    workProductSync: workProductSyncPlatform,
    agent: {
      start: api.agent.start,
      cancel: api.agent.cancel,
      interject: api.agent.interject,
      proceedWithImports: api.agent.proceedWithImports,
      importOverrideActive: api.agent.importOverrideActive,
      onEvent: api.agent.onEvent,
      keptTurns: api.agent.keptTurns,
      replyStored: api.agent.replyStored,
      hasTurn: api.agent.hasTurn,
      onQuestionRequest: api.agent.onQuestionRequest,
      respondQuestion: api.agent.respondQuestion,
      pendingQuestions: api.agent.pendingQuestions,
    },
    AskButton: AskTolvoButton,
  };
}
