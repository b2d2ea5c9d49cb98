/** The assistant's tool that proposes a web search for a matter; the attorney starts it and files what is useful. */
import { z } from "zod";
import type { ReportCaught } from "../../../shared/reports";
import { buildTool } from "../../agent/tool";
import type { Refusal } from "./saved";

const PROMPT = `Propose a search of the public web whose pages become documents of the matter. You can't file any yourself: the attorney starts it on the matter's Search tab, looks at each page and files the useful ones under Files → Web, where you can read and cite them like any file.
Use it when public information would help: reports of an incident, a company's public record, city or county records, federal dockets. Write the request as the attorney would type it, in plain words that say what to find and where, e.g. "City of Austin fire department reports on the March 2026 warehouse fire on Rutland Drive". Name only the public subject: never the client, a case number or a fact from a privileged document.
One call for each search. Then tell the attorney that the suggestion waits on the Search tab.`;

/**
 * Stands outside the factory because the type of `suggest` is derived from it. That type is the
 * output, after defaults: `{ ask: "fire reports" }` reaches the host with `sources: ["web"]`, so
 * the host never has to handle a missing list. The limit of three counts entries and not different
 * ones, so a source may occur twice.
 */
const input = z.object({
  ask: z.string().min(3).max(500),
  sources: z
    .array(z.enum(["web", "records", "dockets"]))
    .min(1)
    .max(3)
    .default(["web"])
    .describe(
      '"web" (the default), "records" (open data of a city or county; name the place), "dockets" (federal courts)',
    ),
});

/**
 * The host has three answers, told apart by their key: `ok`, `off` or `error`.
 */
export type WebSearchSuggestionDeps = {
  /** `off` says why no search can be run here. */
  suggest(request: z.output<typeof input>): Promise<{ ok: true } | { off: string } | Refusal>;
};

export const createSuggestWebSearchTool = ({
  suggest,
  reportCaught,
}: WebSearchSuggestionDeps & { reportCaught: ReportCaught }) =>
  buildTool({
    name: "suggestWebSearch",
    userFacingName: () => "Suggesting a web search",
    isReadOnly: false,
    isConcurrencySafe: true,
    neverSkillGated: true,
    timeout: 20_000,
    prompt: () => PROMPT,
    inputSchema: () => input,
    async *call(request) {
      yield { type: "web_search_suggestion", stage: "saving" };
      const answer = await suggest(request);
      // Having no search here is an ordinary result and not a failure: nothing is reported or
      // thrown, and the model gets the reason with a note on what to tell the attorney.
      if ("off" in answer) {
        return {
          suggested: false,
          reason: answer.off,
          note: "No suggestion was saved. Tell the attorney, in one sentence, why a web search is not available here.",
        };
      }
      // Done by hand rather than with `requireSaved`, which would report under its own fixed
      // "memory-persist" mark. The report holds the tool's name but not the host's sentence; that
      // goes to the model through the error.
      if ("error" in answer) {
        reportCaught("web-search-suggest", "host-suggest-failed", { tool: "suggestWebSearch" });
        throw new Error(answer.error);
      }
      return { suggested: true, where: "the matter's Search tab" };
    },
  });
