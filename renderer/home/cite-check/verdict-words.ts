/** How the outcome of a cite check reads. */
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import { counted } from "../../../shared/text/counted";
import type { StampTone } from "../../kit";

/**
 * The worst first. "uncompared" is a case that exists, and whose quoted words nobody held against the opinion; "unpaged"
 * one of which nobody knows whether it has the page.
 */
const VERDICT_META = [
  { verdict: "not_found", label: "Not found", tone: "red", summary: "not found" },
  { verdict: "misquoted", label: "Misquoted", tone: "red", summary: "misquoted" },
  { verdict: "ambiguous", label: "Ambiguous", tone: "gold", summary: "ambiguous" },
  { verdict: "unverifiable", label: "Couldn't verify", tone: "slate", summary: "couldn't be verified" },
  {
    verdict: "uncompared",
    label: "Quote unchecked",
    tone: "gold",
    summary: "with quoted words that were not compared",
  },
  { verdict: "unpaged", label: "Page unchecked", tone: "slate", summary: "verified but for the page cited" },
  { verdict: "verified", label: "Verified", tone: "green", summary: "verified" },
] as const satisfies readonly { verdict: string; label: string; tone: StampTone; summary: string }[];

/**
 * Taken by position, so a row put in or moved above it in the table would change the fallback.
 */
const UNVERIFIABLE = VERDICT_META[3];

export const verdictMeta = (row: ShownVerdict) =>
  VERDICT_META.find(({ verdict }) => verdict === keyOf(row)) ?? UNVERIFIABLE;

/**
 * The flags matter only for a verified row, and the quotation goes before the page: a row with
 * both flags is "uncompared".
 */
const keyOf = ({ verdict, quoteUnchecked, pageUnchecked }: ShownVerdict): string =>
  verdict !== "verified" ? verdict : quoteUnchecked ? "uncompared" : pageUnchecked ? "unpaged" : verdict;

const KIND_LABELS: Record<string, string> = {
  case: "Case",
  treas_reg: "Treas. Reg.",
  cfr: "CFR",
  usc: "U.S. Code",
  irc: "I.R.C.",
  rev_rul: "Rev. Rul.",
  rev_proc: "Rev. Proc.",
  state_statute: "State statute",
  court_rule: "Court rule",
  other: "Other",
};

export const NONE_RECOGNIZED =
  "No citations recognized. The checker looks for case reporters (e.g.\u00a0347 U.S. 483), U.S.C. / I.R.C. / C.F.R. sections, Treasury Regulations, and Revenue Rulings or Procedures.";

/**
 * A kind without a label is shown by its own key.
 */
export const kindLabel = (kind: string): string => KIND_LABELS[kind] ?? kind;

export type ShownVerdict = Pick<
  CitationVerdict,
  "verdict" | "raw" | "kind" | "detail" | "quoteUnchecked" | "pageUnchecked" | "caseNameMismatch" | "nameUnconfirmed"
>;

/**
 * Returns a new array and leaves the given one as it was. Rows of equal rank keep their order.
 */
export const worstFirst = <Row extends ShownVerdict>(verdicts: readonly Row[]): Row[] =>
  verdicts.toSorted((a, b) => order(a) - order(b));

/**
 * indexOf compares by identity, which works because verdictMeta hands out the table's own rows.
 */
const order = (row: ShownVerdict) => VERDICT_META.indexOf(verdictMeta(row));

export type Outcome = { headline: string; summary: string; tone: "bad" | "good" | "open" };

/**
 * Goes from the gravest finding to the mildest, and the first that applies gives headline and
 * tone. The summary is built beforehand and is the same for every branch. An empty list falls
 * through to "No citation could be verified".
 */
export function outcomeOf(verdicts: readonly ShownVerdict[]): Outcome {
  // Counts by keyOf and not by the bare verdict, so a verified row with an unchecked quotation or
  // page is not among the verified.
  const count = (verdict: string) => verdicts.filter((row) => keyOf(row) === verdict).length;
  const [notFound, misquoted, verified] = [count("not_found"), count("misquoted"), count("verified")];
  const uncompared = count("uncompared");
  // Follows the order of the table. One row not found and one misquoted give ", 1 not found, 1
  // misquoted" after "0 verified".
  const troubles = VERDICT_META.filter((row) => row.verdict !== "verified" && count(row.verdict) > 0).map(
    (row) => `, ${count(row.verdict)} ${row.summary}`,
  );
  const summary = `${counted(verdicts.length, "citation")} checked — ${verified} verified${troubles.join("")}.`;
  if (notFound > 0) return { summary, tone: "bad", headline: `${counted(notFound, "citation")} not found` };
  if (misquoted > 0) {
    const verb = misquoted === 1 ? "doesn't" : "don't";
    return { summary, tone: "bad", headline: `${counted(misquoted, "quote")} ${verb} match the source text` };
  }
  // An invented name before a real volume and page is the commonest fabrication.
  const misnamed = verdicts.filter(
    (row) => row.verdict === "ambiguous" && (row.caseNameMismatch || row.nameUnconfirmed),
  ).length;
  if (misnamed > 0) {
    return { summary, tone: "open", headline: `${counted(misnamed, "citation")} may belong to another case` };
  }
  // Whoever reads only the headline has to hear of the wrong year, and before the quotation that nobody compared.
  const doubted = verdicts.filter(({ verdict }) => verdict === "ambiguous");
  // An ambiguous row leads here if it has a detail or if a quotation was left uncompared;
  // otherwise the search goes on, and the row shows only in summary and tone. The headline counts
  // all ambiguous rows, also those without a detail.
  if (doubted.some(({ detail }) => uncompared > 0 || detail)) {
    return { summary, tone: "open", headline: `${counted(doubted.length, "citation")} may be wrong` };
  }
  // No row is ambiguous at this point, since one together with an uncompared quotation has
  // returned above.
  if (uncompared > 0) {
    const headline = `Quotations from ${counted(uncompared, "case")} were not compared with the opinion`;
    return { summary, tone: "open", headline };
  }
  // With an unchecked page the case itself was still found.
  const found = verified + count("unpaged");
  if (found === 0) return { summary, tone: "open", headline: "No citation could be verified" };
  // One row that is not found this way, such as an unverifiable one, is enough to keep the tone
  // open.
  const tone = found === verdicts.length ? "good" : "open";
  const unchecked = count("unverifiable");
  // What could not be checked goes before the remark on pages, and only one of them is said. With
  // 1 verified and 2 unverifiable rows it reads "2 of 3 could not be checked".
  const but =
    unchecked > 0
      ? `; ${unchecked} of ${verdicts.length} could not be checked`
      : found > verified
        ? "; pages not checked"
        : "";
  return { summary, tone, headline: `No fabricated citations detected${but}` };
}
