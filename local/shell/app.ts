/** The application as the desktop process sees it: its folders, its events, its one instance, its end. */
import { EventEmitter } from "node:events";
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { productName, version } from "../../package.json";
import { Menu } from "./menu";
import { isScripted, type Order, shellScript } from "./script";
import { lockInstance } from "./single-instance";
import { BrowserWindow, closeBrowser, ensureHost, windowEvents } from "./window";

type PathName = Parameters<Electron.App["getPath"]>[0];

class App extends EventEmitter {
  /** An installed build is played to try what only installed builds do. */
  readonly isPackaged = process.env.TOLVO_PLAY_PACKAGED === "1";
  readonly commandLine = {
    appendSwitch: (_name: string, _value?: string): void => {},
    hasSwitch: (_name: string) => false,
  };
  readonly dock = undefined;
  private name = productName;
  /**
   * Only folders set through setPath are kept here; getPath works the others out anew at each
   * call, so those still follow a later setName.
   */
  private readonly paths = new Map<PathName, string>();
  /**
   * Shared by every caller of whenReady, so the host is asked for once. A failed start stays too:
   * later callers get the same rejection.
   */
  private ready: Promise<void> | undefined;
  private readyNow = false;
  private quitting = false;
  private unlock: (() => void) | undefined;

  constructor() {
    super();
    windowEvents.on("created", (window: BrowserWindow) => {
      this.emit("browser-window-created", {}, window);
      this.emit("web-contents-created", {}, window.webContents);
    });
    windowEvents.on("quit-chosen", () => this.quit());
    // Closing the last window ends the program in the midst of a quit. Otherwise listeners of
    // "window-all-closed" decide, and without any the app quits, as Electron does.
    windowEvents.on("closed", () => {
      if (BrowserWindow.getAllWindows().length > 0) return;
      if (this.quitting) this.end();
      else if (this.listenerCount("window-all-closed") > 0) this.emit("window-all-closed");
      else this.quit();
    });
  }

  getName = (): string => this.name;
  setName(name: string): void {
    this.name = name;
  }
  getVersion = (): string => version;
  getLocale = (): string => Intl.DateTimeFormat().resolvedOptions().locale;
  getAppPath = (): string => process.cwd();
  isReady = (): boolean => this.readyNow;

  getPath(name: PathName): string {
    return this.paths.get(name) ?? this.defaultPath(name);
  }

  setPath(name: PathName, path: string): void {
    this.paths.set(name, path);
  }

  whenReady(): Promise<void> {
    // The folder is read at the first call, so setPath or setName must come before it to have an
    // effect on where the host starts.
    this.ready ??= ensureHost(this.getPath("userData"), isScripted() ? direct : undefined).then(() => {
      // Until the host is there, these signals keep Node's default and end the process at once;
      // from here on they go through quit, which a listener may prevent.
      for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => this.quit());
      windowEvents.on("browser-gone", () => this.end());
      this.readyNow = true;
      this.emit("ready", {}, {});
    });
    return this.ready;
  }

  /** False when another instance runs on the same folder; that one then hears of this start. */
  requestSingleInstanceLock(): boolean {
    if (this.unlock) return true;
    mkdirSync(this.getPath("userData"), { recursive: true });
    // Stays undefined when the lock is refused, so a later call tries again, while a holder gets
    // true without locking twice.
    this.unlock = lockInstance(this.getPath("userData"), process.argv, (argv) => {
      this.emit("second-instance", {}, argv, process.cwd());
    });
    return this.unlock !== undefined;
  }

  /**
   * Goes from "before-quit" over the windows to end. With two windows of which one stays open, the
   * other is closed all the same, and the app runs on.
   */
  quit(): void {
    let isPrevented = false;
    this.emit("before-quit", { preventDefault: () => (isPrevented = true) });
    if (isPrevented) return;
    this.quitting = true;
    for (const window of BrowserWindow.getAllWindows()) window.close();
    // A window whose listeners kept it open has called the end off.
    if (BrowserWindow.getAllWindows().length > 0) this.quitting = false;
    else this.end();
  }

  exit(code = 0): void {
    // Must come first, since process.exit returns to nobody.
    this.unlock?.();
    process.exit(code);
  }

  relaunch(): void {}
  focus(_options?: { steal: boolean }): void {}
  setAppUserModelId(_id: string): void {}
  setAboutPanelOptions(_options: object): void {}
  setBadgeCount = (_count?: number): boolean => false;
  setAsDefaultProtocolClient = (_protocol: string): boolean => false;

  private isEnding = false;
  /**
   * Reached from quit, from the last window's closing and from the browser's end, at times by two
   * of them for one quit; the flag lets "will-quit" and "quit" go out once.
   */
  private end() {
    if (this.isEnding) return;
    this.isEnding = true;
    // Preventing has no effect at this point; only "before-quit" or a window that stays open can
    // stop the end.
    this.emit("will-quit", { preventDefault: () => {} });
    this.emit("quit", {}, 0);
    void closeBrowser().then(() => this.exit(0));
  }

  private defaultPath(name: PathName): string {
    const home = homedir();
    // An empty variable counts as unset, which ?? would not do.
    const config = process.env.XDG_CONFIG_HOME || join(home, ".config");
    switch (name) {
      case "home":
        return home;
      case "appData":
        return config;
      case "userData":
      case "sessionData":
        return join(config, this.name);
      case "temp":
        return tmpdir();
      case "exe":
        return process.execPath;
      case "logs":
        // Asks getPath, not defaultPath, so the logs move along when userData is set elsewhere.
        return join(this.getPath("userData"), "logs");
      case "crashDumps":
        return join(this.getPath("userData"), "Crashpad");
      case "downloads":
        return downloadsFolder(home, config);
      default:
        // For example, "documents" becomes Documents in the home folder.
        return join(home, name.slice(0, 1).toUpperCase() + name.slice(1));
    }
  }
}

/** Linux desktops name the folder in the user's language. One that isn't there can't be saved to. */
function downloadsFolder(home: string, config: string): string {
  const settings = join(config, "user-dirs.dirs");
  const text = existsSync(settings) ? readFileSync(settings, "utf8") : "";
  // With the home /home/a, the line XDG_DOWNLOAD_DIR="$HOME/Geladen" gives /home/a/Geladen.
  // Without the file or the line this is undefined, and Downloads is tried next, then the home
  // folder itself.
  const named = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(text)?.[1]?.replace("$HOME", home);
  return [named, join(home, "Downloads")].find((folder) => folder && existsSync(folder)) ?? home;
}

export const app = new App();

/**
 * The key that an order carries tells its kind; one with neither of the first two is taken as a
 * menu click, which gives undefined while no menu is set.
 */
function direct(order: unknown): unknown {
  const asked = order as Order;
  if ("takeAsked" in asked) return shellScript.takeAsked();
  if ("answer" in asked) return shellScript.answer(asked.answer, ...asked.replies);
  return Menu.getApplicationMenu()?.clickPath(asked.clickMenu);
}
