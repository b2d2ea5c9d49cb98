/** Tells a motion in the Middle District of Florida whose movant has to confer with the other side first. */

const COURT = "middle district of florida";
const CAPTION_CHARS = 1500;
const TITLE_CHARS = 120;
/** Papers that may speak of a motion and are none. */
const OTHER_PAPER =
  /certificate of service|declaration|affidavit|\b(?:order|notice|response|reply|opposition|memorandum|complaint|answer|stipulation)\b/;
const MOTION = /\bmotion\b/g;
const EXEMPT =
  /summary judgment|judgment on the pleadings|injunct|restraining order|class certification|certify (?:a|the) class|rule 11|sanctions/;

/** `text` is in lower case. */
export function isPlainFlmdMotion(text: string): boolean {
  for (let at = text.indexOf(COURT); at >= 0 && at < CAPTION_CHARS; at = text.indexOf(COURT, at + 1)) {
    const start = at + COURT.length;
    const other = OTHER_PAPER.exec(text.slice(start, start + CAPTION_CHARS))?.index ?? CAPTION_CHARS;
    for (let end = text.indexOf("\n", start); end >= 0 && end - start <= other; end = text.indexOf("\n", end + 1)) {
      if (isMotionTitle(text, end + 1)) return true;
    }
  }
  return false;
}

/** A title is followed by the paper: a last line is none. */
function isMotionTitle(text: string, start: number): boolean {
  const end = text.indexOf("\n", start);
  if (end < 0) return false;
  const line = text.slice(start, end);
  return Array.from(line.slice(0, TITLE_CHARS).matchAll(MOTION)).some(
    ({ index }) => !OTHER_PAPER.test(line.slice(0, index)) && !EXEMPT.test(line.slice(index)),
  );
}
