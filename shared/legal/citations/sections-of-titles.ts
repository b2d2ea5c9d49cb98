/** Federal sections that stand before their code: "sections 1331 and 1332 of title 28 of the United States Code". */
import type { CitationKind } from "./citation";
import { SUBDIVISIONS } from "./section-lists";
import { CFR, CFR_SECTION, startOfUscRange, TAX_CODE, US_CODE, USC_SECTION } from "./statute-forms";

type Section = { kind: CitationKind; key: string; start: number; end: number; raw?: string };

const SECTION = `(?:${CFR_SECTION}|${USC_SECTION})`;
const ITEM = `${SECTION}${SUBDIVISIONS}`;
/** A title that names no code; "title 12, Delaware Code" and "Title 2 of the lease" do. */
const NO_OTHER_CODE = "(?![\\w-]|,? (?:of\\b|(?:[\\w.&']{1,20} ){0,4}(?:Code|Stat|Law)))";
/**
 * The groups are read by number below, so the patterns built in here must not capture anything
 * themselves. One match holds up to ten sections.
 */
const SECTIONS_FIRST = new RegExp(
  `(§ ?§? ?|(?<![A-Za-z0-9])Sections? )(${ITEM}(?:(?:, ?(?:and |or )?| (?:and|or|&) )(?:§ ?)?${ITEM}){0,9})(,? of (?:Title (\\d{1,2})(?:,?(?: of)?(?: the)? (?:(${CFR})|(${US_CODE}))|${NO_OTHER_CODE})|the ${TAX_CODE}))`,
  "gi",
);
/**
 * The lookbehind keeps the end of a longer number, such as the 28 of "128", from counting as a
 * title.
 */
const TITLES = new RegExp(`(?<!\\d)(\\d{1,2}) ?${US_CODE}`, "g");
const ITEMS = new RegExp(`(${SECTION})${SUBDIVISIONS}`, "gi");

export function* findSectionsOfTitles(text: string): Generator<Section> {
  const titlesOfCode = new Set(Array.from(text.matchAll(TITLES), ([, title]) => title));
  for (const { index, 0: whole, 1: sign = "", 2: list = "", 3: code = "", 4: title, 5: cfr, 6: usc } of text.matchAll(
    SECTIONS_FIRST,
  )) {
    // A title without a code counts only if the text elsewhere writes that same number before the
    // United States Code.
    if (title && !cfr && !usc && !titlesOfCode.has(title)) continue;
    const kind = cfr ? "cfr" : title ? "usc" : "irc";
    const sections = Array.from(list.matchAll(ITEMS));
    for (const { index: place, 0: written, 1: section = "" } of sections) {
      const start = index + sign.length + place;
      // A lone section covers the whole phrase. In a list each covers just its own number, with a
      // `raw` made up for it: "section 1332 of title 28 of the United States Code". Without a
      // title it is the tax code, hence 26.
      yield {
        kind,
        key: `${title ?? 26}:${cfr ? section : startOfUscRange(section)}`,
        ...(sections.length === 1
          ? { start: index, end: index + whole.length }
          : { start, end: start + written.length, raw: `section ${written}${code}` }),
      };
    }
  }
}
