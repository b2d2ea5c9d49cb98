/**
 * Runs the calls that functions left for later and those that recur. The queue lies among the records:
 * it survives a restart, and a scheduled mutation is taken off it in the mutation's own transaction.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import type { JSONValue, Value } from "convex/values";
import { convexToJson } from "convex/values";
import { DAY_MS } from "../../../shared/day-ms";
import { createShares } from "../shares";
import type { Rows } from "./database-calls";
import type { FunctionKind } from "./functions";
import { encodeKey, rangeOf } from "./index-keys";
import { type Document, idOfKey } from "./indexes";
import { createQueue } from "./queue";
import { nextTime, type Schedule } from "./recurring";
import type { Call, Runner } from "./runner";
import { CRONS, SCHEDULED } from "./schema";
import { StoreError } from "./store";

/** The default export of `crons.ts`, as far as it matters here. */
export type RecurringCalls = Record<string, { name: string; args: JSONValue[]; schedule: Schedule }>;

type JobState = "pending" | "inProgress" | "success" | "failed" | "canceled";

type Job = Document & { name: string; args: Value[]; scheduledTime: number; owner?: string; restarts?: number };

/** Of all people together. */
const MAX_ACTIONS = 16;
const RETRY_MS = 10_000;
/** While windows' calls pour in, due calls begin one by one, so far apart. */
const RUSH_GAP_MS = 100;
const MEMORY_MS = 7 * DAY_MS;
// Timers stand still while the computer sleeps: looking again keeps a call from coming hours late.
const MAX_TIMER_MS = 60_000;

class NoLongerPending extends Error {}

const report = (name: string, error: unknown) => console.error(`${name} failed, with nobody to tell:`, error);

export async function startScheduler(
  runner: Runner,
  kindOf: (name: string) => FunctionKind | undefined,
  recurring: RecurringCalls,
) {
  const { records, now, transact } = runner;
  const actions = new Set<Promise<void>>();
  const shares = createShares(MAX_ACTIONS);
  const inOrder = createQueue();
  let timer: NodeJS.Timeout | undefined;
  let isStopped = false;
  let lastStart = 0;
  /** Nobody else writes the rows that this is read from. */
  let nextRecurring = Infinity;

  function firstJob(state: JobState): Job | undefined {
    const [key] = records.indexes.find(SCHEDULED, "by_state").keys(rangeOf(encodeKey([state])), "asc");
    return key === undefined ? undefined : (records.read(idOfKey(key)) as Job | undefined);
  }

  /** The first that may begin. Whoever has many slow ones waits for them, and nobody else does. */
  function nextJob(): Job | undefined {
    const first = firstJob("pending");
    if (!first || shares.mayTake(first.owner ?? "")) return first;
    const free = [...firstOfEachOwner()].filter((job) => shares.mayTake(job.owner ?? ""));
    return free.sort((a, b) => a.scheduledTime - b.scheduledTime || a._creationTime - b._creationTime)[0];
  }

  function* firstOfEachOwner(): Generator<Job> {
    const index = records.indexes.find(SCHEDULED, "by_owner");
    const range = rangeOf(encodeKey(["pending"]));
    for (;;) {
      const [key] = index.keys(range, "asc");
      const job = key === undefined ? undefined : (records.read(idOfKey(key)) as Job | undefined);
      if (!job) return;
      yield job;
      range.low = rangeOf(encodeKey(["pending", job.owner])).high;
    }
  }

  function findDue(): Job | undefined {
    const job = nextJob();
    return job && job.scheduledTime <= now() ? job : undefined;
  }

  function setState(rows: Rows, job: Job, kind: JobState, more: Record<string, Value> = {}): void {
    const isFinished = kind !== "pending" && kind !== "inProgress";
    if (isFinished) {
      // One goes for each that comes, so the list of finished calls never grows beyond its time.
      const oldest = firstJob(kind);
      if (oldest && oldest.scheduledTime < now() - MEMORY_MS) rows.change(oldest._id, SCHEDULED, () => undefined);
    }
    const completed = isFinished ? { completedTime: now() } : {};
    rows.change(job._id, SCHEDULED, (before) => ({ ...before, ...more, ...completed, state: { kind } }));
  }

  /** Between finding a call and starting it somebody may have cancelled it. */
  function take(rows: Rows, job: Job, kind: JobState): void {
    const state = records.read(job._id)?.state as { kind: JobState } | undefined;
    if (state?.kind !== "pending") throw new NoLongerPending();
    setState(rows, job, kind);
  }

  async function start(job: Job): Promise<void> {
    const { name, owner = "" } = job;
    const call: Call = { name, args: convexToJson(job.args[0] ?? {}), identity: null, canWait: true, owner };
    try {
      if (kindOf(job.name) !== "action") {
        await runner.commit(call, { alongside: (rows) => take(rows, job, "success") });
        return;
      }
      await transact((rows) => take(rows, job, "inProgress"), call);
    } catch (error) {
      if (error instanceof NoLongerPending) return;
      if (error instanceof StoreError) throw error;
      report(job.name, error);
      await transact((rows) => setState(rows, job, "failed"));
      return;
    }
    shares.take(owner);
    const action = runAction(job, call).finally(() => {
      actions.delete(action);
      shares.end(owner);
      wake();
    });
    actions.add(action);
  }

  async function runAction(job: Job, call: Call): Promise<void> {
    let outcome: JobState = "success";
    try {
      await runner.action(call);
    } catch (error) {
      outcome = "failed";
      if (!isStopped) report(job.name, error);
    }
    // One that a stop cut off stays in progress and starts again with the next run.
    if (!isStopped) await transact((rows) => setState(rows, job, outcome), call).catch(console.error);
  }

  const restMs = (): number => (runner.isRushed() ? Math.max(lastStart + RUSH_GAP_MS - performance.now(), 0) : 0);

  async function runDue(isPressing = false): Promise<void> {
    if (isStopped) return;
    clearTimeout(timer);
    try {
      await queueRecurring();
      while (!isStopped && (isPressing || restMs() === 0)) {
        const job = findDue();
        if (!job) break;
        lastStart = performance.now();
        await start(job);
        // Work in many steps calls the next at once. Whoever calls meanwhile would not even be heard.
        await nextTurn();
      }
    } catch (error) {
      report("The scheduler", error);
      timer = setTimeout(wake, RETRY_MS);
      return;
    }
    const next = Math.min(nextJob()?.scheduledTime ?? Infinity, nextRecurring);
    if (next < Infinity && !isStopped) {
      timer = setTimeout(wake, Math.min(Math.max(next - now(), restMs()), MAX_TIMER_MS));
    }
  }

  function wake(): void {
    void inOrder(() => runDue());
  }

  const recurringRows = (): Document[] =>
    [...records.indexes.find(CRONS, "by_name").keys(rangeOf(""), "asc")].flatMap(
      (key) => records.read(idOfKey(key)) ?? [],
    );

  function findNextRecurring(): void {
    nextRecurring = Math.min(...recurringRows().map((row) => row.next as number));
  }

  async function queueRecurring(): Promise<void> {
    if (nextRecurring > now()) return;
    await transact((rows) => {
      for (const row of recurringRows()) {
        const call = recurring[row.name as string];
        if (!call || (row.next as number) > now()) continue;
        rows.insert(SCHEDULED, {
          name: call.name,
          args: call.args as Value[],
          scheduledTime: row.next as number,
          state: { kind: "pending" },
        });
        rows.change(row._id, CRONS, (before) => ({ ...before, next: nextTime(call.schedule, now()) }));
      }
    });
    findNextRecurring();
  }

  /** Brings the stored times in line with `crons.ts`. Intervals begin at once, as on a first deployment. */
  async function registerRecurring(): Promise<void> {
    await transact((rows) => {
      const known = new Map(recurringRows().map((row) => [row.name as string, row]));
      for (const [name, { schedule }] of Object.entries(recurring)) {
        const form = JSON.stringify(schedule);
        const row = known.get(name);
        known.delete(name);
        if (row?.schedule === form) continue;
        const next = schedule.type === "interval" ? now() : nextTime(schedule, now());
        if (row) rows.change(row._id, CRONS, (before) => ({ ...before, next, schedule: form }));
        else rows.insert(CRONS, { name, next, schedule: form });
      }
      for (const { _id } of known.values()) rows.change(_id, CRONS, () => undefined);
    });
    findNextRecurring();
  }

  /** Actions that a stop or a kill cut off start again, once: one that brings the process down must not do so for ever. */
  async function resumeInterrupted(): Promise<void> {
    await transact((rows) => {
      for (let job = firstJob("inProgress"); job; job = firstJob("inProgress")) {
        const restarts = (job.restarts ?? 0) + 1;
        setState(rows, job, restarts > 1 ? "failed" : "pending", { restarts });
      }
    });
  }

  await registerRecurring();
  await resumeInterrupted();
  runner.onCommit(({ entries }) => {
    if (entries.has(records.indexes.find(SCHEDULED, "by_state"))) wake();
  });
  wake();

  return {
    /** Resolves when nothing is due any more, also of what the due calls left behind. */
    async settle(): Promise<void> {
      do {
        await inOrder(() => runDue(true));
        await Promise.all(actions);
      } while (!isStopped && (findDue() || actions.size > 0));
    },
    stop(): void {
      isStopped = true;
      clearTimeout(timer);
    },
  };
}
