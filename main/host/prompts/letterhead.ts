/** How letters are put on the firm's own letterhead. */

/** The firm's Word template in the workspace. */
export type LetterheadFile = {
  relPath: string;
  /** Placeholders of its header that want a value. */
  tokens: string[];
  /** The firm's model letter. */
  exemplarBodyText: string;
};

/**
 * Counted in characters after trimming, so a longer letter may break off in the middle of a word.
 */
const MAX_MODEL_LETTER_CHARS = 2500;

export function letterheadFileBlock({ relPath, tokens, exemplarBodyText }: LetterheadFile): string {
  // A blank model letter becomes an empty string here, and the lines that introduce it are then
  // left out together with its tags.
  const modelLetter = exemplarBodyText.trim().slice(0, MAX_MODEL_LETTER_CHARS);
  // The parts that depend on the template are spread in as empty lists when there is nothing to
  // say, so they leave no blank lines behind.
  return [
    "## FIRM LETTERHEAD TEMPLATE (letters only)",
    `The firm's official letterhead is \`${relPath}\`, a Word template whose headers and footers carry the firm's identity. Every outgoing letter (demand letter, engagement letter, general correspondence) MUST be generated on it.`,
    "- The demand-letter skill, which makes every letter, takes a `letterhead` block in its specification: pass the template's path and the values of its header placeholders as its instructions describe. Don't build letters by hand.",
    "- Never type the firm's name and address at the top of a letter's body, since the header carries them. Begin with the date and the recipient.",
    "- Court filings, memos, chronologies, tables and packets are not letters and never go on letterhead.",
    ...(tokens.length > 0 ? [`- Header placeholders to supply values for: ${tokens.join(", ")}`] : []),
    ...(modelLetter
      ? [
          "The firm's model letter follows. Keep its conventions (place of the date, RE: line, salutation, closing, signature block, cc and enclosures) and replace all of its content.",
          `<firm_letter_conventions>\n${modelLetter}\n</firm_letter_conventions>`,
        ]
      : []),
  ].join("\n");
}
