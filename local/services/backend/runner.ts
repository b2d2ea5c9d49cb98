/**
 * Runs server functions. Queries and mutations run one at a time, which makes every mutation
 * serialisable; actions run beside them and reach the records through queries and mutations of their own.
 */
import { type JSONValue, jsonToConvex, type Value } from "convex/values";
import { type CallContext, runOutside, runWith } from "./call-context";
import { createDatabaseCalls, createRows, type Journal, type Rows } from "./database-calls";
import { BadCall, fromFunction } from "./errors";
import type { FunctionKind, ServerFunction } from "./functions";
import type { Query } from "./queries";
import { createPatientQueue, createQueue, withinTime } from "./queue";
import { type Changes, createReads, type Reads } from "./reads";
import type { Records } from "./records";
import { type RequestKey, recallResult, rememberResult } from "./repeated-requests";
import { createRush } from "./rush";
import type { Schema } from "./schema";
import { findFault } from "./validation";

/** Who calls, as the access token says; `ctx.auth.getUserIdentity()` gives it unchanged. */
export type Identity = { subject: string };

export type Call = {
  name: string;
  args: JSONValue;
  identity: Identity | null;
  /** Set for calls from outside, which reach public functions only. */
  isFromClient?: boolean;
  /** Stands for this call before those who hear of its commits. */
  origin?: object | undefined;
  /** Set for work in the background: it lets everybody else go first. */
  canWait?: boolean;
  /** Whose call has led to this one, where nobody is signed in any more. */
  owner?: string | undefined;
};

const ownerOf = ({ owner, identity }: Call): string => owner ?? identity?.subject ?? "";

export type QueryResult = { value: string; journal: Journal };

export type QueryOptions = {
  /** From the run before, for pages that keep their ends. */
  journal?: Journal;
  /** Collects what the query looks at, also when it fails. */
  reads?: Reads;
};

export type MutationOptions = {
  /** Names a mutation that the client may send again: it runs once. */
  key?: RequestKey;
  /** Gets the result and the records' version in the very moment of the commit, before anything else can read it. */
  answer?: (value: string, version: number) => void;
  /** Writes of the backend itself that come first in the same transaction. */
  alongside?: (rows: Rows) => void;
};

/** Runs after each commit, before anything else reads or writes. */
export type CommitListener = (changes: Changes, origin?: object) => void;

export type Runner = ReturnType<typeof createRunner>;

// A function that never ends would block all others.
const TIME_LIMIT_MS = 30_000;

/** Values that no client would write down, such as bytes that are none, are the caller's mistake. */
function readArguments(name: string, args: JSONValue): Value {
  try {
    return jsonToConvex(args);
  } catch (error) {
    throw new BadCall(`"${name}" does not take these arguments.`, { cause: error });
  }
}

export function createRunner(
  functions: Map<string, ServerFunction>,
  records: Records,
  schema: Schema,
  now: () => number,
) {
  const listeners = new Set<CommitListener>();
  const transactions = createPatientQueue();
  const rush = createRush();
  const exclusively = <Result>(task: () => Promise<Result>, canWait?: boolean) =>
    transactions(() => runOutside(task), canWait);

  function find({ name, isFromClient }: Pick<Call, "name" | "isFromClient">, kind: FunctionKind): ServerFunction {
    const found = functions.get(name);
    if (!found || (isFromClient && !found.isPublic)) throw new BadCall(`There is no public function "${name}".`);
    if (found.kind !== kind) throw new BadCall(`"${name}" is a ${found.kind}, not a ${kind}.`);
    return found;
  }

  /** Checks arguments and result around the function itself. */
  async function invoke(target: ServerFunction, args: JSONValue, context: CallContext): Promise<string> {
    const forms = target.forms();
    const argsFault = findFault(records.ids, forms.args, readArguments(target.name, args));
    if (argsFault) throw new BadCall(`"${target.name}" does not take these arguments. ${argsFault}`);
    const result = await runWith(context, () => target.invoke(JSON.stringify([args]))).catch((error: unknown) => {
      throw fromFunction(error);
    });
    const resultFault = forms.returns && findFault(records.ids, forms.returns, jsonToConvex(JSON.parse(result)));
    if (resultFault) throw new Error(`"${target.name}" gave a result it does not declare. ${resultFault}`);
    return result;
  }

  /** Runs a query or mutation, with those it calls, on the records as they are now. */
  async function run(call: Call, target: ServerFunction, options: QueryOptions = {}): Promise<QueryResult> {
    const startedAt = now();
    const reads = options.reads ?? createReads();
    let isOver = false;

    async function runPart(part: ServerFunction, args: JSONValue, journal: Journal) {
      const mayWrite = part.kind === "mutation";
      const owner = ownerOf(call);
      const database = createDatabaseCalls({ records, schema, reads, mayWrite, now: startedAt, journal, owner });
      const innerCalls = createQueue();
      const requireRunning = () => {
        if (isOver) throw new Error(`"${call.name}" has already ended: it has to await every call it makes.`);
      };
      const value = await invoke(part, args, {
        now: () => startedAt,
        collect(query) {
          requireRunning();
          return database.collect(query as Query);
        },
        answer(operation, request) {
          requireRunning();
          if (operation === "1.0/getUserIdentity") return JSON.stringify(call.identity);
          if (operation !== "1.0/runUdf") return database.answer(operation, request);
          const inner = find({ name: request.name as string }, request.udfType as FunctionKind);
          const runInner = async () => (await runPart(inner, request.args as JSONValue, [])).value;
          if (inner.kind === "query") return innerCalls(runInner);
          if (!mayWrite) throw new Error("A query cannot run a mutation.");
          return innerCalls(() => records.nested(runInner));
        },
      });
      return { value, journal: database.journal };
    }

    try {
      const result = await withinTime(TIME_LIMIT_MS, runPart(target, call.args, options.journal ?? []));
      reads.usage.checkAnswer(result.value);
      return result;
    } finally {
      isOver = true;
    }
  }

  /** All or nothing: what the change wrote is committed and known to all listeners, or gone. */
  function transact<Result>(
    change: (rows: Rows) => Promise<Result> | Result,
    { origin, canWait }: Pick<Call, "origin" | "canWait"> = {},
    answer?: (result: Result, version: number) => void,
  ) {
    return exclusively(async () => {
      let changes: Changes | undefined;
      let result: Result;
      try {
        result = await change(createRows({ records, schema, now: now() }));
        changes = records.commit();
      } catch (error) {
        const cause = records.storeFault ?? error;
        records.rollback();
        throw cause;
      }
      answer?.(result, records.version);
      if (changes) tellListeners(changes, origin);
      return result;
    }, canWait);
  }

  function tellListeners(changes: Changes, origin?: object): void {
    for (const listener of listeners) {
      try {
        listener(changes, origin);
      } catch (error) {
        // The writes are stored: their caller must not be told that they failed.
        console.error("A listener failed after a commit:", error);
      }
    }
  }

  const runner = {
    records,
    now,
    exclusively,
    transact,
    /** Whether windows' calls pour in. */
    isRushed: rush.isOn,
    onCommit: (listener: CommitListener) => void listeners.add(listener),

    /** Only for those who hold the records already: inside `exclusively` or a commit listener. */
    queryNow: async (call: Call, options?: QueryOptions) => run(call, find(call, "query"), options),

    async query(call: Call): Promise<QueryResult> {
      const result = await exclusively(() => runner.queryNow(call), call.canWait);
      await records.flushed();
      return result;
    },

    async mutation(call: Call): Promise<string> {
      const value = await runner.commit(call);
      await records.flushed();
      return value;
    },

    /** Runs a mutation for somebody who tells nobody outside of it before the records are flushed. */
    async commit(call: Call, { key, answer, alongside }: MutationOptions = {}): Promise<string> {
      if (call.isFromClient) rush.note();
      const target = find(call, "mutation");
      const change = async (rows: Rows) => {
        const known = key && recallResult(records, key);
        if (known !== undefined) return known;
        alongside?.(rows);
        const { value } = await run(call, target);
        if (key && records.hasWritten()) rememberResult(records, rows, key, value, now());
        return value;
      };
      return transact(change, call, answer);
    },

    async action(call: Call): Promise<string> {
      if (call.isFromClient) rush.note();
      const inner = ({ name, args }: Record<string, unknown>): Call => ({
        name: name as string,
        args: args as JSONValue,
        identity: call.identity,
        origin: call.origin,
        canWait: call.canWait ?? false,
        owner: ownerOf(call),
      });
      return invoke(find(call, "action"), call.args, {
        now,
        async answer(operation, request) {
          switch (operation) {
            case "1.0/getUserIdentity":
              return JSON.stringify(call.identity);
            case "1.0/actions/query":
              return (await runner.query(inner(request))).value;
            case "1.0/actions/mutation":
              return runner.mutation(inner(request));
            case "1.0/actions/action":
              return runner.action(inner(request));
            case "1.0/actions/schedule":
            case "1.0/actions/cancel_job": {
              const result = await transact(() => {
                const reads = createReads();
                const access = {
                  records,
                  schema,
                  reads,
                  mayWrite: true,
                  now: now(),
                  journal: [],
                  owner: ownerOf(call),
                };
                return createDatabaseCalls(access).answer(operation.replace("actions/", ""), request);
              }, call);
              await records.flushed();
              return result;
            }
          }
          throw new Error(`This backend does not offer "${operation}" in an action.`);
        },
      });
    },

    /** Runs a function of any kind. */
    async call(call: Call): Promise<string> {
      const kind = functions.get(call.name)?.kind;
      if (kind === "action") return runner.action(call);
      return kind === "mutation" ? runner.mutation(call) : (await runner.query(call)).value;
    },
  };
  return runner;
}
