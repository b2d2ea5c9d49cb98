/** Tells letters and memoranda, which may name a court, from papers that are filed with one. */

/** How a letter greets and a memorandum begins. */
const SALUTATION = /^[^\w\n]*dear [^\n]{1,80}[:,]\s*$/im;
const SENDER = /^[^\w\n]*from\s*[:|\t]/im;

/** Letters and memoranda name cases and courts, and go to none. */
export function isLetter(head: string): boolean {
  return SALUTATION.test(head);
}

export function isMemo(head: string): boolean {
  return SENDER.test(head) && !isLetter(head);
}

export function isLetterOrMemo(head: string): boolean {
  return isLetter(head) || isMemo(head);
}
