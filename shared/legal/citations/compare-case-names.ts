/** Whether a cited caption can be the case that an index calls otherwise, and whether many cases have such a caption. */
import {
  CAPTION_SPLIT,
  type CaptionWord,
  captionWords,
  citedCaptionWords,
  GENERIC_PARTY,
  isShortFor,
} from "./caption-words";

/** Whether a cited caption can be the case that an index calls `candidate`. */
export function captionMatches(cited: string, candidate: string): boolean {
  const [left = "", right] = cited.split(CAPTION_SPLIT);
  const [otherLeft = "", otherRight] = candidate.split(CAPTION_SPLIT);
  if (right === undefined || otherRight === undefined) return holds(candidate, citedCaptionWords(cited));
  const [leftWords, rightWords] = [citedCaptionWords(left), citedCaptionWords(right)];
  return (
    (holds(otherLeft, leftWords) && holds(otherRight, rightWords)) ||
    (holds(otherLeft, rightWords) && holds(otherRight, leftWords))
  );
}

function holds(text: string, cited: readonly CaptionWord[]): boolean {
  const known = captionWords(text);
  return (
    cited.length > 0 &&
    cited.every(
      ({ word, isAbbreviation }) =>
        known.includes(word) || (isAbbreviation && known.some((other) => isShortFor(word, other))),
    )
  );
}

/** Whether many cases have such a caption: "State v. Smith", "In re Estate of Smith". */
export function captionIsGeneric(cited: string): boolean {
  const distinctive = (text: string) =>
    new Set(citedCaptionWords(text).flatMap(({ word }) => (GENERIC_PARTY.has(word) ? [] : [word]))).size;
  const [left = "", right] = cited.split(CAPTION_SPLIT);
  return right === undefined ? distinctive(cited) < 2 : distinctive(left) === 0 || distinctive(right) === 0;
}
