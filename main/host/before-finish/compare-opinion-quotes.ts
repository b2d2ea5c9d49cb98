/** Holds the words that a paper quotes from court opinions against the opinions themselves. */
import { leavesOutCitations, standsInOpinion, withoutPageMarks } from "../../../shared/legal/opinion-quotes";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import { readDraftAside } from "../../legal/citation-check/read-aside";
import type { OpinionDeps } from "../../tools/law/source-answers";

export type OpinionQuotes = {
  /** Words that the opinion of a case lacks. */
  invented: { caseName: string; quote: string }[];
  /** Cases of whose quotations some were not found or not compared, mostly because the opinion can't be read here. */
  unread: string[];
};

/** `verdicts` are those of the same text. */
export async function compareOpinionQuotes(
  text: string,
  verdicts: readonly CitationVerdict[],
  readOpinion: OpinionDeps["readOpinion"],
): Promise<OpinionQuotes> {
  const cases = new Map(verdicts.flatMap((each) => (isFoundCase(each) ? [[each.raw, each]] : [])));
  const { citations } = await readDraftAside(text, {});
  const maybeOfLaw = citations.flatMap(({ citation, claims }) => (citation.kind === "case" ? [] : claims.unclear));
  const quoted = await Promise.all(
    citations.flatMap(({ citation: { raw }, claims }) => {
      const cited = cases.get(raw);
      const unclear = claims.unclear.filter((quote) => !maybeOfLaw.includes(quote));
      if (!cited || (claims.spans.length + unclear.length === 0 && !claims.unlocated)) return [];
      const { clusterId, caseName = raw } = cited;
      const which = clusterId === undefined ? { citation: raw } : { clusterId };
      return readOpinion({ ...which, reader: true }).then((opinion) => ({
        ...claims,
        unclear,
        caseName,
        words: opinion.text ? withoutPageMarks(opinion.text) : undefined,
      }));
    }),
  );
  const holds = (words: string | undefined, quote: string) =>
    words !== undefined && standsInOpinion(words, quote, leavesOutCitations(text, quote));
  /** A sentence that names several cases may quote any of them. */
  const isInOne = (quote: string) =>
    quoted.some(({ unclear, words }) => unclear.includes(quote) && holds(words, quote));
  return {
    invented: quoted.flatMap(({ spans, words, caseName }) =>
      spans.filter((quote) => words !== undefined && !holds(words, quote)).map((quote) => ({ caseName, quote })),
    ),
    unread: quoted
      // A quotation too long or never closed was held against nothing.
      .filter(
        ({ spans, unclear, unlocated, words }) =>
          unlocated || (words === undefined && spans.length > 0) || !unclear.every(isInOne),
      )
      .map(({ caseName }) => caseName),
  };
}

const isFoundCase = ({ kind, verdict }: CitationVerdict) => kind === "case" && verdict === "verified";
