/**
 * Lets a watched query ride out a passing failure of the server: the screen keeps its last answer while the query
 * is subscribed afresh, once, and sees the failure only if it stays.
 */
import { ConvexError, convexToJson, type Value } from "convex/values";

export const QUERY_RETRY_DELAY_MS = 750;
/** How long after the new subscription the same failure stays hidden. */
export const STALE_FAILURE_GRACE_MS = 10_000;

export type QueryWatch<T = unknown> = {
  onUpdate: (callback: () => void) => () => void;
  localQueryResult: () => T | undefined;
};

type Subscription = { callback: () => void; watch: QueryWatch; unsubscribe?: () => void };
type Phase =
  | { name: "waiting"; firstMessage: string }
  | { name: "resubscribed"; firstMessage: string; at: number }
  | { name: "surfaced" };

export type RetryDependencies = {
  now: () => number;
  schedule: (run: () => void, delayMs: number) => void;
  /** Runs right after the current synchronous work: a screen reads while it draws and may not change subscriptions. */
  defer: (run: () => void) => void;
  reportTransient: (error: Error, queryName: string) => void;
};

export class TransientQueryRetry {
  private readonly subscriptions = new Map<string, Set<Subscription>>();
  private readonly phases = new Map<string, Phase>();
  private readonly held = new Map<string, unknown>();

  constructor(private readonly dependencies: RetryDependencies) {}

  wrap<T>(key: string, queryName: string, watch: QueryWatch<T>): QueryWatch<T> {
    return {
      onUpdate: (callback) => this.subscribe(key, watch, callback),
      localQueryResult: () => this.read(key, queryName, watch),
    };
  }

  subscribe(key: string, watch: QueryWatch, callback: () => void): () => void {
    const subscription: Subscription = { callback, watch };
    const all = this.subscriptions.get(key) ?? new Set();
    this.subscriptions.set(key, all.add(subscription));
    if (this.phases.get(key)?.name !== "waiting") attach(subscription);

    return () => {
      detach(subscription);
      all.delete(subscription);
      if (all.size > 0 || this.subscriptions.get(key) !== all) return;
      this.subscriptions.delete(key);
      this.held.delete(key);
      if (this.phases.get(key)?.name !== "waiting") this.phases.delete(key);
    };
  }

  read<T>(key: string, queryName: string, watch: QueryWatch<T>): T | undefined {
    const held = () => this.held.get(key) as T | undefined;
    const phase = this.phases.get(key);
    if (phase?.name === "waiting") return held();
    try {
      const value = watch.localQueryResult();
      if (value !== undefined) {
        this.phases.delete(key);
        if (this.subscriptions.has(key)) this.held.set(key, value);
      }
      return value;
    } catch (error) {
      if (!isTransientQueryError(error)) throw error;
      if (!phase) {
        this.startRetry(key, queryName, error);
        return held();
      }
      if (phase.name === "resubscribed" && phase.firstMessage === error.message) {
        if (this.dependencies.now() - phase.at < STALE_FAILURE_GRACE_MS) return held();
      }
      this.phases.set(key, { name: "surfaced" });
      throw error;
    }
  }

  startRetry(key: string, queryName: string, failure: Error): void {
    const { now, schedule, defer, reportTransient } = this.dependencies;
    const firstMessage = failure.message;
    this.phases.set(key, { name: "waiting", firstMessage });
    reportTransient(failure, queryName);
    // Without a watcher the client drops the query at the backend, so that watching it again runs it anew.
    defer(() => this.each(key, detach));
    schedule(() => {
      if (!this.subscriptions.has(key)) {
        this.phases.delete(key);
        return;
      }
      this.phases.set(key, { name: "resubscribed", firstMessage, at: now() });
      this.each(key, attach);
      this.each(key, ({ callback }) => callback());
      schedule(() => this.each(key, ({ callback }) => callback()), STALE_FAILURE_GRACE_MS);
    }, QUERY_RETRY_DELAY_MS);
  }

  private each(key: string, act: (subscription: Subscription) => void): void {
    // A copy: what is told of a change may subscribe or leave at once.
    for (const subscription of Array.from(this.subscriptions.get(key) ?? [])) act(subscription);
  }
}

/** A refusal by a server function is an answer; only a fault of the server itself may pass. */
export function isTransientQueryError(error: unknown): error is Error {
  return error instanceof Error && !(error instanceof ConvexError) && /\bServer Error\b/.test(error.message);
}

/** The same text for the same query and arguments, in whatever order the arguments were written. */
export function queryRetryKey(queryName: string, args: Record<string, Value> = {}): string {
  return JSON.stringify([queryName, sortKeys(convexToJson(args))]);
}

function sortKeys(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sortKeys);
  if (typeof value !== "object" || value === null) return value;
  const members = Object.entries(value).filter(([, member]) => member !== undefined);
  return Object.fromEntries(
    members.sort(([a], [b]) => (a < b ? -1 : 1)).map(([name, member]) => [name, sortKeys(member)]),
  );
}

function attach(subscription: Subscription): void {
  subscription.unsubscribe ??= subscription.watch.onUpdate(subscription.callback);
}

function detach(subscription: Subscription): void {
  subscription.unsubscribe?.();
  subscription.unsubscribe = undefined;
}
