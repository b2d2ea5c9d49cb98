/** Which title is proposed for a file whose name says nothing, such as “scan_001.pdf”: the first line of its text. */
import { saysNothing } from "../../../shared/file-names";

export function proposedTitle(filename: string, firstPage = ""): string | undefined {
  if (!saysNothing(filename)) return undefined;
  const line = firstPage.split("\n").find((text) => /[a-z]{3}/i.test(text));
  return line && line.trim().length <= 120 ? line.trim() : undefined;
}
