/**
 * Which title is proposed for a file whose name says nothing, such as “scan_001.pdf”: the heading by which the paper
 * names itself, a letter's subject, or the first line. Above those often stands only who wrote it.
 */
import { saysNothing } from "../../../shared/file-names";
import { headingIn } from "./documentClass";

const SUBJECT = /^\s*(?:re|subject)\s*:\s*(?=\S)/i;

export function proposedTitle(filename: string, firstPage = ""): string | undefined {
  if (!saysNothing(filename)) return undefined;
  const lines = firstPage.split("\n");
  const subject = lines.find((text) => SUBJECT.test(text))?.replace(SUBJECT, "");
  const line = headingIn(firstPage) ?? subject ?? lines.find((text) => /[a-z]{3}/i.test(text));
  return line && line.trim().length <= 120 ? line.trim() : undefined;
}
