/** Which quotations of a draft are checked against which citation, and from what length on. */
import type { ParsedCitation, Span } from "../../citations/citation";
import { lastUpTo } from "../../citations/plain-text";
import { type Quotation, scanQuotations, withDoubleMarks } from "../../quotation-marks";
import { citeNamesSection } from "./cited-places";
import { createSourceReader, type NamedSource } from "./named-sources";
import { createAttribution } from "./quote-attribution";
import { endOfSentence, startOfSentence } from "./sentence-bounds";

export type QuoteClaims = {
  /** Words that the draft gives as those of the citation. */
  spans: string[];
  /** Words beside the citation, of which the sentence does not say whose they are. */
  unclear: string[];
  /** Those of both that stand in a sentence which denies nothing. */
  affirmed: string[];
  /** A quotation aimed at the citation could not be cut out for comparison. */
  unlocated: boolean;
};

const MIN_QUOTED_CHARS = 15;
const MAX_QUOTED_CHARS = 600;
/** Without marks nothing can be paired wrongly. */
const MAX_BLOCK_CHARS = 4000;
/** Fewer may be a term that the writer sets apart. */
const MIN_UNCLEAR_WORDS = 5;

/** Words that the draft gives as those of a law that it cites in no form that a source could serve. */
export type LooseQuotation = Span & NamedSource & { quotation: string };

/** What each of these citations claims to quote, cases too: their words are no statute's. */
export function readQuoteClaims(
  source: string,
  citations: readonly ParsedCitation[],
): { claims: QuoteClaims[]; loose: LooseQuotation[] } {
  const claims = citations.map((): QuoteClaims => ({ spans: [], unclear: [], affirmed: [], unlocated: false }));
  const loose: LooseQuotation[] = [];
  const text = withDoubleMarks(withOrdinaryMarks(source));
  const { paired, unpairedOpens } = scanQuotations(text);
  const blocks = new Set(findBlockQuotations(text, paired));
  if (paired.length + unpairedOpens.length + blocks.size === 0) return { claims, loose };
  const ownerOf = createAttribution(text, citations, paired);
  const sourceOf = createSourceReader(text);

  for (const quotation of [...paired, ...blocks]) {
    const { start, length } = quotation;
    // Every paragraph of a long quotation opens it again.
    const inner = quotation.inner.replace(/\n\s*["“]/g, "\n");
    if (inner.length < MIN_QUOTED_CHARS) continue;
    const end = start + length;
    if (isFromRecord(text, start, end) || isName(inner)) continue;
    const found = ownerOf(start, end);
    const isClear = found.isClear && !(blocks.has(quotation) && !isSetOff(text, start));
    if (!isClear && inner.trim().split(/\s+/).length < MIN_UNCLEAR_WORDS) continue;
    const named = found.isClear || found.isOf === "record" ? undefined : sourceOf({ start, end });
    const isFree = found.owners.length === 0 && (named?.isClear || !found.isOf);
    if (named && (isFree || (named.isClear && isCitedNowhere(named, citations)))) {
      loose.push({ start, end, quotation: inner, ...named });
      continue;
    }
    const around = `${text.slice(startOfSentence(text, start), start)} ${text.slice(end, endOfSentence(text, end))}`;
    const isTooLong = inner.length > (blocks.has(quotation) ? MAX_BLOCK_CHARS : MAX_QUOTED_CHARS);
    for (const claim of found.owners.flatMap((owner) => claims[owner] ?? [])) {
      if (isTooLong) {
        claim.unlocated = true;
        continue;
      }
      add(isClear ? claim.spans : claim.unclear, inner);
      if (!DENIES.test(around)) add(claim.affirmed, inner);
    }
  }
  for (const start of unpairedOpens) {
    if (RECORD_CITE_LEAD.test(text.slice(Math.max(0, start - RECORD_LEAD_CHARS), start))) continue;
    const found = ownerOf(start, start + 1);
    for (const owner of found.isClear ? found.owners : []) {
      const claim = claims[owner];
      if (claim) claim.unlocated = true;
    }
  }
  return { claims, loose };
}

/** What may stand for the "not" before quoted words: "hearsay is inadmissible “unless…”", "it bars evidence “offered to…”" */
const DENIES =
  /\b(?:not?|nor|never|neither|none|nothing|cannot|without|unless|only|except|against|rather than|free (?:from|of)|(?:forbid|prohibit|bar|preclud|exclud|den[iy]|refus|limit|disallow|reject|prevent|ban|fail|lack|protect|shield|immun|exempt|restrict|outlaw)\w*|(?:in|un|il)(?:admissible|lawful|legal|constitutional|available)|\w+n['’]t)\b/i;

/** "Section 1441(b) provides" is no word of another section, though that may be the only one cited in full. */
function isCitedNowhere({ name, isConstitution }: NamedSource, citations: readonly ParsedCitation[]): boolean {
  const number = /\d[\w–-]*(?:\.\d[\w–-]*)*/.exec(name)?.[0];
  return isConstitution || (number !== undefined && !citations.some(({ raw }) => citeNamesSection(raw, number)));
}

function add(list: string[], item: string): void {
  if (!list.includes(item)) list.push(item);
}

/** Marks of other countries and programs as the usual ones, each as long as before. */
function withOrdinaryMarks(text: string): string {
  return text
    .replace(/``|,,|(?<=^|[\s([—])''(?=\S)/gm, " “")
    .replace(/(?<=\S)''/g, "” ")
    .replace(/[«„]/g, "“")
    .replace(/»/g, "”");
}

/** "The statute provides:" and then a paragraph without quotation marks, set off by ">" or not. */
const BLOCK =
  /^(?:[ \t]*>(?![ \t]*[—–-])[^\n]*(?:\n|$))+|(?<=\b(?:provides?|reads?|states?|says?)(?: in (?:relevant|pertinent) part| as follows)*:[*_ \t]*\r?\n(?:[ \t]*\r?\n)?)[ \t]*(?:\p{L}|\(\w{1,3}\) ?|\[\p{L}\]|(?:…|\. ?\. ?\.) ?)[^\n“”"]{30,}(?:(?<![.;:!?][ \t\r]*)\n[ \t]*[^\s“”"][^\n“”"]*)*/gmu;

/** What a party states or a witness swears to: "Plaintiff moves under Rule 56(a), and states:" quotes no rule. */
const PLEADS =
  /(?:\b(?:and|I|[Pp]laintiffs?|[Dd]efendants?|[Pp]etitioners?|[Rr]espondents?|[Mm]ovants?|M(?:r|rs|s|x)\. [\w'’-]{1,40})|\b[Ii]n support\b[^\n]{0,120}),? (?:\w{1,20}ly |further )?(?:states?|says?)(?: as follows)?:[*_\s]*$/;
const LEAD_CHARS = 200;

function isSetOff(text: string, start: number): boolean {
  return /^[ \t]*>/.test(text.slice(start, start + 20));
}

function findBlockQuotations(text: string, paired: readonly Quotation[]): Quotation[] {
  const starts = paired.map(({ start }) => start);
  return Array.from(text.matchAll(BLOCK), (block) => {
    const [written] = block;
    const inner = written.replace(/^[ \t]*>[ \t]?/gm, "").trim();
    return { start: block.index, length: written.trimEnd().length, inner };
  })
    .filter(({ start, length }) => lastUpTo(starts, start - 1) === lastUpTo(starts, start + length))
    .filter(({ start }) => isSetOff(text, start) || !PLEADS.test(text.slice(Math.max(0, start - LEAD_CHARS), start)));
}

/** "Anti-SLAPP statute" and "the offer of judgment statute", but not "as provided by a federal statute". */
const NICKNAME =
  /^(?:the )?(?:(?!(?:an?|any|by|in|no|other|such|that|the|this|under)\b)[\w'’-]+ ){1,4}(?:statute|provision|rule)$/i;

/** "29 U.S.C. § 201 (“Fair Labor Standards Act”)" gives the law a name, and quotes nothing. */
function isName(quoted: string): boolean {
  if (NICKNAME.test(quoted)) return true;
  return quoted
    .split(/\s+/)
    .every((word) => /^(?:\W*[A-Z\d]|(?:of|the|and|for|in|to|on|with|a|an|vs?\.?|re)$)/.test(word));
}

const RECORD_LEAD_CHARS = 200;
const RECORD_TAIL_CHARS = 80;
const RECORD_CITE_TAIL =
  /^[\s)]*[.,;]?\s*\[(?!Fed\. R\.)(?:[^\]\n]*?(?:\bpp?\.?\s*\d|\bpages?\s+\d|@\s*\d{1,2}:\d\d))/i;
const RECORD_CITE_LEAD = /\[[^\]\n]*(?:\bpp?\.?\s*\d+|@\s*\d{1,2}:\d\d(?::\d\d)?)[^\]\n]*:\s*$/i;

/** A quotation of a transcript or an exhibit, such as one followed by "[Tr. p. 12]". */
function isFromRecord(text: string, start: number, end: number): boolean {
  return (
    RECORD_CITE_TAIL.test(text.slice(end, end + RECORD_TAIL_CHARS)) ||
    RECORD_CITE_LEAD.test(text.slice(Math.max(0, start - RECORD_LEAD_CHARS), start))
  );
}
