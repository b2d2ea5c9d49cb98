/** What somebody wants from the application itself, as opposed to the assistant or a text. */
import { capitalized } from "../../../shared/text/capitalized";
import { plainLetters } from "../../../shared/text/plain-letters";

/** Tests whether one of the phrases occurs; "…" stands for anything between two of its words. */
function occurs(...phrases: string[]): (text: string) => boolean {
  const pattern = new RegExp(`\\b(?:${phrases.map((phrase) => phrase.replaceAll("…", "\\b.*\\b")).join("|")})\\b`);
  return (text) => pattern.test(plainLetters(text).replace(/\s+/g, " "));
}

const MOST_WORDS = 14;
const EXCHANGE_PARTS = [
  "sections?|messages?|exchanges?|reply|replies|responses?|answers?|questions?|parts?|turns?",
].join("|");
const namesAPaper = occurs("letter|memo|document|draft|motion|brief|contract|complaint|pleading");
const removesRecent = occurs(
  `(?:delete|remove|erase|get rid of|undo)…(?:last|latest|previous|most recent)…(?:${EXCHANGE_PARTS})`,
);

/** "Delete your last answer." */
export const removesLastExchange = (text: string): boolean => !namesAPaper(text) && removesRecent(text);

const TEXT_PARTS = [
  "(?:section|paragraph|sentence|line|part|page|message|response|answer|question)s?",
  "(?:exchange|heading|bullet|clause|footnote|word)s?",
  "reply|replies|letter|memo|document|draft",
].join("|");

/** "Take out the second paragraph." */
export const removesAPart = occurs(`(?:delete|remove|erase|cut|strike|take out|get rid of|drop)…(?:${TEXT_PARTS})`);

const FORMS = "support case|support ticket|support request|contact form|bug report|feedback(?: form)?";
const CLIENT_FIELDS = "client|name|spelling|email|phone|(?:mailing )?address|primary contact|lead attorney";

const asksTheApp = occurs(
  "(?:new|another|different|other) chat",
  "(?:leave|close|exit|get out of) (?:this|the) chat",
  "go back|go to|back to|take me|switch to|show me (?:the|my)|pull up|bring up|start over",
  "open(?: up)? (?:the|a|my|that|this|another)",
  `(?:open|start|file|create|send|submit|make|fill out)(?: up)?(?: (?:an?|the))? (?:${FORMS})`,
  "report(?: (?:a|this))? (?:bug|problem)|contact (?:support|tolvo|you)|give praise",
  "(?:delete|remove) (?:this|the|that) chat|(?:rename|retitle) (?:this|the|that) (?:chat|thread)",
  "(?:create|open|start|add|set up|make)(?: an?)?(?: new)? (?:client|matter)",
  "(?:run|check)(?: a)? conflicts?",
  `(?:update|change|fix|correct|edit|set)(?: (?:the|this|that|his|her|their))? (?:${CLIENT_FIELDS})`,
  "add(?: (?:an?|the))? (?:phone|mailing address)",
  "(?:delete|archive|remove)(?: (?:the|this|that))? client",
);

/** "Why did he go back to work?" is about the case. Who asks for something on the screen speaks of "me" or "you". */
const asksAboutOthers = (text: string): boolean =>
  /^(?:(?:and|so|but|well|ok|okay)[\s,]+)*(?:who|whom|whose|what|when|where|why|how|which|did|does|has|had|was|were|is|are)\b(?!.*(?:[.,;?!] |\b(?:i|me|my|you|your|we|us|our)\b))/.test(
    plainLetters(text).trim(),
  );

export function isAppRequest(text: string): boolean {
  if (text.trim().split(/\s+/).length > MOST_WORDS || asksAboutOthers(text)) return false;
  return removesLastExchange(text) || (asksTheApp(text) && !removesAPart(text));
}

const beginsWithOpening = /^(?:(?:please|can you|could you|would you|now|ok|okay)[\s,]+)*open\b/;
/** "Open Reyes", which may also begin a text: it is a request once something was opened for it. */
export const asksToOpen = (text: string): boolean =>
  text.trim().split(/\s+/).length <= MOST_WORDS && beginsWithOpening.test(plainLetters(text).trim());

export const asksToRename = occurs(
  "renamed?|changed?|fix|fixed|correct|correction|update|edit|spell|spelled|spelling|should be",
  "call (?:it|them|him|her)|name (?:is|to)|misspelled|wrong|not right",
);

const NOTE_REQUEST = new RegExp(
  [
    /^\s*(?:(?:please|can you|could you|would you|let['’]?s|i want to|i['’]d like to|go ahead and)[\s,]+)?/,
    /(?:(?:add|take|make|write|jot|start|open|create)(?: down)? (?:an|a|another) (?:new )?note|(?:a )?new note)\b/,
    /(?:[\s,]+(?:that says|saying|that)\b)?[\s:,.;—–-]*/,
  ]
    .map(({ source }) => source)
    .join(""),
  "i",
);
/** "Add a note to the Smith file" says where, not what. */
const SAYS_WHERE = /^(?:of|to|on|about|in|into|for|from|at|with|regarding|under|here|there)\b/i;

/** A new note and what it says, which may be nothing yet. */
export function asksForNewNote(text: string): { text: string } | undefined {
  const request = NOTE_REQUEST.exec(text)?.[0];
  if (!request) return undefined;
  const note = text
    .slice(request.length)
    .replace(/(?:^|[\s,]+)please[.!]?\s*$/i, "")
    .trim();
  return SAYS_WHERE.test(note) ? undefined : { text: capitalized(note) };
}

/** How recognisers write the name; only the first is no other word, and can be corrected anywhere. */
const SOUND_ALIKES = ["talvo", "tolva", "tolbo", "tulvo", "tovo", "dolvo", "tolvow", "volvo"];
const WAKE_PHRASE = new RegExp(
  `^\\s*(?:hey|hi|okay|ok|o\\.k\\.)[\\s,.!-]+(?:tolvo|${SOUND_ALIKES.join("|")})\\b[\\s,.!?-]*`,
  "i",
);
const MISHEARD_NAME = new RegExp(`\\b${SOUND_ALIKES[0]}\\b`, "gi");

export function stripWakePhrase(text: string): string {
  const phrase = WAKE_PHRASE.exec(text)?.[0];
  return (phrase ? capitalized(text.slice(phrase.length)) : text).replace(MISHEARD_NAME, "Tolvo");
}
