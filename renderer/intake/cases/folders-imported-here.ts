/** Which folders this computer linked to which matters: evidence for whoever has to decide, never a decision. */
import { isRecord } from "../../../shared/is-record";
import { readStoredJson, writeStoredJson } from "../../kit";

/**
 * One key holds the links of all organizations, nested by organization id and then by folder
 * fingerprint.
 */
const LOCAL_KEY = "tolvo.caseImport.links.v1";

type Link = { matterId: string; name: string; at: number };
type RememberedLinks = Record<string, Record<string, Link>>;

function readAll(storage?: () => Storage): RememberedLinks {
  const stored = readStoredJson(LOCAL_KEY, storage);
  // A stored value that is no record counts as no links. The cast checks nothing further in, so
  // both callers test the organization's entry themselves.
  return isRecord(stored) ? (stored as RememberedLinks) : {};
}

export function readLocalLinks(organizationId: string, storage?: () => Storage): Map<string, string> {
  // Gives matter ids by fingerprint; an entry without a matter id is dropped.
  const links = readAll(storage)[organizationId];
  return new Map(
    Object.entries(isRecord(links) ? links : {}).flatMap(([fingerprint, link]) =>
      link?.matterId ? [[fingerprint, link.matterId]] : [],
    ),
  );
}

export function rememberLocalLink(
  organizationId: string,
  link: { fingerprint: string; matterId: string; name: string },
  storage?: () => Storage,
): void {
  const all = readAll(storage);
  const { fingerprint, matterId, name } = link;
  const own = isRecord(all[organizationId]) ? all[organizationId] : {};
  // The whole object is written back, so the spreads keep other organizations and folders, while a
  // fingerprint linked again replaces its earlier entry.
  writeStoredJson(
    LOCAL_KEY,
    { ...all, [organizationId]: { ...own, [fingerprint]: { matterId, name, at: Date.now() } } },
    storage,
  );
}
