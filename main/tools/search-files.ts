/** The assistant's full-text search of a matter's documents, scans included; it says what it could not look into. */
import { spawn } from "node:child_process";
import { StringDecoder } from "node:string_decoder";
import { z } from "zod";
import { errorCode, type ReportCaught } from "../../shared/reports";
import { ResultBudget, TOOL_RESULT_MAX_CHARS } from "../agent/result-budget";
import { buildTool } from "../agent/tool";
import type { MatterTexts } from "../workspace/mirror/missing-texts";
import {
  classifyRgError,
  dedupeMirrorHits,
  type FoundHit,
  hitFromRgMatch,
  listFilesIn,
  pathFromEventHead,
  rgSearchArgs,
  type SearchHit,
  SNIPPET_CHARS,
} from "./ripgrep";
import { nameSome, unreadNote, unsearchableNote } from "./unseen-texts";

const DEFAULT_MAX = 100;
const SEARCH_MAX_RESULTS = 500;
/**
 * Ripgrep's JSON output has one event to a line, and a match event carries the whole text of its
 * line. An unfinished event that grows beyond this is given up instead of being held in memory.
 */
const MAX_PENDING_CHARS = 16 * 1024 * 1024;
/**
 * How much of a given-up event is kept to read its path from. In a match event the path stands
 * before the line's text, so the start is enough to look in.
 */
const EVENT_HEAD_CHARS = 4096;

const PROMPT = `Full-text search across the matter's documents: the extracted text of every document, scans included, plus any plain-text files. Results are lines, keyed to the real document path. Lines end where the page's lines end, so look for a rare word or two rather than a whole phrase. Follow a hit with readDocument on that path, whose text carries [p.N] page markers, and cite it as [path p.N: "quote"]. One call returns at most ${SEARCH_MAX_RESULTS} matches and ${TOOL_RESULT_MAX_CHARS} characters; a very long line shows ${SNIPPET_CHARS} characters around the match. When the note says the result was cut, narrow the query or the glob.`;

export const createSearchTool = ({
  rgPath = "rg",
  texts,
  reportCaught,
}: {
  rgPath?: string;
  texts?: MatterTexts;
  reportCaught: ReportCaught;
}) =>
  buildTool({
    name: "search",
    userFacingName: () => "Search",
    isReadOnly: true,
    isConcurrencySafe: true,
    untrustedOutput: true,
    // The texts that are still missing may take most of it.
    timeout: 120_000,
    prompt: () => PROMPT,
    inputSchema: () =>
      z.object({
        query: z.string().describe("What to find: a ripgrep regular expression by default"),
        glob: z
          .string()
          .optional()
          .describe('Only these files: "*.txt", "sources/**", or "Client Files/**" for the client\'s shared library'),
        maxResults: z
          .number()
          .int()
          .min(1)
          .optional()
          .describe(`Most matches to return (default ${DEFAULT_MAX}, at most ${SEARCH_MAX_RESULTS})`),
        ignoreCase: z.boolean().optional().describe("Ignore letter case"),
      }),
    async *call({ query, glob, maxResults: asked = DEFAULT_MAX, ignoreCase }, { projectPath: root, abortSignal }) {
      // Both numbers are needed later: with 800 asked for, cap is 500 and bounds the search, while
      // asked still tells searchNote that the wish was cut down.
      const cap = Math.min(asked, SEARCH_MAX_RESULTS);
      yield { type: "search", stage: "searching", query };
      // Awaited before ripgrep starts, so that texts which arrive in the meantime can still be
      // found. Without texts, the note is made from the files that the same glob selects.
      const unseen = await (texts
        ? textsNotSeen(texts, abortSignal, reportCaught)
        : unsearchableNote(root, await listFilesIn(rgPath, root, glob)));
      const args = rgSearchArgs({ query, glob, ignoreCase }, cap);
      const found = await runRipgrep({ rgPath, args, root, cap, abortSignal, reportCaught });
      const matches = dedupeMirrorHits(found.hits);
      // Spreading found hands over stop and unshowable. A ripgrep that could not run has searched
      // nothing, so advice on limits and long lines is left out then.
      const cutNote = found.isUnavailable ? "" : searchNote({ ...found, matches, cap, asked });
      const note = [unseen, cutNote].filter(Boolean).join(" ");
      yield { type: "search", stage: "done", count: matches.length };
      return {
        query,
        matches,
        truncated: found.stop !== undefined,
        ...(note && { note }),
        ...(found.error && { error: found.error }),
      };
    },
  });

/** What to say of the documents that this search can't have looked into. */
async function textsNotSeen(texts: MatterTexts, stop: AbortSignal, reportCaught: ReportCaught) {
  // A failure here doesn't end the search. It turns into a sentence for the note, since hits found
  // without this knowledge are still of use, but an empty result proves nothing.
  try {
    const missing = await texts.complete(stop);
    const late =
      missing.length > 0 &&
      `NOT SEARCHED: the text of ${missing.length} document(s) has not reached this computer yet: ${nameSome(missing)}. Search again before you say that something is not in the matter, and if they are still missing then, tell the user that they were not searched.`;
    return [late, unreadNote(await texts.unread())].filter(Boolean).join(" ");
  } catch (error) {
    reportCaught("tool-search", errorCode(error, "texts-unknown"));
    return "It could not be confirmed that the texts of all documents are on this computer, for the firm's records can't be reached: some may not have been searched. Tell the user so before you say that something is not in the matter.";
  }
}

type Found = {
  hits: FoundHit[];
  stop?: "max" | "budget";
  /** The documents of matches on lines too long to hold, where known. */
  unshowable: (string | undefined)[];
  error?: string;
  isUnavailable?: true;
};

function runRipgrep({
  rgPath,
  args,
  root,
  cap,
  abortSignal,
  reportCaught,
}: {
  rgPath: string;
  args: string[];
  root: string;
  cap: number;
  abortSignal: AbortSignal;
  reportCaught: ReportCaught;
}): Promise<Found> {
  return new Promise((done) => {
    // Filled while output arrives and handed over whatever happens, so an abort or an error
    // returns the hits found until then beside its message.
    const found: Found = { hits: [], unshowable: [] };
    const budget = new ResultBudget();
    // A chunk of bytes can end in the middle of a character. The decoder holds back the incomplete
    // bytes until the next chunk brings the rest.
    const decoder = new StringDecoder("utf8");
    let pending = "";
    let isDroppingLine = false;
    let stderr = "";

    const rg = spawn(rgPath, args, { cwd: root, stdio: ["ignore", "pipe", "pipe"] });
    const kill = () => rg.kill("SIGKILL");
    // A signal that was aborted earlier doesn't fire its event again, so the listener below would
    // miss it.
    if (abortSignal.aborted) kill();
    abortSignal.addEventListener("abort", kill);

    const stop = (reason: "max" | "budget") => {
      // The first reason stays. Killing the process doesn't recall output that is already in the
      // pipe, which is why takeLine ignores lines once this is set.
      found.stop ??= reason;
      kill();
    };
    const takeLine = (line: string) => {
      if (line === "" || found.stop) return;
      const match = readMatch(line, reportCaught);
      if (!match) return;
      // Checked before the hit is added, so reaching the cap is not yet a stop: with a cap of 100,
      // it takes a further match after the hundredth to report "max".
      if (found.hits.length >= cap) return stop("max");
      const hit = hitFromRgMatch(match);
      if (!hit) return;
      // The budget is charged for the hit without fromMirror. The hit that is stored keeps it, for
      // dedupeMirrorHits.
      const { fromMirror: _, ...shown } = hit;
      if (!budget.take(JSON.stringify(shown).length + 1)) return stop("budget");
      found.hits.push(hit);
    };
    // Joins events that chunks have cut apart. After '{"a":1}\n{"b"' the first event is taken and
    // '{"b"' waits in pending; ':2}\n' then completes it.
    const takeText = (text: string) => {
      const lines = text.split("\n");
      lines[0] = pending + lines[0];
      pending = lines.pop() ?? "";
      // The first line break after a given-up event ends it. What stands before that break is only
      // its tail, no JSON, and must not reach takeLine.
      if (isDroppingLine && lines.length > 0) {
        lines.shift();
        isDroppingLine = false;
      }
      lines.forEach(takeLine);
      if (isDroppingLine) pending = "";
      else if (pending.length > MAX_PENDING_CHARS) {
        // One entry for each event given up, even when its path can't be read, so that the count
        // in the note stays right.
        found.unshowable.push(pathFromEventHead(pending.slice(0, EVENT_HEAD_CHARS), reportCaught));
        pending = "";
        isDroppingLine = true;
      }
    };

    rg.stdout.on("data", (bytes: Buffer) => takeText(decoder.write(bytes)));
    rg.stderr.on("data", (bytes: Buffer) => {
      stderr += bytes;
    });
    rg.on("error", (error) => {
      abortSignal.removeEventListener("abort", kill);
      reportCaught("tool-search", errorCode(error, "spawn-error"));
      done({ ...found, error: `ripgrep unavailable: ${error.message}`, isUnavailable: true });
    });
    rg.on("close", (code) => {
      abortSignal.removeEventListener("abort", kill);
      // The last event may come without a line break. After a stop, or inside a given-up event,
      // the remainder is not wanted.
      if (!found.stop && !isDroppingLine) takeLine(pending);
      if (abortSignal.aborted) found.error = "search canceled (timed out or stopped) — partial results only";
      else if (!found.stop && code !== null && code > 1 && stderr) {
        // Ripgrep exits with 1 when nothing matched, which is no error. After a kill the code is
        // null, so a stop of our own doesn't come here either.
        found.error = `ripgrep error: ${stderr.trim()}`;
        reportCaught("tool-search", `rg-${classifyRgError(stderr)}`, { code: String(code) });
      }
      done(found);
    });
  });
}

function readMatch(line: string, reportCaught: ReportCaught): object | undefined {
  try {
    const event = JSON.parse(line);
    // Ripgrep also reports the beginning and end of each file and a summary; those events are
    // passed over.
    return event.type === "match" ? event.data : undefined;
  } catch (error) {
    reportCaught("tool-search", `rg-json:${(error as Error).name}`);
    return undefined;
  }
}

const NARROW = "narrow the query, or restrict it with glob (a folder such as 'sources/**', or one file named above)";

function searchNote({
  stop,
  matches,
  unshowable,
  cap,
  asked,
}: Pick<Found, "stop" | "unshowable"> & { matches: SearchHit[]; cap: number; asked: number }): string {
  // At the upper limit, advice to raise maxResults would lead nowhere, so the sentence just ends.
  const raise = cap < SEARCH_MAX_RESULTS ? `, or raise maxResults (up to ${SEARCH_MAX_RESULTS}).` : ".";
  // Names each document once, while the count covers all entries: two long lines in a.txt and one
  // of unknown place give "3 match(es)" and "(in a.txt)".
  const known = [...new Set(unshowable.filter((path) => path !== undefined))];
  const places = known.length > 0 ? ` (in ${known.join(", ")})` : "";
  return [
    stop === "max" && `Stopped at ${cap} matches — more may exist. To see the rest, ${NARROW}${raise}`,
    stop === "budget" &&
      `Cut at the ${TOOL_RESULT_MAX_CHARS}-character result limit after ${matches.length} matches — more may exist. To see the rest, ${NARROW}.`,
    asked > SEARCH_MAX_RESULTS && `maxResults is capped at ${SEARCH_MAX_RESULTS}.`,
    matches.some((hit) => hit.column !== undefined) &&
      `Lines longer than ${SNIPPET_CHARS} characters show a window around the match ("…" marks a cut); read more of one with readFile using offset: <line> and startChar: <column - 1>.`,
    unshowable.length > 0 &&
      `${unshowable.length} match(es) sit on lines too long to show${places}; read them with readFile (offset/limit, startChar) or readDocument.`,
  ]
    .filter(Boolean)
    .join(" ");
}
