/** Builds the session of a chat: its folder, its tools, what it may change, its prompt and its engine. */
import { api } from "../../backend/_generated/api";
import type { AgentStartParams } from "../../bridge/records";
import { runsFirm } from "../../shared/matters/roles";
import type { withBackend } from "../account/backend";
import type { SessionOwner } from "../account/signed-in-user";
import type { FinishGate } from "../agent/conversation";
import { QueryEngine } from "../agent/engine";
import { createFenceNonce } from "../agent/fence";
import type { PermissionRequest, ToolContext } from "../agent/tool";
import type { reportError } from "../shell/report";
import type { PaperRecord } from "../tools/paper-record";
import { buildJailedAutoBroker } from "../tools/permissions";
import { buildMatterToolRegistry, type MatterToolDeps } from "../tools/registry";
import { formatSkillListing, type SkillRecord } from "../tools/skills/load";
import { NoDeskOwnerError, type WorkspaceRoots } from "../workspace/roots";
import type { FindPlaces } from "./context/corpus-overview";
import type { createFirmFiles } from "./context/firm-skills-and-letterhead";
import type { PromptContextLoader } from "./context/prompt-context-loader";
import { readHistory, UNREAD_HISTORY } from "./earlier-messages";
import { createHeardWords, offeredSteps } from "./heard-words";
import type { AgentSession, TurnTable } from "./one-turn-at-a-time";
import { placeLetterhead } from "./place-letterhead";
import type { SessionFacts } from "./session-facts";
import { readMatterPrompt, readPersonalPrompt } from "./session-prompt";
import { type HostModels, LOCAL_SIZING_MODEL } from "./talking-and-reviewing-models";
import { removeLegacyWebPages } from "./tool-callbacks/research";

/**
 * Passed to `windowOf` for the first sizing, before `onContextBudget` has reported a figure for
 * the model.
 */
const DEFAULT_CONTEXT_BUDGET_TOKENS = 200_000;

/** A session as its finish gate sees it. */
export type GatedSession = {
  /**
   * Required here, because a session without a matter gets no finish gate at all.
   */
  matterId: string;
  root: string;
  chatId: string;
  stop: AbortSignal;
  gateTurn: AgentSession["gateTurn"];
  papers: Pick<PaperRecord, "list" | "notWritten" | "atStart" | "documentsRead">;
  /** What stands in the conversation in the user's name, the host's remarks included. */
  userMessages: () => string[];
  /** What the user has answered on question cards, each with its question. */
  userAnswers: () => readonly string[];
  citations?: MatterToolDeps["citations"];
  readOpinion?: MatterToolDeps["readOpinion"];
};

export type SessionServices = {
  roots: WorkspaceRoots;
  asUser: typeof withBackend;
  findPlaces: FindPlaces;
  context: PromptContextLoader;
  firmFiles: ReturnType<typeof createFirmFiles>;
  /** The skills of a session: those that ship, the firm's, the user's and the workspace's own. */
  loadSkills: (place: { root: string; firmFolder: string | undefined }) => SkillRecord[];
  /** The host callbacks of the session's tools; a tool is there only with its callback. */
  toolDeps: (session: SessionFacts) => Promise<MatterToolDeps>;
  models: HostModels;
  /** Asks the user in the window that started the turn. */
  confirm: (routingKey: string, request: PermissionRequest, stop: AbortSignal) => Promise<boolean>;
  /** Whether the user has allowed the address's site for the whole matter. */
  isAllowedSite: (matterId: string, address: string) => Promise<boolean>;
  createFinishGate: (session: GatedSession) => FinishGate;
  turns: Pick<TurnTable, "emit" | "noteServedFamily">;
  reportError: typeof reportError;
};

export async function createSession(
  params: AgentStartParams,
  owner: SessionOwner | undefined,
  services: SessionServices,
): Promise<AgentSession> {
  const { conversationId: chatId, matterId, message, effort = "normal", model: modelId = LOCAL_SIZING_MODEL } = params;
  const { context, firmFiles, models, turns, reportError } = services;
  const contextTokens = models.windowOf(modelId, DEFAULT_CONTEXT_BUDGET_TOKENS);
  // One nonce for the whole session: the earlier messages are read with it and the engine receives
  // the same one, so both agree on how fenced text is marked.
  const fenceNonce = createFenceNonce();
  // Started now and awaited when the engine is built, so it runs beside the rest. `loadHistory`
  // catches its own failures, so nothing is left rejecting if a later step throws first.
  const history = loadHistory({ chatId, message, contextTokens, fenceNonce }, services);
  const matter = matterId ? await context.loadSessionMatter(matterId) : undefined;
  // For a matter the organisation comes from its record alone, even if `params` names one. If the
  // record can't be read, it stays undefined.
  const organizationId = matterId ? matter?.organizationId : params.organizationId;
  // Must come before the prompt is read: it gives the folder, and for the Desk it refuses people
  // without a seat before any of the firm's context is loaded.
  const { root, routingKey } = await openWorkspace(params, services);
  // Not awaited yet, so it overlaps with the syncing below. `openWorkspace` has already refused a
  // Desk session without an organisation, so the fallback just satisfies the type.
  const reading = matterId
    ? readMatterPrompt({ matterId, matter, matterName: params.matterName, root }, services)
    : readPersonalPrompt({ organizationId: organizationId ?? "", chatId }, services);

  const [letterhead, firmFolder, memory] = await Promise.all([
    firmFiles.syncFirmLetterhead(organizationId),
    firmFiles.syncFirmSkills(organizationId),
    matterId ? context.loadMemory(matterId) : undefined,
    removeLegacyWebPages(root, reportError),
  ]);
  // Has to follow the sync, which yields the folder of the firm's skills.
  const skills = services.loadSkills({ root, firmFolder });
  // One signal for the tools, the permission questions and the finish gate. The controller goes
  // out with the session, so whoever holds the session can end them all together.
  const abort = new AbortController();
  const { hear, webUrls, ...heard } = createHeardWords();
  // On the Desk, `isFirmMember` can simply be true because `requireDeskSeat` has let the person
  // in. For a matter, memory that failed to load stays undefined.
  const toolDeps = await services.toolDeps({
    chatId,
    routingKey,
    matterId,
    organizationId,
    root,
    model: modelId,
    abortSignal: abort.signal,
    noteWebAddresses: webUrls.note,
    userWords: heard.asked,
    // Waits for the prompt's reading when a tool asks, so building the tools isn't held up by it.
    firmPlaybook: async () => (await reading).firmPlaybook,
    memory: matterId ? memory : { isFirmMember: true },
    skills,
  });
  const { papers, askUser } = toolDeps;
  const userAnswers: string[] = [];
  // The wrapper is spread last to replace the plain `askUser`, and just when there is one;
  // otherwise an undefined callback would stand for a tool that can't work.
  const registry = buildMatterToolRegistry({
    ...toolDeps,
    ...(askUser && {
      async askUser(questions, stop) {
        const answers = await askUser(questions, stop);
        // A card without answers notes nothing, and the tool still gets the original result back.
        // An answer "this" to "Which?" is kept as "Which? this".
        for (const [question, answer] of Object.entries(answers ?? {})) {
          userAnswers.push(`${question} ${answer}`);
          const { prefill = "", options = [] } = questions.find((asked) => asked.question === question) ?? {};
          // What the card itself put before the user, handed to `hear` beside the answer. With no
          // prefill and the options "Yes" and "No", it is those two labels.
          const offered = [prefill, ...options.map(({ label }) => label)].filter(Boolean);
          // What the user names there may be looked up like what stands in a message.
          hear(answer, "user-note", offered);
        }
        return answers;
      },
    }),
  });
  const toolContext: ToolContext = {
    cwd: root,
    projectPath: root,
    projectId: routingKey,
    abortSignal: abort.signal,
    permissionBroker: buildJailedAutoBroker({
      root,
      // Bound to the session's signal, so an open permission question ends with the session.
      confirm: (request) => services.confirm(routingKey, request, abort.signal),
      userMessages: heard.ofUser,
      isKnownWebUrl: webUrls.has,
      isAllowedWebSite: matterId ? (address) => services.isAllowedSite(matterId, address) : undefined,
    }),
  };

  const letterheadFile = await placeLetterhead(root, letterhead, reportError);
  // An error from reading the prompt surfaces here, before an engine exists.
  const { toPrompt } = await reading;
  const prompt = toPrompt({ registry, skillListing: formatSkillListing(skills), letterheadFile, memory });

  // A holder that stays the same while its `current` is replaced. The engine's effort, the finish
  // gate and the returned session share it, so they must not be given copies.
  const gateTurn: AgentSession["gateTurn"] = { current: { modelMessage: message, message, effort } };
  // The callbacks below mention `engine` itself, hence the written-out type. They may run only
  // after the constructor has returned, or `engine` is not yet assigned.
  const engine: QueryEngine = new QueryEngine({
    model: models.chatModel(modelId, owner, {
      matterId,
      effort: () => gateTurn.current.effort,
      threadId: chatId,
      // The reported figure goes through `windowOf` first, as at the start, so what `models` knows
      // of this model's window counts here too.
      onContextBudget: (tokens) => engine.setMaxContextTokens(models.windowOf(modelId, tokens)),
      onUpstreamPing: () => turns.emit(chatId, { type: "model_activity" }),
      onUpstreamReasoning: (reasoning) => turns.emit(chatId, { type: "model_activity", reasoning }),
      onServedFamily: (family) => turns.noteServedFamily(chatId, family),
    }),
    toolRegistry: registry,
    toolContext,
    systemPrompt: prompt.text,
    finishGate:
      matterId === undefined
        ? undefined
        : services.createFinishGate({
            matterId,
            root,
            chatId,
            stop: abort.signal,
            gateTurn,
            papers,
            userAnswers: () => userAnswers,
            // Read from the engine at each call, so it includes messages that came after the
            // build. User messages whose content is a list of blocks, not plain text, are left
            // out.
            userMessages: () =>
              engine
                .getMessages()
                .flatMap(({ role, content }) => (role === "user" && typeof content === "string" ? content : [])),
            citations: toolDeps.citations,
            readOpinion: toolDeps.readOpinion,
          }),
    enableAnthropicCache: modelId.startsWith("anthropic/"),
    maxContextTokens: contextTokens,
    // Noted on `models` and not just in this engine, so the finding is kept under the model's
    // name.
    onSmallerWindow: (tokens) => models.noteWindow(modelId, tokens),
    initialMessages: await history,
    untrustedFenceNonce: fenceNonce,
  });

  const now = Date.now();
  return {
    engine,
    matterId,
    model: modelId,
    abort,
    createdAt: now,
    lastTurnAt: now,
    running: false,
    gateTurn,
    papers,
    prompt,
    owner,
    // The steps on offer are taken from the conversation as it stands when the words arrive, not
    // when the session was built.
    hear: (text, speaker) => hear(text, speaker, offeredSteps(engine.getMessages())),
  };
}

/**
 * A matter wins if both ids are given. Without one, the seat is checked before the Desk's folder
 * is made, so a refused person leaves no folder behind. Organisation "firm" gives the key
 * "personal:firm".
 */
async function openWorkspace(
  { matterId, organizationId }: AgentStartParams,
  services: SessionServices,
): Promise<{ root: string; routingKey: string }> {
  if (matterId) return { root: services.roots.ensureWorkspace(matterId).root, routingKey: matterId };
  if (!organizationId) throw new Error("A session needs a matterId or an organizationId");
  await requireDeskSeat(organizationId, services);
  return {
    root: services.roots.ensurePersonalWorkspace(organizationId).root,
    routingKey: `personal:${organizationId}`,
  };
}

/** The Desk belongs to the firm's own people. */
async function requireDeskSeat(organizationId: string, { asUser, reportError }: SessionServices): Promise<void> {
  // Undefined after the query means that there was no signed-in user to ask for; null or another
  // role means a user without a seat. The two end in different errors.
  let role: string | null | undefined;
  try {
    role = await asUser((client) => client.query(api.organizationMembers.myRole, { organizationId }));
  } catch (error) {
    reportError("desk-seat", error);
    // A role that can't be read refuses the Desk instead of letting the person in unchecked.
    throw new Error("Tolvo couldn't confirm your place in this firm. Check your connection and try again.");
  }
  if (role === undefined) throw new NoDeskOwnerError();
  if (runsFirm(role) || role === "member") return;
  reportError("desk-seat", new Error("no-seat"));
  throw new Error("The Desk is for members of this firm.");
}

/**
 * The session starts even if its history can't be read. `UNREAD_HISTORY` then takes its place, so
 * a failed read can be told from a chat with no messages, which gives an empty list.
 */
async function loadHistory(asked: Parameters<typeof readHistory>[1], { asUser, reportError }: SessionServices) {
  try {
    return (await asUser((client) => readHistory(client, asked))) ?? [];
  } catch (error) {
    console.warn("[agent-host] history hydration failed:", error);
    reportError("agent-history-hydrate", error);
    return [UNREAD_HISTORY];
  }
}
