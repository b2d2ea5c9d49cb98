/** The kinds of paper that a matter receives, by words of the name or the beginning; the first that fits counts. */
const CLASSES: [string, RegExp][] = [
  ["transcript", /\b(?:transcript of|reporter's transcript)\b/i],
  ["deposition", /\bdeposition\b/i],
  ["discovery", /\b(?:interrogator(?:y|ies)|requests? for (?:production|admission)|subpoena)\b/i],
  // A court's opinion tells early which motion it decides.
  ["order", /\(slip opinion\)|\bdelivered the opinion of the court\b/i],
  ["motion", /\bmotion (?:to|for|in)\b/i],
  ["order", /\b(?:it is (?:hereby )?ordered|order (?:granting|denying|on))\b/i],
  ["pleading", /\b(?:complaint|answer and affirmative defenses|petition for)\b/i],
  ["agreement", /\b(?:agreement|lease)\b/i],
  ["contract", /\bcontract\b/i],
  ["financial", /\b(?:invoice|balance sheet|bank statement|receipt|ledger)\b/i],
  ["memo", /\b(?:memorandum|memo)\b/i],
  ["correspondence", /^(?:from|to|subject):|\b(?:dear (?:mr|ms|mrs|dr|sir|counsel)|sincerely|via e-?mail)\b/im],
  ["report", /\breport\b/i],
  ["exhibit", /\bexhibit [a-z0-9]+\b/i],
];

export function documentClassOf(filename: string, beginning: string): string | undefined {
  const words = filename.replace(/[_.-]+/g, " ");
  return [words, beginning.slice(0, 3000)]
    .map((text) => CLASSES.find(([, pattern]) => pattern.test(text))?.[0])
    .find((found) => found !== undefined);
}
