/** Holds the words that a paper quotes from court opinions against the opinions themselves. */
import { leavesOutCitations, standsInOpinion, withoutPageMarks } from "../../../shared/legal/opinion-quotes";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import { readDraftAside } from "../../legal/citation-check/read-aside";
import type { OpinionDeps } from "../../tools/law/source-answers";

export type OpinionQuotes = {
  /** Words that the opinion of a case lacks. */
  invented: { caseName: string; quote: string }[];
  /** Cases of whose quotations some were not compared, mostly because the opinion can't be read here. */
  unread: string[];
};

/** `verdicts` are those of the same text. */
export async function compareOpinionQuotes(
  text: string,
  verdicts: readonly CitationVerdict[],
  readOpinion: OpinionDeps["readOpinion"],
): Promise<OpinionQuotes> {
  const cases = new Map(verdicts.flatMap((each) => (isFoundCase(each) ? [[each.raw, each]] : [])));
  const { citations } = await readDraftAside(text, { onlyKinds: new Set(["case"]) });
  const found = await Promise.all(
    citations.map(async ({ citation: { raw }, claims: { spans, unlocated } }): Promise<OpinionQuotes> => {
      const cited = cases.get(raw);
      if (!cited || (spans.length === 0 && !unlocated)) return { invented: [], unread: [] };
      const { clusterId, caseName = raw } = cited;
      const which = clusterId === undefined ? { citation: raw } : { clusterId };
      const opinion = await readOpinion({ ...which, reader: true });
      if (!opinion.text) return { invented: [], unread: [caseName] };
      const words = withoutPageMarks(opinion.text);
      return {
        invented: spans
          .filter((quote) => !standsInOpinion(words, quote, leavesOutCitations(text, quote)))
          .map((quote) => ({ caseName, quote })),
        // A quotation too long or never closed was held against nothing.
        unread: unlocated ? [caseName] : [],
      };
    }),
  );
  return { invented: found.flatMap((each) => each.invented), unread: found.flatMap((each) => each.unread) };
}

const isFoundCase = ({ kind, verdict }: CitationVerdict) => kind === "case" && verdict === "verified";
