/** What the titles of papers say about their kind: the noun that stands first in a court's, or leads any other. */

/** A title may be known without being of any kind that is marked. */
export type Found = { kind?: string };

/**
 * Titles of papers in a court's case. The one that begins first in the heading counts: an "opposition to a motion" is no
 * motion. Of those that begin at the same place, the first.
 */
const COURT_TITLES: [kind: string | undefined, title: RegExp][] = [
  [undefined, /\breport and recommendations?\b/],
  [
    undefined,
    /\b(?:summons|notice of (?:a )?lawsuit|warrant|clerk['’]?s notice|letters (?:testamentary|of administration)|verdict|writ of \w+(?! petition))\b/,
  ],
  ["filing", /\b(?:joint )?\W?proposed\W? (?:[\w-]+ ){0,5}(?:order|judgment|decree|findings)\b/],
  ["filing", /\b(?:offer|confession|satisfaction|abstract|acknowledge?ment) of (?:[\w]+ ){0,3}judgment\b/],
  ["motion", /\bnotice of (?:[\w-]+ ){0,4}(?:cross-)?motion\b/],
  ["discovery", /\b(?:amended )?notice (?:of|to) (?:[\w()'’-]+ ){0,6}(?:deposition|subpoena|produce|inspect)/],
  [
    "discovery",
    /\bdeposition subpoena\b|\bsubpoena (?:duces|to produce|to testify at a deposition|for (?:documents|production|deposition))/,
  ],
  [undefined, /\bsubpoena\b/],
  ["filing", /\b(?:notice|certificate|proof|affirmation) of\b|\bnotice\b/],
  [
    "discovery",
    /\b(?:(?:supplemental|amended) )?(?:answers?|responses?|objections?)\b(?!.{0,40}\bmotion\b).{0,120}?\b(?:interrogator(?:y|ies)|requests? (?:for|to) (?:production|produce|admissions?|admit|inspection|documents)|demand for (?:production|inspection))/,
  ],
  [
    "discovery",
    /\binterrogator(?:y|ies)\b|\brequests? (?:for|to) (?:the )?(?:production|produce|admissions?|admit|inspection)\b/,
  ],
  [
    "discovery",
    /\bdemand for (?:inspection|production|a bill of particulars)|\b(?:initial|expert|pretrial|rule 26\S*) (?:witness )?disclosures?\b|\bprivilege log\b/,
  ],
  [
    "order",
    /\b(?:consent (?:decree|order|judgment)|memorandum (?:opinion|decision|and order|& order|order)|opinion|order|judgment|decree|ruling|decision|findings of fact|entry (?:granting|denying|on|regarding|re))\b/,
  ],
  [
    "filing",
    /\b(?:motion|pretrial|trial|opening|reply|answer(?:ing)?|response|amicus|appellant['’]?s|appellee['’]?s) brief\b/,
  ],
  ["filing", /\bmotion (?:record|hearing|packet)\b/],
  ["motion", /\b(?:cross-?)?motions?\b/],
  ["pleading", /\b(?:reply|answer) to (?:[\w'’]+ ){0,4}(?:counter|cross)-?claims?\b/],
  ["filing", /\banswers? to (?:[\w'’]+ ){0,5}(?:motion|order|objection)/],
  ["filing", /\bpetition for (?:a )?(?:writ|rehearing|review|leave|permission|panel|certiorari|en banc)/],
  ["pleading", /\b(?:cross-?|counter-?)?(?:complaint|claim|petition)s?\b(?! (?:form|no))|\banswer\b|\bindictment\b/],
  [
    "deposition",
    /\b(?:transcript of (?:the )?(?:[\w-]+ )?deposition|deposition of|(?:oral|videotaped|video|remote|zoom) deposition)\b/,
  ],
  ["transcript", /\btranscript\b/],
  ["agreement", /\b(?:settlement|plea|escrow|cooperation) agreement\b/],
  ["report", /\b(?:expert|rebuttal) (?:witness )?report\b|\breport of (?:[\w.,'’]+ ){1,6}(?:ph\.?d|m\.?d|p\.?e|cpa)\b/],
  [
    "filing",
    /\b(?:memorandum|brief|declaration|affidavit|affirmation|stipulation|opposition|repl(?:y|ies)|responses?|objections?|statements?|status report|report|request|application|demand|list|instructions|appendix|supplement|suggestion|designations?|withdrawal|substitution|appearance|waiver|bill of costs|proof of claim|inventory|accounting|schedules?|points and authorities|acceptance|consent|cover sheet)\b/,
  ],
];

/**
 * Tries each row of COURT_TITLES on the title and keeps the match that starts furthest left.
 * "Plaintiff's opposition to defendant's motion for summary judgment" has "opposition" at 12 and
 * "motion" at 38, so it is a filing, though the motion row stands higher in the table. The answer
 * has three states: undefined when no row matches, an object whose kind is undefined for titles
 * such as a summons, and an object with a kind. Callers must keep the first two apart.
 */
export function classOfCourtTitle(title: string): Found | undefined {
  // The patterns of the table are in lower case and have no i flag, so a title in capitals would
  // match nothing without this.
  const words = plain(title);
  let first: (Found & { at: number }) | undefined;
  // The loop may not stop at the first row that matches, since a row further down can match
  // further left. In "proof of service of summons" the summons row is met first, at 20, and the
  // row for proofs then takes its place, at 0.
  for (const [kind, pattern] of COURT_TITLES) {
    const at = words.search(pattern);
    // The comparison must stay strict, because it lets the order of the table settle a tie.
    // "Notice of cross-motion" matches both the row for notices of motion and the general row for
    // notices at 0; the former stands higher and is kept, so the kind is motion. With "<=" it
    // would turn into a filing. A new row therefore belongs above any broader one that can begin
    // at the same word.
    if (at !== -1 && (!first || at < first.at)) first = { kind, at };
  }
  // The object still holds the position in `at`, which the type Found does not show; a deep
  // comparison with a bare kind would notice it.
  return first;
}

/**
 * Runs of white space become one blank, since the patterns are written with single blanks and a
 * heading may come with line breaks in it. The trim lets "^" and "$" meet the first and the last
 * word. As a const it has its value only once the module has loaded this far, so the functions may
 * be called only after that.
 */
const plain = (title: string) => title.toLowerCase().replace(/\s+/g, " ").trim();

/**
 * Wording by which parties bind themselves, looked for in the text and not in the title. "This
 * lease is between" is enough, through "this" and up to six words before the noun. The blanks are
 * literal, so a phrase that is broken over two lines does not count.
 */
const AGREED =
  /\b(?:this (?:[\w-]+ ){0,6}(?:agreement|lease|contract|amendment|addendum|sublease)|by and (?:between|among)|(?:hereby|parties|hereto|tenant|landlord|buyer|seller|owner|contractor|employee) (?:[\w]+ )?agrees?|agree as follows|witnesseth|in consideration of|(?:party|parties|tenant|landlord|buyer|seller|owner|contractor|employee|recipient|client) (?:shall|will)|means (?:all|any))\b/i;
/**
 * Signs of money: a sum with its currency, a word such as "balance", or a bare number in a
 * comma-separated row. The m flag lets "$" stand for the end of any row, so "Income,120000" counts
 * even when other rows follow it.
 */
const CHARGED = /[$€£]\s?\d|\b(?:amount|balance|total|subtotal)\b|,-?\d+(?:\.\d\d)?(?:,|$)/im;
/**
 * What a court says when it decides. It keeps the order row from taking a "change order" or a
 * "work order" for a court's order, since their titles have the same form.
 */
const ORDERED =
  /\b(?:it is (?:hereby |so |therefore |further )?(?:ordered|adjudged)|so ordered|the court (?:hereby )?(?:grants|denies|finds|orders|concludes)|before the court|(?:motion|petition|application|request) is (?:hereby )?(?:granted|denied|dismissed))\b/i;
/**
 * Names of the parties to a case. A "customer complaint" about stale bread has none of them, and
 * so is not marked as a pleading.
 */
const LITIGATED = /\b(?:plaintiff|defendant|petitioner|respondent|appell(?:ant|ee))s?\b/i;
/**
 * A line that opens with a question's "Q", with or without the line number of a transcript before
 * it, as in "1 Q. Good morning". The m flag tries every line. Capitals matter here, and a line
 * that begins with "Questions" does not count, as a full stop, a colon or white space must follow
 * the Q.
 */
const QUESTIONED = /^\s*(?:\d+\s+)?Q[.:\s]/m;

/** Other papers, by the noun that their title ends in, and what their words must bear out. */
const TITLES: [kind: string | undefined, noun: RegExp, borneOut?: RegExp][] = [
  ["agreement", /\b(?:agreement|lease|sublease|nda|covenant not to compete)$/, AGREED],
  ["contract", /\bcontract$/, AGREED],
  [
    "financial",
    /\b(?:invoice|credit memo|receipt|ledger|balance sheet|(?:bank|account|billing|itemized|income|financial|brokerage|credit card) statement|(?:hospital|medical|itemized) bill|profit and loss(?: statement)?|trial balance|accounts receivable|rent roll)$/,
    CHARGED,
  ],
  ["report", /\breport$/],
  ["order", /^(?:[\w-]+ ){0,4}(?:order|judgment|opinion)$/, ORDERED],
  ["motion", /\bmotion$/, LITIGATED],
  ["pleading", /\b(?:complaint|answer|counterclaim)$/, LITIGATED],
  ["discovery", /\binterrogatories$/, LITIGATED],
  ["deposition", /\bdeposition(?: transcript| testimony)?$/, QUESTIONED],
  ["transcript", /\b(?:hearing|trial|court|call) transcript$/],
];
/** Papers of their own, whatever their titles go on to speak of. */
const OTHERS =
  /\b(?:notice|form|application|checklist|summary|letter|statement|will|testament|deed|policy|guide|guidelines|handbook|certificate|power|estimate|quote|quotation|proposal|order|resolution|minutes|bylaws|articles|plan|note|notes|questions|questionnaire|comments|review|template|playbook|outline|index|list|log|schedule|request|demand|declaration|affidavit|record|records|interview|chronology|timeline|agenda|transcript|brief|memorandum|exhibit|appendix|terms|release|assignment|waiver|consent|guaranty|mortgage|bill|offer|claim)s?$/;
/** What a title says after these words is about something else. */
const TURN =
  /\s(?:of|for|to|between|by|with|re|regarding|about|on|in|from|dated|under|granting|denying|compelling|no\.?|number|#|nos\.?)(?:\s|$)|\s?[(:–—#/]|\s-\s|\s\d|\saccount\s\S*\d|,/;

/** Titles of those who explain such papers to others. */
const ABOUT_PAPERS = /\b(?:your|how|what|why|when|understanding|explained|sample|example|frequently|guide|tips)\b/;

/**
 * The kind of paper that a heading names; nothing when it names none.
 */
export function classOfTitle(heading: string, text: string): Found | undefined {
  // The checks below run from the special to the general and the first that applies gives the
  // answer, so their order is part of the rule. Checks on `title` see the whole heading, those on
  // `leading` only the part before the turn.
  const title = plain(heading);
  // Finds where the title starts to speak of something else: 8 in "contract for sale of real
  // estate", which leaves "contract".
  const turn = title.search(TURN);
  // A turn at 0, as in a title that opens with a bracket, would leave nothing, so such a title is
  // kept whole, like one with no turn. Then "settlement agreement and mutual release" loses its
  // second half, and closing marks such as "*" go, because the nouns in TITLES and OTHERS must
  // stand at the very end.
  const leading = (turn > 0 ? title.slice(0, turn) : title)
    .replace(/ and (?:general |mutual )?(?:release|order|waiver).*$/, "")
    .replace(/[^\w)]+$/, "");
  // This must come before the next check, which would take the word "understanding" for a sign of
  // an explaining article. It needs the whole title too: cut at "of", only "memorandum" would be
  // left, which OTHERS knows as a paper without a marked kind.
  if (/^memorandum of (?:understanding|agreement)\b/.test(title)) return { kind: "agreement" };
  // "Understanding Your Lease Agreement" would otherwise end in a noun of TITLES, and the
  // article's talk of parties who agree would bear it out. The empty object says that the title is
  // known, yet has no marked kind.
  if (ABOUT_PAPERS.test(title)) return {};
  // "First amendment to lease" is cut to "first amendment". Neither TITLES nor OTHERS holds these
  // two nouns, so without this branch such a title would count as unknown.
  if (/\b(?:amendment|addendum)$/.test(leading)) {
    return { kind: AGREED.test(text) ? "agreement" : undefined };
  }
  // Cut at "of", this title would be a mere "statement", which OTHERS leaves without a kind. If
  // the text shows no charges, the plain "statement of account" falls through to just that result.
  if (/^(?:account )?statement of account\b/.test(title) && CHARGED.test(text)) return { kind: "financial" };
  // Here the noun that matters comes after the "of": "transcript of the deposition of Miguel Sanz"
  // is a deposition, "transcript of recorded call" a transcript. The title alone decides, whereas
  // the deposition row of TITLES asks for questions in the text.
  if (/^transcript of\b/.test(title)) return { kind: /\bdeposition\b/.test(title) ? "deposition" : "transcript" };
  // Only the first row whose noun fits is used. When the text does not bear it out, no later row
  // is tried.
  const found = TITLES.find(([, noun]) => noun.test(leading));
  if (found) {
    const [kind, , borneOut] = found;
    // A row without a third entry, such as that for reports, needs no support from the text. A
    // title that lacks its support still counts as known: a "change order" without a court's words
    // gives an object with an undefined kind, and does not go on to OTHERS.
    return { kind: !borneOut || borneOut.test(text) ? kind : undefined };
  }
  // "Exhibit list" ends in a noun of OTHERS and gives the empty object; "curriculum vitae" ends in
  // none and gives undefined, which leaves the question open for the caller.
  return OTHERS.test(leading) ? {} : undefined;
}
