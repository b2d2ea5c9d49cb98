/** How a question is sent with its files: its words, and where the assistant finds them. */

/** A file that was saved on this computer for the next question. */
export type DeskAttachment = { relPath: string; name: string };

export function questionWithFiles(words: string, files: readonly DeskAttachment[]): string {
  if (files.length === 0) return words;
  const [noun, them] = files.length === 1 ? ["file", "the attached file"] : ["files", "the attached files"];
  const question = words || `Please review ${them} and tell me what matters.`;
  const paths = files.map(({ relPath }) => relPath).join(", ");
  return `${question}\n\n[Attached ${noun} for this question — read with your document tools: ${paths}]`;
}
