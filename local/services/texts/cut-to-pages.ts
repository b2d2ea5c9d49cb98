/**
 * Cuts the text of a file without pages, such as an e-mail, into pieces of about a printed page, so that they can be
 * cited.
 */
import { nameUnseenLetters } from "../../../shared/text/unseen-letters";

const PAGE_CHARACTERS = 3500;

export function cutToPages(content: string): string[] {
  const pages = [""];
  for (const paragraph of tidy(content).split(/(?<=\n)/)) {
    const page = pages.at(-1) ?? "";
    if (page && page.length + paragraph.length > PAGE_CHARACTERS) pages.push(paragraph);
    else pages[pages.length - 1] = page + paragraph;
  }
  return pages.map((page) => page.trim());
}

/** Words that nobody sees have this heading, and may go on over many pages. */
const UNSEEN = /^Hidden words, which nobody sees .+$/m;

/** Each page that goes on with hidden words says so: whoever reads or finds only that one would take them for seen. */
export function cutNamingHidden(content: string): string[] {
  let heading = "";
  return cutToPages(content).map((page) => {
    const text = heading ? `${heading}\n${page}` : page;
    heading ||= UNSEEN.exec(page)?.[0] ?? "";
    return text;
  });
}

/** Takes ligatures apart as well: nobody who looks for a word types the one sign that a typesetter puts for "fi". */
export function tidy(content: string): string {
  return (
    nameUnseenLetters(content)
      .replace(/\r\n?/g, "\n")
      // No window shows these signs, and some programs stop there.
      .replace(/[\0-\x08\x0e-\x1f\x7f]/g, "")
      .replace(/[\ufb00-\ufb06]/g, (letters) => letters.normalize("NFKC"))
      // Begun anew at each blank, this would take hours for a line of a million of them.
      .replace(/(?<![ \t])[ \t]+\n/g, "\n")
      .replace(/\n{3,}/g, "\n\n")
      .trim()
  );
}
