/** Reads short answers: yes, no, and which of several. In doubt an answer is none, and the question is asked again. */
import { plainLetters } from "./plain-words";

const MOST_WORDS = 6;
const NO = /\b(?:no|nope|nah|cancel|don'?t|do not|stop|never ?mind|leave it|keep it)\b/;
const NO_FIRST = new RegExp(`^${NO.source}`);
const YES_FIRST = /^(?:yes|yeah|yep|yup|sure|ok|okay|confirm|confirmed|do it|go ahead|delete it|please do)\b/;
const anyOf = (...words: string[]) => new RegExp(`\\b(?:${words.join("|")})\\b`);
/** "Okay, one moment", "yes, but the other one": nobody has agreed yet. */
const HOLD = anyOf(
  "wait|hold on|hang on|hold off|moment|minute|second|sec|later|not|never|but|unless|except",
  "other|another|instead|actually|rather|wrong",
);
/** "Okay, what does it delete?" */
const QUESTION = anyOf("first|if|only|what|which|who|whose|why|when|where|how|let me");

const plainAnswer = (text: string): string =>
  plainLetters(text)
    .replace(/[^a-z']+/g, " ")
    .trim();

const hasNo = (plain: string): boolean => NO.test(plain);

/** Whether a no stands anywhere in what was said. */
export const saysNo = (text: string): boolean => hasNo(plainAnswer(text));

const AGREEMENT = anyOf(
  "yes|yeah|yep|yup|sure|ok|okay|confirm|confirmed|do it|do that|go ahead|go for it|please|mm+ ?hmm|uh huh|mhm",
  "exactly|absolutely|definitely|of course|perfect|great|good|fine|works|let's",
  // "Correct the spelling" and "change the name to Jon" ask for something else.
  "(?:correct|right)(?= (?:yes|go|do|please|thank|thanks)\\b|$)",
  "(?:create|add|delete|remove|archive|save|update|change|start|send|submit|ask)" +
    "(?= (?:it|that|this|them|him|her|now|please|(?:the|this|that) (?:client|matter|chat|form))\\b|$)",
);

/** Whether somebody agrees in words of their own, and neither asks nor holds anything back. */
export function isAgreement(text: string): boolean {
  const said = plainAnswer(text);
  return !text.trim().endsWith("?") && AGREEMENT.test(said) && !hasNo(said) && !HOLD.test(said) && !QUESTION.test(said);
}

/** Whether the assistant reports a yes, in its own words or the user's. */
export function reportsYes(answer: string): boolean {
  const given = plainAnswer(answer);
  const isListed = /^(?:yes|y|yeah|yep|yup|confirm|confirmed|ok|okay|sure|do it|go ahead|delete|start)\b/.test(given);
  return (isListed || isAgreement(given)) && !hasNo(given);
}

export function confirmAnswer(text: string): "yes" | "no" | undefined {
  const said = plainAnswer(text);
  if (!said || said.split(" ").length > MOST_WORDS) return undefined;
  if (NO_FIRST.test(said)) return "no";
  if (said === "correct") return "yes";
  return YES_FIRST.test(said) && isAgreement(said) ? "yes" : undefined;
}

/** What is on the screen is not what the user meant. */
export const rejectsConfirm = (text: string): boolean =>
  /^(?:no|nope|nah|wrong|not quite|not right|that's (?:wrong|not right)|that is (?:wrong|not right)|incorrect)\b/.test(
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
