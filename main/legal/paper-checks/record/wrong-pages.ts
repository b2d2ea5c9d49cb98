/** Finds the citations of the matter's documents that point to a page without the words, or to no page at all. */
import type { ReviewHit } from "../../../../bridge/records";
import { baseName } from "../../../../shared/file-names";
import { findCited, findRecordCites } from "../../../../shared/legal/record-quotes/record-cites";
import { errorCode } from "../../../../shared/reports";
import { shorten, shortenAtWord } from "../../../../shared/text/cut-text";
import { reportCaught } from "../../../shell/report";
import { listSourceRelsWithMirror, readSourceMirrorText } from "../../../workspace/files-on-disk";
import { MATCH_CAP } from "../scan/placeholders";
import type { UnitKind } from "../types";
import { numberedPages } from "./record-pages";

const AREA = "cited-pages";
const MAX_HITS = 12;
const QUOTE_CHARS = 80;

/** `missing` are quotations that no document holds: they have been told of. */
export async function findWrongPages(
  units: readonly string[],
  unitKind: UnitKind,
  root: string,
  missing: readonly string[],
): Promise<ReviewHit[]> {
  // Counts units from one, as the hits name them: a citation in the first unit gets unit 1.
  const cites = units.flatMap((unit, place) => findRecordCites(unit).map((cite) => ({ ...cite, unit: place + 1 })));
  if (cites.length === 0) return [];
  const names = listSourceRelsWithMirror(root, (reason) => reportCaught(AREA, reason));
  const known = new Map<string, string[][]>();
  const hits: ReviewHit[] = [];
  // The unit is split off so that findCited gets the citation as findRecordCites gave it.
  for (const { unit, ...cite } of cites) {
    const { filename, page, quote = "" } = cite;
    // A citation without a quotation has an empty quote here, which contains none of the missing
    // ones, so its page is still checked.
    if (missing.some((untrue) => quote.includes(untrue))) continue;
    // Several folders may hold a file of this name.
    const texts = known.get(filename) ?? (await readNumbered(root, names, filename));
    // Keeps an empty list too, so a file that is cited ten times is looked for and read once.
    known.set(filename, texts);
    const found = texts.map((pages) => findCited(cite, pages));
    const [first] = found;
    // One copy that bears the citation out, or can't settle it, is enough to stay silent. With no
    // readable copy `first` is undefined and nothing is said either.
    if (!first?.detail || found.some(({ status }) => status === "verified" || status === "unresolvable")) continue;
    // Leaves out what the citation lacks: a.pdf with page 4 and no quotation reads "a.pdf p.4".
    const cited = `${filename}${page ? ` p.${page}` : ""}${quote && `: "${shorten(quote, QUOTE_CHARS)}"`}`;
    hits.push({
      pattern: "wrong_page_cited",
      match: shortenAtWord(cite.raw, MATCH_CAP),
      unit,
      unitKind,
      snippet: `[${cited}] — ${first.detail} Correct the citation.`,
    });
    if (hits.length === MAX_HITS) break;
  }
  return hits;
}

/** Those of the quotations that are cited to a document without a text to compare them with, such as a photo. */
export async function findUncompared(
  missing: readonly string[],
  units: readonly string[],
  root: string,
): Promise<string[]> {
  // Keeps the citations whose quotation contains a missing one; the missing text may be just a
  // part of it.
  const cites = units.flatMap(findRecordCites).filter(({ quote = "" }) => missing.some((each) => quote.includes(each)));
  if (cites.length === 0) return [];
  const names = listSourceRelsWithMirror(root, (reason) => reportCaught(AREA, reason));
  const uncompared: string[] = [];
  for (const cite of cites) {
    // Has to come before the reading: `every` is true for an empty list, so a name that no source
    // bears would otherwise pass for a document without text.
    if (!names.some((name) => baseName(name) === cite.filename)) continue;
    const texts = await readNumbered(root, names, cite.filename);
    const isUnread = texts.every((pages) => findCited(cite, pages).status === "unresolvable");
    // Adds the missing quotations themselves, not the citation's longer quote. One that is cited
    // twice to such documents is listed twice.
    if (isUnread) uncompared.push(...missing.filter((each) => cite.quote?.includes(each)));
  }
  return uncompared;
}

/**
 * Gives one list of pages for each source with this base name. A source without text, or whose
 * text isn't parted into pages, adds nothing, so an empty result means that there is nothing to
 * compare.
 */
async function readNumbered(root: string, names: readonly string[], filename: string): Promise<string[][]> {
  const texts: string[][] = [];
  for (const name of names.filter((each) => baseName(each) === filename)) {
    try {
      const pages = numberedPages((await readSourceMirrorText(root, name)) ?? "");
      if (pages.length > 0) texts.push(pages);
    } catch (error) {
      // Goes on with the next source, so one unreadable copy doesn't hide the others.
      reportCaught(AREA, errorCode(error));
    }
  }
  return texts;
}
