/** The words of a case's name: which of them tell it from others, and which are short for one another. */

const CAPTION_STOP = words("v vs in re ex parte the of and a an inc corp co llc ltd et al");
/** Kinds of parties and proceedings, which many cases share. */
export const GENERIC_PARTY = words(
  "state states united america people commonwealth government territory estate marriage matter guardianship adoption " +
    "interest dependency commitment custody petition application welfare child children minor",
);
export const CAPTION_SPLIT = /\svs?\.?\s/i;

export type CaptionWord = { word: string; isAbbreviation: boolean };

/** The words of a caption as an index writes it, in full. */
export function captionWords(text: string): string[] {
  return (
    withoutAccents(text)
      .toLowerCase()
      // "AT&T"
      .replace(/(?<=[a-z])&(?=[a-z])/g, "")
      // "O'Connor" is not Connor.
      .replace(/(?<![a-z])([do])['’](?=[a-z]{3})/g, "$1")
      .replace(/[^a-z\d\s]+/g, " ")
      .split(/\s+/)
      .filter(isCaptionWord)
  );
}

/** The words of a caption as a paper cites it, with its abbreviations. */
export function citedCaptionWords(text: string): CaptionWord[] {
  return (
    text
      // "Rapid-Am. Corp."
      .split(/[\s-]+/)
      .map((token) => token.replace(/^[^\p{L}\d]+/u, "").replace(/[,;:)]+$/, ""))
      .flatMap((token): CaptionWord[] => {
        if (!/\.$|['’](?:[A-Za-z]{1,2}|ship)$/.test(token)) {
          return captionWords(token).map((word) => ({ word, isAbbreviation: false }));
        }
        const word = token.toLowerCase().replace(/[^a-z\d]/g, "");
        return isCaptionWord(word) ? [{ word, isAbbreviation: true }] : [];
      })
  );
}

function isCaptionWord(word: string): boolean {
  return word.length > 1 && !CAPTION_STOP.has(word);
}

/** "cnty" is short for "county", "assn" for "association". */
export function isShortFor(short: string, word: string): boolean {
  if (short[0] !== word[0]) return false;
  let at = 0;
  for (const letter of word) if (letter === short[at]) at++;
  return at === short.length;
}

function withoutAccents(text: string): string {
  return text.normalize("NFD").replace(/\p{M}/gu, "");
}

export function words(list: string): ReadonlySet<string> {
  return new Set(list.split(" "));
}
