/** Public sources behind the gateway: research connectors, the web search, and web pages kept in quarantine. */
import { createHash } from "node:crypto";
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { api } from "../../../backend/_generated/api";
import { gatewayFailureText } from "../../../shared/legal/sources/failures";
import type { ReportError } from "../../../shared/reports";
import type { GatewayPost } from "../../legal/sources/gateway-post";
import type { Search } from "../../tools/law/source-answers";
import type { Refusal } from "../../tools/records/saved";
import { pagesFound } from "../../tools/web/known-addresses";
import type { FetchedPage } from "../../tools/web/read-web-page";
import type { ScreenWords } from "../../tools/web/web-search";
import { removeFolderInRoot } from "../../workspace/safe-paths";
import type { SessionFacts } from "../session-facts";
import { type CallBackend, NOT_SIGNED_IN } from "./as-user";

/** Web pages lay in the workspaces once. */
const LEGACY_WEB_DIR = ".tolvo/web";

export type Gateway = {
  post: GatewayPost;
  getToken: () => string | undefined;
  reportError: ReportError;
};

export function createSearch(
  { post, getToken, reportError }: Gateway,
  { area, label, unreachable }: { area: string; label: string; unreachable: string },
  /** Takes note of the web pages that were found. */
  noteWebAddresses: (text: string) => void,
): Search {
  return async (connector, query) => {
    const token = getToken();
    if (!token) return NOT_SIGNED_IN;
    try {
      const { ok, status, body } = await post(`/research/${connector}`, token, { query });
      // That there is no such document is an answer of this source, not a failure.
      const isMiss = connector === "federalregister-document" && status === 404;
      if (!ok && !isMiss) return { error: gatewayFailureText(label, status, body) };
      noteWebAddresses(pagesFound(body, query).join(" "));
      return { status, body };
    } catch (error) {
      reportError(area, error);
      return { error: unreachable };
    }
  };
}

/**
 * The directory of businesses belongs to an outside company, other than the sources of law, which are asked by case number.
 */
export const screenLookups =
  (search: Search, screen: ScreenWords): Search =>
  async (connector, query) => {
    const screening = connector === "business-lookup" ? await screen(query) : {};
    if ("error" in screening) return screening;
    return screening.isHeldBack ? { error: LOOKUP_HELD_BACK } : search(connector, query);
  };

const LOOKUP_HELD_BACK =
  "Nothing was sent: these words hold a case number or other details that may not leave the firm. Send only the name and the place.";

/** Whether the firm lets these words out: its switches, and who may be named to a search engine. */
export const createWebScreen =
  (
    { matterId, organizationId, userWords }: Pick<SessionFacts, "matterId" | "organizationId" | "userWords">,
    call: CallBackend,
    reportError: ReportError,
    purpose: { isLookup?: true } = {},
  ): ScreenWords =>
  async (words) => {
    const place = matterId ? { matterId } : { organizationId };
    try {
      return await call((client) =>
        client.query(api.investigations.screenAssistant, { ...place, ...purpose, words, said: userWords() }),
      );
    } catch (error) {
      reportError("agent-web-search-screen", error);
      return { error: "Whether these words may be sent could not be confirmed, so nothing was. Try again." };
    }
  };

/** Fetches a page's text into a folder outside every workspace, where only the quarantined reader looks. */
export const createFetchPage =
  ({ post, getToken, reportError }: Gateway, folder: string) =>
  async (url: string): Promise<FetchedPage | Refusal> => {
    const token = getToken();
    if (!token) return NOT_SIGNED_IN;
    try {
      const { ok, status, body } = await post("/research/web-fetch", token, { url });
      if (!ok) return { error: gatewayFailureText("Fetch", status, body) };
      const { text = "", url: finalUrl = url } = JSON.parse(body) as { text?: string; url?: string };
      if (text.trim() === "") return { error: "The page had no readable text." };
      const relPath = quarantineName(finalUrl);
      await mkdir(folder, { recursive: true });
      await writeFile(join(folder, relPath), `Source: ${finalUrl}\nFetched: ${new Date().toISOString()}\n\n${text}`);
      return { root: folder, relPath, finalUrl, chars: text.length };
    } catch (error) {
      reportError("agent-web-fetch", error);
      return { error: "The page could not be fetched." };
    }
  };

function quarantineName(url: string): string {
  const host = new URL(url).hostname.replace(/[^A-Za-z0-9.-]/g, "_");
  return `${host}-${createHash("sha256").update(url).digest("hex").slice(0, 10)}.txt`;
}

export async function removeLegacyWebPages(root: string, reportError: ReportError): Promise<void> {
  await removeFolderInRoot(root, LEGACY_WEB_DIR).catch((error) => reportError("web-quarantine-legacy-purge", error));
}

/** The session's own folder among the quarantined pages. */
export function quarantineFolder(routingKey: string): string {
  return routingKey.replace(/[^\w-]/g, "_") || "session";
}
