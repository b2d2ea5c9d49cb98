/**
 * Which title is proposed for a file whose name says nothing, such as “scan_001.pdf”: the heading by which the paper
 * names itself, a letter's subject, or the first line that is more than a date. Above those often stands only who wrote
 * it.
 */
import { saysNothing } from "../../../shared/file-names";
import { GREETING, headingIn } from "./documentClass";
import { IS_DATE } from "./ownDate";

const DATE_LABEL = /^\s*(?:[a-z]+ )?dated?\s*:?/i;
const SUBJECT = /^\s*(?:re|subject)\s*:\s*(?=\S)/i;

export function proposedTitle(filename: string, firstPage = ""): string | undefined {
  if (!saysNothing(filename)) return undefined;
  const lines = firstPage.split("\n");
  const subject = lines.find((text) => SUBJECT.test(text))?.replace(SUBJECT, "");
  // What follows a letter's greeting is a piece of a sentence.
  const greeting = lines.findIndex((text) => GREETING.test(text.trim()));
  const head = greeting < 0 ? lines : lines.slice(0, greeting);
  const first = head.find((text) => /[a-z]{3}/i.test(text) && !IS_DATE.test(text.replace(DATE_LABEL, "")));
  const date = greeting < 0 ? undefined : head.find((text) => IS_DATE.test(text));
  const line = headingIn(firstPage) ?? subject ?? first ?? (date && `Letter of ${date.trim()}`);
  return line && line.trim().length <= 120 ? line.trim() : undefined;
}
