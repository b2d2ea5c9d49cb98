/**
 * What the official API expects to find around a running function: a global `Convex` that answers its
 * calls, and a clock. Each running function carries its own, so several backends can share a process.
 */
import { AsyncLocalStorage } from "node:async_hooks";
import { queryGeneric } from "convex/server";
import type { Value } from "convex/values";

export type CallContext = {
  /** Answers with JSON text. */
  answer(operation: string, args: Record<string, unknown>): string | Promise<string>;
  /** All rows of a query, as the official API writes it down; actions have no records to ask. */
  collect?: (query: object) => Value[];
  now(): number;
};

const running = new AsyncLocalStorage<CallContext>();

/** For work that a function sets off but that is not part of it. */
export const runOutside = <Result>(run: () => Result): Result => running.exit(run);

export const runWith = <Result>(context: CallContext, run: () => Result): Result => running.run(context, run);

function answer(operation: string, argsText: string): string | Promise<string> {
  const context = running.getStore();
  if (!context) throw new Error("Server functions run only when the backend calls them.");
  return context.answer(operation, JSON.parse(argsText));
}

Object.assign(globalThis, {
  Convex: {
    syscall: answer,
    asyncSyscall: async (operation: string, argsText: string) => answer(operation, argsText),
    jsSyscall(operation: string) {
      throw new Error(`This backend does not offer "${operation}".`);
    },
  },
});

/** What `ctx.db.query(…)` gives, as far as it is needed here. */
type Rows = { takeQuery(): object; collect(): Promise<Value[]> };

/** The official API asks for each row by itself, through promises and texts. Most functions want all rows at once. */
const collectAtOnce = queryGeneric(async (ctx) => {
  const rows: Rows = Object.getPrototypeOf(ctx.db.query("any").order("asc"));
  const collectOneByOne = rows.collect;
  rows.collect = async function (this: Rows) {
    const collect = running.getStore()?.collect;
    return collect ? collect(this.takeQuery()) : collectOneByOne.call(this);
  };
});
void (collectAtOnce as unknown as { invokeQuery(args: string): Promise<string> }).invokeQuery("[{}]");

const SystemDate = Date;
const systemNow = Date.now;

/** Inside a server function the time is the backend's, which tests can move; everywhere else nothing changes. */
function now(): number {
  const context = running.getStore();
  // The backend's clock may itself be built on Date.now.
  return context ? running.exit(context.now) : systemNow();
}

SystemDate.now = now;
globalThis.Date = new Proxy(SystemDate, {
  construct: (target, args, newTarget) => Reflect.construct(target, args.length > 0 ? args : [now()], newTarget),
  apply: () => new SystemDate(now()).toString(),
});
