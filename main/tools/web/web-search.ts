/** The assistant's search of the public web: ten results, never to be cited as legal authority. */
import { z } from "zod";
import { expectedToolFailure } from "../../agent/failure-marks";
import { buildTool } from "../../agent/tool";
import type { ResearchDeps } from "../law/source-answers";
import type { Refusal } from "../records/saved";

/**
 * Applied after the whole answer has been parsed, so a malformed entry beyond the tenth still
 * makes the search fail.
 */
const SEARCH_RESULT_CAP = 10;

const PROMPT = `Search the public web. Only when the user has explicitly asked to look something up on the internet, or the information requested is plainly a public fact (a business's hours, an agency's mailing address); never on your own initiative for case strategy, parties or anything sensitive, and never with matter facts that the user did not name.
Results are public, unverified web content, never cited as legal authority (use the legal research and statute tools for authority). Attribute what you use as [web: <url>], prefer official sources among the results, and read a result's page with readWebPage.`;

const input = z.object({
  query: z.string().min(3).max(300).describe("Short search terms: only what the user named, never matter facts"),
});

/**
 * Missing parts are allowed at each level, and `web` and `results` may also be null. A title, url
 * or description may be absent, but a null or a number in its place fails the parse.
 */
const resultsShape = z.object({
  web: z
    .object({
      results: z.array(z.object({ title: z.string(), url: z.string(), description: z.string() }).partial()).nullish(),
    })
    .nullish(),
});

/** `off` says why no search can be run here; `isHeldBack` that these words may not leave the firm. */
export type ScreenWords = (words: string) => Promise<{ off?: string; isHeldBack?: boolean } | Refusal>;

const HELD_BACK =
  "Nothing was sent: these words hold a case number or other details that may not leave the firm, or name somebody close to the matter whom the user's message doesn't name. Search for the public subject alone. If the name matters, leave the search with suggestWebSearch: the attorney decides on the Search tab.";

export const createWebSearchTool = ({ search, screen }: Pick<ResearchDeps, "search"> & { screen: ScreenWords }) =>
  buildTool({
    name: "webSearch",
    userFacingName: () => "Web search",
    isReadOnly: true,
    isConcurrencySafe: true,
    untrustedOutput: true,
    prompt: () => PROMPT,
    inputSchema: () => input,
    async *call({ query }) {
      yield { type: "research", stage: "searching", connector: "web-search" };
      // Must come before the search: the words go out only when the screening has returned neither
      // an error, nor a reason for being off, nor a hold.
      const screening = await screen(query);
      if ("error" in screening) throw new Error(screening.error);
      // Search being off is an ordinary answer and no failure, so that the model passes the reason
      // on to the user.
      if (screening.off) {
        return {
          searched: false,
          reason: screening.off,
          note: "Tell the user, in one sentence, why nothing was searched.",
        };
      }
      // Marked as expected, unlike a screening that itself failed above: the rule did its work,
      // and the text tells the model how to go on.
      if (screening.isHeldBack) throw expectedToolFailure(HELD_BACK);
      const answer = await search("web-search", query);
      if ("error" in answer) throw new Error(answer.error);
      // The body is parsed only for a 200; an error page would otherwise be reported as an
      // unreadable response.
      if (answer.status !== 200) throw new Error(`Web search returned ${answer.status}. Try simpler terms.`);
      return {
        results: readResults(answer.body),
        note: "Public, unverified web content. Attribute anything you use as [web: <url>]; never cite as legal authority. readWebPage reads a page in detail.",
      };
    },
  });

function readResults(body: string) {
  try {
    const { web } = resultsShape.parse(JSON.parse(body));
    // No `web` or no results gives an empty list, not an error. Of twelve results the first ten
    // stay, in the order received, and an absent field becomes an empty string.
    return (web?.results ?? [])
      .slice(0, SEARCH_RESULT_CAP)
      .map(({ title = "", url = "", description: snippet = "" }) => ({ title, url, snippet }));
  } catch {
    // Broken JSON and an unexpected shape both end here, with one message that shows nothing of
    // the body.
    throw new Error("Web search returned an unreadable response — try again.");
  }
}
