/** What the operating system does for the application: dialogs, menus, notices, opening things, secrets, power. */
import { spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import { existsSync, statSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { app } from "./app";
import { isHeadless } from "./host";
import { isScripted, record } from "./script";
import { BrowserWindow, ensureHost } from "./window";

type OpenOptions = Electron.OpenDialogOptions;
type WithWindow<Options> = [options: Options] | [window: BrowserWindow, options: Options];

/** A window without a page of ours can show nothing; then the one that the user looks at does. */
function split<Options>(args: WithWindow<Options>): [BrowserWindow | undefined, Options] {
  const [named, options] = args.length === 2 ? args : [undefined, args[0]];
  const open = BrowserWindow.getAllWindows().filter((window) => window.webContents.isConnected);
  return [open.find((window) => window === named) ?? open.find((window) => window.isFocused()) ?? open[0], options];
}

export const dialog = {
  async showMessageBox(...args: WithWindow<Electron.MessageBoxOptions>): Promise<Electron.MessageBoxReturnValue> {
    const [window, options] = split(args);
    const { title = "", message, detail = "", buttons = ["OK"], defaultId = 0, cancelId = 0 } = options;
    const reply = record<number>("showMessageBox", options);
    const question = { kind: "message" as const, title, message, detail, buttons, defaultId };
    const response = reply ?? (isScripted() ? cancelId : await window?.webContents.ask(question));
    return { response: typeof response === "number" ? response : cancelId, checkboxChecked: false };
  },

  /** Nobody can be asked while the process waits, so this is answered by a test or as if dismissed. */
  showMessageBoxSync(...args: WithWindow<Electron.MessageBoxSyncOptions>): number {
    const [, options] = split(args);
    return record<number>("showMessageBoxSync", options) ?? options.cancelId ?? 0;
  },

  showErrorBox(title: string, content: string): void {
    record("showErrorBox", { title, content });
    console.error(`${title}\n${content}`);
  },

  async showOpenDialog(...args: WithWindow<OpenOptions>): Promise<Electron.OpenDialogReturnValue> {
    const [window, options] = split(args);
    const reply = record<string[]>("showOpenDialog", options);
    const filePaths = reply ?? (isScripted() || !window ? [] : await chooseFiles(window, options));
    return { canceled: filePaths.length === 0, filePaths };
  },

  async showSaveDialog(...args: WithWindow<Electron.SaveDialogOptions>): Promise<Electron.SaveDialogReturnValue> {
    const [window, options] = split(args);
    const reply = record<string>("showSaveDialog", options);
    const filePath = reply ?? (isScripted() || !window ? undefined : await askWhereTo(window, options));
    return filePath ? { canceled: false, filePath } : { canceled: true, filePath: "" };
  },
};

/** A path that can be written to, and over another file only when the user said so. */
async function askWhereTo(window: BrowserWindow, options: Electron.SaveDialogOptions): Promise<string | undefined> {
  const { title = "Save as", buttonLabel = "Save", defaultPath = "" } = options;
  const suggested = resolve(app.getPath("downloads"), defaultPath);
  let value = suggested;
  let problem = "";
  for (;;) {
    const typed = await window.webContents.ask({ kind: "text", title, value, button: buttonLabel, problem });
    if (typeof typed !== "string" || !typed.trim()) return undefined;
    // A bare name belongs beside the suggested one, not where this program happens to run.
    const path = resolve(dirname(suggested), typed.trim().replace(/^~(?=$|[\\/])/, app.getPath("home")));
    value = path;
    problem = "";
    if (!existsSync(dirname(path))) problem = `There is no folder ${dirname(path)}.`;
    else if (!existsSync(path)) return path;
    else if (statSync(path).isDirectory()) problem = "This is a folder. Add a name for the file.";
    else if (await confirmReplacing(window, path)) return path;
  }
}

async function confirmReplacing(window: BrowserWindow, path: string): Promise<boolean> {
  const chosen = await window.webContents.ask({
    kind: "message",
    title: `Replace “${basename(path)}”?`,
    message: `A file of this name is in ${dirname(path)} already. Its contents would be lost.`,
    detail: "",
    buttons: ["Replace", "Keep it"],
    defaultId: 1,
  });
  return chosen === 0;
}

async function chooseFiles(window: BrowserWindow, options: OpenOptions): Promise<string[]> {
  const folders = options.properties?.includes("openDirectory") ?? false;
  const extensions = (options.filters ?? []).flatMap((filter) => filter.extensions).filter((name) => name !== "*");
  const chosen = await window.webContents.ask({
    kind: "files",
    multiple: options.properties?.includes("multiSelections") ?? false,
    folders,
    accept: extensions.map((extension) => `.${extension}`).join(","),
  });
  if (!Array.isArray(chosen)) return [];
  const files = await Promise.all(chosen.map((index) => window.webContents.pathOfFile(Number(index))));
  if (!folders) return files.map(({ path }) => path);
  // A browser hands over the folder's files; the folder is what lies above the first one's relative path.
  const [first] = files;
  return first ? [join(first.path.slice(0, -first.relativePath.length), first.relativePath.split("/")[0] ?? "")] : [];
}

export class Notification extends EventEmitter {
  static isSupported = (): boolean => isScripted();
  constructor(private readonly options: Electron.NotificationConstructorOptions = {}) {
    super();
  }
  show = (): void => void record("notification", this.options);
  close = (): void => {};
}

export const shell = {
  openExternal: async (url: string): Promise<void> => openOutside("openExternal", url),
  /** Empty when it worked, as in Electron. */
  async openPath(path: string): Promise<string> {
    if (!existsSync(path)) return "The file does not exist.";
    openOutside("openPath", path);
    return "";
  },
  showItemInFolder: (path: string): void => openOutside("showItemInFolder", path, dirname(path)),
  beep: (): void => {},
};

function openOutside(kind: string, asked: string, opened = asked): void {
  record(kind, asked);
  if (isScripted()) return;
  if (isHeadless()) {
    console.log(`[shell] would open ${opened}`);
    return;
  }
  const programs: Partial<Record<NodeJS.Platform, string>> = { darwin: "open", win32: "explorer.exe" };
  const child = spawn(programs[process.platform] ?? "xdg-open", [opened], { stdio: "ignore", detached: true });
  child.on("error", (error) => console.warn(`[shell] ${basename(opened)} can't be opened:`, error.message));
  child.unref();
}

/** A browser has no way to the system's keyring, and a fixed key would only look like protection. */
export const safeStorage = {
  isEncryptionAvailable: (): boolean => false,
  getSelectedStorageBackend: (): "basic_text" => "basic_text",
  encryptString(_text: string): Buffer {
    throw new Error("Encryption is not available.");
  },
  decryptString(_bytes: Buffer): string {
    throw new Error("Encryption is not available.");
  },
};

let workArea = { x: 0, y: 0, width: 1280, height: 860 };
void app.on("ready", () => {
  ensureHost(app.getPath("userData")).then(
    (host) => (workArea = { x: 0, y: 0, ...host.screen }),
    () => {}, // Whoever opens a window hears of it.
  );
});
const display = () => ({ id: 1, scaleFactor: 1, bounds: workArea, workArea, workAreaSize: workArea, size: workArea });
export const screen = { getPrimaryDisplay: display, getAllDisplays: () => [display()] };

/** A browser does not tell how long the computer has been idle; nobody's work is interrupted on a guess. */
export const powerMonitor = Object.assign(new EventEmitter(), { getSystemIdleTime: (): number => 0 });

/** The system's own installer of updates, which only macOS has. */
export const autoUpdater = new EventEmitter();

type ClipboardItem = { types: string[]; getType: (type: string) => Promise<Blob> };

/** What a page may read of it, the page reads itself; files reach it only through a test. */
export const clipboard = {
  async read(): Promise<ClipboardItem[]> {
    const content = record<Record<string, string>>("clipboardRead", null) ?? {};
    return [{ types: Object.keys(content), getType: async (type) => new Blob([content[type] ?? ""]) }];
  },
  readText: async (): Promise<string> => record<string>("clipboardReadText", null) ?? "",
  writeText: async (_text: string): Promise<void> => {},
};
