/** The assistant's host: puts its parts together and answers the window's `agent` channels. */
import { randomUUID } from "node:crypto";
import type { BrowserWindow } from "electron";
import { api } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { channels } from "../../bridge/channels";
import type { AgentStartParams } from "../../bridge/records";
import type { AgentUpdate, QueryUpdate } from "../../shared/chat";
import { currentSessionOwner, getStoredAccessToken, onSignedInUserGone } from "../account";
import { clientHeaderValue } from "../account/app-version";
import { withBackend } from "../account/backend";
import { gatewayModels } from "../agent/gateway/model";
import { handle, handleFrom, send } from "../shell/channels";
import { reportCaught, reportError } from "../shell/report";
import { webSiteAllowance } from "../tools/web-site-store";
import { clientPolicyBlock, noteGatewayUpdateRequired } from "../updater/policy";
import { workspaces } from "../workspace";
import {
  classifyToolError,
  classifyTurnError,
  invalidInputShape,
  isExpectedDenial,
  sanitizedError,
  toolErrorTags,
} from "./failure-classes";
import { createRoundTrips } from "./round-trips";
import { createSession } from "./session";
import { createToolCallbacks } from "./tool-callbacks";
import { createTurnTable } from "./turns";

/** The window that last started a turn on a matter: its questions are asked there. */
const senders = new Map<string, BrowserWindow>();
let activeTurns = 0;
/** Assistant turns that run now. */
export const activeAgentTurns = (): number => activeTurns;

export function registerAgentHandlers(): void {
  const { roots, upkeep, runningTurns, followTurn } = workspaces();
  const roundTrips = createRoundTrips({
    askerOf: (routingKey) => {
      const window = senders.get(routingKey);
      if (!window || window.isDestroyed()) return undefined;
      return {
        askPermission: (request) => send(window, channels.agent.onPermissionRequest, request),
        askQuestion: (request) => send(window, channels.agent.onQuestionRequest, request),
      };
    },
    allowSite: (matterId, address) => webSiteAllowance().allow(matterId, address),
    reportMissingWindow: () => reportCaught("agent-question", "no-window"),
  });
  const createGatewayModel = gatewayModels(() => ({
    clientHeader: clientHeaderValue(),
    onClientUpdateRequired: noteGatewayUpdateRequired,
  }));

  const toolDeps = createToolCallbacks({ askUser: roundTrips.askViaRenderer, createGatewayModel });

  const turns = createTurnTable({
    currentOwner: currentSessionOwner,
    createSession: (params, owner) => {
      const { matterId } = params;
      if (matterId) upkeep.pruneStaleMirrors(matterId).catch((error) => reportError("corpus-prune", error));
      return createSession(params, owner, {
        roots,
        createGatewayModel,
        getToken: getStoredAccessToken,
        confirm: roundTrips.confirmViaRenderer,
        emit: (chatId, update) => turns.emit(chatId, update),
        reportError,
        toolDeps,
      });
    },
    beat: (chatId) =>
      withBackend((client) => client.mutation(api.chats.heartbeatStreaming, { chatId: chatId as Id<"chats"> })),
    onTurn: runningTurns,
    reportError,
  });
  turns.startSessionSweeper();
  onSignedInUserGone((reason) => {
    roundTrips.dismissAll();
    turns.clearAllAgentSessions(reason);
  });

  handleFrom(channels.agent.start, async (window, params) => {
    if (!isStartable(params)) {
      throw new Error("agent:start requires { conversationId, message } plus matterId or organizationId");
    }
    const turnId = acceptTurnId(params.turnId, randomUUID);
    const push = (update: AgentUpdate) =>
      send(window, channels.agent.onEvent, { conversationId: params.conversationId, turnId, update });
    const block = clientPolicyBlock();
    if (block) {
      console.warn("[agent] turn refused: client update required");
      push({ type: "error", error: `${block.message} [code:client_update_required]` });
      push({ type: "done" });
      return;
    }
    senders.set(params.matterId ?? `personal:${params.organizationId}`, window);
    const followed = followTurn(params);
    activeTurns++;
    try {
      await turns.startTurn(params, (update) => {
        reportUpdate(update);
        followed.note(update);
        push(update);
      });
      push({ type: "done" });
    } catch (error) {
      console.warn(`[agent] turn threw: ${messageOf(error)}`);
      reportError("agent-turn", sanitizedError(error));
      push({ type: "error", error: messageOf(error) });
    } finally {
      activeTurns--;
      await followed.settle();
    }
  });
  handle(channels.agent.cancel, (chatId) => {
    roundTrips.dismissQuestionsOf(chatId);
    turns.cancelTurn(chatId);
  });
  handle(channels.agent.interject, (chatId, text, from?: string) =>
    typeof chatId === "string" && typeof text === "string" ? turns.interjectTurn(chatId, text, from) : false,
  );
  handle(channels.agent.respondPermission, (answer) => {
    if (typeof answer?.requestId !== "string") return;
    return roundTrips.answerPermission(answer.requestId, answer.approved === true, answer.always === true);
  });
  handle(channels.agent.listWebSites, (matterId) =>
    typeof matterId === "string" && matterId ? webSiteAllowance().list(matterId) : [],
  );
  handle(channels.agent.removeWebSite, async (choice) => {
    if (typeof choice?.matterId !== "string" || typeof choice.site !== "string") return;
    await webSiteAllowance().remove(choice.matterId, choice.site);
  });
  handle(channels.agent.respondQuestion, (answer) => {
    if (typeof answer?.requestId !== "string") return console.warn("[askUser] response with invalid payload", answer);
    const answers = typeof answer.answers === "object" ? answer.answers : null;
    if (!roundTrips.answerQuestion(answer.requestId, answers)) {
      console.warn(`[askUser] response for UNKNOWN request ${answer.requestId}`);
    }
  });
  handle(channels.agent.pendingQuestions, (matterId, chatId) =>
    typeof matterId === "string" ? roundTrips.pendingQuestions(matterId, chatId) : [],
  );
}

/** The window's own id for a turn, when it is one that can't be mistaken. */
export function acceptTurnId(given: unknown, mint: () => string): string {
  return typeof given === "string" && /^[\w-]{8,64}$/.test(given) ? given : mint();
}

function isStartable(params: Partial<AgentStartParams> | undefined): params is AgentStartParams {
  const isText = (value: unknown) => typeof value === "string";
  return (
    isText(params?.conversationId) &&
    isText(params?.message) &&
    (isText(params?.matterId) || isText(params?.organizationId))
  );
}

/** Tells the makers what went wrong, by class alone. */
function reportUpdate(update: QueryUpdate): void {
  if (update.type === "error" && !isExpectedDenial(update.error)) {
    console.warn(`[agent] turn failed: ${update.error}`);
    reportCaught("agent-turn", classifyTurnError(update.error));
  }
  if (update.type === "tool-error") {
    console.warn(`[agent] tool ${update.toolName} failed: ${update.error}`);
    const reason = update.expected ? undefined : classifyToolError(update.error);
    if (!reason) return;
    if (update.toolName === "askUser" && reason === "timeout") {
      console.info("[agent-tool] askUser timed out — proceeding on assumption");
      return;
    }
    const fields = reason === "invalid-input" ? invalidInputShape(update.error) : undefined;
    reportCaught("agent-tool", reason, {
      tool: update.toolName,
      ...(fields && { fields }),
      ...toolErrorTags(update.error),
    });
  }
  if (update.type === "completed" && update.stopReason && update.stopReason !== "end_turn") {
    console.warn(`[agent] turn ended early: ${update.stopReason}`);
  }
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));
