/**
 * Which parts a court's rule wants in each kind of brief, such as a statement of the issues, and when one may be left
 * out.
 */
import { isRecord } from "../../is-record";
import { filledText, listOf, type Raw, texts, textsOf } from "./raw";

export type BriefContents = {
  /** The kind of brief, such as "initial" or "cross-appeal": it names the brief in titles and messages. */
  brief: string;
  ruleKey?: string;
  cite: string;
  quote: string;
  /** The parts have to follow each other as listed. */
  ordered: boolean;
  parts: BriefPart[];
  note?: string;
};

export type BriefPart = {
  key: string;
  heading: string;
  cite: string;
  quote: string;
  ruleKey?: string;
  /** The date from which the part is required. */
  effectiveFrom?: string;
  /** Its elements have to be stated for every issue. */
  perIssue?: true;
  requiredWhen?: string;
  mayOmitWhen?: string;
  elements?: BriefElement[];
  elementsRequired?: "all" | "one";
  note?: string;
};

export type BriefElement = {
  /** Hyphenated words, by which the element is found and named. */
  key: string;
  quote: string;
  detect?: BriefDetect;
};

/** Phrases and citations that show that an element is there. */
type BriefDetect = { any: string[]; cites: string[] };

/** Reads what the registry sends; whatever lacks a name or has no parts is left out. */
export function normalizeBriefContents(raw: unknown): BriefContents[] {
  return listOf(raw).flatMap((brief) => {
    const name = filledText(brief.brief);
    const cite = filledText(brief.cite) ?? "";
    const parts = listOf(brief.parts).flatMap((part) => normalizePart(part, cite));
    if (!name || parts.length === 0) return [];
    return [
      {
        brief: name,
        ...texts(brief, ["ruleKey"]),
        cite,
        quote: filledText(brief.quote) ?? "",
        ordered: brief.ordered === true,
        parts,
        ...texts(brief, ["note"]),
      },
    ];
  });
}

function normalizePart(raw: Raw, briefCite: string): BriefPart[] {
  const key = filledText(raw.key);
  const heading = filledText(raw.heading);
  if (!key || !heading) return [];
  const elements = listOf(raw.elements).flatMap((element): BriefElement[] => {
    const elementKey = filledText(element.key);
    const detect = normalizeDetect(element.detect);
    return elementKey ? [{ key: elementKey, quote: filledText(element.quote) ?? "", ...(detect && { detect }) }] : [];
  });
  return [
    {
      key,
      heading,
      cite: filledText(raw.cite) ?? briefCite,
      quote: filledText(raw.quote) ?? "",
      ...(raw.perIssue === true && { perIssue: true as const }),
      ...texts(raw, ["ruleKey", "effectiveFrom", "requiredWhen", "mayOmitWhen", "note"]),
      ...(elements.length > 0 && {
        elements,
        elementsRequired: raw.elementsRequired === "one" ? ("one" as const) : ("all" as const),
      }),
    },
  ];
}

function normalizeDetect(raw: unknown): BriefDetect | undefined {
  if (!isRecord(raw)) return undefined;
  const any = textsOf(raw.any);
  const cites = textsOf(raw.cites);
  return any.length + cites.length > 0 ? { any, cites } : undefined;
}

/** The lists of a brief's parts, without what only the checks read. */
export function briefContentsForDrafting(briefs: readonly BriefContents[]) {
  return briefs.map(({ brief, cite, quote, ordered, parts }) => ({
    brief,
    cite,
    rule: quote,
    ordered,
    parts: parts.map((part) => ({
      heading: part.heading,
      cite: part.cite,
      rule: part.quote,
      ...(part.perIssue && { perIssue: true }),
      ...(part.elements && {
        elements: part.elements.map((element) => element.quote),
        elementsRequired: part.elementsRequired,
      }),
      ...(part.requiredWhen && { requiredWhen: part.requiredWhen }),
      ...(part.mayOmitWhen && { mayOmitWhen: part.mayOmitWhen }),
      ...(part.effectiveFrom && { effectiveFrom: part.effectiveFrom }),
    })),
  }));
}
