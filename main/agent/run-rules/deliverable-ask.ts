/**
 * Whether a message asks for a document ("Please draft a motion to compel"): the assistant is reminded once when it
 * writes none.
 */

const MAX_ASK_MESSAGE_CHARS = 4000;
const MAX_ASK_CHARS = 200;

const ASK_PREFIX = `please|pls|kindly|ok|okay|now|next|also|then|and|so|go ahead and|can you|could you|would you|will you|
  i need you to|i'd like you to|i would like you to|i want you to|let's|lets`;
const ASK_VERB = "prepare|draft|write|compose|put together|generate|create";
/** "A brief in opposition", but not "a brief overview". */
const AFTER_BRIEF =
  "in|on|to|for|of|about|regarding|and|that|with|by|under|from|based|before|after|as|at|due|we|i|[a-z]+ing";
const BRIEF = `briefs|brief(?=\\W*$|[,;:]|\\s+(?:${AFTER_BRIEF})\\b)`;
/** "A simple will", but not "what the court will do". */
const WILL = "wills|(?<=\\b(?:a|the|his|her|their|new|last|living|simple|mutual|pour-over)\\s|'s\\s)will";
const DELIVERABLE_NOUN = `jury instructions?|instructions|motions?|responses?|memos?|memorandum|letters?|${BRIEF}|complaints?|
  petitions?|agreements?|contracts?|notices?|declarations?|affidavits?|oppositions?|reply|replies|pleadings?|subpoenas?|
  interrogatories|requests? for production|requests? for admissions?|stipulations?|proposed orders?|engagement letters?|
  demand letters?|demands?|settlement offers?|settlement proposals?|releases?|${WILL}|trusts?|leases?|deeds?`;
/** After one of these the document is only what the real object is about: "a summary of the motion". */
const GAP_STOP = "of|about|regarding|on|for|from|with|in|re|into|over|under";
/** The noun only describes one of these: "a motion checklist". */
const NOT_THE_HEAD = `review|checklist|summary|summaries|analysis|table|chart|timeline|list|outline|comparison|questions?`;

const words = (list: string) => `(?:${list.replace(/\s*\n\s*/g, "")})\\b`;

const DELIVERABLE_ASK_RE = new RegExp(
  [
    `^\\s*(?:${words(ASK_PREFIX)}[\\s,]+)*`,
    `${words(ASK_VERB)}\\s+`,
    "(?!(?:to|for)\\b)(?!(?:me|us|him|her|them)\\s+for\\b)",
    `(?:(?!${words(GAP_STOP)})\\S+\\s+){0,8}?`,
    `(?<noun>${words(DELIVERABLE_NOUN)})(?!\\s+${words(NOT_THE_HEAD)})`,
  ].join(""),
  "i",
);

/** Neither "responses to the request for production of text messages" nor "a response to the motion, and email it". */
const MAIL = /(?<!\bof (?:text )?)\b(?:e-?mails?|messages?)\b(?! (?:it|them|me|us)\b)/i;
/** "A demand email" */
const MAIL_BEHIND = /^\s+(?:e-?mails?|messages?)\b/i;
/** "An email with the notice", but not "an email and a letter". */
const MAIL_BEFORE = /\b(?:e-?mails?|messages?)\b(?!.*(?:\band\b|&|,))/i;

/** The text of a mail belongs into the answer, to be copied from there. */
function isForMail({ 0: ask, input, groups }: RegExpExecArray): boolean {
  const noun = groups?.noun ?? "";
  // "Draft a reply to Tom's e-mail"
  if (/^(?:repl|response)/i.test(noun) && MAIL.test(input)) return true;
  return MAIL_BEHIND.test(input.slice(ask.length)) || MAIL_BEFORE.test(ask.slice(0, -noun.length));
}

/** The sentence that asks for a document, or nothing. */
export function extractDeliverableAsk(message: string): string | undefined {
  const text = message.trim();
  if (text === "" || text.length > MAX_ASK_MESSAGE_CHARS) return undefined;
  const sentence = (text.split(/(?<=[.!?])\s|\n/, 1)[0] ?? "").trim();
  const ask = DELIVERABLE_ASK_RE.exec(sentence);
  if (!ask || isForMail(ask)) return undefined;
  return sentence.replace(/[.!?]+$/, "").slice(0, MAX_ASK_CHARS);
}

export const deliverableNudge = (ask: string): string =>
  `[System: The user asked: "${ask}". This turn ended without producing that document — no file was written. Produce it now as a document in Generated Documents/ (use the skill for that document type). If you genuinely cannot — you need facts, a decision, or a source from the user — say exactly what is missing in one short list, and do not stop without either the document or that list.]`;
