/** The parts that papers play in a case, as their titles and the rules' phrases tell them. */

export type PaperRole =
  | "supplemental-authority"
  | "amicus"
  | "statement-of-facts"
  | "objection"
  | "reply"
  | "supplemental-brief"
  | "motion"
  | "supporting-memorandum"
  | "petition"
  | "opposition"
  | "answering-brief"
  | "opening-brief";

/**
 * Expects lower-case text. It can match nothing at all, so a phrase without an article or party
 * passes unchanged.
 */
const LEAD =
  /^(?:(?:an?|the|any|each|every)\s+)?(?:(?:party|movant|appellant|appellee|petitioner|respondent|plaintiff|defendant|cross-[a-z]+|opponent|nonmovant)(?:'s|s'|’s)?\s+)*/;

/** "Acme Holdings, Inc.'s" before what the paper is. */
const TITLE_POSSESSIVE_LEAD = possessiveLead(
  "in to for of on and or re the a an response reply opposition motion memorandum brief notice objection objections " +
    "petition answer statement application",
);

/**
 * Needed because `OTHER_MOTION` refuses a motion followed by "to" or "for": "second amended motion
 * for sanctions" is caught here, by two of these words.
 */
const TITLE_MOTION_LEAD =
  /^(?:(?:emergency|urgent|expedited|time-sensitive|amended|corrected|renewed|supplemental|joint|unopposed|opposed|partially opposed|consent|agreed|stipulated|verified|omnibus|consolidated|ex parte|first|second|third|fourth|fifth)\s+){1,3}motion\b/;

/** The roles of a paper by its title, or of the papers that a limit's phrase names. */
export function rolesOfPhrase(phrase: string, side: "title" | "limit"): Set<PaperRole> {
  // The patterns below are mostly anchored at the start, so whatever precedes the paper's name has
  // to go first.
  let text = phrase.toLowerCase().replace(LEAD, "").trim();
  if (side === "title") text = text.replace(TITLE_POSSESSIVE_LEAD, "").replace(LEAD, "").trim();
  // None of the patterns passed in has the global flag, so `test` carries no position from one
  // call to the next.
  const says = (pattern: RegExp) => pattern.test(text);
  const isMotion = says(/^motion\b/);

  // The first check that fits decides, so the order matters: narrow kinds come before the motions,
  // oppositions and briefs whose words they may contain.
  if (says(/supplemental authorit/)) return roles("supplemental-authority");
  if (says(/\bamicus\b/) && !isMotion) return roles("amicus");
  if (says(/^statement\b|material facts|additional facts/)) return roles("statement-of-facts");
  if (says(/^objection/)) return roles("objection");
  // "Motion for leave to file a reply brief" holds "reply brief" too, and stays a motion through
  // `isMotion`.
  if (says(/^(?:\S+\s+){0,2}reply\b|reply (?:brief|memorand)/) && !isMotion) return roles("reply");
  if (says(/^supplemental brief/)) return roles("supplemental-brief");
  if (isMotion || says(OTHER_MOTION) || (side === "title" && says(TITLE_MOTION_LEAD))) {
    return roles("motion", says(/incorporated memorand|memorandum of law/) && "supporting-memorandum");
  }
  if (says(/^(?:petition|application)\b/)) {
    return roles("petition", says(/\b(?:and|and the|or) response\b/) && "opposition");
  }
  // Has to precede `OPPOSITION`, which also matches a leading "answer" and would add "opposition"
  // to the title "Answer Brief".
  if (says(/^(?:answer|answering|response|responsive) brief/)) return roles("answering-brief");
  if (says(OPPOSITION)) {
    const answersBrief = says(/\bbrief\b/) && !says(/\bmotion\b/);
    // A title counts as opposing in any case; a limit on a "response to the initial brief" names
    // no motion or the like and gets "answering-brief" alone.
    const opposes = side === "title" || says(/\b(?:motion|petition|objection|application)\b/);
    return roles(answersBrief && "answering-brief", (opposes || !answersBrief) && "opposition");
  }
  if (says(SUPPORTING_MEMORANDUM)) {
    return roles("supporting-memorandum", says(/in response to|or response|opposing|opposition/) && "opposition");
  }
  const briefs = roles(says(OPENING_BRIEF) && "opening-brief", says(ANSWERING_BRIEF) && "answering-brief");
  if (briefs.size > 0) return briefs;
  // A bare "Brief" doesn't tell whose it is, so it takes both roles.
  if (says(/\bbrief\b/)) return roles("opening-brief", "answering-brief");
  return roles(says(/^memorand/) && "supporting-memorandum");
}

/** "Dispositive motion", but not what answers a motion. */
const OTHER_MOTION =
  /^(?!response|opposition|answer|memorand|brief)(?:\S+\s+){1,2}motion\b(?!\s+(?:to|for)\s)|^(?:\S+\s+)?motion and its incorporated/;
const OPPOSITION =
  /^(?:response|opposition|answer)\b|^(?:memorand\S*|brief)(?: of law)? (?:in opposition|opposing|in response)|^opposing memorand/;
const SUPPORTING_MEMORANDUM =
  /^(?:memorand|brief\b|attorney affidavit|argument\b)[^;]*?\bmotion\b|^memorandum of law in chief/;
const OPENING_BRIEF =
  /\b(?:initial|opening|principal)\b[^;]{0,30}\bbrief|brief of (?:an |the )?(?:appellant|petitioner)|(?:appellant|petitioner)(?:'s|s'|’s)? (?:principal |opening )?brief/;
const ANSWERING_BRIEF =
  /\b(?:answer|answering|response|responsive)\b[^;]{0,20}\bbrief|brief of (?:an |the )?(?:appellee|respondent)|(?:appellee|respondent)(?:'s|s'|’s)? (?:answering |principal )?brief/;

/** The papers that a limit's phrase names, each by itself: "initial/answer brief" names two. */
export function expandAlternatives(words: string): string[] {
  // Gives each alternative its own "brief" before the split; otherwise "initial or answer brief"
  // would leave a bare "initial", which has no role. The lookahead keeps "initial brief or answer
  // brief" from becoming "initial brief brief or answer brief".
  return words
    .replace(/\b(?!briefs?\b)([a-z-]{1,30})(?:\/| or )([a-z-]{1,30}) brief\b/g, "$1 brief or $2 brief")
    .split(ALTERNATIVES)
    .map((piece) => piece.trim())
    .filter(Boolean);
}

/**
 * An "or" splits only where a paper's name follows within a few words. The groups must stay
 * non-capturing, since `split` would put captured text among the pieces.
 */
const ALTERNATIVES =
  /;\s?|,? or (?=(?:(?:an?|the|any) )?(?:\S+ ){0,3}(?:brief|memorand|motion|response|reply|petition|objection|statement|notice|application))|, (?=[a-z]{1,30}ing\b)/;

/**
 * Returns a new Set on each call, which `limitsFor` relies on when it adds roles to the result.
 */
function roles(...found: (PaperRole | false)[]): Set<PaperRole> {
  return new Set(found.filter((role) => role !== false));
}

/**
 * Has to stay a hoisted function declaration: `TITLE_POSSESSIVE_LEAD` calls it while the module
 * loads, above this point.
 */
function possessiveLead(excluded: string): RegExp {
  // The excluded words stop the lead from swallowing the paper itself: "response to smith's
  // motion" would otherwise shrink to "motion".
  const name = `(?!(?:${excluded.split(" ").join("|")})(?:s?['’]|\\s))[a-z0-9.,&-]+`;
  return new RegExp(`^(?:${name}\\s+){0,4}${name}(?:'s|s'|’s|s’)\\s+`);
}
