/**
 * Checks the statutes, regulations, court rules and tax rulings that a draft cites, and the words it quotes from them.
 */
import type { ParsedCitation } from "../../citations/citation";
import { LAST_TITLE } from "../../citations/statute-forms";
import type { CitedSubdivision, DraftCitation } from "../read-draft";
import type { CitationVerdict } from "../verdict";
import type { Run } from "../verify-run";
import {
  CONNECTOR_FOR,
  type CorpusPlace,
  corpusPlaceOf,
  notCoveredDetail,
  probeVerdict,
  QUOTE_UNCHECKED_DETAIL,
  type SourceVerdict,
  statuteVerdict,
  subdivisionsUnchecked,
} from "./statute-verdicts";

export const UNLOCATED_DETAIL =
  "A quotation attributed to this citation could not be located for checking (unbalanced quotation marks, or a quote too long to compare) — the section exists, but the quoted language was NOT verified; check it against the source by hand.";

/** A lasting verdict may be kept for the next time. `unplaced` are quotations that another text has to hold. */
export type Judged = { verdict: CitationVerdict; isLasting: boolean; unplaced?: string[] };

/** Judges a statute, regulation, court rule or ruling. */
export async function judgeLaw(item: DraftCitation, run: Run): Promise<Judged> {
  const judged = await judgeAsWritten(item, run);
  // Only a section that wasn't found leads to a second question, so an ordinary citation costs
  // none. For "18 U.S.C. § 1159" the second asks for title 8, with 1 as the supposed footnote.
  const behindNote = judged.verdict.verdict === "not_found" && titleBehindOneDigit(item.citation);
  if (!behindNote) return judged;
  const { citation, title, note, written } = behindNote;
  const other = await judgeAsWritten({ ...item, citation }, run);
  // Anything short of a confirmed section under the other title proves nothing about a footnote,
  // so the first verdict stands.
  if (other.verdict.verdict !== "verified") return judged;
  const detail = `Title ${written} has no such section, title ${title} has. If "${note}" is the number of a footnote, the citation is right: set the number apart.`;
  return { verdict: { ...judged.verdict, verdict: "ambiguous", detail }, isLasting: false };
}

/** "1" and "8 U.S.C. § 1159" may be printed as "18 U.S.C. § 1159", which is a title as well. */
function titleBehindOneDigit(citation: ParsedCitation) {
  const [written = "", ...section] = citation.key?.split(":") ?? [];
  // Takes exactly two digits, the second not 0: "18" gives note 1 and title 8, while "20" and "7"
  // give nothing.
  const [, note = "", title = ""] = /^(\d)([1-9])$/.exec(written) ?? [];
  if (!title || Number(written) > LAST_TITLE || !["usc", "cfr"].includes(citation.kind)) return undefined;
  // Only the key changes. The draft's wording and places stay, so the result still points at what
  // was written.
  return { citation: { ...citation, key: [title, ...section].join(":") }, title, note, written };
}

async function judgeAsWritten(item: DraftCitation, run: Run): Promise<Judged> {
  const { citation, claims } = item;
  // Without a key this is NaN, which is greater than nothing, so such a citation passes the test
  // below.
  const title = Number(citation.key?.split(":")[0]);
  if (citation.kind === "usc" && title > LAST_TITLE) {
    const detail = `The U.S. Code has no title ${title}. If a footnote's number stands before the citation, set it apart and check again.`;
    return { verdict: { ...citation, verdict: "not_found", source: "uscode", detail }, isLasting: false };
  }
  const place = corpusPlaceOf(citation);
  const isFederal = CONNECTOR_FOR[citation.kind] !== undefined;
  const text = place && (await askCorpus(item, place, run));
  // Those who only confirm that a section exists know today's law, and nothing of an earlier day's.
  const today = new Date(run.now).toISOString().slice(0, 10);
  // Compares the days as strings, which is right only while asOf is written like today, year first
  // and with padded months and days.
  const isOfOtherDay = run.asOf !== undefined && run.asOf < today && text?.coverageMiss === true;
  // A kind without a connector ends here whatever the corpus said. A federal one goes on to the
  // connector if the corpus couldn't verify it, except for an earlier day that the corpus doesn't
  // hold: the connector would confirm today's section for that day.
  if (place && text && (!isFederal || isOfOtherDay || text.verdict !== "unverifiable")) {
    // The unplaced quotations are taken out of the verdict and handed on beside it. They also keep
    // it from being lasting, since another text still has to answer for them.
    const { unplaced, ...served } = text;
    const judged: CitationVerdict = { ...citation, ...served, source: "stattera", corpus: place.corpus };
    const verdict = failClosedIfUnlocated(atMissingPart(judged, item.subdivisions), claims.unlocated);
    return { verdict, isLasting: !unplaced, ...(unplaced && { unplaced }) };
  }

  const existence = await askConnector(citation, run);
  // Not lasting means that no resolver exists or that the source failed, so there is no confirmed
  // section to weigh quotations against.
  if (!existence.isLasting) return existence;
  const verdict = failClosedIfUnlocated(existence.verdict, claims.unlocated);
  // Without quotations, existence is all that was asked. Unclear ones count here too, so they
  // can't pass on existence alone.
  if (verdict.verdict !== "verified" || claims.spans.length + claims.unclear.length === 0)
    return { verdict, isLasting: true };
  // The connector knows that the section exists, and serves no text to compare the quotation with.
  const why = text?.sourceFailure ? { sourceFailure: text.sourceFailure } : { coverageMiss: true };
  // The reason is spread last, so the reader learns whether the corpus failed or merely lacks the
  // text.
  return {
    verdict: { ...verdict, verdict: "unverifiable", detail: QUOTE_UNCHECKED_DETAIL, quoteUnchecked: true, ...why },
    isLasting: false,
  };
}

/** Shows "§ 1404(e)", which doesn't exist, and not the "§ 1404(a)" that is cited before it. */
function atMissingPart(verdict: CitationVerdict, subdivisions: readonly CitedSubdivision[] = []): CitationVerdict {
  const missing = subdivisions.find(({ subdivision }) => verdict.pinpointsMissing?.includes(subdivision));
  if (!missing) return verdict;
  const { written, place } = missing;
  // Drops the place that is put in front again below, so that no occurrence is listed twice.
  const others = verdict.occurrences.filter(({ start }) => start !== place.start);
  const raw = NAMES_CODE.test(written) ? written : verdict.raw;
  return { ...verdict, raw, occurrences: [place, ...others] };
}

/** Not "Id. § 1343(a)", nor "1343(a)" of a list. */
const NAMES_CODE = /^(?!Id\.|id\.).*[A-Z]/s;

async function askCorpus(
  { citation, claims }: DraftCitation,
  { jurisdiction, corpus, key }: CorpusPlace,
  { transport, health, coverage, asOf }: Run,
): Promise<SourceVerdict> {
  // Without a coverage list the question is asked anyway; with one, a corpus that isn't on it is
  // answered here without a request.
  if (coverage && !coverage.has(`${jurisdiction}:${corpus}`)) {
    const what = corpus === "rules" ? "court rules" : corpus;
    return {
      verdict: "unverifiable",
      coverageMiss: true,
      detail: notCoveredDetail(`${what} for ${jurisdiction.toUpperCase()}`),
    };
  }
  const answer = await transport.probe(
    "statutes-lookup",
    [jurisdiction, corpus, key, ...(asOf ? [asOf] : [])].join(":"),
  );
  if ("error" in answer) {
    const { error: detail, code: sourceFailure = "unknown" } = answer;
    health.noteFailed("stattera", sourceFailure);
    return { verdict: "unverifiable", detail, sourceFailure };
  }
  const verdict = statuteVerdict(answer, claims, citation.pinpoints ?? [], citation.kind);
  // An answer can arrive and still be a failure, so health is told by what statuteVerdict made of
  // it and not by its arrival.
  if (verdict.sourceFailure) health.noteFailed("stattera", verdict.sourceFailure, answer.status);
  else health.noteAnswered("stattera");
  return verdict;
}

async function askConnector(citation: ParsedCitation, { transport, health }: Run): Promise<Judged> {
  const federal = CONNECTOR_FOR[citation.kind];
  if (!federal || !citation.key) {
    const detail = "No resolver for this citation kind.";
    return { verdict: { ...citation, verdict: "unverifiable", source: "none", detail }, isLasting: false };
  }
  const { connector, source } = federal;
  const answer = await transport.probe(connector, citation.key);
  if ("error" in answer) {
    const { error: detail, code: sourceFailure = "unknown" } = answer;
    health.noteFailed(source, sourceFailure);
    return { verdict: { ...citation, verdict: "unverifiable", source, detail, sourceFailure }, isLasting: false };
  }
  const outcome = probeVerdict(connector, answer);
  if (outcome.verdict === "unverifiable") health.noteFailed(source, "http_error", answer.status);
  else health.noteAnswered(source);
  const untold = outcome.verdict === "verified" && subdivisionsUnchecked(citation.pinpoints);
  // Replaces the connector's own detail, because "verified" here speaks for the section and not
  // for the subdivisions cited with it.
  const detail = untold ? { detail: `The section exists.${untold}` } : {};
  return { verdict: { ...citation, ...outcome, ...detail, source }, isLasting: true };
}

function failClosedIfUnlocated(verdict: CitationVerdict, unlocated: boolean): CitationVerdict {
  // Only "verified" is lowered. Other verdicts already warn the reader, and overwriting them would
  // hide a graver finding.
  if (!unlocated || verdict.verdict !== "verified") return verdict;
  return { ...verdict, verdict: "unverifiable", detail: UNLOCATED_DETAIL };
}
