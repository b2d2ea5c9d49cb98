/**
 * One window's live connection. It holds the window's queries, runs again those that commits have touched,
 * and sends what changed as transitions from one consistent state to the next.
 *
 * The window needs the newest state soon, not every state between: commits that come while an answer is being
 * made share the next one.
 */
import { setTimeout as pause } from "node:timers/promises";
import type { JSONValue } from "convex/values";
import type { Journal } from "./database-calls";
import { type Failure, toFailure } from "./errors";
import { createQueue } from "./queue";
import { type Changes, createReads, type Reads } from "./reads";
import type { Call, Identity, Runner } from "./runner";
import { type ClientMessage, encodeVersion, type StateVersion } from "./sync-messages";
import { expiryOf, identify, RefusedToken, type VerifyToken } from "./tokens";

type LiveQuery = {
  name: string;
  args: JSONValue;
  journal: Journal;
  reads: Reads;
  /** The last modification as sent, to leave out what did not change. */
  sent?: string;
};

type Request = Extract<ClientMessage, { type: "Mutation" | "Action" }>;

export type Connection = {
  send(text: string): void;
  close(): void;
  /** Ends the connection after a fault of ours. */
  fail(error: unknown): void;
};

/**
 * Answers take a third of the time at most, so that work goes on beside them, and a window gets time to draw a large
 * one. After a quiet while several may follow at once, and nobody waits longer than the longest rest.
 */
const REST = { share: 2, charactersPerMs: 1000, savedMs: 50, maxMs: 150 };
/** While windows' calls pour in, each of them changes the same lists: these are answered only now and then. */
const RUSH_REST = { share: 12, maxMs: 300, stepMs: 10 };

const LONGEST_FAREWELL_MS = 10_000;

export type SyncSession = ReturnType<typeof createSyncSession>;

export function createSyncSession(runner: Runner, verifyToken: VerifyToken, connection: Connection) {
  const queries = new Map<number, LiveQuery>();
  /** Queries whose last answer no longer holds. */
  const stale = new Set<number>();
  const inOrder = createQueue();
  let outgoing = Promise.resolve();
  let sessionId = "";
  let clockSkew: number | undefined;
  let identity: Identity | null = null;
  let tokenExpiresAt = Infinity;
  let isRefused = false;
  const actions = new Set<Promise<void>>();
  /** Nobody hears answers any more. What a window sent in its last moment, a text just typed, is still done. */
  let hasEnded = false;
  let sent: StateVersion = { querySet: 0, identity: 0, ts: 0 };
  let reached = sent;
  /** Modifications as JSON text that wait for the next transition, by query. */
  let waiting = new Map<number, string>();
  let isKeepingUp = false;
  let restUntil = 0;
  let sentCharacters = 0;
  /** The client settles a mutation only when a transition reaches its version, also one that changes no query. */
  let owesTransition = false;
  /** By call: the version of its last write that touched a query. */
  const touchedBy = new WeakMap<object, number>();

  const session = {
    receive(message: ClientMessage): Promise<void> {
      return inOrder(async () => {
        // An action may take minutes; the client's other messages go on meanwhile.
        if (message.type === "Action") void answerAction(message);
        else if (!isRefused) await handle(message);
      });
    },

    /** Called with every commit, while nothing else can read or write. */
    note(changes: Changes, origin: object | undefined): void {
      const touched = [...queries].filter(([, { reads }]) => reads.areTouchedBy(changes));
      if (touched.length === 0) return;
      for (const [id] of touched) stale.add(id);
      if (origin) touchedBy.set(origin, runner.records.version);
      void keepUp();
    },

    /** Resolves when all that the window has sent is done. */
    end(): Promise<void> {
      hasEnded = true;
      queries.clear();
      stale.clear();
      return inOrder(async () => undefined);
    },
  };

  async function keepUp(): Promise<void> {
    if (isKeepingUp) return;
    isKeepingUp = true;
    try {
      while (!hasEnded && (stale.size > 0 || owesTransition)) {
        const start = performance.now();
        sentCharacters = 0;
        await bringUpToDate();
        const end = performance.now();
        const cost = (1 + REST.share) * (end - start) + sentCharacters / REST.charactersPerMs;
        restUntil = Math.min(Math.max(restUntil, start - REST.savedMs) + cost, end + REST.maxMs);
        await outgoing;
        const rest = restUntil - performance.now();
        if (runner.isRushed()) await restInRush(end + Math.min(RUSH_REST.share * (end - start), RUSH_REST.maxMs));
        else if (rest > 0) await pause(rest);
      }
    } catch (error) {
      connection.fail(error);
    } finally {
      isKeepingUp = false;
    }
  }

  /** What the last calls have done is told as soon as they are over. */
  async function restInRush(until: number): Promise<void> {
    while (runner.isRushed() && performance.now() < until) await pause(RUSH_REST.stepMs);
  }

  /** One moment of the records for all queries; `change` becomes part of it. */
  function bringUpToDate(change?: () => void): Promise<void> {
    return runner.exclusively(async () => {
      if (isRefused || refusesExpired()) return;
      change?.();
      if (hasEnded) return;
      for (const id of stale) {
        stale.delete(id);
        const query = queries.get(id);
        if (query) await rerun(id, query);
      }
      reached = { ...reached, ts: runner.records.version };
      if (change || owesTransition || waiting.size > 0) sendTransition();
    });
  }

  async function handle(message: Exclude<ClientMessage, { type: "Action" }>): Promise<void> {
    switch (message.type) {
      case "Connect":
        sessionId = message.sessionId;
        if (message.clientTs !== undefined) clockSkew = message.clientTs - runner.now();
        return;
      case "Authenticate":
        return authenticate(message);
      case "ModifyQuerySet":
        return modifyQueries(message);
      case "Mutation":
        return runMutation(message as Request);
    }
  }

  async function authenticate(message: Extract<ClientMessage, { type: "Authenticate" }>): Promise<void> {
    const token = message.tokenType === "None" ? undefined : message.value;
    let caller: Identity | null;
    try {
      caller = token === undefined ? null : await identify(verifyToken, token);
    } catch (error) {
      if (!(error instanceof RefusedToken)) throw error;
      refuse(error, message.baseVersion, true);
      return;
    }
    tokenExpiresAt = token === undefined ? Infinity : expiryOf(token);
    await bringUpToDate(() => {
      identity = caller;
      reached = { ...reached, identity: message.baseVersion + 1 };
      for (const id of queries.keys()) stale.add(id);
    });
  }

  async function modifyQueries(message: Extract<ClientMessage, { type: "ModifyQuerySet" }>): Promise<void> {
    await bringUpToDate(() => {
      for (const change of message.modifications) {
        if (change.type === "Remove") {
          queries.delete(change.queryId);
          waiting.set(change.queryId, JSON.stringify({ type: "QueryRemoved", queryId: change.queryId }));
          continue;
        }
        const { udfPath: name, args } = change;
        const query = { name, args: args[0] ?? {}, journal: readJournal(change.journal), reads: createReads() };
        queries.set(change.queryId, query);
        stale.add(change.queryId);
      }
      reached = { ...reached, querySet: message.newVersion };
    });
  }

  async function rerun(queryId: number, query: LiveQuery): Promise<void> {
    const modification = await runQuery(queryId, query);
    if (modification === query.sent) return;
    query.sent = modification;
    waiting.set(queryId, modification);
  }

  async function runQuery(queryId: number, query: LiveQuery): Promise<string> {
    query.reads = createReads();
    try {
      const { value, journal } = await runner.queryNow(toCall(query.name, query.args), query);
      query.journal = journal;
      const journalText = journal.length > 0 ? JSON.stringify(journal) : null;
      const head = JSON.stringify({ type: "QueryUpdated", queryId, logLines: [], journal: journalText });
      return `${head.slice(0, -1)},"value":${value}}`;
    } catch (error) {
      return JSON.stringify({
        type: "QueryFailed",
        queryId,
        logLines: [],
        journal: null,
        ...toFailure(query.name, error),
      });
    }
  }

  async function runMutation({ requestId, udfPath, args }: Request): Promise<void> {
    if (refusesExpired()) return;
    const key = { session: sessionId, request: requestId };
    // It has to reach the client before the transition that shows what it did.
    const answer = (value: string, version: number) => {
      const head = { type: "MutationResponse", requestId, success: true, ts: encodeVersion(version), logLines: [] };
      send(`${JSON.stringify(head).slice(0, -1)},"result":${value}}`);
      owesTransition = true;
    };
    try {
      await runner.commit(toCall(udfPath, args[0] ?? {}), { key, answer });
      void keepUp();
    } catch (error) {
      send(JSON.stringify(failedResponse("MutationResponse", requestId, toFailure(udfPath, error))));
    }
  }

  function answerAction(request: Request): Promise<void> {
    const work = runAction(request).finally(() => actions.delete(work));
    actions.add(work);
    return work;
  }

  async function runAction({ requestId, udfPath, args }: Request): Promise<void> {
    if (isRefused || refusesExpired()) {
      const failure = { errorMessage: "Your sign-in had to be renewed. Please try again." };
      return send(JSON.stringify(failedResponse("ActionResponse", requestId, failure)));
    }
    const origin = {};
    try {
      const value = await runner.action({ ...toCall(udfPath, args[0] ?? {}), origin });
      // Whoever waited for the action finds what it did in the queries.
      if ((touchedBy.get(origin) ?? 0) > reached.ts) await bringUpToDate();
      const head = { type: "ActionResponse", requestId, success: true, logLines: [] };
      send(`${JSON.stringify(head).slice(0, -1)},"result":${value}}`);
    } catch (error) {
      send(JSON.stringify(failedResponse("ActionResponse", requestId, toFailure(udfPath, error))));
    }
  }

  const toCall = (name: string, args: JSONValue): Call => ({
    name,
    args,
    identity,
    isFromClient: true,
  });

  /** Sends in order, and nothing that a loss of power could still take back. */
  function send(text: string): void {
    outgoing = Promise.all([outgoing, runner.records.flushed()]).then(() => connection.send(text), connection.fail);
  }

  function sendTransition(): void {
    const head = {
      type: "Transition",
      startVersion: { ...sent, ts: encodeVersion(sent.ts) },
      endVersion: { ...reached, ts: encodeVersion(reached.ts) },
      clientClockSkew: clockSkew,
    };
    const text = `${JSON.stringify(head).slice(0, -1)},"modifications":[${[...waiting.values()].join(",")}]}`;
    sentCharacters += text.length;
    send(text);
    sent = reached;
    waiting = new Map();
    owesTransition = false;
  }

  /** The client fetches a new token, connects again and repeats what was not answered. */
  function refusesExpired(): boolean {
    if (tokenExpiresAt > runner.now()) return false;
    refuse(new RefusedToken("TokenExpired"), reached.identity - 1, false);
    return true;
  }

  function refuse(error: RefusedToken, baseVersion: number, authUpdateAttempted: boolean): void {
    if (isRefused) return;
    // What the client has sent already comes again on its next connection, with a token that counts.
    isRefused = true;
    void session.end();
    // Only actions do not: those that have begun are answered first, unless they take long.
    void Promise.race([Promise.all(actions), pause(LONGEST_FAREWELL_MS, undefined, { ref: false })])
      .then(() => outgoing)
      .then(() => {
        connection.send(JSON.stringify({ type: "AuthError", error: error.message, baseVersion, authUpdateAttempted }));
        connection.close();
      });
  }

  return session;
}

function failedResponse(type: string, requestId: number, { errorMessage, errorData }: Failure) {
  return { type, requestId, success: false, result: errorMessage, errorData, logLines: [] };
}

function readJournal(text: string | null | undefined): Journal {
  const journal: unknown = JSON.parse(text ?? "[]");
  return Array.isArray(journal) && journal.every((cursor) => typeof cursor === "string") ? journal : [];
}
