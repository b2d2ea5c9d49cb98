/**
 * Whether an authority may take a placeholder's place: it has to exist, its own words have to be read, and they have to
 * bear out what the paper says there.
 */
import { lostNegation, needleMatches, normalizeForQuoteMatch } from "../../../shared/legal/holds-quotation";
import { withoutPageMarks } from "../../../shared/legal/opinion-quotes";
import { corpusPlaceOf } from "../../../shared/legal/verifier/laws/statute-verdicts";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import { verifyCitationsInText } from "../../../shared/legal/verifier/verify";
import { completeOnce } from "../../agent/complete-once";
import type { ModelHandle } from "../../agent/model";
import type { CitationToolDeps } from "../../legal/citation-check/verify-tool";
import type { OpinionDeps } from "../../tools/law/source-answers";
import SUPPORTS from "./supports.txt?raw";

export type Proposal = {
  citation: string;
  /** Words of the authority's own text. */
  support: string;
  /** Of the paper. */
  paragraph: string;
  placeholder: string;
};

/** Answers why not, or nothing. */
export type AuthorityCheck = (proposal: Proposal) => Promise<string | undefined>;

const MAX_OUTPUT_TOKENS = 2000;

export const createAuthorityCheck =
  ({
    citations,
    readOpinion,
    judge,
    stop,
  }: {
    citations: CitationToolDeps;
    readOpinion: OpinionDeps["readOpinion"];
    judge: () => ModelHandle;
    stop: AbortSignal;
  }): AuthorityCheck =>
  async ({ citation, support, paragraph, placeholder }) => {
    const verdicts = await verifyCitationsInText(citation, citations);
    const [verdict] = verdicts;
    if (!verdict) return "There is no citation in it that could be checked.";
    const doubtful = verdicts.find((each) => !isCertain(each));
    if (doubtful) return `${doubtful.raw} is not verified${doubtful.detail ? `: ${doubtful.detail}` : "."}`;

    const isOther = ({ clusterId }: CitationVerdict) => clusterId === undefined || clusterId !== verdict.clusterId;
    if (verdicts.slice(1).some(isOther)) return "Only one authority can be checked for a place. Name the best.";

    const text =
      verdict.kind === "case" ? await readCase(verdict, readOpinion) : await readSection(verdict, citations.transport);
    if (!text) return `The text of ${verdict.raw} can't be read, so nobody knows what it says.`;
    // A printed page may begin in the middle of the words, and the mark of it be copied along.
    const [source = "", words = ""] = [text, support].map((each) => normalizeForQuoteMatch(withoutPageMarks(each)));
    if (!needleMatches(source, words)) return `These words don't stand in ${verdict.raw}.`;
    const lost = lostNegation(source, words);
    if (lost) return `These words leave out what changes their meaning: “…${lost}…”.`;

    const prompt = [
      `Paragraph: ${paragraph}`,
      `Place: ${placeholder}`,
      `Authority: ${citation}`,
      `Its words: ${support}`,
    ].join("\n\n");
    const request = { system: SUPPORTS.trim(), prompt, maxOutputTokens: MAX_OUTPUT_TOKENS, abortSignal: stop };
    const answer = (await completeOnce(judge(), request)).trim();
    if (/^SUPPORTS\b/.test(answer)) return undefined;
    return `It doesn't bear out the sentence${/^NO:\s*(.+)/.exec(answer)?.[1]?.replace(/^/, ": ") ?? "."}`;
  };

const isCertain = ({ verdict, caseNameMismatch, nameUnconfirmed }: CitationVerdict) =>
  verdict === "verified" && !caseNameMismatch && !nameUnconfirmed;

async function readCase(
  { raw, clusterId }: CitationVerdict,
  readOpinion: OpinionDeps["readOpinion"],
): Promise<string | null | undefined> {
  const which = clusterId === undefined ? { citation: raw } : { clusterId };
  // The whole of it: passages picked by their words may end before these.
  return (await readOpinion({ ...which, reader: true })).text;
}

/** Of the section that is cited: another one of the same act may say the opposite. */
async function readSection(
  { kind, ...verdict }: CitationVerdict,
  { probe }: CitationToolDeps["transport"],
): Promise<string | undefined> {
  const place = kind === "other" ? undefined : corpusPlaceOf({ kind, ...verdict });
  if (!place) return undefined;
  const answer = await probe("statutes-lookup", [place.jurisdiction, place.corpus, place.key].join(":"));
  if ("error" in answer || answer.status !== 200) return undefined;
  return (JSON.parse(answer.body) as { result?: { bodyText?: string } } | null)?.result?.bodyText;
}
