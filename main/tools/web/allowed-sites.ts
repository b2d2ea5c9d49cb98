/** The web sites that each user of this computer has allowed for good, matter by matter, in one small file. */
import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { app } from "electron";
import { errorCode } from "../../../shared/reports";
import { currentSessionOwner } from "../../account";
import { reportCaught } from "../../shell/report";
import { ownKey } from "../own-approvals";
import { siteOf } from "./known-addresses";

/**
 * Counted for each user and matter together, since both make up the key.
 */
const MAX_SITES_PER_MATTER = 40;
const AREA = "web-site-allowance";

/**
 * Maps a key made of user and matter to site names as siteOf gives them, for example "u1/m1" to
 * ["a.gov"].
 */
type Allowances = Record<string, string[]>;

export type WebSiteStore = ReturnType<typeof createFileWebSiteAllowanceStore>;

let store: WebSiteStore | undefined;

export function webSiteAllowance(): WebSiteStore {
  const path = join(app.getPath("userData"), "Tolvo", "web-sites.json");
  // Created at the first call and then shared. The user is passed as a function, so a later change
  // of account takes effect without a new store.
  store ??= createFileWebSiteAllowanceStore(path, () => currentSessionOwner()?.userId);
  return store;
}

/** Reads and writes without a pause in between, so that two answers at once are both kept. */
export function createFileWebSiteAllowanceStore(path: string, currentUserId: () => string | undefined) {
  const keyOf = (matterId: string) => ownKey(currentUserId(), matterId);
  return {
    async allows(matterId: string, address: string): Promise<boolean> {
      const site = siteOf(address);
      // The file is read afresh on each question, so no cached copy can go stale. An address
      // without a site is never allowed.
      return site !== undefined && sitesOf(readAllowances(path), keyOf(matterId)).includes(site);
    },

    /** False when the address names no site, or the matter has as many as it may have. */
    async allow(matterId: string, address: string): Promise<boolean> {
      const site = siteOf(address);
      if (!site) return false;
      // From here to the write nothing is awaited, so no other call in this process can come in
      // between. With an await in this stretch, two calls could start from the same list and the
      // later write would drop the other's site.
      const allowances = readAllowances(path);
      const key = keyOf(matterId);
      const sites = sitesOf(allowances, key);
      // Stands before the limit, so a site that is already allowed gets true even when the list is
      // full.
      if (sites.includes(site)) return true;
      if (sites.length >= MAX_SITES_PER_MATTER) return false;
      writeAllowances(path, { ...allowances, [key]: [...sites, site] });
      return true;
    },

    async list(matterId: string): Promise<string[]> {
      return sitesOf(readAllowances(path), keyOf(matterId));
    },

    async remove(matterId: string, site: string): Promise<void> {
      const key = keyOf(matterId);
      const { [key]: sites = [], ...others } = readAllowances(path);
      const rest = sites.filter((other) => other !== site);
      if (rest.length === sites.length) return;
      // The last site takes its key with it, so the file keeps no empty lists.
      writeAllowances(path, rest.length > 0 ? { ...others, [key]: rest } : others);
    },
  };
}

/** What can't be read allows nothing. */
export function readAllowances(path: string): Allowances {
  try {
    const stored: unknown = JSON.parse(readFileSync(path, "utf8"));
    if (typeof stored !== "object" || stored === null || Array.isArray(stored)) return {};
    // Keeps what is usable instead of rejecting the whole file: {"a":["x.org",1],"b":3} is read as
    // {"a":["x.org"]}.
    const lists = Object.entries(stored).filter((entry): entry is [string, unknown[]] => Array.isArray(entry[1]));
    return Object.fromEntries(lists.map(([id, sites]) => [id, sites.filter((site) => typeof site === "string")]));
  } catch (error) {
    const code = errorCode(error, "parse");
    // A missing file is the normal state before the first site is allowed, so it is not reported.
    if (code !== "ENOENT") reportCaught(AREA, code);
    return {};
  }
}

export function writeAllowances(path: string, allowances: Allowances): void {
  try {
    mkdirSync(dirname(path), { recursive: true });
    // Written beside the target and then renamed over it, so a write that breaks off leaves the
    // earlier file whole.
    writeFileSync(`${path}.tmp`, JSON.stringify(allowances, null, 2));
    renameSync(`${path}.tmp`, path);
  } catch (error) {
    reportCaught(AREA, errorCode(error));
    // Thrown on after the report, so allow cannot answer true for a site that was not stored.
    throw error;
  }
}

/**
 * Checks for an own key, so a name that every object inherits, such as "constructor", is not taken
 * for a list.
 */
const sitesOf = (allowances: Allowances, key: string) =>
  Object.hasOwn(allowances, key) ? (allowances[key] ?? []) : [];
