/** One conversation in which everything may go wrong at any moment, and what must hold after it all the same. */
import { getEventListeners } from "node:events";
import { z } from "zod";
import { type Chance, createChance } from "../../../shared/testing/chance";
import type { QueryUpdate, ToolResultBlock } from "../conversation";
import { QueryEngine } from "../engine";
import { ModelCallError } from "../model";
import { buildTool } from "../tool";
import { ToolRegistry } from "../tool-registry";
import { requireAcceptable } from "./provider-rules";
import { createScriptedModel, createTestClock, pause, type ScriptedReply, type ScriptedStep } from "./script";

const MESSAGES = [
  "What does the lease say?",
  "Please draft a motion to compel.",
  "1. Summarise the lease\n2. List the deadlines\n3. Draft a letter",
  "x".repeat(8000),
];

/**
 * Sixty messages, the user's first and the assistant's last, so the next question from the user
 * keeps the turns alternating.
 */
const EARLIER_MESSAGES = Array.from({ length: 60 }, (_, index) => ({
  role: index % 2 === 0 ? ("user" as const) : ("assistant" as const),
  content: `Message ${index}. `.repeat(40),
}));

/** Throws when something did not hold. */
export async function runRandomConversation(seed: number): Promise<void> {
  // The draws below all come from this one source, so the seed that failed is what to run again.
  const chance = createChance(seed);
  const clock = createTestClock();
  const startedAfterStop: string[] = [];
  let isStopped = false;

  const toolRegistry = new ToolRegistry();
  for (const name of ["readFile", "search", "writeFile", "run", "askUser", "useSkill"]) {
    const isReadOnly = name === "readFile" || name === "search";
    toolRegistry.register(
      buildTool({
        name,
        isReadOnly,
        isConcurrencySafe: isReadOnly,
        pausesForInput: name === "askUser",
        inputSchema: () => z.object({ path: z.string() }),
        async *call({ path }, { abortSignal }) {
          // A generator's body runs only at the first request for a value, so this notes a real
          // start and not a mere call of the method.
          if (isStopped) startedAfterStop.push(name);
          for (let progress = chance.below(3); progress > 0; progress--) yield { stage: path };
          return toolResult(chance, abortSignal);
        },
      }),
    );
  }
  // The choices are functions and only the picked one is called. Built as plain values, the
  // rejected promises would exist on every call, and unpicked ones would surface as unhandled
  // rejections. The last choice is a bigint, which JSON.stringify refuses.
  const toolResult = async ({ pick, below }: Chance, signal: AbortSignal): Promise<unknown> =>
    pick([
      () => "fine",
      () => ({ allowedTools: ["readFile"], code: 0 }),
      () => undefined,
      () => "long ".repeat(below(8000)),
      () => ({ images: [{ mediaType: "image/png", data: "A".repeat(below(5000)) }, "junk"] }),
      () => pause(clock, below(60_000), signal),
      () => new Promise(() => {}),
      () => Promise.reject(new Error("The disk is full.")),
      () => Promise.reject("not even an error"),
      () => 10n,
    ])();

  // Whatever the engine itself starts must be over when the run is.
  let engineTimers = 0;
  // Counts the timers the engine has open. The model, the tools and the gate wait on the plain
  // clock instead, so their pauses never show up in the count.
  const engineClock = {
    now: clock.now,
    after: (delayMs: number, callback: () => void) => {
      engineTimers++;
      let isOpen = true;
      // A timer may fire and then be stopped as well; the flag makes it count down only once.
      const close = () => {
        if (isOpen) engineTimers--;
        isOpen = false;
      };
      // Closes before the callback runs, so a callback that sets a new timer takes the count from
      // 1 to 0 and back to 1.
      const stop = clock.after(delayMs, () => {
        close();
        callback();
      });
      return () => {
        close();
        stop();
      };
    },
  };

  // Drawn once for the whole conversation: a stuck model asks for the same file in every reply and
  // never finishes by itself, so the end has to come from the engine or from a stop.
  const isStuck = chance.once(10);
  const model = createScriptedModel((request) => {
    requireAcceptable(request);
    return isStuck ? { steps: [{ tool: "readFile", input: { path: "same.md" } }] } : randomReply(chance);
  }, clock);
  const host = new AbortController();
  // The engine has to be built inside this callback, because only controllers made while it runs
  // are caught.
  const { engine, session } = captureSession(
    () =>
      new QueryEngine({
        model,
        toolRegistry,
        toolContext: {
          cwd: "/m",
          projectPath: "/m",
          projectId: "m1",
          abortSignal: host.signal,
          permissionBroker: {
            // A question may stay unanswered for good, be denied or be allowed.
            check: async () => (chance.once(15) ? new Promise<never>(() => {}) : chance.once(4) ? "deny" : "allow"),
          },
        },
        systemPrompt: "You help lawyers.",
        initialMessages: chance.pick([[], [{ role: "assistant", content: "Hello." }], EARLIER_MESSAGES]),
        clock: engineClock,
        maxTurns: 5 + chance.below(30),
        maxContextTokens: chance.pick([200_000, 20_000, 6000]),
        // The gate may throw, send the model back to work with a text, or let the reply pass, the
        // last two after a pause.
        finishGate: async () => {
          if (chance.once(8)) throw new Error("The gate is broken.");
          await pause(clock, chance.below(5000));
          return chance.once(2) ? "Mend it." : undefined;
        },
      }),
  );

  // Nobody waits for a permission question for ever: a stop always comes in the end.
  const stops = [3_600_000];
  if (chance.once(3)) stops.push(chance.below(40_000));
  for (const delayMs of stops) {
    clock.after(delayMs, () => {
      // Set before the abort, so that a tool started by the abort itself is noted too. It is never
      // reset: after a stop, later messages must start no tool either.
      isStopped = true;
      engine.abort();
    });
  }
  for (let notes = chance.below(4); notes > 0; notes--) {
    clock.after(chance.below(40_000), () => engine.interject(`Note ${notes}`, chance.pick([undefined, "Ada"])));
  }

  for (let message = 1 + chance.below(3); message > 0; message--) {
    const updates: QueryUpdate[] = [];
    for await (const update of engine.run(chance.pick(MESSAGES))) {
      updates.push(update);
      // Now and then the reader is slow, and the engine's generator stands still while timers go
      // on.
      if (chance.once(20)) await pause(clock, chance.below(3000));
    }
    // These checks follow every message, not just the last, so that a leftover is found at the run
    // that made it.
    requireOneCompletion(updates);
    requireAnswers(engine);
    hold(engineTimers === 0, `${engineTimers} timers of the engine still run`);
    for (const signal of [session.signal, host.signal]) {
      hold(getEventListeners(signal, "abort").length === 0, "a listener was left behind");
    }
  }
  hold(startedAfterStop.length === 0, `${startedAfterStop} started after the stop`);
}

/**
 * Makes one reply out of random steps, sometimes none at all. "imagined" is not a registered tool,
 * and the path 7 breaks the schema, which wants a string.
 */
function randomReply(chance: Chance): ScriptedReply {
  const steps: ScriptedStep[] = [];
  const tools = [
    "readFile",
    "search",
    "writeFile",
    "run",
    "useSkill",
    "imagined",
    ...(chance.once(8) ? ["askUser"] : []),
  ];
  for (let count = chance.once(12) ? 0 : 1 + chance.below(5); count > 0; count--) {
    const tool = chance.pick(tools);
    steps.push(
      chance.pick<() => ScriptedStep>([
        () => ({ text: chance.pick(["Well. ", " ", "Let me read it now.", "## 2. Deadlines\n", "Draft: lease"]) }),
        () => ({ wait: chance.below(8000) }),
        () => ({ tool, input: { path: `${chance.below(3)}.md` } }),
        () => ({ tool, input: { path: `${chance.below(3)}.md` } }),
        () => ({ tool, input: { path: 7 } }),
        () => (chance.once(3) ? { cutTool: tool } : { text: "" }),
        () => (chance.once(3) ? { fail: randomFailure(chance) } : { text: "…" }),
      ])(),
    );
  }
  const usage = { inputTokens: chance.below(9000), outputTokens: chance.below(900) };
  // The finish given here wins over the one the scripted model would work out, so a reply may
  // claim to be cut off for length even with whole tool calls in it.
  return { steps, usage, ...(chance.once(8) && { finish: "length" }) };
}

function randomFailure(chance: Chance): unknown {
  const statusCode = chance.pick([0, 413, 426, 429, 500, 529]);
  // Status 0 stands for no answer from a server: it is falsy, so it yields a plain error without a
  // status.
  return statusCode ? new ModelCallError("refused", { statusCode }) : new Error("socket hang up");
}

function requireOneCompletion(updates: readonly QueryUpdate[]): void {
  // Each note heard after a completion starts another reply, which needs its own completion. One
  // such note means two completions in the run, and the very last update must be one of them.
  const runs = 1 + updates.filter((update) => update.type === "interjected" && update.afterCompletion).length;
  const completions = updates.filter(({ type }) => type === "completed" || type === "error");
  hold(completions.length === runs, `${completions.length} completions for ${runs} replies`);
  hold(updates.at(-1) === completions.at(-1), "something came after the completion");
}

function requireAnswers(engine: QueryEngine): void {
  const blocks = engine.getMessages().flatMap(({ content }) => (typeof content === "string" ? [] : content));
  // Calls are filtered through the result type only to reach their id. Joining the sorted ids
  // keeps duplicates, so a call answered twice fails, while the order is left unchecked.
  const idsOf = (type: string) =>
    blocks
      .filter((block): block is ToolResultBlock => block.type === type)
      .map(({ toolCallId }) => toolCallId)
      .sort()
      .join();
  hold(idsOf("tool-call") === idsOf("tool-result"), "calls and answers do not match");
}

/** The engine makes its session's signal itself, as its first. */
function captureSession<T>(create: () => T): { engine: T; session: AbortController } {
  // The global class is swapped only while the synchronous create runs and is put back even if it
  // throws. The host's controller exists by then, so it is not among those collected.
  const Original = globalThis.AbortController;
  const made: AbortController[] = [];
  globalThis.AbortController = class extends Original {
    constructor() {
      super();
      made.push(this);
    }
  };
  try {
    const engine = create();
    return { engine, session: made[0] as AbortController };
  } finally {
    globalThis.AbortController = Original;
  }
}

function hold(holds: boolean, problem: string): void {
  if (!holds) throw new Error(problem);
}
