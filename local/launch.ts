/**
 * Starts everything that runs on one machine: the local services, then the application on them. Whatever is
 * started here ends with this process, however it ends.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, rmdirSync, rmSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { SERVICE_VARIABLES, type ServiceAddresses } from "../shared/service-addresses";
import { homeOf, personsHome, privateFolder, systemPrograms } from "./launch-environment";
import { runSelfTest } from "./launch-self-test";
import { chooseShell, ROOT } from "./launch-shell";
import { isAlive } from "./shell/alive";

const FIRST_ATTORNEY = "attorney@firm.example";
const STOP_WAIT_MS = 5_000;
const READY_LIMIT_MS = 120_000;

/** They have begun, and wait to be told what they run (see `program-to-come.cjs`). */
type Programs = { services: ChildProcess; desktop: ChildProcess };
type Options = { data: string; joins: boolean; headless: boolean; signIn: string | undefined; links: string[] };

export async function launch(args: string[], programs: Programs): Promise<void> {
  if (args.includes("--smoke")) return runSelfTest();
  const children: ChildProcess[] = [];
  const stop = stopOnce(children);
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => void stop(0));
  stopWithParent(() => void stop(0));

  try {
    const options = readOptions(args);
    mkdirSync(options.data, { recursive: true, mode: 0o700 });
    const running = await findRunning(options.data);
    if (options.joins && !running) throw new Error(`Nothing runs on ${options.data}, so there is nothing to join.`);
    if (running) programs.services.kill();
    const services = running
      ? { addresses: Promise.resolve(running), started: Promise.resolve() }
      : startServices(options.data, programs.services, children);
    // The window opens meanwhile, and ends when one of these fails.
    const checks = Promise.all([services.started, checkStart(services, options.signIn)]);
    checks.catch(() => {}); // heard of below

    const { child, ready } = await startDesktop(
      options,
      services.addresses.then(addressVariables),
      programs.desktop,
      children,
    );
    const whenUsable = ready.then((isUsable) => {
      if (isUsable) child.once("exit", (code) => void stop(code ?? 0));
      return isUsable;
    });
    const [isUsable] = await Promise.all([whenUsable, checks]);
    if (!isUsable) {
      // A second start on a folder hands its command line to the first and ends.
      if (child.exitCode === 0) console.log("Tolvo Law runs on this folder already; its window comes to the front.");
      return stop(child.exitCode ?? 1);
    }
    console.log("ready");
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    await stop(1);
  }
}

function readOptions(args: string[]): Options {
  // `--sign-in` stands alone or names somebody, which the parser can't tell apart.
  const spelled = args.map((argument, index) => {
    const isBare = argument === "--sign-in" && !args[index + 1]?.includes("@");
    return isBare ? `--sign-in=${FIRST_ATTORNEY}` : argument;
  });
  const { values, positionals } = parseArgs({
    args: spelled,
    allowPositionals: true,
    options: {
      data: { type: "string" },
      join: { type: "string" },
      headless: { type: "boolean", default: false },
      "sign-in": { type: "string" },
    },
  });
  return {
    data: resolve(values.join ?? values.data ?? defaultData()),
    joins: values.join !== undefined,
    headless: values.headless,
    signIn: values["sign-in"],
    links: positionals,
  };
}

function defaultData(): string {
  if (process.platform === "darwin") return join(homedir(), "Library/Application Support/Tolvo Law (local)");
  if (process.platform === "win32") return join(process.env.LOCALAPPDATA ?? homedir(), "Tolvo Law (local)");
  return join(process.env.XDG_DATA_HOME || join(homedir(), ".local/share"), "tolvo-law");
}

const runningFile = (data: string) => join(data, "running.json");

/** The services of a start that lives on this folder. */
async function findRunning(data: string): Promise<ServiceAddresses | undefined> {
  const note = existsSync(runningFile(data)) ? readFileSync(runningFile(data), "utf8") : "";
  // A power cut may leave the file with nothing in it.
  if (!note.endsWith("}")) return undefined;
  const { launcher, services, addresses } = JSON.parse(note);
  // After a crash of the machine the number may belong to any program.
  if (isAlive(launcher) && (await isAnswering(addresses.web))) return addresses;
  // Killed a moment ago: its services still write down what they have.
  const end = Date.now() + STOP_WAIT_MS;
  while (isAlive(services) && Date.now() < end) await new Promise((done) => setTimeout(done, 20));
  return undefined;
}

const isAnswering = (address: string) =>
  fetch(address).then(
    () => true,
    () => false,
  );

type Services = { addresses: Promise<ServiceAddresses>; started: Promise<void> };

async function checkStart(services: Services, signIn: string | undefined): Promise<void> {
  const addresses = await services.addresses;
  for (const [name, address] of Object.entries(addresses)) if (address) console.log(`${name}: ${address}`);
  await services.started;
  if (signIn) await requirePerson(signIn, addresses.web);
}

/** Without this the window would wait for a sign-in that never comes. */
async function requirePerson(email: string, web: string): Promise<void> {
  const answer = await fetch(`${web}/sign-in?as=${encodeURIComponent(email)}`, { redirect: "manual" });
  if (answer.status === 404) throw new Error(((await answer.json()) as { error: string }).error);
}

function run(program: ChildProcess, file: string, env: NodeJS.ProcessEnv, args: string[]): void {
  program.send({ file, env, args });
}

/** Their addresses are known before they have all started: whoever calls until then waits for the answer. */
function startServices(data: string, child: ChildProcess, children: ChildProcess[]): Services {
  // Files on their way to the disk must not keep the records from theirs.
  const env = { ...homeOf(data, "home"), UV_THREADPOOL_SIZE: "16" };
  run(child, join(import.meta.dirname, "services.js"), env, [privateFolder(data, "services")]);
  children.push(child);
  const hear = (isMeant: (message: unknown) => boolean) =>
    new Promise<unknown>((done, fail) => {
      child.on("message", (message) => isMeant(message) && done(message));
      child.once("exit", () => fail(new Error("The local services did not start.")));
    });
  const started = hear((message) => message === "started").then(() => {
    child.once("exit", (code) => {
      if (code !== 0) console.error("The local services have broken off. End the application and start it again.");
    });
  });
  const addresses = hear((message) => message !== "started").then((message) => {
    const running = { launcher: process.pid, services: child.pid, addresses: message };
    writeFileSync(runningFile(data), JSON.stringify(running), { mode: 0o600 });
    child.once("exit", () => rmSync(runningFile(data), { force: true }));
    return message as ServiceAddresses;
  });
  return { addresses, started };
}

const addressVariables = (addresses: ServiceAddresses): Record<string, string> =>
  Object.fromEntries(
    Object.entries(SERVICE_VARIABLES).map(([name, variable]) => [variable, addresses[name as keyof ServiceAddresses]]),
  );

/** `services` are the variables that tell where they are. */
async function startDesktop(
  options: Options,
  services: Promise<Record<string, string>>,
  program: ChildProcess,
  children: ChildProcess[],
) {
  const headless =
    options.headless || (process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY);
  if (headless && !options.headless) {
    console.log(
      "There is no display to show a window on. With --headless the start prints an address to drive it over.",
    );
  }
  const home = options.joins ? freeHome(options.data) : "home";
  // Whoever drives the window or plays a second person must not meet, or change, what the person at this machine has.
  const hasOwnHome = options.joins || options.headless;
  const env: NodeJS.ProcessEnv = {
    ...(hasOwnHome ? homeOf(options.data, home) : personsHome(options.data)),
    ...systemPrograms(),
    TOLVO_USER_DATA: join(privateFolder(options.data, home), "Tolvo Law"),
    ...(headless ? { TOLVO_HEADLESS: "1" } : {}),
    ...(options.signIn ? { TOLVO_SIGN_IN_AS: options.signIn } : {}),
  };
  const { electron, args } = await chooseShell({ headless, debugging: options.headless });
  const child = electron
    ? spawn(electron, [...args, ...options.links], {
        cwd: ROOT,
        env: { ...env, ...(await services) },
        stdio: ["ignore", "inherit", "pipe", "ipc"],
      })
    : program;
  if (electron) program.kill();
  else run(program, join(ROOT, "local/open-browser-early.cjs"), env, [...args, ...options.links]);
  children.push(child);
  const debugging = new Promise<void>((done) => {
    if (!options.headless) done();
    child.stderr?.on("data", (data) => {
      const address = /DevTools listening on ws:\/\/([^/]+)/.exec(String(data));
      if (!address) return process.stderr.write(data);
      console.log(`debugging: http://${address[1]}`);
      done();
    });
  });
  /** False when the program ended before its window could be used. */
  const ready = new Promise<boolean>((done, fail) => {
    const timer = setTimeout(() => fail(new Error("Waited in vain for the window's first screen.")), READY_LIMIT_MS);
    const finish = (isReady: boolean) => {
      clearTimeout(timer);
      done(isReady);
    };
    child.once("message", () => void debugging.then(() => finish(true)));
    child.once("error", fail);
    child.once("exit", () => finish(false));
  });
  if (!electron) child.send(await services);
  return { child, ready };
}

/** Somebody who joins is another person at another computer, with a home of their own. */
function freeHome(data: string): string {
  for (let number = 2; ; number += 1) {
    const owner = join(data, `home-${number}.pid`);
    // Of two who join at the same moment, one makes this folder and the other looks further.
    const taking = join(data, `home-${number}.taking`);
    if (!makeFolder(taking)) continue;
    try {
      if (existsSync(owner) && isAlive(Number(readFileSync(owner, "utf8")))) continue;
      writeFileSync(owner, String(process.pid));
      return `home-${number}`;
    } finally {
      rmdirSync(taking);
    }
  }
}

function makeFolder(path: string): boolean {
  try {
    mkdirSync(path);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "EEXIST") return false;
    throw error;
  }
}

function stopOnce(children: ChildProcess[]): (code: number) => Promise<void> {
  let isStopping = false;
  return async (code) => {
    if (isStopping) return;
    isStopping = true;
    // The application first: what it still has to save goes to the services.
    for (const child of [...children].reverse()) await end(child);
    process.exit(code);
  };
}

async function end(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const exited = new Promise((done) => child.once("exit", done));
  child.kill("SIGTERM");
  const timer = setTimeout(() => child.kill("SIGKILL"), STOP_WAIT_MS);
  await exited;
  clearTimeout(timer);
}

/** npm passes no signal on, so its end shows only in whose child this process is. */
function stopWithParent(stop: () => void): void {
  const before = parents();
  const timer = setInterval(() => {
    if (parents() !== before) stop();
  }, 500);
  timer.unref();
}

/** npm starts a shell that starts us, and a killed npm leaves that shell behind. */
function parents(): string {
  const shell = process.env.npm_lifecycle_event && process.platform === "linux" ? process.ppid : undefined;
  const [, npm = ""] = (shell && /^PPid:\s*(\d+)/m.exec(readFileSync(`/proc/${shell}/status`, "utf8"))) || [];
  return `${process.ppid} ${npm}`;
}
