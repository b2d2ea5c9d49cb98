/** The parts of a paper that a court's rule lets stand single-spaced. */
import type { CourtFormatRecord } from "./record";
import { bodyLineSpacing, type SpacingRules } from "./spacing";

const ALL_SPACING_KINDS = [
  "heading",
  "quote",
  "footnote",
  "caption",
  "signature",
  "certificateOfService",
  "serviceList",
] as const;
export type SpacingKind = (typeof ALL_SPACING_KINDS)[number];

/**
 * Without `minWords` the exemption holds at any length.
 */
export type SpacingExemption = {
  kind: SpacingKind;
  /** Only for a paragraph of at least so many words. */
  minWords?: number;
};

type ExemptionRules = SpacingRules & Pick<CourtFormatRecord, "basis">;

/**
 * Keys are in lower case because the sentence is lowered before the lookup.
 */
const NUMBER_WORDS = new Map([
  ["ten", 10],
  ["twenty", 20],
  ["thirty", 30],
  ["forty", 40],
  ["fifty", 50],
  ["sixty", 60],
  ["hundred", 100],
]);

/**
 * The patterns expect lower-case text. They carry no `g` flag, so repeated `test` calls start from
 * the beginning each time.
 */
const EXEMPT_KINDS: { kind: SpacingKind; pattern: RegExp }[] = [
  { kind: "footnote", pattern: /\bfootnotes?\b/ },
  { kind: "heading", pattern: /\b(?:sub)?headings?\b/ },
  { kind: "caption", pattern: /\bcaptions?\b/ },
  { kind: "signature", pattern: /\bsignature blocks?\b/ },
  { kind: "certificateOfService", pattern: /\bcertificates? of service\b/ },
  { kind: "serviceList", pattern: /\bservice lists?\b/ },
  { kind: "quote", pattern: /\b(?:quotations?|quoted material|quotes?)\b/ },
];

/**
 * Reads the spacing rule and, from its basis, just the parts in double quotes, which are the
 * rule's own words. When several sentences exempt one kind, the highest word minimum wins:
 * quotations without a limit in one and of fifty words or more in another give 50.
 */
export function singleSpacingExemptions(record: ExemptionRules): SpacingExemption[] {
  const quoted = Array.from((record.basis.spacing ?? "").matchAll(/"([^"]*)"/g), (match) => match[1] ?? "");
  const exemptions = new Map<SpacingKind, SpacingExemption>();
  // Sentences are split before lowering, because the split looks for a capital.
  for (const sentence of [record.lineSpacing ?? "", ...quoted].flatMap(sentencesOf)) {
    for (const exemption of exemptionsIn(sentence.toLowerCase())) {
      const known = exemptions.get(exemption.kind);
      if (!known || (exemption.minWords ?? 0) > (known.minWords ?? 0)) exemptions.set(exemption.kind, exemption);
    }
  }
  return [...exemptions.values()];
}

/** What the builders may set single-spaced: everything, where the court states no spacing at all. */
export function singleSpacedKinds(record: ExemptionRules): SpacingKind[] {
  if (bodyLineSpacing(record) === undefined) return [...ALL_SPACING_KINDS];
  // The word minimum is lost here; whoever needs it must call `singleSpacingExemptions`.
  return singleSpacingExemptions(record).map(({ kind }) => kind);
}

/**
 * Keeps an exemption to its own sentence: "Footnotes must be 12 point. Headings may be
 * single-spaced." splits in two and exempts headings alone. "No. 5" stays whole, as no capital
 * follows.
 */
function sentencesOf(text: string): string[] {
  return text.split(/(?<=[a-z)][.;])\s+(?=[A-Z])/);
}

function exemptionsIn(sentence: string): SpacingExemption[] {
  // A part that is merely named, with no word of single spacing in the sentence, gets no
  // exemption.
  if (!/\bsingle[- ]spac|\bmay be single\b/.test(sentence)) return [];
  return EXEMPT_KINDS.filter(({ pattern }) => pattern.test(sentence)).flatMap(({ kind }): SpacingExemption[] => {
    if (kind !== "quote") return [{ kind }];
    // Lines are not counted.
    if (/\bover \w+ lines?\b|\blines? or (?:more|longer)\b/.test(sentence)) return [];
    // "fifty words or more" and "50 words or more" both give 50. Without such a phrase the lookup
    // finds nothing and quotations are exempt at any length.
    const words = /\b(\w+) words or more\b/.exec(sentence)?.[1] ?? "";
    const minWords = /^\d+$/.test(words) ? Number(words) : NUMBER_WORDS.get(words);
    return [{ kind, ...(minWords && { minWords }) }];
  });
}
