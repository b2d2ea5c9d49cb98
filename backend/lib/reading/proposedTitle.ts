/**
 * Which title is proposed for a file whose name says nothing, such as “scan_001.pdf”: the heading by which the paper
 * names itself, a letter's subject, or the first line that is more than a date. Above those often stands only who wrote
 * it.
 */
import { saysNothing } from "../../../shared/file-names";
import { STATE_NAMES } from "../../../shared/legal/courts/state-names";
import { capitalized } from "../../../shared/text/capitalized";
import { escapeRegExp } from "../../../shared/text/escape-regexp";
import { toName } from "../clientPapers/writtenNames";
import { FIRST_NAMES } from "../conflicts/firstNames";
import { GREETING, headingIn } from "./documentClass";
import { IS_DATE } from "./ownDate";

/** Before what Tolvo has seen in a picture without words: nobody is to take it for the picture's own. */
export const SEEN_BY_TOLVO = "Description of the picture, by Tolvo: ";
const ITSELF = /^(?:this|the) (?:picture|image|photo|photograph) (?:shows|depicts) /i;

const DATE_LABEL = /^\s*(?:[a-z]+ )?dated?\s*:?/i;
const SUBJECT = /^\s*(?:re|subject)\s*:\s*(?=\S)/i;
const MAX_LENGTH = 120;
const UNNAMED_SHEET = /^sheet ?\d*$/i;
const MAIL = /^(?:From|Subject): /;
/** Stands beside a patient's name. */
const BIRTH = /[\s,;(–-]+(?:d\.?o\.?b\b|date of birth\b|born\b).*$/i;

/** The state stands at the head of what it issues: licenses, certificates and passports. */
const ISSUER = new RegExp(
  `^(?:(?:the )?(?:state|commonwealth|republic|kingdom|government) of [\\p{L} ]+|united (?:states(?: of america)?|kingdom)|${Object.values(STATE_NAMES).join("|")})(?:,? usa)?$`,
  "iu",
);
/** The line for machines: "P<USARUIZ<<LUCIA<MARIA<<<". */
const PASSPORT = /^\W{0,2}P[A-Z<][A-Z]{3}([A-Z<]+?)<<([A-Z<]+)/m;

export function proposedTitle(filename: string, firstPage = ""): string | undefined {
  if (!saysNothing(filename)) return undefined;
  if (firstPage.startsWith(SEEN_BY_TOLVO)) return titleOfPicture(firstPage.slice(SEEN_BY_TOLVO.length));
  const passport = passportIn(firstPage);
  if (passport) return passport;
  const lines = firstPage.split("\n");
  // What follows a letter's greeting is a piece of a sentence.
  const greeting = lines.findIndex((text) => GREETING.test(text.trim()));
  const head = greeting < 0 ? lines : lines.slice(0, greeting);
  const subject = lines.find((text) => SUBJECT.test(text))?.replace(SUBJECT, "");
  const person = subject && personIn(subject, firstPage);
  const about = person ? `${greeting < 0 ? "Re:" : "Letter re"} ${person}` : subject;
  const isTitle = (text: string) =>
    /[a-z]{3}/i.test(text) &&
    !UNNAMED_SHEET.test(text) &&
    !IS_DATE.test(text.replace(DATE_LABEL, "")) &&
    !ISSUER.test(text.trim());
  const first = head.find(isTitle);
  const date = greeting < 0 ? undefined : head.find((text) => IS_DATE.test(text));
  // What stands in a mail is often a piece of another paper.
  const heading = about && MAIL.test(firstPage) ? undefined : headingIn(firstPage);
  const line = heading ?? about ?? first ?? (date && `Letter of ${date.trim()}`);
  return line && line.trim().length <= MAX_LENGTH ? line.trim() : undefined;
}

function titleOfPicture(description: string): string | undefined {
  const [sentence = ""] = description.trim().split(/(?<=[.!?])\s/);
  const title = capitalized(sentence.replace(ITSELF, "").replace(/\.$/, ""));
  return title && title.length <= MAX_LENGTH ? title : undefined;
}

/** Whose passport it is. A scan may have letters for the signs that fill the line: the name stands above once more. */
function passportIn(page: string): string | undefined {
  const [line, last = "", first = ""] = PASSPORT.exec(page) ?? [];
  if (!line) return undefined;
  const printed = new Set(page.replace(line, "").match(/\p{L}+/gu));
  const name = `${first}<${last}`.split("<").filter((word) => word && printed.has(word));
  return name.length > 1 ? `Passport of ${name.join(" ")}` : "Passport";
}

/** Whom a subject names and says no more: as a title, that would pass for the person's own file. */
function personIn(subject: string, text: string): string | undefined {
  const name = toName(subject.replace(BIRTH, ""));
  const words = name?.split(" ") ?? [];
  const called = new RegExp(`\\b(?:Mr|Mrs|Ms|Miss|Dr)\\.? ${escapeRegExp(words.at(-1) ?? "")}(?!\\p{L})`, "iu");
  return FIRST_NAMES.has(words[0]?.toLowerCase() ?? "") || called.test(text) ? name : undefined;
}
