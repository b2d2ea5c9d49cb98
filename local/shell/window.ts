/** Windows: each is a page of the browser, or a hidden one that only prints and draws. */
import { EventEmitter } from "node:events";
import { release } from "node:os";
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { type Host, isHeadless, startHost, type Target } from "./host";
import { dispatch, invoke } from "./ipc";
import type { PagePort } from "./page-server";
import { session } from "./session";
import { WebContents } from "./web-contents";

type WindowState = "normal" | "minimized" | "maximized" | "fullscreen";
type BrowserBounds = {
  windowId: number;
  bounds: { left: number; top: number; width: number; height: number; windowState: WindowState };
};
type Rectangle = { x: number; y: number; width: number; height: number };

const CLOSE_LIMIT_MS = 2_000;
/** A page that leaves this soon after it began to load something is not being closed. */
const RELOAD_WINDOW_MS = 1_000;

const windows = new Map<number, BrowserWindow>();
let host: Promise<Host> | undefined;
let lastId = 0;
/** A page that a test opens by its address gets a window like the first one that shows a page of ours. */
let model: Electron.BrowserWindowConstructorOptions | undefined;

/** Tells the application what its windows do. */
export const windowEvents = new EventEmitter();

export function ensureHost(userData: string, direct?: (order: unknown) => unknown): Promise<Host> {
  host ??= startHost({
    userData,
    pages: {
      responseHeaders: (url, headers) => session.defaultSession.responseHeaders(url, headers),
      findPage: (windowId) => windows.get(windowId)?.pagePort(),
      ...(direct ? { direct } : {}),
      adoptPage: (adoptsPage) => (model ? new BrowserWindow({ ...model, adoptsPage }).id : undefined),
    },
  }).then((running) => {
    running.browser.on("exit", () => windowEvents.emit("browser-gone"));
    return running;
  });
  return host;
}

/** Lets the browser write down what the page stored; a browser that hangs is left to end with this process. */
export async function closeBrowser(): Promise<void> {
  const running = await host?.catch(() => undefined);
  windowEvents.removeAllListeners("browser-gone");
  if (!running || running.browser.hasExited) return;
  const exited = new Promise((done) => running.browser.once("exit", done));
  running.browser.send("Browser.close").catch(() => {});
  await Promise.race([exited, new Promise((done) => setTimeout(done, CLOSE_LIMIT_MS))]);
}

export class BrowserWindow extends EventEmitter {
  readonly id = ++lastId;
  readonly webContents: WebContents;
  private readonly target: Promise<Target>;
  /** Of a window whose page is there, or opened, before anybody knows where. */
  private targetFound: ((target: Promise<Target>) => void) | undefined;
  private bounds: Rectangle;
  private state: WindowState = "normal";
  private title: string;
  private visible: boolean;
  private destroyed = false;

  constructor(private readonly options: Electron.BrowserWindowConstructorOptions & { adoptsPage?: string } = {}) {
    super();
    if (!host) throw new Error("Cannot create BrowserWindow before app is ready");
    const { width = 800, height = 600, x = 0, y = 0, title = "", show = true } = options;
    this.bounds = { x, y, width, height };
    this.title = title;
    this.visible = show;
    windows.set(this.id, this);
    // A window of one point is only there to own a dialog, and a dialog is shown by a page here.
    this.target =
      options.adoptsPage || width * height === 1
        ? new Promise((done) => (this.targetFound = done))
        : host.then((running) => running.openTarget({ visible: show, width, height }));
    this.webContents = new WebContents(this.target, { dispatch, invoke }, options.webPreferences, options.adoptsPage);
    void this.attach().catch(() => {});
    windowEvents.emit("created", this);
  }

  static getAllWindows = (): BrowserWindow[] => [...windows.values()];
  static fromId = (id: number): BrowserWindow | null => windows.get(id) ?? null;
  static fromWebContents = (contents: WebContents): BrowserWindow | null =>
    BrowserWindow.getAllWindows().find((window) => window.webContents === contents) ?? null;
  static getFocusedWindow = (): BrowserWindow | null =>
    BrowserWindow.getAllWindows().find((window) => window.isFocused()) ?? null;

  async loadFile(path: string, options: { hash?: string; search?: string } = {}): Promise<void> {
    if (!this.options.webPreferences?.preload || !host) return this.webContents.loadFile(path);
    this.webContents.startLoading();
    // A page with a bridge needs an origin of its own, which files do not have in a browser.
    const { server } = await host;
    model ??= this.options;
    server.serveFolder(dirname(path));
    const url = new URL(`/${pathToFileURL(path).pathname.split("/").pop()}`, server.origin);
    url.search = options.search ?? "";
    url.searchParams.set("window", String(this.id));
    url.hash = options.hash ?? "";
    return this.webContents.loadURL(url.href);
  }

  loadURL = (url: string): Promise<void> => this.webContents.loadURL(url);
  reload = (): void => this.webContents.reload();

  isDestroyed = (): boolean => this.destroyed;
  isVisible = (): boolean => this.visible;
  isMinimized = (): boolean => this.state === "minimized";
  isMaximized = (): boolean => this.state === "maximized";
  isFullScreen = (): boolean => this.state === "fullscreen";
  isFocused = (): boolean => this.visible && !this.destroyed && this.webContents.isFocusedNow;
  getTitle = (): string => this.title;
  setTitle(title: string): void {
    this.title = title;
  }
  getBounds = (): Rectangle => ({ ...this.bounds });
  getContentBounds = (): Rectangle => ({ ...this.bounds });
  getNormalBounds = (): Rectangle => ({ ...this.bounds });
  getSize = (): [number, number] => [this.bounds.width, this.bounds.height];
  setSize = (width: number, height: number): void => this.setBounds({ width, height });
  /** Nothing: it is the browser's. */
  getNativeWindowHandle = (): Buffer => Buffer.alloc(0);
  setMenuBarVisibility = (_isVisible: boolean): void => {};
  setProgressBar = (_progress: number): void => {};
  flashFrame = (_isFlashing: boolean): void => {};

  setBounds(bounds: Partial<Rectangle>): void {
    this.bounds = { ...this.bounds, ...bounds };
    void this.applyBounds().catch(() => {});
  }

  show(): void {
    this.visible = true;
    this.focus();
  }
  hide(): void {
    this.visible = false;
  }
  minimize = (): void => this.setState("minimized");
  maximize = (): void => this.setState("maximized");
  unmaximize = (): void => this.setState("normal");
  restore = (): void => this.setState("normal");
  setFullScreen = (isFull: boolean): void => this.setState(isFull ? "fullscreen" : "normal");
  focus(): void {
    this.webContents.isFocusedNow = true;
    void this.webContents.command("Page.bringToFront").catch(() => {});
  }

  /** Asks the listeners first, as a click on the window's close button does. */
  close(): void {
    if (this.destroyed) return;
    let isPrevented = false;
    this.emit("close", { preventDefault: () => (isPrevented = true) });
    if (!isPrevented) this.destroy();
  }

  destroy(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    windows.delete(this.id);
    this.webContents.destroy();
    void this.target.then(({ browser, targetId }) => browser.send("Target.closeTarget", { targetId })).catch(() => {});
    this.emit("closed");
    windowEvents.emit("closed", this);
  }

  pagePort(): PagePort {
    const { preload, additionalArguments = [], zoomFactor = 1 } = this.options.webPreferences ?? {};
    return {
      ...(preload ? { preload } : {}),
      config: () => ({
        windowId: this.id,
        argv: additionalArguments,
        platform: process.platform,
        arch: process.arch,
        osVersion: release(),
        zoomFactor: this.webContents.getZoomFactor() * zoomFactor,
      }),
      onConnect: (send) => {
        if (host) this.targetFound?.(host.then((running) => running.findTarget(this.id)));
        this.targetFound = undefined;
        // Whoever opened it by its address did so before anybody watched where it goes.
        void host?.then(({ server }) => this.webContents.startAt(`${server.origin}/index.html?window=${this.id}`));
        this.webContents.connect(send);
      },
      onMessage: (message) => this.webContents.receive(message),
      onDisconnect: () => this.webContents.disconnect(),
    };
  }

  private async attach() {
    const { browser, targetId, sessionId } = await this.target;
    let loadingSince = 0;
    for (const event of ["Page.frameStartedNavigating", "Page.frameRequestedNavigation"]) {
      browser.on(event, ({ frameId, navigationType = "" }: { frameId: string; navigationType?: string }) => {
        if (frameId === targetId && !/sameDocument/i.test(navigationType)) loadingSince = Date.now();
      });
    }
    // Every page of ours asks before it is left, so that a click on the window's close button comes by here first.
    browser.on("Page.javascriptDialogOpening", ({ type }: { type: string }, from) => {
      if (from !== sessionId || type !== "beforeunload") return;
      let isPrevented = false;
      const isClosing = Date.now() - loadingSince > RELOAD_WINDOW_MS;
      if (isClosing) this.emit("close", { preventDefault: () => (isPrevented = true) });
      browser.send("Page.handleJavaScriptDialog", { accept: !isPrevented }, sessionId).catch(() => {});
    });
    browser.on("Target.targetDestroyed", (gone: { targetId: string }) => {
      // Closed at once, as by a browser that ends: nobody can hold it back any more.
      if (gone.targetId !== targetId || this.destroyed) return;
      this.emit("close", { preventDefault: () => {} });
      this.destroy();
    });
    await this.applyBounds();
    // Only where somebody can take hold of the window's edge.
    if (!isHeadless()) this.webContents.on("page-resized", () => void this.readBounds().catch(() => {}));
  }

  private setState(state: WindowState) {
    const before = this.state;
    this.state = state;
    void this.applyState().catch(() => {});
    if (state === "maximized") this.emit("maximize");
    if (before === "maximized" && state === "normal") this.emit("unmaximize");
  }

  private async applyState() {
    const { windowId } = await this.browserWindow();
    await this.webContents.command("Browser.setWindowBounds", { windowId, bounds: { windowState: this.state } });
  }

  private async applyBounds() {
    if (!this.visible) return;
    const { windowId } = await this.browserWindow();
    const { x, y, width, height } = this.bounds;
    const frameHeight = isHeadless() ? await this.measureFrame() : 0;
    const bounds = { left: x, top: y, width, height: height + frameHeight };
    await this.webContents.command("Browser.setWindowBounds", { windowId, bounds });
    this.emit("resize");
    this.emit("move");
  }

  /** Without a display the browser still takes room for a title bar that nobody sees. */
  private async measureFrame(): Promise<number> {
    let last = Number.NaN;
    for (;;) {
      const height = Number(await this.webContents.executeJavaScript("outerHeight - innerHeight"));
      // While the window is being laid out, the two heights belong to different moments.
      if (height === last && height >= 0) return height;
      last = height;
      await new Promise((done) => setTimeout(done, 10));
    }
  }

  /** The user moved or resized the window in the browser. */
  private async readBounds() {
    const { bounds } = await this.browserWindow();
    this.state = bounds.windowState;
    if (this.state === "normal") {
      this.bounds = { x: bounds.left, y: bounds.top, width: bounds.width, height: bounds.height };
    }
    this.emit("resize");
  }

  private async browserWindow() {
    const { targetId } = await this.target;
    return this.webContents.command<BrowserBounds>("Browser.getWindowForTarget", { targetId });
  }
}
