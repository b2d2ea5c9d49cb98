/** The assistant's tool that fetches up to 100 documents to this computer, for programs and skills to work on. */
import { z } from "zod";
import { messageOf, type ReportCaught } from "../../../shared/reports";
import { buildTool } from "../../agent/tool";
import { ensureLocal, type Hydrate } from "../../workspace/fetch-when-absent";

const MAX_PATHS_PER_CALL = 100;
const PARALLEL = 3;
/** Large evidence files over slow connections need the time. */
const TIMEOUT_MS = 600_000;
/** Reasons that speak of the system, not of a wrong path. */
const OUR_FAULT = /hydration reported success but the file is absent|not signed in or matter not readable/;

const PROMPT = `Fetch documents of the matter to this computer before you process them with run or a skill: programs see only files that are here. The tools that read and show documents fetch what they need themselves, so use this for work in bulk, and for very large files, which nothing else fetches.`;

export const createMaterializeDocumentsTool = ({
  hydrate,
  reportCaught,
}: {
  hydrate: Hydrate;
  reportCaught: ReportCaught;
}) =>
  buildTool({
    name: "materializeDocuments",
    userFacingName: () => "Fetch Documents",
    isReadOnly: false,
    isConcurrencySafe: true,
    neverSkillGated: true,
    // The reasons name documents that resemble the asked ones, and strangers choose those names.
    untrustedOutput: { when: (result) => (result as Fetched).failed.length > 0 },
    timeout: TIMEOUT_MS,
    prompt: () => PROMPT,
    inputSchema: () =>
      z.object({
        paths: z
          .array(z.string())
          .min(1)
          .max(MAX_PATHS_PER_CALL)
          .describe(
            "Workspace-relative source paths to fetch locally, e.g. ['sources/Discovery/Ex 1.pdf', 'Client Files/Bylaws.pdf']",
          ),
      }),
    async *call({ paths }, { projectPath: root }) {
      yield { type: "read", stage: "fetching", count: paths.length };
      const result: Fetched = { fetched: [], alreadyLocal: [], failed: [] };
      let ownFaults = 0;
      // Looks first without hydrate, so that a file already here is listed as alreadyLocal. Only
      // when that fails does the second call get hydrate and the leave to fetch oversized files.
      const fetchOne = async (path: string) => {
        try {
          if ((await ensureLocal(root, path)).ok) return result.alreadyLocal.push(path);
          const local = await ensureLocal(root, path, hydrate, { allowOversize: true });
          if (local.ok) return result.fetched.push(path);
          result.failed.push({ path, reason: local.reason });
          // A reason that OUR_FAULT doesn't match, such as a mistyped path, stays in failed for
          // the model to read but isn't counted for the report.
          if (OUR_FAULT.test(local.reason)) ownFaults++;
        } catch (error) {
          // Nothing is rethrown: one rejection would end Promise.all below and lose the results of
          // the other paths. A thrown error counts as our fault whatever its message says.
          result.failed.push({ path, reason: messageOf(error) });
          ownFaults++;
        }
      };
      // One iterator that all workers share, so each entry is handed out once. An array here would
      // make every worker go through all the paths.
      const waiting = paths.filter(Boolean).values();
      const work = async () => {
        for (const path of waiting) await fetchOne(path);
      };
      // With seven paths, three start at once and the fourth goes to whichever worker is free
      // first. The lists therefore follow the order of completion, not that of the request.
      await Promise.all(Array.from({ length: PARALLEL }, work));
      // One report for the whole call, with counts and no paths in it.
      if (ownFaults > 0) {
        const counts = { failed: String(ownFaults), total: String(paths.length) };
        reportCaught("corpus-hydrate", "hydrate-failures", counts);
      }
      return result;
    },
  });

type Fetched = { fetched: string[]; alreadyLocal: string[]; failed: { path: string; reason: string }[] };
