/** Where the window's page lies, and how it is told from every other. */
import { dirname, sep } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { isDevelopmentBuild } from "../../shared/service-addresses";

export const PAGE_FILE = fileURLToPath(new URL("../renderer/index.html", import.meta.url));
export const PRELOAD_FILE = fileURLToPath(new URL("../preload/preload.js", import.meta.url));

/** Set by whoever runs the screens' development server beside the application. */
export const developmentServer = isDevelopmentBuild ? process.env.TOLVO_PAGE_URL : undefined;

export function isOwnPage(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const url = new URL(address);
  if (url.protocol === "file:") return url.pathname === pathToFileURL(PAGE_FILE).pathname;
  if (developmentServer) return url.origin === new URL(developmentServer).origin;
  // Where a browser plays the shell, the page comes from a port of this machine, and the shell lets no other page speak.
  return isDevelopmentBuild && !process.versions.electron && url.protocol === "http:" && url.hostname === "localhost";
}

/** Whether a page that was loaded from a file may load this: the files that ship with it, and whatever is no file. */
export const mayPageLoad = (address: string): boolean => !isFile(address) || isFileIn(address, [dirname(PAGE_FILE)]);

export function isFileIn(address: string, folders: Iterable<string>): boolean {
  if (!isFile(address)) return false;
  try {
    const path = fileURLToPath(address);
    return [...folders].some((folder) => path.startsWith(folder + sep));
  } catch {
    return false;
  }
}

const isFile = (address: string) => /^file:/i.test(address);
