/**
 * The `electron` module of the preload script where a browser plays the shell. The page server runs this
 * together with the preload script ahead of the page's own scripts.
 */
import { Packr } from "msgpackr/index-no-eval";
import { type FromPage, LARGE_BYTES, type PageConfig, SHELL_PATH, type ToPage } from "../wire";
import { holdNavigation } from "./navigation";
import { askUser } from "./questions";

type Listener = (event: object, ...args: unknown[]) => void;
type Invoked = { done: (value: unknown) => void; fail: (error: Error) => void };

/** What the preload script finds as `require` and `process`. */
export function createPreloadWorld(config: PageConfig) {
  const electron = createElectron(config);
  return {
    require: (name: string) => {
      if (name === "electron") return electron;
      throw new Error(`A sandboxed preload script has no module "${name}".`);
    },
    process: {
      platform: config.platform,
      arch: config.arch,
      argv: config.argv,
      env: {},
      getSystemVersion: () => config.osVersion,
    },
  };
}

function createElectron(config: PageConfig) {
  const packr = new Packr({ structuredClone: true });
  const listeners = new Map<string, Set<Listener>>();
  // Calls still waiting for an answer, by id. Answers may come back in another order than the
  // calls, so the id alone pairs them.
  const invoked = new Map<number, Invoked>();
  const unsent: Uint8Array[] = [];
  let lastId = 0;
  // Kept here because getZoomFactor must answer at once, without asking the desktop process.
  let zoomFactor = config.zoomFactor;

  const address = new URL(`${SHELL_PATH}socket?window=${config.windowId}`, location.href);
  address.protocol = "ws:";
  const socket = new WebSocket(address);
  socket.binaryType = "arraybuffer";
  socket.onopen = () => {
    // Messages from before the connection go out in the order they were made, and splice empties
    // the list as it hands them over.
    for (const message of unsent.splice(0)) socket.send(message as Uint8Array<ArrayBuffer>);
  };
  socket.onmessage = ({ data }) => void receive(packr.unpack(new Uint8Array(data)));
  socket.onclose = () => {
    // No reply can arrive over a closed socket, so without this the waiting promises would stay
    // pending for good.
    for (const { fail } of invoked.values()) fail(new Error("The desktop process has ended."));
    invoked.clear();
  };

  const tell = (message: FromPage) => sendPacked(packr.pack(message));
  const tellFocus = () => tell({ kind: "focus", isFocused: document.hasFocus() });
  for (const event of ["focus", "blur", "load"]) addEventListener(event, tellFocus);
  addEventListener("resize", () => tell({ kind: "resized" }));
  // The shell answers the browser's question for the user: only it knows whether something would be lost.
  addEventListener("beforeunload", (event) => event.preventDefault());
  holdNavigation(tell);

  return {
    contextBridge: {
      exposeInMainWorld(name: string, value: unknown) {
        // A property defined this way is neither writable nor configurable: the page can't replace
        // it, and exposing a different value under the same name throws.
        Object.defineProperty(globalThis, name, { value: freeze(value), enumerable: true });
      },
    },
    ipcRenderer: {
      invoke(channel: string, ...args: unknown[]): Promise<unknown> {
        lastId += 1;
        const id = lastId;
        const message = packr.pack({ kind: "invoke", id, channel, args } satisfies FromPage);
        return new Promise((done, fail) => {
          // Entered before anything is sent, so that the reply, or a failed upload, finds its
          // caller.
          invoked.set(id, { done, fail });
          if (message.length <= LARGE_BYTES) sendPacked(message);
          else upload(message).catch((error) => settle(id, ({ fail }) => fail(error)));
        });
      },
      send(channel: string, ...args: unknown[]) {
        tell({ kind: "send", channel, args });
      },
      on(channel: string, listener: Listener) {
        const known = listeners.get(channel) ?? new Set();
        // A set keeps a listener once however often it is added, and calls listeners in the order
        // they came.
        listeners.set(channel, known.add(listener));
      },
      removeListener(channel: string, listener: Listener) {
        listeners.get(channel)?.delete(listener);
      },
    },
    webFrame: {
      getZoomFactor: () => zoomFactor,
      setZoomFactor(factor: number) {
        zoomFactor = factor;
        tell({ kind: "zoom", factor });
      },
    },
    // A browser keeps from the page where a dropped file lies.
    webUtils: { getPathForFile: () => "" },
  };

  function sendPacked(message: Uint8Array) {
    // The packer reuses its buffer, so what waits must be copied.
    if (socket.readyState === WebSocket.CONNECTING) unsent.push(message.slice());
    else if (socket.readyState === WebSocket.OPEN) socket.send(message as Uint8Array<ArrayBuffer>);
  }

  async function upload(message: Uint8Array) {
    // The Blob copies the bytes at once, before another call to the packer can overwrite its
    // buffer.
    const body = new Blob([message as Uint8Array<ArrayBuffer>]);
    const response = await fetch(`${SHELL_PATH}call?window=${config.windowId}`, { method: "POST", body });
    if (!response.ok) throw new Error(`The desktop process refused the call (${response.status}).`);
  }

  // The socket's handler doesn't wait for this, so a large download or an open question holds up
  // no later message.
  async function receive(message: ToPage) {
    switch (message.kind) {
      case "reply":
        return settle(message.id, ({ done }) => done(message.value));
      case "failure":
        return settle(message.id, ({ fail }) => fail(new Error(message.message)));
      case "large": {
        const response = await fetch(`${SHELL_PATH}large/${message.key}`);
        // The download holds a complete packed reply, which takes the same way as one that came
        // over the socket. The server gives it out only once.
        return receive(packr.unpack(new Uint8Array(await response.arrayBuffer())));
      }
      case "event":
        // Goes through a copy, so a listener that removes itself or adds another doesn't change
        // who hears this message.
        for (const listener of Array.from(listeners.get(message.channel) ?? [])) {
          try {
            listener({}, ...message.args);
          } catch (error) {
            // One listener's error must not keep the message from the next, yet it still surfaces
            // as an uncaught error of the page.
            reportError(error);
          }
        }
        return;
      case "ask":
        return tell({ kind: "answer", id: message.id, value: await askUser(message.question) });
    }
  }

  // Ends a call at most once: its entry is removed before the caller hears, and an id that is no
  // longer known is ignored.
  function settle(id: number, end: (caller: Invoked) => void) {
    const caller = invoked.get(id);
    invoked.delete(id);
    if (caller) end(caller);
  }
}

/** The page may call what it was given, and change none of it. */
function freeze(value: unknown): unknown {
  // Functions come back as they are; objects and arrays are frozen from the inside out.
  if (typeof value !== "object" || value === null) return value;
  for (const member of Object.values(value)) freeze(member);
  return Object.freeze(value);
}
