/** One live session per chat, and one turn at a time on it. */
import type { AgentStartParams, Effort } from "../../bridge/records";
import type { QueryUpdate } from "../../shared/chat";
import { canReuseSession, type SessionOwner } from "../account/identity";

const TURN_HEARTBEAT_MS = 45_000;
const PROMPT_READ_BUDGET_MS = 3_000;
const SESSION_IDLE_TTL_MS = 30 * 60_000;
const SESSION_SWEEP_MS = 5 * 60_000;

export type AgentSession = {
  engine: {
    run(message: string): AsyncIterable<QueryUpdate>;
    interject(text: string, from?: string): boolean;
    abort(): void;
    updateSystemPrompt(text: string): void;
  };
  /** Absent for a session of the Desk. */
  matterId?: string;
  model: string;
  abort: AbortController;
  createdAt: number;
  lastTurnAt: number;
  running: boolean;
  /** The turn as the model's headers and the finish gate see it. */
  gateTurn: { current: { modelMessage: string; message: string; effort: Effort } };
  prompt: { text: string; next: () => Promise<string | undefined> };
  /** Whom the session was built for; it serves nobody else. */
  owner: SessionOwner | undefined;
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
  beat,
  onTurn,
  reportError,
  now = Date.now,
}: {
  createSession: (params: AgentStartParams, owner: SessionOwner | undefined) => Promise<AgentSession>;
  currentOwner: () => SessionOwner | undefined;
  /** Tells the backend that the chat's reply is still being written. */
  beat: (chatId: string) => Promise<unknown>;
  /** Counts the turns that run on a matter. */
  onTurn: { started: (matterId: string | undefined) => void; settled: (matterId: string | undefined) => void };
  reportError: (area: string, error: unknown) => void;
  now?: () => number;
}) {
  const sessions = new Map<string, AgentSession>();
  const startingTurns = new Map<string, AbortController>();
  const turnEmitters = new Map<string, OnUpdate>();

  function end(chatId: string, session: AgentSession): void {
    if (sessions.get(chatId) === session) sessions.delete(chatId);
    session.engine.abort();
    session.abort.abort();
  }

  /** The chat's session, unless it is busy, stopped or somebody else's; such a one is ended. */
  function takeReusable(chatId: string, owner: SessionOwner | undefined): AgentSession | undefined {
    const session = sessions.get(chatId);
    if (!session) return undefined;
    const isUsable = !session.running && !session.abort.signal.aborted && canReuseSession(session.owner, owner);
    if (!isUsable) end(chatId, session);
    return isUsable ? session : undefined;
  }

  /** The session to run on with its prompt brought up to date, or nothing when the turn was stopped meanwhile. */
  async function prepare(params: AgentStartParams, stop: AbortSignal): Promise<AgentSession | undefined> {
    const chatId = params.conversationId;
    const owner = currentOwner();
    const reused = takeReusable(chatId, owner);
    if (reused) {
      const text = await readPrompt(reused.prompt.next, stop, reportError);
      if (stop.aborted || reused.abort.signal.aborted) return undefined;
      if (text !== undefined) {
        reused.engine.updateSystemPrompt(text);
        reused.prompt.text = text;
      }
      return reused;
    }
    const built = await createSession(params, owner);
    if (stop.aborted) {
      end(chatId, built);
      return undefined;
    }
    sessions.set(chatId, built);
    return built;
  }

  async function startTurn(params: AgentStartParams, onUpdate: OnUpdate): Promise<void> {
    const chatId = params.conversationId;
    // Without this the earlier start would go on to run beside this one, and nobody could stop it.
    startingTurns.get(chatId)?.abort();
    const start = new AbortController();
    startingTurns.set(chatId, start);
    let session: AgentSession | undefined;
    try {
      session = await prepare(params, start.signal);
    } finally {
      if (startingTurns.get(chatId) === start) startingTurns.delete(chatId);
    }
    if (!session) return onUpdate(STOPPED_BEFORE_IT_RAN);

    const { message, effort = "normal" } = params;
    session.lastTurnAt = now();
    session.running = true;
    session.gateTurn.current = { modelMessage: message, message, effort };
    turnEmitters.set(chatId, onUpdate);
    const heartbeat = setInterval(() => {
      beat(chatId).catch((error) => reportError("turn-heartbeat", error));
    }, TURN_HEARTBEAT_MS);
    onTurn.started(session.matterId);
    try {
      for await (const update of session.engine.run(message)) {
        session.lastTurnAt = now();
        onUpdate(update);
      }
    } finally {
      clearInterval(heartbeat);
      if (turnEmitters.get(chatId) === onUpdate) turnEmitters.delete(chatId);
      session.running = false;
      onTurn.settled(session.matterId);
    }
  }

  function sweepIdleSessions(at = now()): number {
    const idle = [...sessions].filter(([, session]) => shouldEvictIdleSession(session, at));
    for (const [chatId, session] of idle) end(chatId, session);
    return idle.length;
  }

  return {
    startTurn,

    /** Ends whatever waits, starts or runs on the chat; its next turn begins with a new session. */
    cancelTurn(chatId: string): void {
      startingTurns.get(chatId)?.abort();
      const session = sessions.get(chatId);
      if (session) end(chatId, session);
    },

    interjectTurn(chatId: string, text: string, from?: string): boolean {
      const session = sessions.get(chatId);
      if (!session?.running || session.abort.signal.aborted) return false;
      return session.engine.interject(text, from);
    },

    /** Sends an update of the host's own into the chat's running turn. */
    emit(chatId: string, update: QueryUpdate): void {
      turnEmitters.get(chatId)?.(update);
    },

    clearAllAgentSessions(reason: string): number {
      const count = startingTurns.size + sessions.size;
      for (const start of startingTurns.values()) start.abort();
      startingTurns.clear();
      for (const [chatId, session] of [...sessions]) {
        try {
          end(chatId, session);
        } catch (error) {
          reportError("agent-clear-sessions", error);
        }
      }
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

export function shouldEvictIdleSession(
  { running, lastTurnAt }: Pick<AgentSession, "running" | "lastTurnAt">,
  now: number,
  ttlMs = SESSION_IDLE_TTL_MS,
): boolean {
  return !running && now - lastTurnAt > ttlMs;
}

/** A prompt that takes too long to read is left as it was: the turn does not wait for it. */
async function readPrompt(
  read: () => Promise<string | undefined>,
  stop: AbortSignal,
  reportError: (area: string, error: unknown) => void,
): Promise<string | undefined> {
  let giveUp: (nothing: undefined) => void = () => undefined;
  const givenUp = new Promise<undefined>((resolve) => {
    giveUp = resolve;
  });
  const timer = setTimeout(() => {
    reportError("agent-prompt-refresh-timeout", new Error("prompt refresh timed out"));
    giveUp(undefined);
  }, PROMPT_READ_BUDGET_MS);
  const onStop = () => giveUp(undefined);
  stop.addEventListener("abort", onStop);
  try {
    return await Promise.race([read(), givenUp]);
  } catch (error) {
    reportError("agent-renderer-roundtrip", error);
    return undefined;
  } finally {
    clearTimeout(timer);
    stop.removeEventListener("abort", onStop);
  }
}
