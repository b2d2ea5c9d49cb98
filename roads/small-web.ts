/** A small web on this machine: pages for names that end in ".example", and a search engine that knows them all. */
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { inject } from "vitest";

/**
 * Searches look at `title` and `description`, not at `body`; without a `type` the page is served
 * as HTML.
 */
export type WebPage = { url: string; title: string; description?: string; body: string; type?: string };

declare module "vitest" {
  export interface ProvidedContext {
    smallWeb: string;
  }
}

/** Puts pages into the web, in the place of earlier ones with their address. */
export async function putPages(...pages: WebPage[]): Promise<void> {
  const response = await fetch(`${inject("smallWeb")}/pages`, { method: "PUT", body: JSON.stringify(pages) });
  if (!response.ok) throw new Error("The small web took no pages.");
}

/**
 * One server plays both parts, told apart by the host asked for: localhost takes new pages and
 * answers searches, another name gets the page stored for it, or a 404.
 */
export async function startSmallWeb(): Promise<{ url: string; stop: () => void }> {
  const pages = new Map<string, WebPage>();
  const server = createServer(async (request, response) => {
    const { host = "", pathname, searchParams } = new URL(request.url ?? "/", `http://${request.headers.host}`);
    if (host.startsWith("localhost")) {
      if (request.method === "PUT") {
        for (const page of (await readJson(request)) as WebPage[]) pages.set(placeOf(new URL(page.url)), page);
      }
      // A PUT ends here too; without `q` there are no words, and the results are empty.
      const results = search([...pages.values()], searchParams.get("q") ?? "");
      return response.setHeader("content-type", "application/json").end(JSON.stringify({ results }));
    }
    const page = pages.get(host + pathname);
    response.writeHead(page ? 200 : 404, { "content-type": page?.type ?? "text/html; charset=utf-8" });
    response.end(page?.body ?? "Not found");
  });
  await new Promise<void>((done) => server.listen(0, "localhost", done));
  const stop = () => {
    // `close` alone would wait for connections that are still busy.
    server.closeAllConnections();
    server.close();
  };
  return { url: `http://localhost:${(server.address() as AddressInfo).port}`, stop };
}

/**
 * The query is left out, so a request for `/a?x=1` finds the page stored for `/a`.
 */
const placeOf = ({ host, pathname }: URL) => host + pathname;

function search(pages: WebPage[], query: string) {
  // Takes words of four letters or more and gives up a final s: "which leases end" yields "which"
  // and "lease", while "news" yields nothing, as only three letters would remain. One of the words
  // anywhere in a page's title or description is enough.
  const words = query.toLowerCase().match(/\p{L}{4,}(?<!s)/gu) ?? [];
  const found = pages.filter(({ title, description = "" }) => {
    return words.some((word) => `${title} ${description}`.toLowerCase().includes(word));
  });
  return found.map(({ url, title, description }) => ({ url, title, content: description }));
}

async function readJson(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  // Decoded only once it is whole, because a character may be split between two chunks.
  return JSON.parse(Buffer.concat(chunks).toString("utf8"));
}
