/** The assistant's tool that searches US case law and the Federal Register. */
import { z } from "zod";
import { parseCitations } from "../../../shared/legal/citations/parse-citations";
import { knownAtOtherPage } from "../../../shared/legal/verifier/cases/reporter-pages";
import type { CaseLookupRow } from "../../../shared/legal/verifier/transport";
import { buildTool } from "../../agent/tool";
import { type ResearchDeps, reserializeJsonCapped } from "./source-answers";

/**
 * In characters of the compact JSON. A longer answer is cut in mid-text and marked as truncated,
 * so `resultsJson` is something to read and not sure to parse.
 */
const RESULT_CAP = 20_000;
/** Above the gateway's own worst case: it gives a slow source 20 seconds, and asks once more. */
const TIMEOUT_MS = 50_000;

const PROMPT = `Search public legal sources. Two connectors:
- "courtlistener": US case law. Query it like a search box (a doctrine, facts). For a case you can name use findCase instead: this searches the text of opinions, and the index spells captions out in full.
- "federalregister": federal rules and notices. Results are titles and abstracts; pass a result's document_number and publication_date to readFederalRegister to read it.
Results are verified sources: cite what you use as [verified: courtlistener] or [verified: federalregister]. When nothing on point comes back, say so and write [AUTHORITY NEEDED: …]; never supplement from memory. Send only short search terms, never text of a document or a draft: the server rejects it.`;

const input = z.object({
  connector: z.enum(["courtlistener", "federalregister"]),
  query: z.string().min(3).max(300).describe("Short search terms"),
});

export const createLegalResearchTool = ({ search, lookupCaseCitations }: ResearchDeps) =>
  buildTool({
    name: "legalResearch",
    userFacingName: () => "Legal research",
    isReadOnly: true,
    isConcurrencySafe: true,
    untrustedOutput: true,
    timeout: TIMEOUT_MS,
    prompt: () => PROMPT,
    inputSchema: () => input,
    async *call({ connector, query }) {
      yield { type: "research", stage: "searching", connector };
      // Undefined for the Federal Register, and also when the transport offers no citation lookup;
      // then only the free-text search runs.
      const lookUp = connector === "courtlistener" ? lookupCaseCitations : undefined;
      // Both run at once, so the lookup adds no wait of its own unless it is the slower one. An
      // error that the lookup returns turns into an empty list, but a rejected promise from either
      // side fails the whole call.
      const [answer, citationLookup] = await Promise.all([
        search(connector, query),
        lookUp ? lookUpCitations(query, lookUp) : [],
      ]);
      // Goes into the failed and the successful answer alike. `citationLookup` is missing, not
      // empty, when there was nothing to look up or no rows came back.
      const known = { connector, ...(citationLookup.length > 0 && { citationLookup }) };

      const failure =
        "error" in answer
          ? answer.error
          : answer.status === 200
            ? undefined
            : `Research source returned ${answer.status}. Try a simpler query.`;
      // The repeated `"error" in answer` lets the compiler know that `answer.body` exists below,
      // and it also catches an error with an empty sentence.
      if ("error" in answer || failure) {
        // A failed search fails the call only when the lookup has nothing to show; otherwise its
        // rows are returned with the failure named in the note.
        if (citationLookup.length === 0) throw new Error(failure);
        return {
          ...known,
          note: `Free-text search failed (${failure}); the reporter-cite lookup above still answered.`,
        };
      }
      // The body is parsed and written again, so that whitespace doesn't use up the cap. A body
      // that isn't JSON throws with the sentence given here.
      return {
        ...known,
        resultsJson: reserializeJsonCapped(
          answer.body,
          RESULT_CAP,
          `${connector} returned an unreadable (non-JSON) response — try again or rephrase.`,
        ),
        note: `Cite anything you use from this as [verified: ${connector}]. If nothing here supports the proposition, use [AUTHORITY NEEDED: …] — no silent supplement.`,
      };
    },
  });

/** A reporter citation typed as a search is looked up as what it is. */
async function lookUpCitations(query: string, lookUp: NonNullable<ResearchDeps["lookupCaseCitations"]>) {
  // Statutes and incomplete case citations are passed over; the rest go to the lookup as they were
  // typed.
  const citations = parseCitations(query)
    .filter(({ kind, incomplete }) => kind === "case" && !incomplete)
    .map(({ raw }) => raw);
  // A query of plain words, the usual case, costs no request.
  const rows = citations.length > 0 ? await lookUp(citations) : [];
  // Dropped silently, because the free-text search answers on its own.
  if ("error" in rows) return [];
  return rows.map((row) => ({
    citation: row.citation,
    status: row.status,
    ...(row.caseName && { caseName: row.caseName }),
    meaning: citeMeaning(row),
  }));
}

/**
 * Turns a row's status into advice for the model. The status belongs to one citation, so a single
 * lookup can bring back rows with different ones.
 */
function citeMeaning({ citation, status, reason, source, candidates }: CaseLookupRow): string {
  // Looks at the first candidate only, and the result is used just for status 200, where the cite
  // may point into the middle of a case.
  const begins = knownAtOtherPage(citation, candidates[0]?.citations);
  switch (status) {
    case 200:
      if (begins) return `lies on a page of this case, which begins at ${begins} — cite it there`;
      return "found in the case-law index — read it with readOpinion before relying on it";
    case 300:
      return "several opinions share this cite — confirm which one by name";
    case 404:
      // A miss counts as genuine only if stattera answered and gave no reason. With the reason
      // "reporter_not_indexed" the same 404 says nothing about whether the case exists, and from
      // another source it stays undecided.
      if (!reason && source === "stattera") {
        return "not found — stattera indexes this reporter for that period, so this is a genuine miss: check the cite for a typo; if it still fails, treat it as likely mis-cited";
      }
      return reason === "reporter_not_indexed"
        ? "not indexed by reporter citation for this court/year (measured by stattera) — NOT evidence the case is fabricated; run verifyCitations on the full cite with its caption and court, which finds it by name"
        : "not found by reporter citation — the lookup could not say whether this reporter is indexed for that year; run verifyCitations on the full cite with its caption, court and year, which decides it";
    // Any other status means that the check didn't happen, which must not read like a miss.
    default:
      return "the lookup could not answer — say it could not be checked";
  }
}
