/** Checks a brief for the parts that its court's rule wants, their order, and what each has to state. */
import { capitalized } from "../../text/capitalized";
import { escapeRegExp } from "../../text/escape-regexp";
import type { BriefContents, BriefElement, BriefPart } from "./brief-contents";
import { briefOfPaper, headingLines, locateParts, phraseAnywhere, STOP } from "./brief-headings";

type BriefFinding = {
  /**
   * Made of the brief's name, the part's key and, except for a missing part, what is wrong with
   * it, as in "brief-initial-conclusion-order".
   */
  id: string;
  label: string;
  message: string;
  /** The same for the same finding, also when another court's rule makes it. */
  signature: string;
};

/** Nothing when the paper is none of the briefs. `today` is a date such as "2026-09-30". */
export function briefContentsFindings(
  text: string,
  briefs: readonly BriefContents[],
  today = new Date().toISOString().slice(0, 10),
): BriefFinding[] {
  const brief = briefOfPaper(text, briefs);
  if (!brief) return [];
  // ISO dates sort as strings, so a part counts from its very day on. Parts not yet in force drop
  // out here, before places and order are worked out.
  const parts = brief.parts.filter(({ effectiveFrom }) => !effectiveFrom || effectiveFrom <= today);
  const places = locateParts(parts, headingLines(text));
  const isAnywhere = phraseAnywhere(text);
  // A heading of two or more stems may also stand in running text; a single word such as
  // "Conclusion" needs a heading line of its own.
  const present = parts.filter(({ key, heading }) => places.has(key) || isAnywhere(heading));
  // Whether a condition applies can't be told from the text, so a conditional part is not reported
  // as missing. If it is there, its order and elements are still checked.
  const missing = parts.filter((part) => !present.includes(part) && !part.requiredWhen && !part.mayOmitWhen);
  return [
    ...missing.map((part) => missingPart(brief, part)),
    ...(brief.ordered ? wrongOrder(brief, parts, places) : []),
    ...present.flatMap((part) => missingElements(brief, part, text, places)),
  ];
}

function missingPart(brief: BriefContents, part: BriefPart): BriefFinding {
  const { key, heading, cite, quote } = part;
  // The quote's closing mark is cut to fit the sentence: "a statement of the case;" loses its
  // semicolon.
  const what = quote ? `"${quote.replace(/[;.]$/, "")}"` : `a ${heading}`;
  const where = brief.ordered ? ", in the place the rule gives it" : "";
  return {
    id: `brief-${brief.brief}-${key}`,
    label: `missing the ${heading} (${cite})`,
    message: `${cite}: the ${nameOf(brief)} must contain ${what}. Add it under the heading "${heading}"${where}.`,
    signature: `${cite}|${key}|missing`,
  };
}

function wrongOrder(brief: BriefContents, parts: BriefPart[], places: Map<string, number[]>): BriefFinding[] {
  const found = parts.flatMap((part) => {
    // The last place counts, because a mention in a table of contents comes before the part
    // itself. Parts without a heading line have no place and are left out of the order.
    const line = places.get(part.key)?.at(-1);
    return line === undefined ? [] : [{ part, line }];
  });
  for (const [place, { part, line }] of found.entries()) {
    const earlier = found.slice(0, place).find((other) => other.line > line)?.part;
    if (!earlier) continue;
    const { cite, quote } = brief;
    const order = parts.map(({ heading }) => heading).join(", ");
    return [
      {
        id: `brief-${brief.brief}-${part.key}-order`,
        label: `the ${part.heading} must come after the ${earlier.heading} (${cite})`,
        message: `${cite}: ${quote || "the brief's parts are in a fixed order."} The ${part.heading} is placed before the ${earlier.heading}; put the parts in the rule's order: ${order}.`,
        signature: `${cite}|${part.key}|order`,
      },
    ];
  }
  return [];
}

function missingElements(
  brief: BriefContents,
  part: BriefPart,
  text: string,
  places: Map<string, number[]>,
): BriefFinding[] {
  const { key, heading, cite, elements, perIssue } = part;
  if (!elements) return [];
  const needsOne = part.elementsRequired === "one";
  const lines = text.split("\n");
  const start = places.get(key)?.at(-1);
  // Starts below the heading, so that the heading's own words can't stand in for an element. A
  // part found without a heading line is sought in the whole paper.
  const section = start === undefined ? lines : lines.slice(start + 1, nextPart(places, key, start));
  // Numbered lines are read as issues only inside a located section; elsewhere in the paper they
  // may number anything.
  const segments = perIssue && start !== undefined ? issueSegments(section) : [{ name: "", text: section.join("\n") }];

  return segments.flatMap((segment) => {
    const missing = elements.filter((element) => !elementPresent(element, segment.text));
    // Where one element is enough, two missing out of three pass; a finding needs all three to be
    // missing.
    if (missing.length === 0 || (needsOne && missing.length < elements.length)) return [];
    const keys = missing.map((element) => element.key);
    const where = segment.name ? `Issue ${segment.name}` : perIssue ? "an issue" : `the ${heading}`;
    const what = keys.map((name) => name.replaceAll("-", " ")).join(needsOne ? " or " : " and ");
    const quotes = missing.map(({ quote }) => `"${quote}"`).join(needsOne ? " or " : "; ");
    const ending = segment.name ? `-${segment.name.toLowerCase()}` : "";
    return [
      {
        id: `brief-${brief.brief}-${key}-${needsOne ? "elements" : keys.join("-")}${ending}`,
        label: `${where} has no ${what} (${cite})`,
        message: `${cite}${perIssue ? ", for each issue" : ""}: ${quotes}. ${capitalized(where)} doesn't state it — add it${perIssue ? " to every issue" : ""}.`,
        signature: `${cite}|${key}|${segment.name}|${keys.join(",")}`,
      },
    ];
  });
}

function nextPart(places: Map<string, number[]>, key: string, from: number): number | undefined {
  // Takes the nearest heading of another part, whichever it is, because the parts may be out of
  // order. With others at 4, 6 and 13, a section from 8 ends at 13.
  const below = [...places].flatMap(([other, lines]) => (other === key ? [] : lines.filter((line) => line > from)));
  return below.length > 0 ? Math.min(...below) : undefined;
}

const CITATION =
  /\d\s+(?:So\.|F\.|U\. ?S\.|S\. ?Ct\.|L\. ?Ed\.|A\.|N\. ?E\.|N\. ?W\.|P\.|S\. ?E\.|S\. ?W\.)|§\s*\d|\bv\.\s+[a-z]|\b(?:rule|r\.)\s+\d|\bstat\.|\bcode\b/i;

/**
 * Tries the listed phrases and citations first. When they find nothing, the element's key decides,
 * so a `detect` list widens the search and doesn't narrow it.
 */
function elementPresent(element: BriefElement, text: string): boolean {
  const { any = [], cites = [] } = element.detect ?? {};
  // The bounds let "9.210" match in "Rule 9.210(b)" but not in "19.210" or "9.2101".
  const isDetected =
    any.some((phrase) => {
      // Any whitespace may part the words, so a phrase broken over two lines is still found.
      const words = phrase.split(/\s+/).map(escapeRegExp).join("\\s+");
      return new RegExp(`(?<![a-z0-9])${words}(?![a-z0-9])`, "i").test(text);
    }) || cites.some((cite) => new RegExp(`(?<![\\d.])${escapeRegExp(cite)}(?!\\d)`, "i").test(text));
  if (isDetected) return true;
  if (/authorit|citation/i.test(element.key)) return CITATION.test(text);
  // "standard-of-review" becomes "standa" and "review", in that order and at most 40 characters
  // apart. "Standard of appellate review" fits, with 16 between them.
  const starts = element.key
    .toLowerCase()
    .split("-")
    .filter((word) => word && !STOP.has(word))
    .map((word) => `\\b${escapeRegExp(word.slice(0, 6))}`);
  return new RegExp(starts.join("[\\s\\S]{0,40}?"), "i").test(text);
}

/** The ways in which issues are numbered, the likelier first. */
const ISSUE_HEADINGS = [
  { start: /^\s*([IVX]{1,5})[.)]\s+\S/, maxChars: 400 },
  { start: /^\s*(?:issue|point)\s+([ivx]{1,5}|\d{1,2})\b/i, maxChars: 400 },
  { start: /^\s*(\d{1,2})[.)]\s+\S/, maxChars: 200 },
];

/** The issues that a section is divided into; one without a name when it is not divided. */
function issueSegments(lines: readonly string[]): { name: string; text: string }[] {
  for (const { start, maxChars } of ISSUE_HEADINGS) {
    const headings = lines.flatMap((line, index) => {
      // The length limit keeps a long paragraph that happens to open with a number from passing as
      // a heading.
      const name = line.trim().length <= maxChars && start.exec(line)?.[1];
      return name ? [{ index, name: name.toUpperCase() }] : [];
    });
    if (headings.length < 2) continue;
    // A segment includes its own heading, so an element stated there counts. The last one has no
    // next index and runs to the end of the section.
    return headings.map(({ index, name }, place) => ({
      name,
      text: lines.slice(index, headings[place + 1]?.index).join("\n"),
    }));
  }
  return [{ name: "", text: lines.join("\n") }];
}

/**
 * Lower case, as the name stands in the middle of a sentence.
 */
function nameOf(brief: BriefContents): string {
  return `${brief.brief} brief`.toLowerCase();
}
