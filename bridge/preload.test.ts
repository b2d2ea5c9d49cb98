/*
 * Imports the preload module once against a mocked Electron and checks both directions of the api
 * it exposes. What the api sends or invokes lands in `shell.sent`, and an invoke runs the next
 * function queued in `shell.answers`, so a test queues its answers in the order of its calls.
 * Pushes from the desktop process are played with `renderer.emit`. `sent` is emptied before each
 * test, but listeners live on the shared `renderer` until they are stopped.
 */
import { EventEmitter } from "node:events";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { Api } from "./channels";

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory uses `renderer`, whose
 * functions need this state.
 */
const shell = vi.hoisted(() => ({
  exposed: {} as Record<string, unknown>,
  sent: [] as unknown[][],
  answers: [] as (() => unknown)[],
}));
const renderer = Object.assign(new EventEmitter(), {
  invoke: async (...call: unknown[]) => {
    shell.sent.push(call);
    // An answer that throws rejects the invoke, since the function is async. With an empty queue
    // the reply is undefined, and `ask` would fail on it.
    return shell.answers.shift()?.();
  },
  send: (...message: unknown[]) => shell.sent.push(message),
});
vi.mock("electron", () => ({
  contextBridge: {
    exposeInMainWorld: (name: string, value: unknown) => Object.assign(shell.exposed, { [name]: value }),
  },
  ipcRenderer: renderer,
  webFrame: {},
  webUtils: {
    getPathForFile: () => {
      throw new Error("not a file of the system");
    },
  },
}));

let api: Api;
beforeAll(async () => {
  // Electron adds this function to `process`, Node has none. The preload calls it while it loads,
  // so it must exist before the import.
  process.getSystemVersion = () => "1";
  await import("./preload");
  api = shell.exposed.api as Api;
});
beforeEach(() => {
  shell.sent.length = 0;
});

test("requests pack their arguments and give the handler's answer or its own words", async () => {
  shell.answers.push(
    () => ({ answer: undefined }),
    () => ({ answer: ["a"] }),
    () => ({ error: "No such matter" }),
    () => {
      throw new Error(
        "Error invoking remote method 'updater:policy': Error: No handler registered for 'updater:policy'",
      );
    },
  );
  await api.agent.respondPermission("r1", true);
  expect(await api.agent.listWebSites("m1")).toEqual(["a"]);
  await expect(api.workspace.resolve("m2")).rejects.toThrow(/^No such matter$/);
  await expect(api.updater.policy()).rejects.toThrow('This build of Tolvo Law has no answer to "updater:policy".');
  expect(shell.sent.slice(0, 2)).toEqual([
    ["agent:permission-response", { requestId: "r1", approved: true, always: false }],
    ["agent:web-sites:list", "m1"],
  ]);
  expect(api.intake.pathForFile(new File([], "notes.txt"))).toBe("");
});

test("each subscription is its own, and ends once", () => {
  const heard = vi.fn();
  // Only the first stop function is kept. Calling it twice must not take away the second
  // subscription, although both share one callback.
  const [stopFirst] = [api.nav.onOpenPath(heard), api.nav.onOpenPath(heard)];
  stopFirst();
  stopFirst();
  renderer.emit("nav:open-path", { sender: "hidden" }, "/home");
  expect(heard.mock.calls).toEqual([["/home"]]);
});

test("the restart check is answered for the page, also when the page fails", () => {
  const stops = [
    api.updater.onRestartCheck(() => ({ busy: ["draft"], touched: false })),
    api.updater.onRestartCheck(() => {
      throw new Error("half-drawn");
    }),
  ];
  renderer.emit("updater:restart-check", {}, { id: 7 });
  for (const stop of stops) stop();
  expect(shell.sent).toEqual([
    ["updater:restart-check-reply", { id: 7, busy: ["draft"], touched: false }],
    ["updater:restart-check-reply", { id: 7, busy: ["check-failed"], touched: true }],
  ]);
});

test("an upload hears only its own progress, and nothing after its end", async () => {
  const progress = vi.fn();
  const upload = { absPath: "/a", url: "https://bucket/", headers: {} };
  shell.answers.push(() => {
    // The invoke is recorded before its answer runs, so the token made for this upload can be read
    // here.
    const [[, sent] = []] = shell.sent;
    const { token } = sent as { token: string };
    renderer.emit("intake:progress", {}, { token, sent: 5 });
    renderer.emit("intake:progress", {}, { token: "another", sent: 6 });
    return { error: "cut" };
  });
  await expect(api.intake.put(upload, progress)).rejects.toThrow("cut");
  expect(progress.mock.calls).toEqual([[5]]);
  expect(renderer.listenerCount("intake:progress")).toBe(0);
});
