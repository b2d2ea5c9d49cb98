/** Tells when a quotation of the record leaves out words that turn what was said: a "not", an exception, a refusal. */
import { lostNegation, needleMatches } from "../holds-quotation";

const LEAVES_OUT = /…|\. ?\. ?\.|\[/;
/** "A. No, I braked" denies what was asked, and not what the witness goes on to say. */
const ANSWERS_NO = /\b(a\. )no, /g;

/** One text is searched for many quotations. */
let lastRead = { text: "", testimony: "" };

/** Both normalized. */
export function lostWords(text: string, quotation: string): string | undefined {
  if (!LEAVES_OUT.test(quotation)) return undefined;
  if (lastRead.text !== text) lastRead = { text, testimony: text.replace(ANSWERS_NO, "$1") };
  return lostNegation(lastRead.testimony, quotation);
}

/** The same of all readings of a document. One that holds the whole words is enough. */
export function lostInAll(readings: readonly string[], quotation: string): string | undefined {
  if (!LEAVES_OUT.test(quotation)) return undefined;
  const holding = readings.filter((reading) => needleMatches(reading, quotation));
  const losses = holding.map((reading) => lostWords(reading, quotation));
  return losses.every(Boolean) ? losses[0] : undefined;
}

export const lossDetail = (lost: string): string =>
  `The quotation leaves out words that change what was said. The document reads: “…${lost}…”.`;
