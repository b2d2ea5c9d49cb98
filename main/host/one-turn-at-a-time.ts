/** Lets one turn at a time run in a chat, and ends a chat's session when nobody has asked anything for a while. */
import { setTimeout as sleep } from "node:timers/promises";
import type { AgentStartParams, Effort } from "../../bridge/records";
import type { QueryUpdate } from "../../shared/chat";
import { isRecord } from "../../shared/is-record";
import type { ReportError } from "../../shared/reports";
import { canReuseSession, type SessionOwner } from "../account/signed-in-user";
import type { PaperRecord } from "../tools/paper-record";
import { corpusGateReminder, type ImportGate, type ImportGateOutcome, SETTLED } from "./arriving-documents-gate";
import type { Speaker } from "./heard-words";

const TURN_HEARTBEAT_MS = 45_000;
/** A prompt that was read longer ago, because the turn had to wait, is read again. */
const PROMPT_READ_MAX_AGE_MS = 5_000;
const PROMPT_READ_BUDGET_MS = 3_000;
/** A session that missed a question would leave it unanswered, which is worse than a late answer. */
const QUESTION_READ_BUDGET_MS = 30_000;
/** The next question need not wait for long when an answer can't be stored. */
const EARLIER_STORED_BUDGET_MS = 3_000;
const SESSION_IDLE_TTL_MS = 30 * 60_000;
const SESSION_SWEEP_MS = 5 * 60_000;

export type AgentSession = {
  engine: {
    run(message: string): AsyncIterable<QueryUpdate>;
    interject(text: string, from?: string): boolean;
    abort(): void;
    updateSystemPrompt(text: string): void;
    readonly untrustedFenceNonce: string;
  };
  /** Absent for a session of the Desk. */
  matterId?: string;
  model: string;
  abort: AbortController;
  createdAt: number;
  lastTurnAt: number;
  running: boolean;
  /** The turn as the model's headers and the finish gate see it. */
  gateTurn: { current: GateTurn };
  /** The papers that the running turn has changed, or the last one. */
  papers: Pick<PaperRecord, "begin" | "list">;
  hear: (text: string, speaker?: Speaker) => void;
  prompt: { text: string; next: () => Promise<string | undefined> };
  /** Whom the session was built for; it serves nobody else. */
  owner: SessionOwner | undefined;
};

export type GateTurn = {
  /** With what the host put before it. */ modelMessage: string;
  message: string;
  effort: Effort;
};

/** A matter's turn that has ended by itself, for the passes that look at what it left. */
export type EndedTurn = {
  matterId: string;
  chatId: string;
  effort: Effort;
  /** The papers that it changed, by their paths in the workspace. */
  changed: string[];
  /** When it ended. */
  anchorMs: number;
  /** The model families that served it, and must not review their own work. */
  reviewExclude: string[];
};

export type OnUpdate = (update: QueryUpdate) => void;

const STOPPED_BEFORE_IT_RAN: QueryUpdate = {
  type: "completed",
  text: "",
  turnCount: 0,
  totalInputTokens: 0,
  totalOutputTokens: 0,
  stopReason: "User aborted",
};

export type TurnTable = ReturnType<typeof createTurnTable>;

export function createTurnTable({
  createSession,
  currentOwner,
  imports,
  leaveUnjoined,
  surroundingsOf,
  earlierStored,
  questionBefore,
  beat,
  onTurn,
  afterTurn,
  reportError,
  now = Date.now,
}: {
  createSession: (params: AgentStartParams, owner: SessionOwner | undefined) => Promise<AgentSession>;
  currentOwner: () => SessionOwner | undefined;
  imports: Pick<ImportGate, "waitForCorpusImports" | "isWaiting" | "cancel" | "clear">;
  /** Takes away what lies here of other matters that may not be read along with this one any more. */
  leaveUnjoined: (matterId: string) => Promise<void>;
  /** What the matter is read along with, and by whom. A session goes on knowing what it was told under others. */
  surroundingsOf: (matterId: string) => Promise<string | undefined>;
  /** Waits until the backend holds what the chat's earlier turns have said: a new session reads it from there. */
  earlierStored: (chatId: string, turnId: string | undefined) => Promise<void>;
  /** What was asked in the chat before this message, by whomever; empty when nothing was. */
  questionBefore: (chatId: string, message: string) => Promise<string | undefined>;
  /** Tells the backend that the chat's reply is still being written. */
  beat: (chatId: string) => Promise<unknown>;
  /** Counts the turns that run on a matter. */
  onTurn: { started: (matterId: string | undefined) => void; settled: (matterId: string | undefined) => void };
  /** Begins the work that goes on behind the user's back. */
  afterTurn: (turn: EndedTurn) => void;
  reportError: ReportError;
  now?: () => number;
}) {
  const sessions = new Map<string, AgentSession>();
  const startingTurns = new Map<string, AbortController>();
  /** The place in its chat of the question that runs there. */
  const newest = new Map<string, number>();
  const turnEmitters = new Map<string, OnUpdate>();
  /** What each session was asked in its last turn. Where the chat has gone on without it, it knows too little. */
  const askedLast = new WeakMap<AgentSession, string[]>();
  const builtAmid = new WeakMap<AgentSession, string | undefined>();
  /** What the host has done since the assistant's last reply, by chat. */
  const newsFor = new Map<string, string[]>();
  /** The model families that have served each chat's current turn. */
  const draftedByTurn = new Map<string, Set<string>>();

  function end(chatId: string, session: AgentSession): void {
    if (sessions.get(chatId) === session) {
      sessions.delete(chatId);
      draftedByTurn.delete(chatId);
    }
    session.engine.abort();
    session.abort.abort();
  }

  /** The chat's session, unless it is busy, stopped, somebody else's or from before the chat was moved: it is ended. */
  function takeReusable(
    { conversationId: chatId, matterId }: AgentStartParams,
    owner: SessionOwner | undefined,
  ): AgentSession | undefined {
    const session = sessions.get(chatId);
    if (!session) return undefined;
    const isFree = !session.running && !session.abort.signal.aborted;
    const isUsable = isFree && session.matterId === matterId && canReuseSession(session.owner, owner);
    if (!isUsable) end(chatId, session);
    return isUsable ? session : undefined;
  }

  /** The session to run on, with its prompt brought up to date; nothing when the turn was stopped meanwhile. */
  async function prepare(params: AgentStartParams, onUpdate: OnUpdate, stop: AbortSignal) {
    const { conversationId: chatId, matterId, message } = params;
    const owner = currentOwner();
    const reused = takeReusable(params, owner);
    // Read while the turn waits for its documents, not after.
    const news = reused && readNews(reused, chatId, message);
    const left = matterId && startReading(async () => void (await leaveUnjoined(matterId)), reportError);
    const amid = matterId && startReading(() => surroundingsOf(matterId), reportError);
    const imported = matterId ? await imports.waitForCorpusImports(chatId, matterId, onUpdate, stop) : SETTLED;
    if (left) await awaitPromptRead(left, stop, reportError);
    const surroundings = amid ? await awaitPromptRead(amid, stop, reportError) : undefined;
    if (imported.reason === "cancelled" || stop.aborted) return undefined;

    if (reused && surroundings !== undefined && surroundings !== builtAmid.get(reused)) end(chatId, reused);
    else if (reused && news) {
      await bringUpToDate(reused, chatId, news, stop);
      if (stop.aborted) return undefined;
      // A long wait may have outlived the session.
      if (!reused.abort.signal.aborted) return { session: reused, imported };
    }
    // What the model doesn't know to be answered, it answers again.
    await Promise.race([
      earlierStored(chatId, params.turnId),
      sleep(EARLIER_STORED_BUDGET_MS, undefined, { ref: false }),
    ]);
    if (stop.aborted) return undefined;
    const built = await createSession(params, owner);
    if (stop.aborted) {
      end(chatId, built);
      return undefined;
    }
    sessions.set(chatId, built);
    builtAmid.set(built, surroundings);
    return { session: built, imported };
  }

  /** What a session may have missed since its last turn. */
  const readNews = (session: AgentSession, chatId: string, message: string) => ({
    at: now(),
    prompt: startReading(session.prompt.next, reportError),
    question: startReading(() => questionBefore(chatId, message), reportError),
  });

  /** Gives the session its present prompt, and ends it where the chat has gone on without it. */
  async function bringUpToDate(
    session: AgentSession,
    chatId: string,
    news: ReturnType<typeof readNews>,
    stop: AbortSignal,
  ): Promise<void> {
    const isOld = now() - news.at > PROMPT_READ_MAX_AGE_MS;
    const prompt = isOld ? startReading(session.prompt.next, reportError) : news.prompt;
    const text = await awaitPromptRead(prompt, stop, reportError);
    if (stop.aborted) return;
    if (text !== undefined) {
      session.engine.updateSystemPrompt(text);
      session.prompt.text = text;
    }
    // A colleague has asked in the chat meanwhile, or somebody has started it over.
    const question = await awaitPromptRead(news.question, stop, reportError, QUESTION_READ_BUDGET_MS);
    if (stop.aborted || question === undefined) return;
    if (!askedLast.get(session)?.includes(question)) end(chatId, session);
  }

  async function startTurn(params: AgentStartParams, onUpdate: OnUpdate): Promise<void> {
    const { conversationId: chatId, order = 0 } = params;
    const other = startingTurns.get(chatId);
    if (other) {
      // The session never heard the earlier question. A new one finds it in the chat, and answers it too.
      const session = sessions.get(chatId);
      if (session) end(chatId, session);
    }
    // Another window has told sooner of what was asked after this.
    if (order > 0 && order < (newest.get(chatId) ?? 0)) return onUpdate(STOPPED_BEFORE_IT_RAN);
    // Without this it would go on to run beside this one, and nobody could stop it.
    other?.abort();
    const start = new AbortController();
    startingTurns.set(chatId, start);
    newest.set(chatId, order);
    // From the beginning: documents may take longer to be read than a silent reply counts as alive.
    const heartbeat = setInterval(() => {
      beat(chatId).catch((error) => reportError("turn-heartbeat", error));
    }, TURN_HEARTBEAT_MS);
    try {
      await runTurn(params, onUpdate, start);
    } finally {
      clearInterval(heartbeat);
      if (newest.get(chatId) === order) newest.delete(chatId);
    }
  }

  async function runTurn(params: AgentStartParams, onUpdate: OnUpdate, start: AbortController): Promise<void> {
    const chatId = params.conversationId;
    let ready: { session: AgentSession; imported: ImportGateOutcome } | undefined;
    try {
      ready = await prepare(params, onUpdate, start.signal);
    } finally {
      if (startingTurns.get(chatId) === start) startingTurns.delete(chatId);
    }
    if (!ready || start.signal.aborted) return onUpdate(STOPPED_BEFORE_IT_RAN);

    const { session, imported } = ready;
    const { message, effort = "normal" } = params;
    const changedSince = newsFor.get(chatId)?.join("\n");
    newsFor.delete(chatId);
    const modelMessage = [
      corpusGateReminder(imported, session.engine.untrustedFenceNonce),
      changedSince && `<system-reminder>\n${changedSince}\n</system-reminder>`,
      message,
    ]
      .filter(Boolean)
      .join("\n\n");
    session.lastTurnAt = now();
    session.running = true;
    session.gateTurn.current = { modelMessage, message, effort };
    askedLast.set(session, [message.trim()]);
    session.hear(message);
    session.papers.begin();
    draftedByTurn.set(chatId, new Set());
    turnEmitters.set(chatId, onUpdate);
    onTurn.started(session.matterId);
    try {
      for await (const update of session.engine.run(modelMessage)) {
        session.lastTurnAt = now();
        onUpdate(withPapers(update, session));
      }
    } finally {
      if (turnEmitters.get(chatId) === onUpdate) turnEmitters.delete(chatId);
      session.running = false;
      onTurn.settled(session.matterId);
    }
    const { matterId } = session;
    // A session that was ended meanwhile left its work unfinished on purpose.
    if (!matterId || sessions.get(chatId) !== session) return;
    const changed = session.papers.list().map(({ path }) => path);
    if (changed.length === 0) return;
    afterTurn({ matterId, chatId, effort, changed, anchorMs: now(), reviewExclude: draftExclusions(chatId) });
  }

  const draftExclusions = (chatId: string): string[] => [...(draftedByTurn.get(chatId) ?? [])];

  function sweepIdleSessions(at = now()): number {
    const idle = [...sessions].filter(([, session]) => shouldEvictIdleSession(session, at));
    for (const [chatId, session] of idle) end(chatId, session);
    return idle.length;
  }

  return {
    startTurn,

    /** Ends whatever waits, starts or runs on the chat; its next turn begins with a new session. */
    cancelTurn(chatId: string): void {
      imports.cancel(chatId);
      startingTurns.get(chatId)?.abort();
      const session = sessions.get(chatId);
      if (session) end(chatId, session);
    },

    hasTurn: (chatId: string): boolean => startingTurns.has(chatId) || sessions.get(chatId)?.running === true,

    interjectTurn(chatId: string, text: string, from?: string): boolean {
      const session = sessions.get(chatId);
      if (imports.isWaiting(chatId)) return false;
      if (!session?.running || session.abort.signal.aborted) return false;
      const isTaken = session.engine.interject(text, from);
      if (isTaken) {
        askedLast.get(session)?.push(text.trim());
        session.hear(text, from === undefined ? "user-note" : "colleague-note");
      }
      return isTaken;
    },

    /** Stands before the chat's next message. */
    tellAssistant(chatId: string, news: string): void {
      newsFor.set(chatId, [...(newsFor.get(chatId) ?? []), news.replace(/<\/?system-reminder>/g, "")]);
    },

    /** Sends an update of the host's own into the chat's running turn. */
    emit(chatId: string, update: QueryUpdate): void {
      turnEmitters.get(chatId)?.(update);
    },

    draftExclusions,
    noteServedFamily(chatId: string, family: string): void {
      draftedByTurn.get(chatId)?.add(family);
    },

    clearAllAgentSessions(reason: string): number {
      imports.clear();
      const count = startingTurns.size + sessions.size;
      for (const start of startingTurns.values()) start.abort();
      startingTurns.clear();
      for (const [chatId, session] of Array.from(sessions)) {
        try {
          end(chatId, session);
        } catch (error) {
          reportError("agent-clear-sessions", error);
        }
      }
      draftedByTurn.clear();
      newsFor.clear();
      console.log(`[agent-host] cleared ${count} agent session(s) (${reason})`);
      return count;
    },

    sweepIdleSessions,

    /** Returns the stop. */
    startSessionSweeper(): () => void {
      const sweeper = setInterval(() => {
        const count = sweepIdleSessions();
        if (count > 0) console.log(`[agent-host] swept ${count} idle session(s)`);
      }, SESSION_SWEEP_MS).unref();
      return () => clearInterval(sweeper);
    },
  };
}

/** A program may name papers that it never wrote. The chat shows those that lie there. */
function withPapers(update: QueryUpdate, { matterId, papers }: AgentSession): QueryUpdate {
  if (!matterId || update.type !== "tool-result" || update.toolName !== "run" || !isRecord(update.result))
    return update;
  return { ...update, result: { ...update.result, papers: papers.list().map(({ path }) => path) } };
}

export function shouldEvictIdleSession(
  { running, lastTurnAt }: Pick<AgentSession, "running" | "lastTurnAt">,
  now: number,
  ttlMs = SESSION_IDLE_TTL_MS,
): boolean {
  return !running && now - lastTurnAt > ttlMs;
}

/** A read that fails leaves the prompt as it is, also when nobody waits for it any more. */
function startReading(read: () => Promise<string | undefined>, reportError: ReportError): Promise<string | undefined> {
  return read().catch((error) => {
    reportError("agent-renderer-roundtrip", error);
    return undefined;
  });
}

/** Gives nothing when the turn is stopped, or when the read takes so long that the turn goes on without it. */
function awaitPromptRead(
  read: Promise<string | undefined>,
  stop: AbortSignal,
  reportError: ReportError,
  budgetMs = PROMPT_READ_BUDGET_MS,
): Promise<string | undefined> {
  return new Promise((resolve) => {
    const finish = (text?: string) => {
      clearTimeout(timer);
      stop.removeEventListener("abort", onStop);
      resolve(text);
    };
    const onStop = () => finish();
    const timer = setTimeout(() => {
      reportError("agent-prompt-refresh-timeout", new Error("prompt refresh timed out"));
      finish();
    }, budgetMs);
    stop.addEventListener("abort", onStop);
    void read.then(finish);
    if (stop.aborted) finish();
  });
}
