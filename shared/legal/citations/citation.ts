/** The kinds of citations that are told apart, what is known of each, and when two citations are the same. */

export const CITATION_KINDS = [
  "case",
  "treas_reg",
  "cfr",
  "usc",
  "irc",
  "rev_rul",
  "rev_proc",
  "state_statute",
  "court_rule",
] as const;
export type CitationKind = (typeof CITATION_KINDS)[number];

/** Half open, in the code units of the text as the caller passed it. */
export type Span = { start: number; end: number };

/** One distinct citation of a text, with every place where it stands. */
export type ParsedCitation = {
  kind: CitationKind;
  /** As first written, on one line. */
  raw: string;
  /** What the sources look the citation up by; cases are looked up by `raw`. */
  key?: string;
  /** The two-letter code of a state statute's or a court rule's jurisdiction. */
  jurisdiction?: string;
  /** The subdivisions cited of a statute, regulation or court rule, such as "(a)(1)". */
  pinpoints?: string[];
  occurrences: Span[];
  /** A Westlaw or Lexis number. */
  databaseCite?: true;
  /** Volume and reporter, and no first page; or only the number of its docket. */
  incomplete?: true;
};

/** What makes two citations the same. */
export function citationIdentity({ kind, key, raw }: { kind: string; key?: string; raw: string }): string {
  return `${kind}|${key ?? raw}`;
}
