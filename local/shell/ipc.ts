/**
 * Takes the window's calls for the desktop process where a browser plays the shell, each by the name of its channel.
 */
import { EventEmitter } from "node:events";
import type { IpcMainEvent } from "./web-contents";

export type IpcMainInvokeEvent = IpcMainEvent;

// biome-ignore lint/suspicious/noExplicitAny: Electron leaves the arguments of its channels open too
type Handler = (event: IpcMainInvokeEvent, ...args: any[]) => unknown;

const handlers = new Map<string, Handler>();

class IpcMain extends EventEmitter {
  handle(channel: string, handler: Handler): void {
    if (handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`);
    handlers.set(channel, handler);
  }

  removeHandler(channel: string): void {
    handlers.delete(channel);
  }
}

export const ipcMain = new IpcMain();

export async function invoke(channel: string, event: IpcMainInvokeEvent, args: unknown[]): Promise<unknown> {
  const handler = handlers.get(channel);
  if (!handler) throw new Error(`No handler registered for '${channel}'`);
  return handler(event, ...args);
}

export function dispatch(channel: string, event: IpcMainEvent, args: unknown[]): void {
  try {
    ipcMain.emit(channel, event, ...args);
  } catch (error) {
    // One bad message must not end the desktop process, which the shell's own loop survives too.
    console.error(`[shell] a listener of "${channel}" failed:`, error);
  }
}
