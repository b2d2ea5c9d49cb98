/**
 * Quoted amounts, dates and periods. A filing stands or falls with them, however short they are, and whoever puts one in
 * quotation marks after naming a paper says that it stands there: "The summons gives “21 days”".
 */

const MONTH =
  "(?:Jan(?:uary)?|Feb(?:ruary)?|Mar(?:ch)?|Apr(?:il)?|May|June?|July?|Aug(?:ust)?|Sept?(?:ember)?|Oct(?:ober)?|Nov(?:ember)?|Dec(?:ember)?)";
const FIGURE = [
  String.raw`[$€£] ?\d`,
  String.raw`\d[\d,.]* ?(?:%|percent\b|dollars\b)`,
  String.raw`\d+ (?:business |calendar |court |working )?(?:hours?|days?|weeks?|months?|years?)\b`,
  String.raw`${MONTH}\.? \d{1,2}\b`,
  String.raw`\d{1,2} ${MONTH}\b`,
  String.raw`\d{1,2}/\d{1,2}/\d{2,4}\b`,
  // As contracts write it: "three percent (3%)", "forty-five (45) days"
  String.raw`(?:[a-z]+[ -]){1,5}\([$€£]? ?\d[\d,.]*%?\)`,
].join("|");
/** "no later than May 4", and not "I never paid the $500". */
const BEGINS_WITH_FIGURE = new RegExp(
  String.raw`^\W*(?:(?:an?|the|of|at|by|on|in|to|for|from|up|or|before|after|until|within|about|no|not|later|earlier|more|less|least|most|excess|than)\s+)*(?:${FIGURE})`,
  "i",
);
const MAX_WORDS = 6;

/** Whether hardly more is quoted than a figure. */
export const isFigure = (quotation: string): boolean =>
  BEGINS_WITH_FIGURE.test(quotation) && quotation.trim().split(/\s+/).length <= MAX_WORDS;

const PAPER =
  "(?:e-?mail|letter|memo|memorandum|message|invoice|estimate|proposal|bid|report|minutes|log|receipt|lease|contract|agreement|policy|certificate|affidavit|declaration|complaint|petition|deed|mortgage|note|summons|(?<!in )order|judgment|stipulation|subpoena|motion|docket|settlement|schedule|warranty|specification|amendment|addendum|notice(?! (?:period|requirement|provision|deadline)))";
const NAMED = String.raw`(?:\b(?:[Tt]he|[Yy]our|[Hh]is|[Hh]er|[Oo]ur|[Tt]heir|[Ii]ts|\w+['’]s?) (?:[\w-]+ ){0,3}|(?<![\w-] )(?=[A-Z]))${PAPER}\b`;
/** Behind another clause the figure may be somebody else's. */
const SAME_CLAUSE = String.raw`(?:(?!\b(?:but|while|whereas|although|though|because|so)\b)[^"“”;]){0,80}`;
/** The paper speaks: "Send the complaint by “May 4”" quotes nothing. */
const SPEAKS = String.raw`(?:^[\W\d]*|[,;:(] ?|\b(?:under|in|per|by|according to|as|that|and|but|yet|when|where|since|because|while|although|though|then|here) )`;
const PAPER_AHEAD = new RegExp(`${SPEAKS}${NAMED}${SAME_CLAUSE}$`, "i");
const PAPER_BEHIND = new RegExp(String.raw`^[^"“”.;,]{0,30}\b(?:under|in|by|per) ${NAMED}`, "i");
/** A figure that the law sets, and one that is only supposed, named or denied, need stand in no paper. */
const OTHERWISE =
  /\b(?:statut\w*|laws?|rules?|act|code|regulations?|if|whether|unless|suppos\w+|assum\w+|not|never|no(?!\.)|nowhere|nothing|lacks?|without|means?)\b|n['’]t\b|\((?:the |an? )?$/i;

/** Whether the words around a quoted figure can't say that it stands in a paper. */
export const isOtherFigure = (lead: string, tail: string): boolean => OTHERWISE.test(lead) || OTHERWISE.test(tail);

export const isFigureOfPaper = (lead: string, tail: string): boolean =>
  PAPER_AHEAD.test(lead) || PAPER_BEHIND.test(tail);
