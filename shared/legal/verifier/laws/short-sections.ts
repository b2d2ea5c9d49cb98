/** Subdivisions of a section that a text cites in full once, and then as "§ 1446(b)" or "Id. § 1446(b)" alone. */
import type { ParsedCitation } from "../../citations/citation";
import { readPlainly } from "../../citations/plain-text";
import { subdivisionOf, subdivisionsAfter } from "../../citations/section-lists";

const SHORT_FORM = /§ ?§? ?(\d\w*(?:[.–-]\w+)*)(?= ?\()(?!(?: ?\(\w{1,5}\))+ of\b)/g;
/** A shorter number is as likely one of a lease. */
const THREE_DIGITS = /\d\D*\d\D*\d/;
const CODE_OF_KEY = /^\w+:(?:[A-Za-z]+-)*/;
const CHARS_BEFORE = 40;
/** "ERISA § 502", "Restatement (Second) of Torts § 402A" and "94 Stat. 2599, § 302" count their own sections. */
const OF_OTHER_LAW = /(?:\b(?:[A-Z]{3,}|Act|Code|Law|Torts|Contracts)|(?:Stat\.|Pub\. L\.(?: No\.)?) [\d–-]+),? ?$/;
/** So may whatever else has a name, "Miller § 1446": only words that begin a sentence are none. */
const NAMED =
  /(?<![\w.])(?!(?:See|Also|Under|Id|Ibid|Cf|Compare|Accord|But|And|The|An?|In|By|On|With|Both|If|Because|While|As)\b)[A-Z][\w.]*(?<!'s)\)?,? ?$/;

/** Each subdivision goes to the one section of that number; where two laws have it cited, nobody can tell. */
export function withShortSections(source: string, citations: readonly ParsedCitation[]): ParsedCitation[] {
  const { text, spanOf } = readPlainly(source);
  const sections = new Map<string, ParsedCitation | undefined>();
  for (const citation of citations) {
    const number = citation.kind === "court_rule" ? "" : (citation.key?.replace(CODE_OF_KEY, "") ?? "");
    if (THREE_DIGITS.test(number)) sections.set(number, sections.has(number) ? undefined : citation);
  }
  const inFull = new Uint8Array(source.length);
  for (const { occurrences } of citations) for (const { start, end } of occurrences) inFull.fill(1, start, end);

  const ofOtherLaws = new Set<ParsedCitation>();
  const further = new Map<ParsedCitation, Set<string>>();
  for (const { index: start, 0: written, 1: number = "" } of text.matchAll(SHORT_FORM)) {
    const section = sections.get(number.replace(/–/g, "-"));
    const end = start + written.length;
    if (!section || inFull[spanOf(start, end).end - 1]) continue;
    const before = text.slice(Math.max(0, start - CHARS_BEFORE), start);
    if (OF_OTHER_LAW.test(before)) ofOtherLaws.add(section);
    const subdivision = NAMED.test(before) ? undefined : subdivisionOf(text, { start, end });
    if (!subdivision) continue;
    const known = further.get(section) ?? new Set(section.pinpoints);
    for (const each of [subdivision, ...subdivisionsAfter(text, end, subdivision)]) known.add(each);
    further.set(section, known);
  }
  return citations.map((citation) => {
    const pinpoints = ofOtherLaws.has(citation) ? undefined : further.get(citation);
    return pinpoints ? { ...citation, pinpoints: [...pinpoints] } : citation;
  });
}
