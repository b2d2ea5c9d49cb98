/** How long a question may be: 900 KB. Longer texts belong in the matter, as a document. */
import { invalid } from "../errors";

/** A stored message has to stay below a megabyte, with its other fields. */
const MAX_QUESTION_BYTES = 900_000;

export function refuseTooLong(question: string): void {
  if (new TextEncoder().encode(question).length <= MAX_QUESTION_BYTES) return;
  invalid("This message is too long. Add the text to the matter as a document, and ask about that.");
}
