/** The firm's server, and what a window has of it: queries that stay fresh, and changes made in order. */
import type { ConvexReactClient } from "convex/react";
import { type FunctionReference, getFunctionName } from "convex/server";
import type { Value } from "convex/values";
import { openFirm, type Person } from "../../../backend/firm.fixture";
import type { Chance } from "../../../shared/testing/chance";
import { createLine } from "./line.fixture";
import { holdTime } from "./time.fixture";

/**
 * Changes that follow each other within this time lead to one refresh of a window instead of
 * several.
 */
const GATHER_CHANGES_MS = 10;
const LATEST_REFUSAL_MS = 2000;

type Args = Record<string, Value>;
type Query = { reference: FunctionReference<"query">; args: Args };
export type Server = Awaited<ReturnType<typeof startServer>>;

/**
 * Questions and changes of all people go through one chain, so none sees a change half made.
 * Answers are kept until the next change, which spares asking again when several windows watch the
 * same thing.
 */
export async function startServer() {
  const { as, matterId, organizationId } = await openFirm();
  const watchers = new Set<() => void>();
  /** Since the last change. */
  const known = new Map<string, unknown>();
  let last: Promise<unknown> = Promise.resolve();
  // Each job starts when the one before has ended. The chain swallows a failure so that later jobs
  // still run, while the caller gets the rejection itself. The clock is held until the job is
  // done, so the server's real working time costs none of the test's time.
  const transact = <Answer>(job: () => Promise<Answer>): Promise<Answer> => {
    const answer = last.then(job);
    last = answer.catch(() => undefined);
    return holdTime(answer);
  };
  return {
    matterId,
    organizationId,
    /** Called after every change. */
    watchers,
    /** The answers of one moment. */
    ask: (person: Person, queries: readonly Query[]) =>
      transact(async () => {
        const answers: unknown[] = [];
        for (const { reference, args } of queries) {
          // The person is part of the key, because the same query may be answered differently to
          // somebody else.
          const key = JSON.stringify([person, getFunctionName(reference), args]);
          if (!known.has(key)) known.set(key, await as(person).query(reference, args));
          answers.push(known.get(key));
        }
        return answers;
      }),
    change: (person: Person, reference: FunctionReference<"mutation">, args: Args): Promise<unknown> =>
      transact(async () => {
        const answer = await as(person).mutation(reference, args);
        // Forgotten before the watchers are told, or their refresh would get the old answers. A
        // change that is refused skips both steps.
        known.clear();
        for (const tell of watchers) tell();
        return answer;
      }),
  };
}

export function connect(server: Server, person: Person, chance: Chance) {
  const network = { slowestMs: 50 };
  // The network object is read at each draw, so setting slowestMs from outside takes effect for
  // the next thing carried.
  const delay = () => chance.below(network.slowestMs);
  const [up, down] = [createLine(delay), createLine(delay)];
  const queries = new Map<string, Query & { answer?: unknown; listeners: Set<() => void> }>();

  // Refreshes are answered in turn by the server's chain and come down one line in order, so an
  // older state cannot overwrite a newer one.
  async function refresh(onArrived?: () => void): Promise<void> {
    const watched = [...queries.values()].filter(({ listeners }) => listeners.size > 0);
    const answers = await server.ask(person, watched);
    down.carry(() => {
      // Compared as JSON, so an equal answer keeps its old object and its listeners are left
      // alone.
      const changed = watched.filter(({ answer }, place) => JSON.stringify(answer) !== JSON.stringify(answers[place]));
      // All answers are put in place before the first listener is told: one that reads a second
      // query then finds it at the same moment as its own. The callback below runs even if nothing
      // has changed, as a mutation waits for it.
      for (const query of changed) query.answer = answers[watched.indexOf(query)];
      for (const { listeners } of changed) for (const tell of Array.from(listeners)) tell();
      onArrived?.();
    });
  }

  let isDue = false;
  const refreshSoon = () => {
    if (isDue) return;
    isDue = true;
    setTimeout(() => {
      // Reset before the refresh starts, so a change that comes during it makes a further refresh
      // due.
      isDue = false;
      void refresh();
    }, GATHER_CHANGES_MS);
  };
  server.watchers.add(refreshSoon);

  const client = {
    watchQuery(reference: FunctionReference<"query">, args: Args) {
      const key = getFunctionName(reference) + JSON.stringify(args);
      // Watchers of the same query and arguments share one entry. It outlives its last listener
      // with the answer it had, but is not refreshed again until somebody listens.
      const query = queries.get(key) ?? { reference, args, listeners: new Set() };
      queries.set(key, query);
      return {
        localQueryResult: () => query.answer,
        journal: () => undefined,
        onUpdate(listener: () => void) {
          query.listeners.add(listener);
          // A new listener has no change to wait for, so it asks for a refresh itself, by the line
          // that a cut connection holds up.
          up.carry(refreshSoon);
          return () => void query.listeners.delete(listener);
        },
      };
    },
    // The line waits for the server to finish with a change before it carries the next, which
    // keeps a window's changes in order. It does not wait for the refresh or for a delayed
    // refusal, so later changes may go up before an earlier one is reported as refused.
    mutation: (reference: FunctionReference<"mutation">, args: Args) =>
      new Promise((resolve, reject) =>
        up.carry(() =>
          server.change(person, reference, args).then(
            // Whoever has changed something sees it before they hear that it is done.
            (answer) => void refresh(() => resolve(answer)),
            (error) => {
              // A server under load tries again for a while before it refuses.
              const triedFor = chance.once(3) ? chance.below(LATEST_REFUSAL_MS) : 0;
              setTimeout(() => down.carry(() => reject(asReceived(error))), triedFor);
            },
          ),
        ),
      ),
  } as unknown as ConvexReactClient;
  return { client, network, up, down };
}

/** Over the network a refusal's data comes as an object. */
const asReceived = (error: { data?: unknown }) =>
  typeof error.data === "string" ? Object.assign(error, { data: JSON.parse(error.data) }) : error;
