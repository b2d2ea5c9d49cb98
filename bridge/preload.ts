/** Runs in the window before the page's own scripts and gives the page its only road to the desktop process. */
import { contextBridge, type IpcRendererEvent, ipcRenderer, webFrame, webUtils } from "electron";
import { SERVICES_ARGUMENT, SERVICES_GLOBAL } from "../shared/service-addresses";
import { type Api, type Channel, channels, type HandWrittenMembers, innerChannels, type Reply } from "./channels";

contextBridge.exposeInMainWorld("api", createApi());

/**
 * The addresses arrive as a single command line argument, a prefix followed by JSON. Without that
 * argument the global is not defined at all; with malformed JSON the parse throws and stops the
 * script here, after `api` has been exposed.
 */
const services = process.argv.find((argument) => argument.startsWith(SERVICES_ARGUMENT));
if (services) contextBridge.exposeInMainWorld(SERVICES_GLOBAL, JSON.parse(services.slice(SERVICES_ARGUMENT.length)));

function createApi(): Api {
  const derived = derive(channels) as Record<string, object>;
  const written: HandWrittenMembers = {
    app: {
      platform: process.platform as HandWrittenMembers["app"]["platform"],
      remoteSession: process.platform === "win32" && /^rdp-/i.test(process.env.SESSIONNAME ?? ""),
      osVersion: process.getSystemVersion(),
      arch: process.arch,
      setZoomFactor: (factor) => webFrame.setZoomFactor(factor),
      getZoomFactor: () => webFrame.getZoomFactor(),
    },
    updater: { onRestartCheck },
    intake: { pathForFile, put: putPickedFile },
  };
  // Merges family by family, so the handwritten members join the derived ones of `updater` or
  // `intake` instead of replacing the family. On an equal name the handwritten member wins, and a
  // family that has no channels starts from nothing.
  for (const [family, members] of Object.entries(written)) derived[family] = { ...derived[family], ...members };
  return derived as Api;
}

/**
 * Walks the channel table and keeps its nesting: a channel becomes a function, and whatever else
 * stands there is taken for a further table.
 */
function derive(table: object): object {
  return Object.fromEntries(
    Object.entries(table).map(([name, entry]) => [name, isChannel(entry) ? member(entry) : derive(entry)]),
  );
}

function isChannel(entry: object): entry is Channel {
  return "kind" in entry && typeof entry.kind === "string";
}

function member(channel: Channel) {
  switch (channel.kind) {
    case "request":
      // `pack` turns the caller's arguments into the list that is sent, so it has to return an
      // array. Approving "r1" through `respondPermission` goes out as one object with `always:
      // false` filled in.
      return (...args: unknown[]) => ask(channel.name, channel.pack ? channel.pack(...args) : args);
    case "oneWay":
      return (...args: unknown[]) => ipcRenderer.send(channel.name, ...args);
    case "push":
      return (callback: (payload: unknown) => void) => subscribe(channel.name, callback);
  }
}

/**
 * Handlers report a failure as `{ error }` within a normal reply, which is thrown here with its
 * own text. A rejected invoke is passed on unchanged, except when no handler is registered.
 */
async function ask(name: string, args: unknown[]): Promise<unknown> {
  const reply: Reply = await ipcRenderer.invoke(name, ...args).catch((error: Error) => {
    // The shell has one fixed text for this; what it adds around it means nothing to a user.
    if (!error.message.includes("No handler registered")) throw error;
    throw new Error(`This build of Tolvo Law has no answer to "${name}".`);
  });
  if ("error" in reply) throw new Error(reply.error);
  return reply.answer;
}

function subscribe(name: string, callback: (payload: unknown) => void): () => void {
  // A new listener for each call keeps subscriptions apart even when they share a callback. It
  // also withholds the Electron event, so the page receives the payload alone.
  const listener = (_event: IpcRendererEvent, payload: unknown) => callback(payload);
  ipcRenderer.on(name, listener);
  return () => ipcRenderer.removeListener(name, listener);
}

function onRestartCheck(report: Parameters<HandWrittenMembers["updater"]["onRestartCheck"]>[0]): () => void {
  return subscribe(innerChannels.restartCheck.name, (check) => {
    // The reply repeats the id of the check, by which it can be matched to its question.
    ipcRenderer.send(innerChannels.restartCheckReply.name, { id: (check as { id: number }).id, ...answer() });
  });

  function answer() {
    try {
      return report();
    } catch {
      // A page that cannot report counts as busy and touched, so the check still gets a reply.
      return { busy: ["check-failed"], touched: true };
    }
  }
}

function pathForFile(file: File): string {
  try {
    return webUtils.getPathForFile(file);
  } catch {
    return "";
  }
}

async function putPickedFile(
  ...[upload, onProgress]: Parameters<HandWrittenMembers["intake"]["put"]>
): ReturnType<HandWrittenMembers["intake"]["put"]> {
  // The token tells uploads apart that run at the same time, because progress for all of them
  // comes over one channel. `slice(2, 10)` drops the leading "0." and keeps up to eight
  // characters.
  const token = `${Date.now()}-${Math.random().toString(36).slice(2, 10)}`;
  // Subscribes before the upload is asked for, so that early progress is not missed. The `finally`
  // below ends the subscription on success and failure alike.
  const stop = onProgress
    ? subscribe(innerChannels.intakeProgress.name, (payload) => {
        const progress = payload as { token: string; sent: number };
        if (progress.token === token) onProgress(progress.sent);
      })
    : undefined;
  try {
    return (await ask(innerChannels.intakePut.name, [{ ...upload, token }])) as Awaited<
      ReturnType<HandWrittenMembers["intake"]["put"]>
    >;
  } finally {
    stop?.();
  }
}
