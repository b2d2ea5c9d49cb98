/** Builds the session of a chat: its folder, its tools, what it may change, its prompt and its engine. */
import { api } from "../../backend/_generated/api";
import type { AgentStartParams } from "../../bridge/records";
import { withBackend } from "../account/backend";
import { modelBase } from "../account/endpoints";
import type { SessionOwner } from "../account/identity";
import { QueryEngine } from "../agent/engine";
import { createFenceNonce } from "../agent/fence";
import type { gatewayModels } from "../agent/gateway/model";
import type { PermissionRequest, ToolContext } from "../agent/tool";
import type { reportError } from "../shell/report";
import { buildJailedAutoBroker } from "../tools/permissions";
import { buildMatterToolRegistry, type MatterToolDeps } from "../tools/registry";
import type { WorkspaceRoots } from "../workspace/roots";
import { toHistory } from "./history";
import type { SessionFacts } from "./session-facts";
import { buildMatterSystemPrompt, localIsoDate } from "./system-prompt";
import type { AgentSession, TurnTable } from "./turns";

const LOCAL_SIZING_MODEL = "anthropic/claude-sonnet-5";
const DEFAULT_CONTEXT_BUDGET_TOKENS = 200_000;

export type SessionServices = {
  roots: WorkspaceRoots;
  /** The host callbacks of the session's tools; a tool is there only with its callback. */
  toolDeps: (session: SessionFacts) => MatterToolDeps;
  createGatewayModel: ReturnType<typeof gatewayModels>;
  getToken: () => string | undefined;
  /** Asks the user in the window that started the turn. */
  confirm: (routingKey: string, request: PermissionRequest) => Promise<boolean>;
  /** Sends an update of the host's own into the chat's running turn. */
  emit: TurnTable["emit"];
  reportError: typeof reportError;
};

export async function createSession(
  params: AgentStartParams,
  owner: SessionOwner | undefined,
  { roots, toolDeps, createGatewayModel, getToken, confirm, emit, reportError }: SessionServices,
): Promise<AgentSession> {
  const { conversationId, matterId, matterName = "Untitled matter", message, effort = "normal" } = params;
  if (!matterId) throw new Error("The Desk can't run turns yet. Ask in a matter instead.");
  const { root } = roots.ensureWorkspace(matterId);
  const modelId = params.model ?? LOCAL_SIZING_MODEL;
  const abort = new AbortController();
  const toolRegistry = buildMatterToolRegistry(
    toolDeps({
      ...{ chatId: conversationId, model: modelId, routingKey: matterId, matterId, root, abortSignal: abort.signal },
      noteWebAddresses: () => undefined,
    }),
  );
  const toolContext: ToolContext = {
    cwd: root,
    projectPath: root,
    projectId: matterId,
    abortSignal: abort.signal,
    permissionBroker: buildJailedAutoBroker({
      root,
      confirm: (request) => answerUnlessAborted(confirm(matterId, request), abort.signal),
    }),
  };

  const fenceNonce = createFenceNonce();
  const buildPrompt = () =>
    buildMatterSystemPrompt({ matterName, tools: toolRegistry, fenceNonce, today: localIsoDate(new Date()) });
  const prompt: AgentSession["prompt"] = {
    text: buildPrompt(),
    next: async () => {
      const text = buildPrompt();
      return text === prompt.text ? undefined : text;
    },
  };

  const gateTurn: AgentSession["gateTurn"] = { current: { modelMessage: message, message, effort } };
  const model = createGatewayModel(modelId, {
    baseURL: modelBase(),
    getToken: () => {
      const token = getToken();
      if (!token) throw new Error("Not signed in — the agent needs an active session to reach the model.");
      return token;
    },
    matterId,
    effort: () => gateTurn.current.effort,
    threadId: conversationId,
    onContextBudget: (tokens) => engine.setMaxContextTokens(tokens),
    onUpstreamPing: () => emit(conversationId, { type: "model_activity" }),
    onUpstreamReasoning: (reasoning) => emit(conversationId, { type: "model_activity", reasoning }),
  });
  const engine = new QueryEngine({
    model,
    toolRegistry,
    toolContext,
    systemPrompt: prompt.text,
    untrustedFenceNonce: fenceNonce,
    enableAnthropicCache: modelId.startsWith("anthropic/"),
    maxContextTokens: DEFAULT_CONTEXT_BUDGET_TOKENS,
    initialMessages: await loadHistory(conversationId, message, reportError),
  });

  const now = Date.now();
  const times = { createdAt: now, lastTurnAt: now };
  return { engine, matterId, model: modelId, abort, ...times, running: false, gateTurn, prompt, owner };
}

async function loadHistory(chatId: string, message: string, reportError: SessionServices["reportError"]) {
  try {
    const rows = await withBackend((client) => client.query(api.chats.listMessages, { chatId }));
    return toHistory(rows ?? [], message);
  } catch (error) {
    console.warn("[agent-host] history hydration failed (starting fresh):", error);
    reportError("agent-history-hydrate", error);
    return [];
  }
}

/** Stopping the session answers an open question with no. */
function answerUnlessAborted(answer: Promise<boolean>, signal: AbortSignal): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const refuse = () => resolve(false);
    if (signal.aborted) refuse();
    signal.addEventListener("abort", refuse, { once: true });
    answer.then(resolve, reject).finally(() => signal.removeEventListener("abort", refuse));
  });
}
