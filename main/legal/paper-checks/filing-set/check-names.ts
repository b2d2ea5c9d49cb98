/** Whether names with “Jr.”, “Sr.” or “III” are written one way in all papers filed together, and close their comma. */
import type { FilingSet } from "./find-filing-sets";
import type { FilingSetFinding } from "./findings";
import { around, quoted, upperRatio } from "./words";

type NameUse = { paper: string; shown: string; hasComma: boolean };
type OpenComma = { paper: string; text: string; fix: string };

/**
 * A capital with at least one more letter, or an initial with its dot, such as "J."; a lone "A"
 * without a dot is no name word.
 */
const NAME_WORD = String.raw`(?:[A-Z][A-Za-z'’-]+|[A-Z]\.)`;
/**
 * Two to five name words, then a comma or none (group 1), then the suffix (group 2). The words
 * before a name are taken in when they are capitalized too, so "Plaintiff John Smith, Jr." is
 * matched whole and `shownName` has to trim it. Only blanks and tabs may part the words, so a name
 * never runs over a line break.
 */
const SUFFIXED_NAME = new RegExp(
  String.raw`(?<![A-Za-z'’-])${NAME_WORD}(?:[ \t]+${NAME_WORD}){1,4}(,?)[ \t]+(Jr\.?|Sr\.?|III|II|IV)(?![A-Za-z])`,
  "g",
);
/** "World War II", "Title IV": what numerals follow that is nobody's name. */
const NO_SURNAMES = new Set(
  [
    "war part title chapter article section phase schedule exhibit class volume book count tier level type stage",
    "division category appendix annex grade round item step form rule unit group plan option attachment claim issue",
    "point argument question paragraph vatican act amendment table figure track version series model mark case",
  ].flatMap((line) => line.split(" ")),
);
const ROLE = /^(?:Petitioner|Respondent|Plaintiff|Defendant|Movant|Declarant|Appellant|Appellee|WHEREFORE)$/i;
const SHOWN_WORDS = 3;
const MAX_OPEN_COMMAS = 4;
/**
 * Fits only when blanks and a lowercase word follow the suffix at once. A closing comma stops the
 * match, and so do the joining words listed, after which no comma is asked for.
 */
const GOES_ON = /^[ \t]+(?!(?:and|or|nor|et|v|vs|versus)\b)([a-z][A-Za-z'’-]*)/;
const WORD_CHARS = 40;

export function checkNames(set: FilingSet): FilingSetFinding[] {
  const uses = new Map<string, NameUse[]>();
  const open: OpenComma[] = [];
  for (const { name: paper, paragraphs } of set) {
    for (const text of paragraphs) {
      for (const { index, 0: found, 1: comma = "", 2: suffix = "" } of text.matchAll(SUFFIXED_NAME)) {
        // Cuts the suffix and then the comma with its blanks: "John Smith, Jr." becomes "John
        // Smith, ", then "John Smith", then two words.
        const words = found
          .slice(0, found.length - suffix.length)
          .replace(/,?\s+$/, "")
          .split(/[ \t]+/);
        const surname = words.at(-1) ?? "";
        if (NO_SURNAMES.has(surname.toLowerCase())) continue;
        const shown = `${shownName(words)}${comma} ${suffix}`;
        // Capitals and the dot of the suffix don't count: "John Smith Jr." and "JOHN SMITH, Jr"
        // both give "SMITH|Jr". Given names are not in the key, so "J. Smith Jr." falls under it
        // as well.
        const key = `${surname.toUpperCase()}|${suffix.replace(".", "")}`;
        uses.set(key, [...(uses.get(key) ?? []), { paper, shown, hasComma: comma !== "" }]);

        const end = index + found.length;
        // Only a name that has a comma before its suffix needs one after it. In "John Smith, Jr.
        // testified" `next[1]` is "testified", and the fix reads "John Smith, Jr., testified".
        const next = comma && GOES_ON.exec(text.slice(end, end + WORD_CHARS));
        if (next && open.length < MAX_OPEN_COMMAS) {
          open.push({
            paper,
            text: around(text, index, found.length + next[0].length, 30),
            fix: `${shown}, ${next[1]}`,
          });
        }
      }
    }
  }
  return [...[...uses.values()].flatMap(nameVariants), ...openCommas(open)];
}

function shownName(words: readonly string[]): string {
  // Keeps the last three words and then drops roles from the front while more than two are left:
  // "Plaintiff John Smith" is shown as "John Smith".
  let last = words.slice(-SHOWN_WORDS);
  while (last.length > 2 && ROLE.test(last[0] ?? "")) last = last.slice(1);
  return last.join(" ");
}

function nameVariants(uses: readonly NameUse[]): FilingSetFinding[] {
  const withComma = uses.filter(({ hasComma }) => hasComma);
  const without = uses.filter(({ hasComma }) => !hasComma);
  // The comma is the only difference that counts here; a name that has it everywhere, or nowhere,
  // is consistent.
  if (withComma.length === 0 || without.length === 0) return [];
  const papers = [...new Set(uses.map(({ paper }) => paper))];
  const [one, other] = [bestForm(withComma), bestForm(without)];
  return [
    {
      code: "name_variants",
      severity: "review",
      documents: papers,
      fault: papers,
      summary: `Name written two ways across the filing set: "${one}" and "${other}".`,
      message: `The same name is written two ways across the set: "${one}" (${countUses(withComma)}) and "${other}" (${countUses(without)}). Use one form everywhere — body text, captions and every signature block.`,
    },
  ];
}

/** The shortest, but not the one of a caption in capitals. */
function bestForm(uses: readonly NameUse[]): string {
  // The 1000 outweighs the length of ordinary names, so a form in capitals wins only when there is
  // no other. On equal rank the earlier use stays.
  const rank = (form: string) => (upperRatio(form) > 0.9 ? 1000 : 0) + form.length;
  return uses.map(({ shown }) => shown).reduce((best, form) => (rank(form) < rank(best) ? form : best));
}

function countUses(uses: readonly NameUse[]): string {
  const counts = new Map<string, number>();
  for (const { paper } of uses) counts.set(paper, (counts.get(paper) ?? 0) + 1);
  return Array.from(counts, ([paper, count]) => `"${paper}" ×${count}`).join(", ");
}

function openCommas(open: readonly OpenComma[]): FilingSetFinding[] {
  // All places go into one finding, whose summary shows just the first fix, so the empty list has
  // to leave here.
  if (open.length === 0) return [];
  const papers = [...new Set(open.map(({ paper }) => paper))];
  const places = open.map(({ paper, text, fix }) => `${quoted([paper])}: "${text}" → "${fix}"`).join("; ");
  return [
    {
      code: "suffix_comma",
      severity: "review",
      documents: papers,
      fault: papers,
      summary: `Missing closing comma after a name suffix: → "${open[0]?.fix}".`,
      message: `A name suffix set off by a comma needs a closing comma before the sentence goes on: ${places}.`,
    },
  ];
}
