/** Sections of the U.S. Code from the site of the Office of the Law Revision Counsel. */
import { DAY_MS } from "../../../../../shared/day-ms";
import { readHtml } from "../web/html";
import type { Kept } from "./kept-answers";
import { type FoundSection, NoSuchSection, STATUS } from "./section";
import { createService, Outage } from "./service";

/**
 * Fetches one section's page and cuts the section out of its plain text, line by line. The
 * function that createUsCode returns looks for a kept answer first, and only without one calls
 * read, whose result is then kept under the section's id. read finds the heading line through
 * headingOf, takes the lines below it up to the sources or the notes, and judges from the heading
 * whether the section is in force.
 */
const NAME = "The U.S. Code's site";
/** What follows the enacted text and the line of its sources. */
const NOTES =
  /^(?:Editorial Notes|Statutory Notes|Historical and Revision Notes|References in Text|Codification|Prior Provisions|Amendments|Effective Date|Short Title|Executive Documents|Similar Provisions)/i;
const SOURCES = /^\((?:Added |[A-Z][a-z]+\.? \d{1,2}, \d{4}, ch\. |Pub\. L\. |R\.S\. )/;

export function createUsCode({ origin, kept }: { origin: string; kept: Kept }) {
  const ask = createService(NAME);
  return async (title: string, number: string, date?: string): Promise<FoundSection> => {
    const citation = `${title} U.S.C. § ${number}`;
    const id = `USC-prelim-title${title}-section${number}`;
    const known = kept.find<FoundSection>(id, DAY_MS);
    // When read throws, keep is never reached, so neither an outage nor a missing section is
    // stored as an answer.
    const section = known ?? kept.keep(id, await read(`${origin}/view.xhtml?req=granuleid:${id}&edition=prelim`));
    return date ? { ...section, isOtherDate: true } : section;

    async function read(address: string): Promise<FoundSection> {
      const { status, body } = await ask(address);
      const { text } = readHtml(body);
      const lines = text.split("\n").map((line) => line.trim());
      // Compared with undefined because a matching line with nothing after its number gives an
      // empty heading, which still counts as found.
      const start = lines.findIndex((line) => headingOf(line, number) !== undefined);
      if (start < 0) {
        if (status === 404 || /\bno documents? (?:was |were )?found\b/i.test(text)) throw new NoSuchSection(citation);
        throw new Outage(`${NAME} answered something that can't be read.`);
      }
      const heading = headingOf(lines[start] ?? "", number) ?? "";
      const after = lines.slice(start + 1);
      // The text stops at whichever comes first. With neither on the page, end is -1 and the rest
      // of the page is taken.
      const end = after.findIndex((line) => SOURCES.test(line) || NOTES.test(line));
      const history = after.find((line) => SOURCES.test(line));
      const isInForce = !STATUS.test(heading);
      const edition = /laws in effect on ([A-Z][a-z]+ \d{1,2}, \d{4})/.exec(text)?.[1];
      return {
        key: `${title}-${number}`,
        citation,
        heading,
        text: after
          .slice(0, end < 0 ? undefined : end)
          .filter(Boolean)
          .join("\n"),
        ...(!isInForce && { status: STATUS.exec(heading)?.[1]?.toLowerCase() ?? "" }),
        ...(history && { history }),
        version: edition ?? "current edition",
      };
    }
  };
}

/** "§1331. Federal question", with brackets around it once it is no longer in force. */
function headingOf(line: string, number: string): string | undefined {
  // "[§1331. Repealed]" gives "1331" and "Repealed", without the closing bracket.
  const [, found, heading = ""] = /^\[?§+\s*([\w.–-]+?)\.\s*(.*?)\]?$/.exec(line) ?? [];
  return found?.toLowerCase() === number.toLowerCase() ? heading : undefined;
}
