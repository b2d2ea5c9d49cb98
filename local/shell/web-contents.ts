/** A window's page: its channels, its loading, and what the browser can do with it. */
import { EventEmitter } from "node:events";
import { pathToFileURL } from "node:url";
import type { Target } from "./host";
import { nativeImage } from "./native-image";
import { type Session, session } from "./session";
import type { FromPage, Question, ToPage } from "./wire";

export type WebFrameMain = { url: string; parent: WebFrameMain | null };
export type IpcMainEvent = { sender: WebContents; senderFrame: WebFrameMain | null };
/** The desktop process's end of the channels. */
type Ipc = {
  invoke: (channel: string, event: IpcMainEvent, args: unknown[]) => Promise<unknown>;
  dispatch: (channel: string, event: IpcMainEvent, args: unknown[]) => void;
};

/**
 * Frame as the browser's navigation event describes it: the main frame has no parentId, and
 * unreachableUrl is there when an error page stands in for the address.
 */
type Frame = { url: string; loaderId: string; parentId?: string; unreachableUrl?: string };
type Exception = { text: string; exception?: { description?: string } };
type OpenHandler = (details: { url: string }) => { action: "allow" | "deny" };

/**
 * Counts apart from the window ids in window.ts, so a window and its contents need not share a
 * number.
 */
let lastId = 0;

/**
 * Two separate paths lead to the page. Commands go through the browser to the target's session;
 * channel messages, questions and their answers go through the function given to connect, which
 * can come and go while the target stays.
 */
export class WebContents extends EventEmitter {
  readonly id = ++lastId;
  readonly session: Session;
  isFocusedNow = true;
  private sendToPage: ((message: ToPage) => void) | undefined;
  /**
   * Events sent while a page is loading and not yet connected; connect delivers them in order.
   */
  private readonly waiting: ToPage[] = [];
  /**
   * Open questions by id. Each entry ends either with the page's answer or with undefined on
   * disconnect, so no caller of ask is left hanging when the page goes.
   */
  private readonly asked = new Map<number, (value: unknown) => void>();
  private lastQuestion = 0;
  private loading = false;
  /** The documents that the page shows, and that it has finished loading. */
  private loaderId: string | undefined;
  private loadedId: string | undefined;
  private destroyed = false;
  private crashed = false;
  private zoom = 1;
  private openHandler: OpenHandler = () => ({ action: "deny" });

  /** Everything that steers the page waits for this. */
  private readonly target: Promise<Target>;

  constructor(
    target: Promise<Target>,
    private readonly ipc: Ipc,
    { partition, javascript }: Electron.WebPreferences = {},
    /** A page that is there already may have told its address before anybody listened. */
    private url = "",
  ) {
    super();
    this.session = partition ? session.fromPartition(partition) : session.defaultSession;
    // The field holds the prepared target, not the one passed in. Since command awaits this field,
    // no navigation can reach the page before the listeners are attached, scripts are switched off
    // where asked, and the request filter is on.
    this.target = target.then(async (found) => {
      this.watch(found);
      if (javascript === false) {
        await found.browser.send("Emulation.setScriptExecutionDisabled", { value: true }, found.sessionId);
      }
      // Read once, when the target is found; which addresses pass is asked again for each request.
      if (this.session.filtersRequests) await this.filterRequests(found);
      return found;
    });
    // Keeps a failed start from becoming an unhandled rejection, which would end the process.
    // Whoever awaits a command still gets the error.
    this.target.catch(() => {});
  }

  /**
   * The browser object reports events of other pages too, so each handler compares the session
   * first. A crash is matched by target id instead.
   */
  private watch({ browser, targetId, sessionId }: Target): void {
    browser.on("Page.frameStartedLoading", (_params, from) => {
      if (from === sessionId) this.loading = true;
    });
    // A change of the address inside the document starts and stops without loading anything.
    browser.on("Page.frameStoppedLoading", (_params, from) => {
      // When document B replaces A, loaderId is B while loadedId is still A, so this stop is
      // ignored and the load event ends the loading. For an address change within A both are A,
      // and the flag is cleared here.
      if (from === sessionId && this.loaderId && this.loaderId === this.loadedId) this.loading = false;
    });
    browser.on("Page.loadEventFired", (_params, from) => {
      if (from === sessionId && this.loaderId) this.finishLoading(this.loaderId);
    });
    browser.on("Page.frameNavigated", ({ frame }: { frame: Frame }, from) => {
      // Frames inside the page have a parentId and must not change the window's address or its
      // loader.
      if (from !== sessionId || frame.parentId) return;
      // The blank page that a new window starts with is not one that anybody loaded.
      this.loaderId = frame.url === "about:blank" ? undefined : frame.loaderId;
      if (this.loaderId) this.url = frame.url;
      if (frame.unreachableUrl) this.emit("did-fail-load", {}, -2, "ERR_FAILED", frame.unreachableUrl, true);
    });
    browser.on("Target.targetCrashed", (crash: { targetId: string; errorCode: number }) => {
      if (crash.targetId !== targetId) return;
      this.crashed = true;
      this.emit("render-process-gone", {}, { reason: "crashed", exitCode: crash.errorCode });
    });
  }

  /**
   * The listener has to be there before Fetch.enable: from then on each request stands still until
   * it is continued or failed.
   */
  private async filterRequests({ browser, sessionId }: Target): Promise<void> {
    browser.on("Fetch.requestPaused", (paused: { requestId: string; request: { url: string } }, from) => {
      if (from !== sessionId) return;
      const [order, params] = this.session.allows(paused.request.url)
        ? ["Fetch.continueRequest", {}]
        : ["Fetch.failRequest", { errorReason: "BlockedByClient" }];
      browser.send(order, { requestId: paused.requestId, ...params }, sessionId).catch(() => {});
    });
    await browser.send("Fetch.enable", {}, sessionId);
  }

  connect(send: (message: ToPage) => void): void {
    this.sendToPage = send;
    // splice empties the queue while handing it over, so a page that connects again does not get
    // the same events twice.
    for (const message of this.waiting.splice(0)) send(message);
  }

  get isConnected(): boolean {
    return this.sendToPage !== undefined;
  }

  disconnect(): void {
    this.sendToPage = undefined;
    for (const answer of this.asked.values()) answer(undefined);
    this.asked.clear();
  }

  receive(message: FromPage): void {
    switch (message.kind) {
      case "send":
        this.ipc.dispatch(message.channel, this.ipcEvent(), message.args);
        return;
      case "invoke":
        // The way to the page is looked up when the handler has finished, not when it was asked.
        // If the page has disconnected by then, the answer is dropped.
        this.ipc.invoke(message.channel, this.ipcEvent(), message.args).then(
          (value) => this.sendToPage?.({ kind: "reply", id: message.id, value }),
          (error) => {
            const text = `Error invoking remote method '${message.channel}': ${error}`;
            this.sendToPage?.({ kind: "failure", id: message.id, message: text });
          },
        );
        return;
      case "navigate":
        this.navigateFromPage(message.url);
        return;
      case "open":
        // Whatever the handler wants to allow: a browser window of our origin would be a second page without a window.
        this.openHandler({ url: message.url });
        return;
      case "zoom":
        this.setZoomFactor(message.factor);
        return;
      case "resized":
        this.emit("page-resized");
        return;
      case "focus":
        this.isFocusedNow = message.isFocused;
        return;
      case "answer":
        // An id that is unknown or already answered finds no entry and is ignored.
        this.asked.get(message.id)?.(message.value);
        this.asked.delete(message.id);
        return;
    }
  }

  /** Puts a question that has no native dialog here; undefined when the page is gone or the user went away. */
  ask(question: Question): Promise<unknown> {
    if (!this.sendToPage) return Promise.resolve(undefined);
    this.lastQuestion += 1;
    const id = this.lastQuestion;
    this.sendToPage({ kind: "ask", id, question });
    return new Promise((done) => this.asked.set(id, done));
  }

  /** Where a file lies that the user chose in the page, which itself never learns it from a browser. */
  async pathOfFile(index: number): Promise<{ path: string; relativePath: string }> {
    const file = `globalThis[Symbol.for("shell.files")][${index}]`;
    // Asked without returnByValue, the browser returns a handle to the File object, and
    // DOM.getFileInfo needs that handle to tell the path.
    const { result } = await this.command<{ result: { objectId: string } }>("Runtime.evaluate", { expression: file });
    const { path } = await this.command<{ path: string }>("DOM.getFileInfo", { objectId: result.objectId });
    return { path, relativePath: String(await this.executeJavaScript(`${file}.webkitRelativePath`)) };
  }

  /** For what no member of Electron covers. */
  browserTarget = (): Promise<Target> => this.target;

  async command<Result>(method: string, params: object = {}): Promise<Result> {
    const { browser, sessionId } = await this.target;
    return browser.send<Result>(method, params, sessionId);
  }

  /**
   * Built anew on each read: a frame kept from an earlier event still shows the address of that
   * moment.
   */
  get mainFrame(): WebFrameMain {
    return { url: this.url, parent: null };
  }

  /**
   * Goes out at once to a connected page, waits while one is loading, and is dropped otherwise.
   */
  send(channel: string, ...args: unknown[]): void {
    const message: ToPage = { kind: "event", channel, args };
    if (this.sendToPage) this.sendToPage(message);
    else if (this.loading) this.waiting.push(message);
  }

  /**
   * BrowserWindow.loadFile calls this before it waits for the host, so that events sent in the
   * meantime are queued.
   */
  startLoading(): void {
    this.loading = true;
  }

  async loadURL(url: string): Promise<void> {
    this.url = url;
    this.startLoading();
    const { errorText, loaderId } = await this.command<{ errorText?: string; loaderId?: string }>("Page.navigate", {
      url,
    });
    if (errorText) throw new Error(`${errorText} loading '${url}'`);
    // The load may have finished before the reply came, and then nothing is waited for. A
    // did-finish-load of another document only leads round the loop again. Without a loaderId no
    // new document was loaded.
    while (loaderId && this.loadedId !== loaderId) await new Promise((done) => this.once("did-finish-load", done));
  }

  loadFile(path: string): Promise<void> {
    return this.loadURL(pathToFileURL(path).href);
  }

  reload(): void {
    this.crashed = false;
    void this.command("Page.reload").catch(() => {});
  }

  /**
   * Fills in the address only while none is known; one set by a load or a navigation stays.
   */
  startAt(url: string): void {
    this.url ||= url;
  }

  getURL = (): string => this.url;
  isLoading = (): boolean => this.loading;
  isDestroyed = (): boolean => this.destroyed;
  isCrashed = (): boolean => this.crashed;
  isFocused = (): boolean => this.isFocusedNow;
  getZoomFactor = (): number => this.zoom;

  /** The browser has no command for its own zoom; a smaller page drawn larger is the same thing. */
  setZoomFactor(factor: number): void {
    this.zoom = factor;
    void this.applyZoom().catch(() => {});
  }

  setWindowOpenHandler(handler: OpenHandler): void {
    this.openHandler = handler;
  }

  /**
   * An exception in the page arrives as part of a successful reply, so it has to be turned into a
   * rejection here. Promises are awaited in the page, and the result must be something that can be
   * copied as plain data.
   */
  executeJavaScript(code: string): Promise<unknown> {
    return this.command<{ result: { value: unknown }; exceptionDetails?: Exception }>("Runtime.evaluate", {
      expression: code,
      awaitPromise: true,
      returnByValue: true,
    }).then(({ result, exceptionDetails }) => {
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
      return result.value;
    });
  }

  async capturePage(area?: { x: number; y: number; width: number; height: number }) {
    const clip = area ? { clip: { ...area, scale: 1 } } : {};
    const { data } = await this.command<{ data: string }>("Page.captureScreenshot", { format: "png", ...clip });
    return nativeImage.createFromBuffer(Buffer.from(data, "base64"));
  }

  async printToPDF(options: Electron.PrintToPDFOptions = {}): Promise<Buffer> {
    // Margins and paper size have other names in the browser's command; the remaining options pass
    // through unchanged. "A4" becomes paperWidth 8.27 and paperHeight 11.69, while a name missing
    // from PAPER adds no size at all.
    const { margins, pageSize, ...rest } = options;
    const size = typeof pageSize === "object" ? { paperWidth: pageSize.width, paperHeight: pageSize.height } : {};
    const { data } = await this.command<{ data: string }>("Page.printToPDF", {
      ...rest,
      ...(typeof pageSize === "string" ? PAPER[pageSize] : size),
      ...(margins
        ? { marginTop: margins.top, marginBottom: margins.bottom, marginLeft: margins.left, marginRight: margins.right }
        : {}),
    });
    return Buffer.from(data, "base64");
  }

  /** The page shows the browser's own print dialog. */
  print(_options?: object, callback?: (success: boolean, failureReason: string) => void): void {
    // Success means that the script ran, not that the user printed anything.
    this.executeJavaScript("window.print()").then(
      () => callback?.(true, ""),
      (error) => callback?.(false, String(error)),
    );
  }

  openDevTools(): void {}
  inspectElement(_x: number, _y: number): void {}
  replaceMisspelling(_word: string): void {}

  /**
   * Open questions are settled before the listeners hear of the end. The browser's page itself is
   * closed by BrowserWindow.destroy.
   */
  destroy(): void {
    if (this.destroyed) return;
    this.disconnect();
    this.destroyed = true;
    this.emit("destroyed");
  }

  async applyZoom(): Promise<void> {
    if (this.zoom === 1) return void (await this.command("Emulation.clearDeviceMetricsOverride"));
    // The earlier override must go before measuring, or the zoom would build on itself. At 1200 by
    // 800, ratio 1 and zoom 1.5, the page is laid out at 800 by 533 with ratio 1.5. Going on to
    // zoom 2 without clearing would start from 800 and give 400 instead of 600.
    await this.command("Emulation.clearDeviceMetricsOverride");
    const { result } = await this.command<{ result: { value: [number, number, number] } }>("Runtime.evaluate", {
      expression: "[innerWidth, innerHeight, devicePixelRatio]",
      returnByValue: true,
    });
    const [width, height, ratio] = result.value;
    await this.command("Emulation.setDeviceMetricsOverride", {
      width: Math.round(width / this.zoom),
      height: Math.round(height / this.zoom),
      deviceScaleFactor: ratio * this.zoom,
      mobile: false,
    });
  }

  private navigateFromPage(url: string) {
    let isPrevented = false;
    const event = { url, preventDefault: () => (isPrevented = true) };
    // Listeners run within emit, so preventDefault counts only if it is called before they first
    // await something.
    this.emit("will-navigate", event, url);
    if (!isPrevented) void this.loadURL(url).catch(() => {});
  }

  private ipcEvent(): IpcMainEvent {
    return { sender: this, senderFrame: this.mainFrame };
  }

  /**
   * Both fields are set before the events, because loadURL compares loadedId when did-finish-load
   * wakes it and listeners may ask isLoading.
   */
  private finishLoading(loaderId: string) {
    this.loading = false;
    this.loadedId = loaderId;
    this.emit("dom-ready");
    this.emit("did-finish-load");
  }
}

/**
 * Inches, upright: width before height.
 */
const PAPER: Record<string, { paperWidth: number; paperHeight: number }> = {
  A3: { paperWidth: 11.69, paperHeight: 16.54 },
  A4: { paperWidth: 8.27, paperHeight: 11.69 },
  A5: { paperWidth: 5.83, paperHeight: 8.27 },
  Legal: { paperWidth: 8.5, paperHeight: 14 },
  Letter: { paperWidth: 8.5, paperHeight: 11 },
  Tabloid: { paperWidth: 11, paperHeight: 17 },
};
