/**
 * Whether an authority may take a placeholder's place: it has to exist, its own words have to be read, and they have to
 * bear out what the paper says there.
 */
import { needleMatches } from "../../../shared/legal/holds-quotation";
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

const MAX_FOCUS_CHARS = 600;
const MAX_OUTPUT_TOKENS = 2000;

export const createAuthorityCheck =
  ({
    citations,
    readOpinion,
    sectionsRead,
    judge,
    stop,
  }: {
    citations: CitationToolDeps;
    readOpinion: OpinionDeps["readOpinion"];
    /** The texts of statutes and rules that this run has looked up. */
    sectionsRead: () => readonly string[];
    judge: () => ModelHandle;
    stop: AbortSignal;
  }): AuthorityCheck =>
  async ({ citation, support, paragraph, placeholder }) => {
    const verdicts = await verifyCitationsInText(citation, citations);
    const [verdict] = verdicts;
    if (!verdict) return "There is no citation in it that could be checked.";
    const doubtful = verdicts.find((each) => !isCertain(each));
    if (doubtful) return `${doubtful.raw} is not verified${doubtful.detail ? `: ${doubtful.detail}` : "."}`;

    if (verdict.kind === "case") {
      const { clusterId } = verdict;
      const which = clusterId === undefined ? { citation: verdict.raw } : { clusterId };
      const { text } = await readOpinion({ ...which, focus: support.slice(0, MAX_FOCUS_CHARS) });
      if (!text) return "The opinion can't be read, so nobody knows what it says.";
      if (!needleMatches(text, support)) return "These words don't stand in the opinion.";
    } else if (!sectionsRead().some((text) => needleMatches(text, support))) {
      return "These words stand in no section that you have looked up with lookupStatute.";
    }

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
