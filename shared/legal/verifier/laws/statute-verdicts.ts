/**
 * Decides by a source's answer whether a cited statute or rule is verified, misquoted, no longer in force, or can't be
 * confirmed.
 */
import { DAY_FORM } from "../../../is-day";
import { errorCode, type ReportCaught } from "../../../reports";
import type { ParsedCitation } from "../../citations/citation";
import { lostException, lostNegation, needleMatches, normalizeForQuoteMatch } from "../../holds-quotation";
import type { QuoteClaims } from "../quotes/quote-claims";
import type { CitationTransport, SourceAnswer } from "../transport";
import type { CitationSource, CitationVerdict, Provenance } from "../verdict";
import { subdivisionInRule, subdivisionInStatute } from "./pinpoints";

/** What one source's answer says; the verification completes it. */
export type SourceVerdict = Pick<
  CitationVerdict,
  | "verdict"
  | "detail"
  | "agentHint"
  | "coverageMiss"
  | "sourceFailure"
  | "temporalBasis"
  | "disclaimer"
  | "provenance"
  | "citationDisplay"
  | "catchline"
  | "pinpointsFound"
  | "pinpointsMissing"
  | "quoteUnchecked"
> & {
  /** Quotations that may be from this text, and are not in it. */
  unplaced?: string[];
};

export type Corpus = NonNullable<CitationVerdict["corpus"]>;

/**
 * A kind without an entry, such as rev_rul, has no place in the corpus, and corpusPlaceOf answers
 * undefined for it.
 */
const CORPUS_OF: Partial<Record<CitationVerdict["kind"], Corpus>> = {
  state_statute: "statutes",
  court_rule: "rules",
  usc: "statutes",
  irc: "statutes",
  cfr: "regulations",
  treas_reg: "regulations",
};

type FederalConnector = { connector: string; source: CitationSource };
const USC: FederalConnector = { connector: "usc-section", source: "uscode" };
const ECFR: FederalConnector = { connector: "ecfr-section", source: "ecfr" };
const IRS: FederalConnector = { connector: "irs-drop", source: "irs" };
/** Who can confirm that a federal citation exists, without its text. */
export const CONNECTOR_FOR: Partial<Record<CitationVerdict["kind"], FederalConnector>> = {
  usc: USC,
  irc: USC,
  cfr: ECFR,
  treas_reg: ECFR,
  rev_rul: IRS,
  rev_proc: IRS,
};

/** Where the statute corpus files a citation. */
export type CorpusPlace = { jurisdiction: string; corpus: Corpus; key: string };

/**
 * Splits the key at its colons. A federal key "28:1446" of kind usc becomes jurisdiction "us",
 * corpus "statutes" and key "28-1446"; a state or court key loses its first part and keeps the
 * rest as written.
 */
export function corpusPlaceOf({
  kind,
  key,
  jurisdiction,
}: Pick<ParsedCitation, "kind" | "key" | "jurisdiction">): CorpusPlace | undefined {
  const corpus = CORPUS_OF[kind];
  const [first, ...rest] = key?.split(":") ?? [];
  // A key without a colon, or with nothing before or right behind the first one, can't be filed.
  if (!corpus || !first || !rest[0]) return undefined;
  if (kind === "state_statute" || kind === "court_rule") {
    // The remaining parts are joined by colons again, since such a key may have more than two.
    // Without a jurisdiction nobody could tell whose law it is.
    return jurisdiction ? { jurisdiction, corpus, key: rest.join(":") } : undefined;
  }
  // The citation's own jurisdiction is ignored here, and so is whatever follows a second colon.
  return { jurisdiction: "us", corpus, key: `${first}-${rest[0]}` };
}

/**
 * The shape is asserted on parsed JSON and not checked at run time, so every field is optional and
 * the code below has to cope without each of them.
 */
type StatuteRecord = {
  status?: string;
  bodyText?: string;
  catchline?: string;
  historyNote?: string;
  note?: string;
  temporalBasis?: string;
  /** False when the text is of another day than the one asked for. */
  asOfApplied?: boolean;
  disclaimer?: string;
  versionLabel?: string;
  provenance?: Provenance;
  citation?: { display?: string };
};

export const QUOTE_UNCHECKED_DETAIL =
  "The section exists, but the quoted language was NOT checked: the full-text source did not serve this section, so only the citation's existence could be confirmed. Compare the quotation with the official text by hand before relying on it.";

export const SILENT_DETAIL =
  "NOT checked: the official text could not be looked up here. That is not proof that the citation is wrong — look it up by hand before relying on it.";

const NOTE_CHARS = 240;
const QUOTE_CHARS = 80;

/** Judges an answer of the statute corpus, the only source with a text to compare quotations with. */
export function statuteVerdict(
  { status, body }: SourceAnswer,
  claims: Omit<QuoteClaims, "unlocated">,
  pinpoints: readonly string[],
  kind: CitationVerdict["kind"],
): SourceVerdict {
  // Must stand before the test for 200: a 404 with an error record is an answer about coverage,
  // while other failures are reported as those of the source.
  if (status === 404 && isRealMiss(body)) return coverageMiss(body, kind);
  if (status !== 200) return failed(SILENT_DETAIL, "http_error");

  let record: StatuteRecord | undefined;
  try {
    // A body of "null" and a result of null both become undefined here, and so end as an empty
    // record further down instead of throwing.
    record = (JSON.parse(body) as { result?: StatuteRecord } | null)?.result ?? undefined;
  } catch {
    return failed("Statute source returned an unreadable response.", "bad_response");
  }
  // Stands before any comparison, because quotations and subdivisions would otherwise be judged by
  // the text of another day. A record that does not mention asOfApplied goes on.
  if (record?.asOfApplied === false) return { verdict: "unverifiable", detail: NO_EDITION_DETAIL, coverageMiss: true };
  // Without this branch a repealed section that has neither text nor catchline would pass for an
  // empty record, and so for a failure of the source. One that still has its text goes on to
  // judge, which gives "ambiguous" too.
  if (record && !isInForce(record.status) && !record.bodyText) {
    const history = record.historyNote?.trim().slice(0, NOTE_CHARS);
    return {
      verdict: "ambiguous",
      detail: `Exists but is ${statusPhrase(record.status)} as of the checked date — ${notInForceAdvice(record.status)}${history ? ` History: ${history}` : ""}`,
      ...present({
        temporalBasis: record.temporalBasis,
        disclaimer: record.disclaimer,
        citationDisplay: record.citation?.display,
      }),
    };
  }
  // A catchline alone is enough to go on, since it shows that the section exists; empty strings
  // count as nothing.
  if (!record || !(record.bodyText || record.catchline)) {
    return failed("Statute source returned an empty record.", "bad_response");
  }
  return { ...origin(record), ...judge(record, claims, pinpoints, kind === "court_rule") };
}

/**
 * Tells where the text came from, whatever the verdict is. The provenance is dropped when none of
 * its parts has a value, but a version label on the record itself is enough to keep it.
 */
function origin(record: StatuteRecord) {
  const { sourceUrl, contentHash, retrievedAt } = record.provenance ?? {};
  const provenance = present({ sourceUrl, versionLabel: versionOf(record), contentHash, retrievedAt });
  return present({
    temporalBasis: record.temporalBasis,
    disclaimer: record.disclaimer,
    provenance: Object.keys(provenance).length > 0 ? provenance : undefined,
    citationDisplay: record.citation?.display,
    catchline: record.catchline,
  });
}

/**
 * The label inside the provenance goes before the one on the record.
 */
function versionOf(record: StatuteRecord): string | undefined {
  return record.provenance?.versionLabel ?? record.versionLabel;
}

/**
 * Tries the outcomes in a fixed order, and the first that applies is returned: not in force, only
 * a heading to compare with, misquoted, words left out that matter, subdivision missing, verified.
 * A later one may rely on the earlier ones being ruled out.
 */
function judge(
  record: StatuteRecord,
  { spans, unclear, affirmed }: Omit<QuoteClaims, "unlocated">,
  pinpoints: readonly string[],
  isRule: boolean,
): SourceVerdict {
  const { status, bodyText = "", catchline = "" } = record;
  // Neither quotations nor subdivisions are looked at for a text that is not in force.
  if (!isInForce(status)) {
    const note = status === "not_yet_in_force" ? record.note?.trim().slice(0, NOTE_CHARS) : "";
    return {
      verdict: "ambiguous",
      detail: `Section exists but is ${statusPhrase(status)} as of the checked date (${versionOf(record) ?? "current"}) — ${notInForceAdvice(status)}${note ? ` ${note}` : ""}`,
    };
  }

  // The catchline is part of the text, so that a quotation of the heading is found as well.
  const source = normalizeForQuoteMatch(`${catchline} ${bodyText}`);
  // A comma more or less makes no quotation an invented one.
  const texts = [source, withoutCommas(source)];
  // Tries the quotation as written against the full text, then both without commas. It returns the
  // text together with the wording that matched, so that the later search for left-out words
  // compares the same pair; undefined means that neither matched.
  const placeOf = (quotation: string) =>
    [quotation, withoutCommas(quotation)]
      .map((words, at) => ({ text: texts[at] ?? source, words }))
      .find(({ text, words }) => needleMatches(text, normalizeForQuoteMatch(words)));
  const isElsewhere = (quotation: string) => !placeOf(quotation);
  // Only spans can make a verdict "misquoted". Unclear quotations that are not found are handed on
  // as unplaced, as they may be from another text.
  const misquoted = spans.filter(isElsewhere);
  // Of some sections only the heading is served.
  if (misquoted.length > 0 && !bodyText) {
    return { verdict: "unverifiable", quoteUnchecked: true, detail: QUOTE_UNCHECKED_DETAIL };
  }
  const elsewhere = unclear.filter(isElsewhere);
  // When nothing is unplaced this is false, and spreading false adds no field to the verdict.
  const unplaced = elsewhere.length > 0 && { unplaced: elsewhere };
  const standsIn = isRule ? subdivisionInRule : subdivisionInStatute;
  // With no body text the list stays empty, and the subdivisions are named as not checked at the
  // end.
  const inText = (bodyText ? pinpoints : []).map((pinpoint) => {
    // Asks for the subdivision as cited and with a lowercase first label. One true is enough to
    // find it, but it is missing only when both answers are false: false and undefined together
    // leave it undecided.
    const answers = [pinpoint, fromHeading(pinpoint)].map((each) => standsIn(bodyText, each));
    // What can't be told is not missing.
    return { pinpoint, isFound: answers.includes(true) || (answers.includes(undefined) ? undefined : false) };
  });
  // An undecided subdivision is in neither of these two lists.
  const pinpointsFound = inText.filter(({ isFound }) => isFound === true).map(({ pinpoint }) => pinpoint);
  const pinpointsMissing = inText.filter(({ isFound }) => isFound === false).map(({ pinpoint }) => pinpoint);

  const [first, ...others] = misquoted.map((quotation) => `“${shownQuote(quotation)}”`);
  // The first entry is undefined exactly when no quotation was misquoted.
  if (first !== undefined) {
    const more = others.length > 0 ? ` Nor does it contain ${others.join(" or ")}.` : "";
    const missing =
      pinpointsMissing.length > 0 ? ` Subdivision ${pinpointsMissing.join(", ")} was NOT found in it either.` : "";
    return {
      verdict: "misquoted",
      detail: `The source text we hold for this citation does not contain the quotation ${first}.${more}${missing} Check it against the official text: if the quotation is right, the served copy is wrong — keep the quotation and say the source copy differs; if the quotation is off, correct it.`,
      ...unplaced,
    };
  }

  // Each span has a place by now, or the misquoted verdict would have been returned; the fallback
  // to the whole source is for unclear quotations that were not found.
  for (const quotation of [...spans, ...unclear]) {
    const { text, words } = placeOf(quotation) ?? { text: source, words: quotation };
    // The list of affirmed quotations holds them as written, so it is asked for the quotation and
    // not for the wording without commas. Exceptions are looked for when no lost negation turned
    // up.
    const lost =
      lostNegation(text, normalizeForQuoteMatch(words), affirmed.includes(quotation)) ?? lostException(text, words);
    if (lost === undefined) continue;
    return {
      verdict: "ambiguous",
      detail: `The quotation “${shownQuote(quotation)}” leaves out words that change what the text says. It reads: “…${lost}…”. Quote these words too, or make sure that the meaning stays.`,
    };
  }

  const note = pinpointsFound.length > 0 ? ` Subdivision ${pinpointsFound.join(", ")} found in the current text.` : "";
  // One missing subdivision is enough, even if others were found: with "(a)" found and "(z)"
  // missing the verdict is "ambiguous", and the note still says that "(a)" is there.
  if (pinpointsMissing.length > 0) {
    return {
      verdict: "ambiguous",
      detail: `${record.citation?.display ?? (isRule ? "The rule" : "The section")} is in ${isRule ? "the current rules" : "force"} (${catchline || "no catchline"}), but subdivision ${pinpointsMissing.join(", ")} was NOT found in its current text — it may have been renumbered or never existed. Confirm the current subdivision before filing.${note}`,
      agentHint: isRule
        ? 'Read the rule (lookupStatute, corpus "rules") and cite the current subdivision.'
        : "Read the section (lookupStatute) and cite the current subdivision.",
      pinpointsFound,
      pinpointsMissing,
      ...unplaced,
    };
  }
  // Nothing is missing at this point, so what was not found is either undecided or was not looked
  // up for want of a text. It does not stop the verdict, but the detail names it.
  const untold = pinpoints.filter((pinpoint) => !pinpointsFound.includes(pinpoint));
  return {
    verdict: "verified",
    detail: `${catchline || "(no catchline)"} — ${servedTextWords(record.temporalBasis, versionOf(record))}.${note}${subdivisionsUnchecked(untold)}`,
    ...(pinpointsFound.length > 0 && { pinpointsFound }),
    ...unplaced,
  };
}

/** Some texts don't tell how their paragraphs hang together, and some sources only that the section exists. */
export const subdivisionsUnchecked = (pinpoints: readonly string[] = []): string =>
  pinpoints.length > 0 ? ` Subdivision ${pinpoints.join(", ")} not checked.` : "";

/**
 * A comma right before a digit stays, so "1,000" keeps its value while "fines, fees" becomes
 * "fines fees".
 */
const withoutCommas = (text: string) => text.replace(/,(?!\d)/g, "");

/** A heading in capitals has "12(B)(6)" for "12(b)(6)". */
function fromHeading(pinpoint: string): string {
  // Changes the first label alone, and only one of one or two capitals: "(B)(6)" becomes "(b)(6)"
  // and "(A)(B)" becomes "(a)(B)", while "(1)(B)" stays.
  return pinpoint.replace(/^\([A-Z]{1,2}\)/, (label) => label.toLowerCase());
}

/** What is said of a section when a quotation beside it is in none of the texts that it may be from. */
export function quoteUnplaced(verdict: CitationVerdict, quotation: string): CitationVerdict {
  // A verified section becomes "unverifiable", since its quotation was not confirmed. Any other
  // verdict stands, and the reason is added to its detail.
  const why = `the quotation “${shownQuote(quotation)}” was NOT checked: the sentence does not say whose words they are, and they are not in this section's text. Name the source right before or behind the quotation, or correct it.`;
  if (verdict.verdict !== "verified") return { ...verdict, detail: `${verdict.detail} Besides, ${why}` };
  return { ...verdict, verdict: "unverifiable", quoteUnchecked: true, detail: `The section exists, but ${why}` };
}

/**
 * Whitespace is collapsed before the cut, so line breaks don't use up the limit. A quotation of 80
 * characters is shown whole; one of 81 loses its last and gets an ellipsis.
 */
export function shownQuote(quotation: string): string {
  const written = quotation.replace(/\s+/g, " ");
  return written.slice(0, QUOTE_CHARS) + (written.length > QUOTE_CHARS ? "…" : "");
}

/**
 * The code "not_carried" is looked at first, as it means that the whole body of law is absent;
 * otherwise a court rule gets advice of its own. The message is parsed JSON of unknown type, so
 * anything but a string is ignored, and a blank one adds no hint.
 */
function coverageMiss(body: string, kind: CitationVerdict["kind"]): SourceVerdict {
  const { code, message: written } = refusalIn(body) ?? {};
  const message = typeof written === "string" ? written.trim() : "";
  return {
    verdict: "unverifiable",
    detail:
      code === "not_carried"
        ? notCoveredDetail(kind === "court_rule" ? "these court rules" : "this law")
        : kind === "court_rule"
          ? "This rule number is not in the current rules stattera holds for this court — it may have been renumbered, repealed or mistyped (or the set is incomplete). Confirm it against the court's current rules, cite the current rule, or remove it."
          : NO_EDITION_DETAIL,
    coverageMiss: true,
    ...(message && { agentHint: `stattera: ${message}` }),
  };
}

/**
 * Shared by two cases: a statute that the corpus misses, and a text served for another day than
 * the one asked for.
 */
const NO_EDITION_DETAIL =
  "Could not be checked: the source has no edition on file for this citation or date. That is not proof it doesn't exist — verify manually.";

export const notCoveredDetail = (what: string) =>
  `Tolvo's legal library doesn't cover ${what} — that is not proof the citation is wrong; verify manually.`;

/**
 * A source that knows its subject says in a record what it misses. Any other 404 comes from something on the way, such
 * as a gateway without this route, and says nothing about the law.
 */
export function isRealMiss(body: string): boolean {
  return refusalIn(body) !== undefined;
}

/**
 * Gives the error record of a body. An "error" that is a plain string does not count, nor does a
 * body that is not JSON, such as an HTML page.
 */
function refusalIn(body: string): { code?: unknown; message?: unknown } | undefined {
  try {
    const error = (JSON.parse(body) as { error?: unknown } | null)?.error;
    return typeof error === "object" && error !== null ? error : undefined;
  } catch {
    return undefined;
  }
}

function failed(detail: string, sourceFailure: string): SourceVerdict {
  return { verdict: "unverifiable", detail, sourceFailure };
}

/**
 * A record that gives no status counts as in force; a status other than "active" does not, even
 * one unknown here.
 */
export function isInForce(status: string | undefined | null): boolean {
  return status === undefined || status === null || status === "active";
}

/**
 * Ask this after isInForce has said no: a missing status would be printed as "marked undefined".
 */
export function statusPhrase(status: string | undefined): string {
  return status === "not_yet_in_force" ? "not yet in force" : `marked ${status}`;
}

export function notInForceAdvice(status: string | undefined): string {
  return status === "not_yet_in_force"
    ? "it is enacted text that has not taken effect — do not quote or apply it as current law."
    : "confirm currency before citing.";
}

/** Which text was served, as the attorney should read it: "text as published on Mar 1, 2019". */
function servedTextWords(basis: string | undefined, label: string | undefined): string {
  // A label that is a day is written out, and another, such as "2023", is used as it is. Without a
  // label each case falls back to words that name no date.
  const when = label && (DAY_FORM.test(label) ? shortDate(label) : label);
  switch (basis) {
    case "act-effective-date":
      return when ? `current text, in effect since ${when}` : "current text";
    case "compiled-edition":
      return when ? `as compiled in the ${when} edition` : "as compiled";
    case "annual-refresh":
      return when ? `the ${when} edition` : "the current edition";
    case "as-observed":
      return when ? `text as published on ${when}` : "text as published";
    default:
      return when ? `text as of ${when}` : "current text";
  }
}

function shortDate(day: string): string {
  // Noon in UTC, formatted in UTC, keeps the calendar day the same whatever time zone the machine
  // is in: "2019-03-01" gives "Mar 1, 2019".
  const date = new Date(`${day}T12:00:00Z`);
  // A day that can't exist, such as "2019-13-01", is shown as written instead of as "Invalid
  // Date".
  if (Number.isNaN(date.getTime())) return day;
  return date.toLocaleDateString("en-US", { month: "short", day: "numeric", year: "numeric", timeZone: "UTC" });
}

const NO_SUCH: Record<string, string> = {
  "usc-section": "No such section in the U.S. Code.",
  "ecfr-section": "No such section in the current CFR.",
  "irs-drop": "No such document on irs.gov — verify the number/year.",
};

/** Judges the answer of a source that only says whether a section or document exists. */
export function probeVerdict(connector: string, { status, body }: SourceAnswer): SourceVerdict {
  // For this connector a 200 may still carry a page that says the section was not found. The words
  // are not looked for in other answers, where they would prove nothing.
  const saysNotFound = connector === "usc-section" && /not\s+found/i.test(body);
  // A 404 without an error record falls through to "unverifiable", so a broken route does not turn
  // a real citation into one that does not exist.
  if ((status === 404 && isRealMiss(body)) || (status === 200 && saysNotFound)) {
    return { verdict: "not_found", ...present({ detail: NO_SUCH[connector] }) };
  }
  return status === 200 ? { verdict: "verified" } : { verdict: "unverifiable", detail: SILENT_DETAIL };
}

/** What the statute corpus carries, as "jurisdiction:corpus"; nothing when it does not say. */
export async function fetchCoverageSet(
  transport: Pick<CitationTransport, "probe">,
  reportCaught?: ReportCaught,
): Promise<ReadonlySet<string> | undefined> {
  // Undefined means that the coverage is unknown, which callers must keep apart from a
  // jurisdiction that is absent from the set. An empty list counts as unknown too.
  const answer = await transport.probe("statutes-coverage", "all");
  if ("error" in answer || answer.status !== 200) return undefined;
  try {
    const { coverage } = JSON.parse(answer.body) as { coverage?: { jurisdiction?: string; corpus?: string }[] };
    if (!coverage?.length) return undefined;
    // An entry that lacks its jurisdiction or its corpus is skipped, as half a pair would match
    // nothing.
    return new Set(
      coverage.flatMap(({ jurisdiction, corpus }) => (jurisdiction && corpus ? [`${jurisdiction}:${corpus}`] : [])),
    );
  } catch (error) {
    // Reached by a body that can't be parsed, and by "null", which can't be destructured. A failed
    // request or another status returns earlier, without a report.
    reportCaught?.("citations-coverage", errorCode(error));
    return undefined;
  }
}

/** Without the fields that have no value. */
function present<Fields extends object>(fields: Fields): { [Name in keyof Fields]?: NonNullable<Fields[Name]> } {
  // Drops undefined alone, so an empty string stays. Leaving the key out matters where results are
  // spread, because an undefined value would overwrite one set before.
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as never;
}
