/** Puts the parts of the host together: what a session is built from, and what goes on around its turns. */
import { homedir } from "node:os";
import { join } from "node:path";
import { app } from "electron";
import { api } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { TOLVO_SKILLS_DIR } from "../../shared/workspace-paths";
import { currentSessionOwner, getFreshAccessToken } from "../account";
import { clientHeaderValue } from "../account/app-version";
import { withBackend } from "../account/backend";
import { modelBase } from "../account/endpoints";
import { gatewayModels } from "../agent/gateway/gateway-models";
import { downloadAllowed } from "../files/allowed-transfers";
import { courtFormatStore } from "../legal/court/kept-court-formats";
import { citationDeps } from "../legal/sources";
import { noteGatewayUpdateRequired } from "../required-version";
import { reportCaught, reportError } from "../shell/report";
import { loadSkills } from "../tools/skills/load";
import { webSiteAllowance } from "../tools/web/allowed-sites";
import { workspaces } from "../workspace";
import { createToldGaps } from "./after-turn/checklist";
import type { PassServices } from "./after-turn/pass-services";
import { runPostTurnPasses } from "./after-turn/passes";
import { createImportGate, type ImportStatus } from "./arriving-documents-gate";
import { createFinishGate } from "./before-finish/finish-gate";
import { createFirmFiles } from "./context/firm-skills-and-letterhead";
import { createPromptContextLoader } from "./context/prompt-context-loader";
import { questionBefore } from "./earlier-messages";
import { createTurnTable, type TurnTable } from "./one-turn-at-a-time";
import type { RoundTrips } from "./questions-and-permissions";
import { createSession, type SessionServices } from "./session";
import { createHostModels, LOCAL_SIZING_MODEL } from "./talking-and-reviewing-models";
import { createToolCallbacks } from "./tool-callbacks";

/**
 * Builds the parts in order of need, with one circle: sessions and passes talk to the turn table,
 * which itself needs them. They reach `turns` through arrow functions that run later; reading it
 * directly while they are being built would throw, as the constant isn't set yet.
 */
export function assembleHost(
  roundTrips: RoundTrips,
  /** Waits until the backend holds what the chat's earlier turns have said. */
  earlierStored: (chatId: string, turnId: string | undefined) => Promise<void>,
) {
  // `turns` of the workspaces is renamed because that name belongs to the turn table below.
  const {
    roots,
    checks,
    documents,
    upkeep,
    leaveUnjoined,
    generated,
    docTypes,
    runningTurns,
    textsOf,
    turns: provenance,
  } = workspaces();
  // Given as a function, so the header needn't be known when the host is assembled.
  const createGatewayModel = gatewayModels(() => ({
    clientHeader: clientHeaderValue(),
    onClientUpdateRequired: noteGatewayUpdateRequired,
  }));
  const models = createHostModels({
    createGatewayModel,
    modelBase,
    getToken: getFreshAccessToken,
    currentOwner: currentSessionOwner,
  });
  // One loader serves the sessions, the finish gate and the turn table, so the single forget() in
  // dismiss reaches all three.
  const context = createPromptContextLoader({ asUser: withBackend, reportError });
  const toolDeps = createToolCallbacks({ askUser: roundTrips.askViaRenderer, createGatewayModel });
  const reviews = { checks, models, reportCaught, reportError };
  /** Fires when the signed-in person goes, and is then made anew for the next. */
  let presence = new AbortController();

  const imports = createImportGate({
    readStatus: readImportStatus,
    async fetchTexts(matterId, paths) {
      // A list of documents from a minute ago says that what has just come in is not ready.
      documents.invalidateCorpusCatalog(matterId);
      // One text that fails rejects the whole call. The gate reports that and lets the turn go on.
      await Promise.all(paths.map(documents.makeTextHydrator(matterId)));
    },
    reportError,
  });

  const sessions: SessionServices = {
    roots,
    asUser: withBackend,
    findPlaces: async (matterId) => (await documents.catalogs.get(matterId))?.index.paths,
    context,
    toolDeps,
    models,
    reportError,
    firmFiles: createFirmFiles({
      home: homedir(),
      asUser: withBackend,
      download: downloadAllowed,
      reportError,
    }),
    // Skills come from four places: those shipped with the application, the user's home folder,
    // the matter's folder and the firm's folder, which the session hands in.
    loadSkills: ({ root, firmFolder }) =>
      loadSkills({
        bundled: bundledSkillsDir(),
        user: join(homedir(), TOLVO_SKILLS_DIR),
        project: [join(root, TOLVO_SKILLS_DIR)],
        firm: firmFolder,
        onWarn: (warning) => console.warn(`[skills] ${warning}`),
      }),
    confirm: roundTrips.confirmViaRenderer,
    isAllowedSite: (matterId, address) => webSiteAllowance().allows(matterId, address),
    createFinishGate: (session) =>
      createFinishGate(session, {
        ...reviews,
        courtFormats: () => courtFormatStore().all(),
        filingFormOf: context.filingFormOf,
        findUnread: (matterId, stop) => textsOf(matterId).complete(stop),
        // Goes through the turn table, which is created further down; the arrow puts off the
        // lookup until a review asks.
        draftExclusions: (chatId) => turns.draftExclusions(chatId),
      }),
    turns: {
      emit: (chatId, update) => turns.emit(chatId, update),
      noteServedFamily: (chatId, family) => turns.noteServedFamily(chatId, family),
    },
  };
  // Made once for the host. What `toldGaps` and `soughtAuthorities` hold therefore outlasts single
  // turns and sessions, and dismiss doesn't reset it.
  const passes: PassServices = {
    ...reviews,
    toldGaps: createToldGaps(),
    soughtAuthorities: new Set(),
    tellAssistant: (chatId, news) => turns.tellAssistant(chatId, news),
    asUser: withBackend,
    matterRoot: roots.matterWorkspaceRoot,
    listGenerated: generated.list,
    beginCompletion: provenance.beginCompletion,
    skillFor: docTypes.skillFor,
    skillFolders: (root) => [join(root, TOLVO_SKILLS_DIR), join(homedir(), TOLVO_SKILLS_DIR), bundledSkillsDir()],
    // The passes run beside the chat: web addresses noted by their tools are dropped, and no words
    // of the user are handed on. The spread must stand first, so that the `citations` below it
    // replaces the one from the common callbacks.
    toolDeps: async (matterId, root, abortSignal) => ({
      ...(await toolDeps({
        chatId: "",
        routingKey: matterId,
        matterId,
        model: LOCAL_SIZING_MODEL,
        root,
        abortSignal,
        noteWebAddresses: () => undefined,
        userWords: () => "",
      })),
      // What the passes verify is not counted among what the assistant verified for its user.
      citations: citationDeps(matterId),
    }),
  };

  const turns: TurnTable = createTurnTable({
    currentOwner: currentSessionOwner,
    createSession: (params, owner) => {
      const { matterId } = params;
      // Started and not waited for, so a slow or failing clean-up neither delays nor prevents the
      // session; a failure is just reported.
      if (matterId) upkeep.pruneStaleMirrors(matterId).catch((error) => reportError("corpus-prune", error));
      return createSession(params, owner, sessions);
    },
    imports,
    leaveUnjoined,
    surroundingsOf: context.surroundingsOf,
    earlierStored,
    questionBefore: (chatId, message) => withBackend((client) => questionBefore(client, chatId, message)),
    beat: (chatId) =>
      withBackend((client) => client.mutation(api.chats.heartbeatStreaming, { chatId: chatId as Id<"chats"> })),
    onTurn: runningTurns,
    // Not awaited, so the turn is over while its passes still run. The signal is read when the
    // turn ends: passes begun before a dismissal hold the aborted one, later ones the new.
    afterTurn: (turn) => void runPostTurnPasses({ ...turn, stop: presence.signal }, passes),
    reportError,
  });
  return {
    turns,
    imports,
    /** Ends whatever works for the person who has gone. */
    dismiss(reason: string): void {
      // The abort must come before the replacement. The other way round, the new controller would
      // be aborted and the running passes would never hear of it.
      presence.abort();
      presence = new AbortController();
      roundTrips.dismissAll();
      turns.clearAllAgentSessions(reason);
      context.forget();
    },
  };
}

/** The skills that ship with the application. */
const bundledSkillsDir = () =>
  join(app.isPackaged ? process.resourcesPath : join(app.getAppPath(), "resources"), "skills");

/**
 * The gate learns of an unusable status only by a throw, so both an empty answer and an unreadable
 * matter become errors. Passed on as a status, they could look like a matter where nothing is
 * coming in.
 */
async function readImportStatus(matterId: string): Promise<ImportStatus> {
  const status = await withBackend((client) => client.query(api.documents.importGateStatus, { matterId }));
  if (!status) throw new Error("not signed in");
  if (!status.readable) throw new Error("matter not readable");
  return status;
}
