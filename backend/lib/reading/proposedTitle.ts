/**
 * Which title is proposed for a file whose name says nothing, such as “scan_001.pdf”: the heading by which the paper
 * names itself, a letter's subject, or the first line that is more than a date. Above those often stands only who wrote
 * it.
 */
import { escapeRegExp } from "../../../shared/escape-regexp";
import { saysNothing } from "../../../shared/file-names";
import { toName } from "../clientPapers/writtenNames";
import { FIRST_NAMES } from "../conflicts/firstNames";
import { GREETING, headingIn } from "./documentClass";
import { IS_DATE } from "./ownDate";

const DATE_LABEL = /^\s*(?:[a-z]+ )?dated?\s*:?/i;
const SUBJECT = /^\s*(?:re|subject)\s*:\s*(?=\S)/i;
/** Stands beside a patient's name. */
const BIRTH = /[\s,;(–-]+(?:d\.?o\.?b\b|date of birth\b|born\b).*$/i;

export function proposedTitle(filename: string, firstPage = ""): string | undefined {
  if (!saysNothing(filename)) return undefined;
  const lines = firstPage.split("\n");
  // What follows a letter's greeting is a piece of a sentence.
  const greeting = lines.findIndex((text) => GREETING.test(text.trim()));
  const head = greeting < 0 ? lines : lines.slice(0, greeting);
  const subject = lines.find((text) => SUBJECT.test(text))?.replace(SUBJECT, "");
  const person = subject && personIn(subject, firstPage);
  const about = person ? `${greeting < 0 ? "Re:" : "Letter re"} ${person}` : subject;
  const first = head.find((text) => /[a-z]{3}/i.test(text) && !IS_DATE.test(text.replace(DATE_LABEL, "")));
  const date = greeting < 0 ? undefined : head.find((text) => IS_DATE.test(text));
  const line = headingIn(firstPage) ?? about ?? first ?? (date && `Letter of ${date.trim()}`);
  return line && line.trim().length <= 120 ? line.trim() : undefined;
}

/** Whom a subject names and says no more: as a title, that would pass for the person's own file. */
function personIn(subject: string, text: string): string | undefined {
  const name = toName(subject.replace(BIRTH, ""));
  const words = name?.split(" ") ?? [];
  const called = new RegExp(`\\b(?:Mr|Mrs|Ms|Miss|Dr)\\.? ${escapeRegExp(words.at(-1) ?? "")}(?!\\p{L})`, "iu");
  return FIRST_NAMES.has(words[0]?.toLowerCase() ?? "") || called.test(text) ? name : undefined;
}
