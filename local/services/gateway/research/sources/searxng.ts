/** Web search through a SearXNG instance. */
import { createService, Outage, readRecord } from "./service";

type Found = { title?: string; url?: string; content?: string; publishedDate?: string | null };

const MAX_RESULTS = 20;

export function createWebSearch(address: string) {
  const ask = createService("The web search");
  const base = address.replace(/\/+$/, "");
  return async (query: string) => {
    const { status, body } = await ask(`${base}/search?${new URLSearchParams({ q: query, format: "json" })}`).catch(
      (error) => {
        const isForm = error instanceof Outage && error.message.includes("(403)");
        throw isForm ? new Outage("The web search has its JSON form turned off. Turn it on in its settings.") : error;
      },
    );
    if (status !== 200) throw new Outage(`The web search answered ${status}.`);
    const { results = [] } = readRecord<{ results?: Found[] }>("The web search", body);
    return {
      web: {
        results: results.slice(0, MAX_RESULTS).map(({ title = "", url = "", content = "", publishedDate }) => ({
          title,
          url,
          description: content,
          ...(publishedDate && { page_age: publishedDate }),
        })),
      },
    };
  };
}
