/** Whether the user has written something themselves, or the assistant has it from elsewhere, such as a document. */

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
const digitsOf = (text: string): string => text.replace(/\D/g, "");
const isNumber = (text: string): boolean => /^[\d\s()+./-]+$/.test(text);

const MAX_TYPED_CHARS = 1500;
/** What is longer was hardly typed: a pasted letter or mail speaks for whoever wrote it. */
export const isTyped = (text: string): boolean => text.length <= MAX_TYPED_CHARS;

/** What a note says beside its matter: "The user prefers short memos" for "I like my memos short". */
const NOTE_WORDS = new Set(
  "a an and are as at be by did do does for from he her his i in is it its like likes my now of on or please prefer prefers she that the their them they this to user user's uses use wants want when with attorney lawyer s".split(
    " ",
  ),
);
const rootOf = (word: string): string => word.replace(/(?:ing|ed|es|s|e)$/, "");

/** A note in the assistant's words holds nothing but what the user has typed. */
export function isToldByUser(messages: readonly string[], note: string): boolean {
  const typed = messages.filter(isTyped);
  const known = new Set(typed.flatMap(wordsOf).map(rootOf));
  return wordsOf(note).every((word) => NOTE_WORDS.has(word) || known.has(rootOf(word)));
}

/** Without such a word, or in another order, a sentence may say the contrary. */
const TURNING =
  /\b(?:no|not|never|none|nothing|nobody|neither|nor|cannot|without|except|unless|only|until|before|after|than)\b|n['’]t\b/i;

/** As `isToldByUser`, for what is read for good: a ban must not become an order by leaving out its "not". */
export function isNotedFromUser(messages: readonly string[], note: string): boolean {
  const told = coreOf(note);
  const sentences = messages.filter(isTyped).flatMap((text) => text.split(/[.!?]\s|\n/));
  const taken = sentences.filter((sentence) => !TURNING.test(sentence) || told.includes(coreOf(sentence)));
  return isToldByUser(taken, note);
}

function coreOf(text: string): string {
  const words = wordsOf(text).filter((word) => !NOTE_WORDS.has(word));
  return ` ${words.map(rootOf).join(" ")} `;
}

/** Every text in a tool's input stands in the user's messages, whatever its capitals, order and punctuation. */
export function isSaidByUser(messages: readonly string[], input: unknown): boolean {
  const typed = messages.filter(isTyped);
  const known = new Set(typed.flatMap(wordsOf));
  return textsIn(input).every((text) =>
    isNumber(text)
      ? typed.some((message) => digitsOf(message).includes(digitsOf(text)))
      : wordsOf(text).every((word) => known.has(word)),
  );
}

function textsIn(value: unknown): string[] {
  if (typeof value === "string") return [value];
  return typeof value === "object" && value !== null ? Object.values(value).flatMap(textsIn) : [];
}
