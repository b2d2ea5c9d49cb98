/** How the card words what is known about a client. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/counted";
import { formatDate } from "../../kit/format";
import type { Client } from "../page/client-facts";

export const ENTITY_FORMS = [
  "corporation",
  "nonprofit corporation",
  "professional corporation",
  "limited liability company",
  "professional limited liability company",
  "limited partnership",
  "limited liability partnership",
  "general partnership",
  "sole proprietorship",
  "trust",
  "estate",
  "government entity",
  "association",
] as const;

/** What is stored stays a choice, also when the list does not know it. */
export const withStored = (options: readonly string[], stored: string | undefined): readonly string[] =>
  stored && !options.includes(stored) ? [stored, ...options] : options;

/** The client as papers name it: "Hartwell Bakehouse LLC, an Ohio limited liability company". */
export function writtenAs(
  client: Pick<Client, "name" | "legalName" | "legalForm" | "stateOfOrganization">,
): string | undefined {
  const { name, legalName, legalForm, stateOfOrganization: state } = client;
  if (!legalForm || !state) return undefined;
  // Utah and the U.S. Virgin Islands begin with the sound of "you".
  const article = /^[aeiou]/i.test(state) && !/^(?:Utah|U\.S\.)/i.test(state) ? "an" : "a";
  return `${legalName || name}, ${article} ${state} ${legalForm}`;
}

type SiteState = NonNullable<FunctionReturnType<typeof backend.companySites.forCompany>>["sites"][number];

export const hostOf = (url: string): string => url.replace(/^https?:\/\//, "").replace(/\/$/, "");

/** How far a web site of the client has been read. */
export function siteLine(
  { url, keepUpdated }: Client["websites"][number],
  sites: readonly Pick<
    SiteState,
    "url" | "state" | "runDone" | "runTotal" | "pageCount" | "skippedPages" | "lastCheckedAt" | "lastErrorAt"
  >[],
): string {
  const site = sites.find((each) => hostOf(each.url).toLowerCase() === hostOf(url).toLowerCase());
  if (!site || site.state === "queued") return "Waiting to be read";
  if (site.state === "reading") {
    return site.runTotal > 0 ? `Being read: ${site.runDone} of ${site.runTotal} pages` : "Being read";
  }
  if (site.pageCount === 0) {
    return site.lastErrorAt ? `Could not be read on ${day(site.lastErrorAt)}` : "Could not be read";
  }
  return [
    `${counted(site.pageCount, "page")} read`,
    site.lastCheckedAt && `last on ${day(site.lastCheckedAt)}`,
    keepUpdated === false ? "not kept updated" : "kept updated",
    site.skippedPages > 0 && `${site.skippedPages} left out (text aimed at an AI)`,
  ]
    .filter(Boolean)
    .join(", ");
}

const day = (time: number) => formatDate(time, { year: true });
