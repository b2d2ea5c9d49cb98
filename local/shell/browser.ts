/** An installed Chromium, started without a window of its own and steered over its debugging pipe. */
import { type ChildProcess, spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import type { Readable, Writable } from "node:stream";

/** A screen of which the default window takes 1280 × 860, the size at which screens are looked at. */
const HEADLESS_SCREEN = "1422x956";

const PROGRAMS = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "microsoft-edge", "chrome"];
const INSTALLED = [
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
  "C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe",
  "C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe",
];

type BrowserOptions = {
  profile: string;
  headless: boolean;
  page?: string;
  isFirst?: boolean;
  /** The switch that opens the debugging port, where somebody asked for one. */
  port?: string | undefined;
  /** A WAV file that a browser without a window hears instead of this machine's microphone. */
  microphone?: string;
};

type Message = {
  id?: number;
  method?: string;
  params?: Record<string, unknown>;
  sessionId?: string;
  result?: unknown;
  error?: { message: string };
};

/** Emits each of the browser's events by name with its parameters and session, and `exit` when the program ended. */
export class Browser extends EventEmitter {
  private readonly child: ChildProcess;
  private readonly pending = new Map<number, { done: (result: never) => void; fail: (error: Error) => void }>();
  private lastId = 0;
  hasExited = false;

  constructor(
    readonly program: string,
    options: BrowserOptions,
  ) {
    super();
    this.setMaxListeners(0);
    this.child = spawn(program, browserArguments(options), { stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"] });
    this.child.stderr?.on("data", (data) => {
      // Tests find the debugging port in this line; the rest is chatter about missing desktops.
      const line = /DevTools listening on \S+/.exec(String(data));
      if (line) process.stderr.write(`${line[0]}\n`);
    });
    this.child.on("error", (error) => this.end(error));
    this.child.on("exit", () => this.end(new Error("The browser has ended.")));
    this.writer.on("error", () => {});
    let rest = "";
    const reader = this.child.stdio[4] as Readable;
    reader.setEncoding("utf8").on("data", (text: string) => {
      const messages = (rest + text).split("\0");
      rest = messages.pop() ?? "";
      for (const message of messages) this.receive(JSON.parse(message));
    });
  }

  send<Result = unknown>(method: string, params: object = {}, sessionId?: string): Promise<Result> {
    if (this.hasExited) return Promise.reject(new Error("The browser has ended."));
    this.lastId += 1;
    const id = this.lastId;
    this.writer.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    const answer = new Promise<Result>((done, fail) => this.pending.set(id, { done, fail }));
    answer.catch(() => {}); // Who doesn't wait for the answer needn't hear that the browser has ended.
    return answer;
  }

  /** Opens one more application window; the running browser takes the order over from a short-lived second one. */
  openWindow(profile: string, page: string): void {
    spawn(this.program, browserArguments({ profile, headless: false, page, isFirst: false }), { stdio: "ignore" });
  }

  private get writer() {
    return this.child.stdio[3] as Writable;
  }

  private receive(message: Message) {
    if (message.id === undefined) {
      if (message.method) this.emit(message.method, message.params, message.sessionId);
      return;
    }
    const caller = this.pending.get(message.id);
    this.pending.delete(message.id);
    if (message.error) caller?.fail(new Error(message.error.message));
    else caller?.done(message.result as never);
  }

  private end(error: Error) {
    if (this.hasExited) return;
    this.hasExited = true;
    for (const { fail } of this.pending.values()) fail(error);
    this.pending.clear();
    this.emit("exit");
  }
}

export function findBrowser(): string {
  const wanted = process.env.TOLVO_BROWSER;
  if (wanted && !existsSync(wanted)) throw new Error(`There is no program ${wanted}, which TOLVO_BROWSER names.`);
  if (wanted) return wanted;
  const onPath = PROGRAMS.flatMap((name) => (process.env.PATH ?? "").split(delimiter).map((dir) => join(dir, name)));
  const found = [...onPath, ...INSTALLED].find((program) => existsSync(program));
  if (!found) throw new Error("Please install Chromium, Chrome or Edge, or name its program in TOLVO_BROWSER.");
  return found;
}

function browserArguments(options: BrowserOptions): string[] {
  return [
    `--user-data-dir=${options.profile}`,
    ...(options.page ? [`--app=${options.page}`] : []),
    "--no-first-run",
    "--no-default-browser-check",
    "--disable-background-networking",
    "--disable-component-update",
    "--disable-sync",
    "--disable-features=Translate,MediaRouter",
    "--hide-crash-restore-bubble",
    // A reply may be read aloud before anybody has clicked, as in Electron.
    "--autoplay-policy=no-user-gesture-required",
    "--password-store=basic",
    "--use-mock-keychain",
    // With the pipe the browser ends when this process does, however that happened.
    ...(options.isFirst === false ? [] : ["--remote-debugging-pipe"]),
    ...(options.port ? [options.port] : []),
    ...(options.headless ? ["--headless=new", `--screen-info={${HEADLESS_SCREEN}}`] : []),
    ...(options.headless && options.microphone ? fakeMicrophone(options.microphone) : []),
    // The second keeps the browser from warning about the first on every window.
    ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
  ];
}

/** It begins at the file's start with each opening of the microphone, and is silent after its end. */
const fakeMicrophone = (file: string): string[] => [
  "--use-fake-device-for-media-stream",
  "--use-fake-ui-for-media-stream",
  `--use-file-for-fake-audio-capture=${file}%noloop`,
];
