/** The sync backend on one machine: runs the functions of `backend/` with its records in one folder. */
import { convexToJson, jsonToConvex, type Value } from "convex/values";
import { runOutside } from "./call-context";
import { type Door, openDoor } from "./door";
import { type Modules, readFunctions } from "./functions";
import { answerCalls } from "./http-server";
import { createIds } from "./ids";
import { createIndexes } from "./indexes";
import { createRecords } from "./records";
import { createRunner } from "./runner";
import { type RecurringCalls, startScheduler } from "./scheduler";
import { readSchema, type SchemaSource } from "./schema";
import { openStore } from "./store";
import { startSyncServer } from "./sync-server";
import type { VerifyToken } from "./tokens";

export type BackendOptions = {
  /** Folder of the records. */
  data: string;
  verifyToken: VerifyToken;
  now: () => number;
  /** Moves what `now` gives; without it the backend runs ahead of `now` by itself. */
  moveClock?: (byMs: number) => void;
  /** Where it answers; without one at an address of its own. */
  door?: Door;
  /** Function modules by path, as "chats" or "intake/clientRead"; without them the product's own. */
  modules?: Modules;
  schema?: SchemaSource;
};

export type Backend = {
  url: string;
  /** Calls any function, internal ones too, as nobody in particular. */
  runInternal(name: string, args?: Record<string, Value>): Promise<Value>;
  /** Moves the clock, then runs what has become due. */
  advanceClock(byMs: number): Promise<void>;
  stop(): Promise<void>;
};

export async function startBackend(options: BackendOptions): Promise<Backend> {
  const modules = options.modules ?? (await import("./product-functions")).productModules;
  const schema = readSchema(options.schema ?? (await import("./product-functions")).productSchema);
  const functions = readFunctions(modules);
  let ahead = 0;
  // Work that a function has set off still carries the time at which the function began.
  const now = () => runOutside(options.now) + ahead;
  const moveOwnClock = (byMs: number) => {
    ahead += byMs;
  };
  const { moveClock = moveOwnClock } = options;

  const store = openStore(options.data);
  try {
    const ids = createIds(store.tableNumbers(Object.keys(schema.indexes)));
    const records = createRecords(store, createIndexes(schema.indexes), ids);
    const runner = createRunner(functions, records, schema, now);
    const scheduler = await startScheduler(runner, (name) => functions.get(name)?.kind, findRecurring(modules));
    const advanceClock = async (byMs: number) => {
      moveClock(byMs);
      await scheduler.settle();
    };
    const door = options.door ?? (await openDoor());
    answerCalls(door.server, runner, options.verifyToken, advanceClock);
    const stopSync = startSyncServer(door.server, runner, options.verifyToken);
    door.letIn();
    const stop = async () => {
      scheduler.stop();
      const sessionsEnd = stopSync();
      await door.close();
      await sessionsEnd;
      await runner.exclusively(store.close, true);
    };
    let stopping: Promise<void> | undefined;
    return {
      url: door.url,
      runInternal: async (name, args = {}) =>
        jsonToConvex(JSON.parse(await runner.call({ name, args: convexToJson(args), identity: null }))),
      advanceClock,
      stop() {
        stopping ??= stop();
        return stopping;
      },
    };
  } catch (error) {
    await store.close();
    throw error;
  }
}

function findRecurring(modules: Modules): RecurringCalls {
  const found = Object.values(modules).find((module) => isCrons((module as { default?: unknown }).default));
  return found ? (found as { default: { crons: RecurringCalls } }).default.crons : {};
}

const isCrons = (value: unknown) => typeof value === "object" && value !== null && "isCrons" in value;
