/** The desktop process's end of the bridge. Every call is refused unless the application's own page sent it. */
import { BrowserWindow, type IpcMainEvent, type IpcMainInvokeEvent, ipcMain } from "electron";
import type { OneWay, Push, Reply, Request } from "../../bridge/channels";
import { messageOf } from "../../shared/reports";
import { isOwnPage } from "./page";

// biome-ignore lint/suspicious/noExplicitAny: a channel's own type narrows it at every use
type AnyCall = (...args: any[]) => unknown;
type Answer<Call extends AnyCall> = Awaited<ReturnType<Call>>;
type Sent<Payload> = undefined extends Payload ? [payload?: Payload] : [payload: Payload];

/** Answers a request channel. Whatever the handler throws rejects the page's call with the error's message. */
export function handle<Call extends AnyCall, Wire extends unknown[]>(
  channel: Request<Call, Wire>,
  handler: (...args: Wire) => Answer<Call> | Promise<Answer<Call>>,
): () => void {
  return handleFrom(channel, (_window, ...args) => handler(...args));
}

/** Like `handle`, for handlers that must know which window asked. */
export function handleFrom<Call extends AnyCall, Wire extends unknown[]>(
  channel: Request<Call, Wire>,
  handler: (window: BrowserWindow, ...args: Wire) => Answer<Call> | Promise<Answer<Call>>,
): () => void {
  ipcMain.handle(channel.name, async (event, ...args): Promise<Reply> => {
    try {
      return { answer: await handler(requireOwnWindow(event, channel.name), ...(args as Wire)) };
    } catch (error) {
      return { error: messageOf(error) };
    }
  });
  return () => ipcMain.removeHandler(channel.name);
}

/** Hears a one-way channel. */
export function listen<Args extends unknown[]>(channel: OneWay<Args>, handler: (...args: Args) => void): () => void {
  return listenFrom(channel, (_window, ...args) => handler(...args));
}

/** Like `listen`, for handlers that must know which window spoke. */
export function listenFrom<Args extends unknown[]>(
  channel: OneWay<Args>,
  handler: (window: BrowserWindow, ...args: Args) => void,
): () => void {
  const listener = (event: IpcMainEvent, ...args: unknown[]) => {
    const window = findOwnWindow(event);
    if (window) handler(window, ...(args as Args));
    else console.warn(`[bridge] "${channel.name}" refused: it did not come from the application's page`);
  };
  ipcMain.on(channel.name, listener);
  return () => ipcMain.removeListener(channel.name, listener);
}

/** Sends an event to one window's page; a window that is already gone misses it. */
export function send<Payload>(
  window: BrowserWindow | null | undefined,
  channel: Push<Payload>,
  ...payload: Sent<Payload>
): void {
  if (!window || window.isDestroyed() || window.webContents.isDestroyed()) return;
  window.webContents.send(channel.name, ...payload);
}

/** Sends an event to every open window's page. */
export function sendToAll<Payload>(channel: Push<Payload>, ...payload: Sent<Payload>): void {
  for (const window of BrowserWindow.getAllWindows()) send(window, channel, ...payload);
}

function requireOwnWindow(event: IpcMainInvokeEvent, name: string): BrowserWindow {
  const window = findOwnWindow(event);
  if (!window) throw new Error(`"${name}" is answered only to the application's own page.`);
  return window;
}

function findOwnWindow(event: IpcMainEvent | IpcMainInvokeEvent): BrowserWindow | undefined {
  const frame = event.senderFrame;
  // An embedded frame shares the window but not the page's rights.
  if (!frame || frame.parent || !isOwnPage(frame.url)) return undefined;
  return BrowserWindow.fromWebContents(event.sender) ?? undefined;
}
