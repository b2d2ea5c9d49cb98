/**
 * The assistant's tool that finds an opinion by the names of its parties, in the court cited or else in all courts
 * of its state.
 */
import { z } from "zod";
import { captionMatches } from "../../../shared/legal/citations/compare-case-names";
import { courtForResolver, stateOfCourt } from "../../../shared/legal/citations/court-and-year";
import type { CaseByNameRow } from "../../../shared/legal/verifier/cases/case-resolver-answer";
import type { CitationTransport } from "../../../shared/legal/verifier/transport";
import { buildTool } from "../../agent/tool";

const TIMEOUT_MS = 50_000;

const PROMPT = `Find an opinion by its caption. Use this, not legalResearch, whenever you know the parties ("Zezi v. Rudazer", "Vurizurari v. Fed. Ins. Co."): the index names cases in full, and recent opinions have no reporter citation yet.
Give the court as the citation writes it, or a two-letter state to search all its courts, and the year when you know it. Every match carries a clusterId: read it with readOpinion first. No match is an answer: the case could not be found by name.`;

const input = z.object({
  name: z.string().min(3).max(200).describe('The caption ("Zezi v. Rudazer", "In re Estate of Smith")'),
  court: z
    .string()
    .min(2)
    .max(40)
    .describe(
      'The court as cited ("Fla. 4th DCA", "11th Cir."), or a two-letter state code ("fl") for all of that state\'s courts',
    ),
  year: z.number().int().min(1600).max(2100).optional(),
});

/**
 * The transport may lack `resolveCaseByName`; the type makes a caller have it before this tool can
 * be built.
 */
export const createFindCaseTool = ({ resolveCaseByName }: Required<Pick<CitationTransport, "resolveCaseByName">>) =>
  buildTool({
    name: "findCase",
    userFacingName: () => "Find case",
    isReadOnly: true,
    isConcurrencySafe: true,
    untrustedOutput: true,
    timeout: TIMEOUT_MS,
    prompt: () => PROMPT,
    inputSchema: () => input,
    async *call({ name, court, year }) {
      yield { type: "research", stage: "searching", connector: "case-by-name" };
      const state = stateOfCourt(court);
      // A bare state code can't be widened, since the first question already covers all courts of
      // that state.
      const canWiden = state !== undefined && state !== court.trim().toLowerCase();
      const isNamed = ({ caseName }: CaseByNameRow) => captionMatches(name, caseName);
      // `year` is left out altogether when it isn't given, rather than sent as undefined.
      const ask = (where: string) => resolveCaseByName({ name, court: where, ...(year && { year }) });

      const answer = await ask(courtForResolver(court));
      // The resolver may not know a court whose state it knows.
      if ("error" in answer && !(canWiden && answer.code === "unsupported_key")) throw new Error(answer.error);
      // An error gets this far only as "unsupported_key" with a state to fall back on. It counts
      // as no rows, which sends the call on to the wider question.
      let rows = "error" in answer ? [] : answer;
      let searched = court;
      // Rows under other names don't stop the widening: only a caption that matches does. An empty
      // list widens too.
      if (canWiden && !rows.some(isNamed)) {
        const wider = await ask(state);
        // There is no second fallback: an error here fails the call, even if the cited court
        // returned rows under other names.
        if ("error" in wider) throw new Error(wider.error);
        // When the whole state yields nothing, the rows of the cited court stay, and `searched`
        // still names that court alone. Otherwise the wider rows replace them, and `searched`
        // reads, for example, "Fla. 4th DCA → all FL courts".
        if (wider.length > 0) {
          rows = wider;
          searched = `${court} → all ${state.toUpperCase()} courts`;
        }
      }
      // Rows that don't match the caption are returned as well, marked by `nameMatches`, so the
      // model can tell a partial hit from the case asked for.
      return {
        searched,
        matches: rows.map((row) => ({ ...row, nameMatches: isNamed(row) })),
        note:
          rows.length === 0
            ? "No case by that name in this court. Say it could not be found by name — never supply a citation from memory."
            : "Read a match with readOpinion(clusterId) before relying on it. nameMatches:false rows share only part of the caption — confirm the parties before using one.",
      };
    },
  });
