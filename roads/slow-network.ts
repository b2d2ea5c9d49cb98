import type { Page } from "playwright-core";

type Network = { delayMs: number; cut: () => void };

/** Lets a test delay what goes between a page and the backend, and lose the answers that are on their way. */
export async function controlNetwork(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const sockets = new Set<WebSocket>();
    const network: Network = { delayMs: 0, cut: () => {} };
    Object.assign(window, { network });
    /** Late, and in order. */
    const createQueue = () => {
      let last = Promise.resolve();
      return (act: () => void) => {
        const dueAt = Date.now() + Math.random() * network.delayMs;
        last = last.then(() => new Promise<void>((done) => setTimeout(done, dueAt - Date.now()))).then(act);
      };
    };
    window.WebSocket = class extends WebSocket {
      constructor(address: string | URL, protocols?: string | string[]) {
        super(address, protocols);
        if (!String(address).includes("/sync")) return; // The shell has a socket of its own.
        sockets.add(this);
        const [up, down] = [createQueue(), createQueue()];
        let hear: ((event: MessageEvent) => void) | null = null;
        this.addEventListener("message", (event) => down(() => sockets.has(this) && hear?.(event)));
        Object.defineProperty(this, "onmessage", { set: (listener) => (hear = listener) });
        const send = super.send.bind(this);
        this.send = (data) => up(() => this.readyState === WebSocket.OPEN && send(data));
      }
    };
    network.cut = () => {
      for (const socket of sockets) socket.close();
      sockets.clear();
    };
  });
}

export const setDelay = (page: Page, delayMs: number): Promise<void> =>
  page.evaluate((ms) => {
    (window as unknown as { network: Network }).network.delayMs = ms;
  }, delayMs);

export const cutNetwork = (page: Page): Promise<void> =>
  page.evaluate(() => (window as unknown as { network: Network }).network.cut());

/** Loads the page anew with a backend that fails at every change for as long as `isFailing` says so. */
export async function controlBackend(page: Page): Promise<{ isFailing: boolean }> {
  const control = { isFailing: false };
  await page.routeWebSocket(/\/sync/, (socket) => {
    const server = socket.connectToServer();
    socket.onMessage((message) => {
      const { type, requestId } = JSON.parse(String(message));
      if (!control.isFailing || type !== "Mutation") return server.send(message);
      const failure = { type: "MutationResponse", requestId, success: false, result: "Server Error", logLines: [] };
      socket.send(JSON.stringify(failure));
    });
  });
  await page.reload();
  return control;
}
