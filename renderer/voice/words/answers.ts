/** Reads short answers: yes, no, and which of several. In doubt an answer is none, and the question is asked again. */
import { plainLetters } from "../../../shared/text/plain-letters";
import { nameWords, soundAlike } from "./compare-heard-names";

const MOST_WORDS = 6;
/** "No problem" turns nothing down. */
const NO = /\b(?:no(?! (?:problem|worries)\b)|nope|nah|cancel|don't|do not|stop|never ?mind|leave it|keep it)\b/;
const NO_FIRST = new RegExp(`^${NO.source}`);
const YES_FIRST = /^(?:yes|yeah|yep|yup|sure|ok|okay|confirm|confirmed|do it|go ahead|delete it|please do|correct)\b/;

const plainAnswer = (text: string): string =>
  plainLetters(text)
    .replace(/[^a-z']+/g, " ")
    .trim();

const hasNo = (plain: string): boolean => NO.test(plain);

/** Whether a no stands anywhere in what was said. */
export const saysNo = (text: string): boolean => hasNo(plainAnswer(text));

/** Words for one thing to be done: who is asked about deleting and says "remove it" agrees, "archive it" does not. */
const ACTIONS = ["delete|remove|erase", "create|add", "save|update|change", "start|send|submit|ask", "archive"];
const AGREEMENT = [
  "yes|yeah|yep|yup|sure|ok|okay|confirm|confirmed|correct|right|exactly|absolutely|definitely|of course|certainly",
  "do (?:it|that|so)|go ahead|go for it|let's do (?:it|that)|please(?: do)?|mm+ ?hmm|uh huh|mhm|perfect|great|good|fine|works",
].join("|");
const AROUND = "thanks|thank you|tolvo|now|then|that's|sounds|i (?:said|agree)|(?:and|that|all|it)(?= ?\\n)";

/**
 * Whether somebody agrees to what they are asked, and says nothing else: "okay, read that again" and "okay, forget it"
 * are no yes. The words of the question are their own too, as in "yes, delete John Smith".
 */
export function isAgreement(text: string, question = ""): boolean {
  if (text.trim().endsWith("?") || saysNo(text)) return false;
  const asked = nameWords(question);
  const action = ACTIONS.filter((verbs) => verbs.split("|").some((verb) => asked.includes(verb))).join("|");
  const agreement = action ? `${AGREEMENT}|(?:${action})(?: (?:it|that|this|them|him|her))?` : AGREEMENT;
  const said = plainLetters(text)
    .replace(/[^a-z0-9']+/g, " ")
    .trim()
    .replace(/^(?:(?:um+|uh+|oh|well|so) )+(?!huh)/, "");
  const rest = said.replace(new RegExp(`\\b(?:${agreement})\\b`, "g"), "\n");
  if (rest === said) return false;
  const others = nameWords(rest.replace(new RegExp(`\\b(?:${AROUND}|and(?= ?\n))\\b`, "g"), " "));
  return others.every((word) => asked.some((known) => soundAlike(word, known)));
}

/** Whether the assistant reports a yes, in its own words or the user's. */
export function reportsYes(answer: string): boolean {
  const given = plainAnswer(answer);
  const isListed = /^(?:yes|y|yeah|yep|yup|confirm|confirmed|ok|okay|sure|do it|go ahead|delete|start)\b/.test(given);
  return (isListed || isAgreement(given)) && !hasNo(given);
}

/** What somebody answers who may also speak of something else. `question` is what they are asked. */
export function confirmAnswer(text: string, question?: string): "yes" | "no" | undefined {
  const said = plainAnswer(text);
  if (!said || said.split(" ").length > MOST_WORDS) return undefined;
  if (NO_FIRST.test(said)) return "no";
  return YES_FIRST.test(said) && isAgreement(text, question) ? "yes" : undefined;
}

/** What is on the screen is not what the user meant. */
export const rejectsConfirm = (text: string): boolean =>
  /^(?:no(?! (?:problem|worries)\b)|nope|nah|wrong|not quite|not right|that's (?:wrong|not right)|that is (?:wrong|not right)|incorrect)\b/.test(
    plainAnswer(text),
  );

/** The place of a row, counted from the front; -1 is the last. */
export type Position = "either" | 0 | 1 | 2 | -1;

const POSITIONS: readonly [RegExp, Position][] = [
  [/\b(?:either|any|whichever|doesn't matter|does n't matter|don't care)\b/, "either"],
  [/\b(?:first|1st|top|newer|newest|latest|most recent)\b/, 0],
  [/\b(?:second|2nd)\b/, 1],
  [/\b(?:third|3rd)\b/, 2],
  [/\b(?:last|bottom|older|oldest)\b/, -1],
];

export function positionSaid(heard: string): Position | undefined {
  const said = plainLetters(heard)
    .replace(/[^a-z0-9']+/g, " ")
    .trim();
  if (!said || said.split(" ").length > MOST_WORDS) return undefined;
  // "Not the first, the second."
  const meant = said.replace(/\bnot the \w+\b/g, " ");
  return POSITIONS.find(([words]) => words.test(meant))?.[1];
}
