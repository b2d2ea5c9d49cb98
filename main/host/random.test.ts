/** Everything that people do with turns, at random: nothing stays behind, and nobody hears another's session. */
import { EventEmitter } from "node:events";
import { existsSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { getFunctionName } from "convex/server";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { QueryUpdate } from "../../shared/chat";
import { errorCode } from "../../shared/reports";
import { createChance } from "../../shared/testing/chance";
import type { SessionOwner } from "../account/signed-in-user";
import { createScriptedModel, type ScriptedReply, type ScriptedStep } from "../agent/testing/script";
import { createPaperRecord } from "../tools/paper-record";
import { createWorkspaceRoots } from "../workspace/roots";
import { createImportGate } from "./arriving-documents-gate";
import { createFirmFiles } from "./context/firm-skills-and-letterhead";
import { createPromptContextLoader } from "./context/prompt-context-loader";
import { createTurnTable, type TurnTable } from "./one-turn-at-a-time";
import { createRoundTrips } from "./questions-and-permissions";
import { createSession, type SessionServices } from "./session";
import { createHostModels } from "./talking-and-reviewing-models";
import { askUserCallback } from "./tool-callbacks/ask-user";
import { createTurnWindows } from "./turn-windows";

/** Files take real time, whatever the test's own clock says. */
const realSetTimeout = globalThis.setTimeout;
/**
 * A round's number is also its seed, so a failure titled "round 7 ends with nothing left" says
 * which seed makes the same draws again.
 */
const ROUNDS = 12;
const STEPS = 60;
const PEOPLE = ["anna", "ben"];
/**
 * In `start`, c1 and c2 belong to matter m1 and c3 to the Desk. With so few chats, turns often
 * meet in the same one, which is the case to try.
 */
const CHATS = ["c1", "c2", "c3"];

/** What the backend answers; any other list is empty, and any other record missing. */
const ANSWERS: Record<string, unknown> = {
  "projects:get": { organizationId: "firm" },
  "organizationMembers:myRole": "member",
  "users:signerContext": { office: null, serviceEmail: null, barAdmissions: [] },
  "memories:listForLoop": { user: [], organization: [], matter: [], isFirmMember: true, hasGuests: false },
  "manifests:listForMatter": null,
  "chats:listMessagesPage": { page: [], isDone: true },
};

/**
 * `isClosed` is set before "closed" goes out, so a listener that asks `isDestroyed` during the
 * event already gets true.
 */
class FakeWindow extends EventEmitter {
  isClosed = false;
  isDestroyed = () => this.isClosed;
  close(): void {
    this.isClosed = true;
    this.emit("closed");
  }
}

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "host-"));
  // `setImmediate` is left out of the list on purpose: `letGo` and the final loop need it to run
  // for real, or pending file work would get no chance to finish.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date"] });
  for (const name of ["log", "warn", "error"] as const) vi.spyOn(console, name).mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true, force: true });
});

test.each(Array.from({ length: ROUNDS }, (_, seed) => seed + 1))("round %i ends with nothing left", async (seed) => {
  const random = createChance(seed);
  // Faults are gathered instead of thrown, because many arise in background work where a throw
  // could get lost. The list must be empty at the end.
  const faults: string[] = [];
  // Shared by `owner`, `asUser`, `getToken` and the workspace roots, which read it anew at each
  // call. A change of person thus takes effect at once, even for sessions already built.
  let person: string | undefined = "anna";
  let programs = 0;
  let busyDocuments = 0;
  const owner = (): SessionOwner | undefined => (person ? { userId: person, orgId: "firm" } : undefined);
  const reportError = (area: string, error: unknown) => void faults.push(`${area}: ${error}`);
  const sleep = (ms: number) => new Promise((done) => setTimeout(done, ms));

  const asUser: SessionServices["asUser"] = async (job) => {
    const caller = person;
    if (!caller) return undefined;
    // The wait lets other acts fall between a request and its answer. Whether somebody is signed
    // in was settled before it, so a person may leave while the job is still to run.
    await sleep(random.below(20));
    const query = async (reference: never) => {
      // The lookup uses `in` because null can be a real answer: "manifests:listForMatter" would
      // otherwise match `list` and give an empty array. An unlisted name such as "chats:getChat"
      // matches nothing and gives null.
      const name = getFunctionName(reference);
      return name in ANSWERS ? ANSWERS[name] : /(?:list|positions|Briefs|index)/i.test(name) ? [] : null;
    };
    return job({ query } as never);
  };

  /** A program runs until it is stopped, or until it is done. */
  const run = async ({ signal }: { signal?: AbortSignal }) => {
    programs++;
    // The signal is looked at before each wait of 10 ms, so a stop is noticed within 10 ms of the
    // test's clock. Without a stop the program ends after 50 waits, or 500 ms.
    for (let waited = 0; waited < 50 && !signal?.aborted; waited++) await sleep(10);
    programs--;
    return {
      code: 0,
      stdout: "",
      stderr: "",
      timedOut: false,
      truncated: false,
      killedReason: null,
      networkEnforced: true,
      jailEnforced: true,
    };
  };

  /** Answers in the name of whoever's token the call carries. */
  const speak = (getToken: () => unknown) => async (): Promise<ScriptedReply> => {
    // The token is fetched anew for each reply. `hear` compares the name in the text with whoever
    // started the turn, so a session that outlives its person betrays itself.
    const name = await getToken();
    const steps: ScriptedStep[] = [{ text: `for ${name}` }, { wait: random.below(300) }];
    const question = { question: "Which?", header: "Which", options: [] };
    // Draws 0 to 2 add a tool call: a question card, a program or a file. Draws 3 to 5 leave the
    // reply at its text and its wait.
    const call = random.below(6);
    if (call === 0) steps.push({ tool: "askUser", input: { questions: [question] } });
    if (call === 1) steps.push({ tool: "run", input: { command: "python3", args: ["-c", "1"] } });
    if (call === 2) steps.push({ tool: "writeFile", input: { path: "sources/a.txt", content: "x" } });
    return { steps };
  };
  // Built after `beforeEach` has swapped the timers, so `Date.now` and `setTimeout` are the faked
  // ones here. The model's waits pass when the test moves the clock.
  const clock = {
    now: Date.now,
    after: (ms: number, call: () => void) => {
      const timer = setTimeout(call, ms);
      return () => clearTimeout(timer);
    },
  };

  // `turns` is declared further down, because it needs the services, which need the round trips,
  // which need these windows. That works as long as nobody calls `stopTurn` before the table
  // exists.
  const stopTurn = (chatId: string) => turns.cancelTurn(chatId);
  const windows = createTurnWindows<FakeWindow>(stopTurn);
  // Answers to open cards, each kept as a function until an act takes it out and calls it. One may
  // therefore come long after its turn has ended, or not at all.
  const asked: (() => unknown)[] = [];
  const roundTrips = createRoundTrips({
    askerOf: (place) =>
      windows.windowFor(place) && {
        endPermission: () => undefined,
        askPermission: ({ requestId }) =>
          asked.push(() => roundTrips.answerPermission(requestId, random.below(2) === 0)),
        // The answer's key must be the question's own text, "Which?", as `speak` asks it; the
        // session looks the question up by that text.
        askQuestion: ({ requestId }) => asked.push(() => roundTrips.answerQuestion(requestId, { "Which?": "this" })),
      },
    allowSite: async () => undefined,
    reportMissingWindow: () => undefined,
  });
  const imports = createImportGate({
    readStatus: async () => importStatus(busyDocuments),
    fetchTexts: async () => undefined,
    reportError,
  });
  const services: SessionServices = {
    asUser,
    findPlaces: async () => undefined,
    reportError,
    roots: createWorkspaceRoots({ userData: folder, currentUserId: () => person, reportCaught: reportError }),
    context: createPromptContextLoader({ asUser, reportError }),
    firmFiles: createFirmFiles({ home: folder, asUser, download: async () => undefined, reportError }),
    loadSkills: () => [],
    toolDeps: async (session) => ({
      askUser: askUserCallback(session, roundTrips.askViaRenderer, reportError),
      run: run as never,
      papers: createPaperRecord({ root: session.root, reportCaught: reportError }),
      reportCaught: reportError,
    }),
    models: createHostModels({
      createGatewayModel: (_id, { getToken }) => createScriptedModel(speak(getToken), clock),
      modelBase: () => "",
      getToken: async () => person,
      currentOwner: owner,
    }),
    confirm: roundTrips.confirmViaRenderer,
    isAllowedSite: async () => false,
    createFinishGate: () => async () => undefined,
    turns: { emit: () => undefined, noteServedFamily: () => undefined },
  };
  const turns: TurnTable = createTurnTable({
    currentOwner: owner,
    createSession: (params, sessionOwner) => createSession(params, sessionOwner, services),
    imports,
    leaveUnjoined: async () => undefined,
    surroundingsOf: async () => undefined,
    earlierStored: async () => undefined,
    questionBefore: async () => undefined,
    beat: async () => undefined,
    onTurn: { started: () => undefined, settled: () => undefined },
    afterTurn: () => undefined,
    reportError,
  });
  // The callers change `person` first, so whatever the dismissed questions and ended sessions
  // still set off already sees the new person, or nobody.
  const signOut = () => {
    roundTrips.dismissAll();
    turns.clearAllAgentSessions("test");
  };

  let open = new FakeWindow();
  const running = new Set<Promise<void>>();
  const start = () => {
    const asker = person;
    const chatId = random.pick(CHATS);
    const place = chatId === "c3" ? { organizationId: "firm" } : { matterId: "m1" };
    // The second argument has to equal the routing key that `openWorkspace` gives the session,
    // "m1" or "personal:firm", since permission requests look for their window by it.
    const leave = windows.begin(open, place.matterId ?? "personal:firm", chatId);
    // If anna started the turn and the text is "for ben", this records `anna heard "for ben"`.
    // Other tokens and updates are ignored.
    const hear = (update: QueryUpdate) => {
      if (update.type === "token" && update.content.startsWith("for ") && update.content !== `for ${asker}`)
        faults.push(`${asker} heard "${update.content}"`);
    };
    // An error counts as a fault if the person who started the turn is signed in when it arrives.
    // After a switch or a sign-out, a turn may well fail. The catch also keeps the promises in
    // `running` from rejecting.
    const turn = turns
      .startTurn({ conversationId: chatId, message: "Go", ...place }, hear)
      // The Desk refuses whoever is not signed in.
      .catch((error: Error) => void (person && asker === person && faults.push(`threw: ${error.message}`)))
      .finally(() => {
        leave();
        running.delete(turn);
      });
    running.add(turn);
  };

  // `start` fills three of the eleven places, so turns pile up faster than single acts end them.
  // The index for `splice` may equal the list's length; then nothing is taken and no card is
  // answered, which also covers an empty list.
  const acts: (() => unknown)[] = [
    start,
    start,
    start,
    () => stopTurn(random.pick(CHATS)),
    () => asked.splice(random.below(asked.length + 1), 1)[0]?.(),
    () => asked.pop()?.(),
    () => turns.interjectTurn(random.pick(CHATS), "also this"),
    () => imports.proceedWithImports(random.pick(CHATS)),
    () => (busyDocuments = random.below(3)),
    () => {
      // The draw may give the same person again; the sign-out still happens, so sessions also end
      // and start anew under one name.
      person = random.pick([...PEOPLE, undefined]);
      signOut();
    },
    () => {
      open.close();
      open = new FakeWindow();
    },
  ];
  // First the test's clock moves and runs the timers that fall due, then the real event loop gets
  // five rounds.
  const letGo = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    // Files are read and written outside the clock.
    for (let round = 0; round < 5; round++) await new Promise((done) => setImmediate(done));
  };
  for (let step = 0; step < STEPS; step++) {
    random.pick(acts)();
    // Steps lie less than 120 ms apart while a reply may wait up to 300 ms, so acts often strike a
    // turn that is still running.
    await letGo(random.below(120));
  }

  person = undefined;
  signOut();
  const isWriting = () => filesIn(folder).some((name) => name.endsWith(".part"));
  // Each round moves the test's clock by 10 ms and waits 1 ms of real time for the disk. It stops
  // early once no turn runs and no ".part" file is left; the limit of 1000 turns a hang into a
  // failed check.
  for (let round = 0; round < 1000 && (running.size > 0 || isWriting()); round++) {
    await letGo(10);
    await new Promise((done) => realSetTimeout(done, 1));
  }
  expect(running.size, "turns that never ended").toBe(0);
  // One more second for timers that run out by themselves; what still waits after it counts as
  // left behind.
  await letGo(1000);
  expect(faults).toEqual([]);
  expect(programs, "programs that still run").toBe(0);
  expect(vi.getTimerCount(), "timers that still wait").toBe(0);
  expect(turns.clearAllAgentSessions("test"), "sessions that still live").toBe(0);
  expect(roundTrips.pendingQuestions("m1")).toEqual([]);
  // "a.txt" is what the model's own `writeFile` call leaves in the workspace, so it may stay.
  // Empty folders don't count, as `filesIn` lists files alone.
  expect(
    filesIn(folder).filter((name) => name !== "a.txt"),
    "files left behind",
  ).toEqual([]);
});

/**
 * Gives bare names without their folders. If a subfolder vanishes during the listing, it starts
 * over, provided the top folder still exists; other errors go on to the caller.
 */
function filesIn(folder: string): string[] {
  try {
    const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
    return entries.filter((entry) => entry.isFile()).map((entry) => entry.name);
  } catch (error) {
    // One of its folders was just taken away.
    if (existsSync(folder) && errorCode(error) === "ENOENT") return filesIn(folder);
    throw error;
  }
}

/**
 * With `busy` at 2 the status names "0.pdf" and "1.pdf"; count and list agree.
 */
function importStatus(busy: number) {
  const busyDocs = Array.from({ length: busy }, (_, index) => ({ filename: `${index}.pdf` }));
  return { readable: true, busy, busyDocs, failed: [], failedCount: 0, truncated: false } as never;
}
