/** Tells from a paper's title what kind of paper it is, and whether a rule's phrase speaks of it. */

/** Each kind by the words that name it, in lower case. Of two that start at one place the earlier row counts. */
const SPACING_PAPERS = [
  {
    kind: "discovery",
    pattern:
      /\binterrogator\w*|\brequests?\s+(?:for|to)\s+(?:production|admission|admit|inspection|produce)\b|\bdiscovery\b/g,
  },
  { kind: "brief", pattern: /\bbriefs?\b/g },
  { kind: "appendix", pattern: /\bappendi(?:x|ces)\b/g },
  { kind: "motion", pattern: /\bmotions?\b/g },
  { kind: "memorandum", pattern: /\bmemorand\w*/g },
  { kind: "petition", pattern: /\bpetitions?\b/g },
  { kind: "response", pattern: /\b(?:responses?|oppositions?)\b/g },
  { kind: "reply", pattern: /\brepl(?:y|ies)\b/g },
  { kind: "notice", pattern: /\bnotices?\b/g },
  { kind: "affidavit", pattern: /\b(?:affidavits?|declarations?)\b/g },
  { kind: "statement", pattern: /\bstatements?\b/g },
  { kind: "order", pattern: /\b(?:orders?|judgments?)\b/g },
  {
    kind: "pleading",
    pattern: /\b(?:pleadings?|complaints?|answers?(?!\s+briefs?\b)|counterclaims?|cross-?claims?)\b/g,
  },
  { kind: "instructions", pattern: /\binstructions?\b/g },
  { kind: "deposition", pattern: /\bdepositions?\b/g },
  { kind: "transcript", pattern: /\btranscripts?\b/g },
] as const;
type SpacingPaperKind = (typeof SPACING_PAPERS)[number]["kind"];

const DISCOVERY_TITLE =
  /\binterrogator|\brequests?\s+(?:for|to)\s+(?:production|admission|admit|inspection|produce)\b|\bdiscovery\s+(?:requests?|responses?)\b/;

/** Papers of people who file without a lawyer's programs. */
const NEVER_TOLVOS = /\b(?:typewritten|self-represented|pro se|non-?attorney|not (?:a )?registered user)\b/;

/** Words that don't narrow a kind of paper down. */
const SPACING_STOP = new Set(
  (
    "the and for with than other any all such that filed court document documents paper papers filing filings under " +
    "each every their its"
  ).split(" "),
);

export function spacingPaperKind(title: string): SpacingPaperKind | undefined {
  const lower = title.toLowerCase();
  const head = before(lower, /\s(?:for|to|in support of|in opposition to|regarding|re:?|concerning|on)\s/);
  const name = before(head, /\s(?:of|granting|denying|approving|setting|and|&)\s/);
  const kind = lastPaperKind(name.replace(/\bdiscovery\b/g, " "));
  const isPlain = kind === undefined || kind === "response" || kind === "reply";
  return isPlain && DISCOVERY_TITLE.test(lower) ? "discovery" : kind;
}

/** The kind named last in a lower-case text: a reply brief is a brief. */
function lastPaperKind(text: string): SpacingPaperKind | undefined {
  let last: { kind: SpacingPaperKind; start: number } | undefined;
  for (const { kind, pattern } of SPACING_PAPERS) {
    for (const { index } of text.matchAll(pattern)) if (index > (last?.start ?? -1)) last = { kind, start: index };
  }
  return last?.kind;
}

export type Covers = "yes" | "no" | "unsure";

/** Whether a rule's phrase, such as "papers other than briefs", speaks of the paper with this title. */
export function phraseCovers(phrase: string, title: string | undefined): Covers {
  const words = phrase.toLowerCase();
  if (isNeverOurs(words)) return "no";
  if (title === undefined) return "unsure";
  const kind = spacingPaperKind(title);
  const lowerTitle = title.toLowerCase();

  const allBut = /^\s*(?:all\s+)?(?:papers?|documents?|filings?)\s+other\s+than\s+(.+)$/s.exec(words)?.[1];
  if (allBut) {
    const covered = anyChunk(allBut, kind, lowerTitle);
    if (covered === "yes") return "no";
    return covered === "no" && kind ? "yes" : "unsure";
  }
  const except = /\(not\s+(?:an?\s+)?([^)]*)/.exec(words)?.[1];
  if (except && anyChunk(except, kind, lowerTitle) === "yes") return "no";

  const own = before(words.replace(/\([^()]*\)/g, " "), /\sor other (?:documents?|papers?|filings?)\b/);
  const covered = anyChunk(own, kind, lowerTitle);
  return covered === "no" && /\bother (?:documents?|papers?|filings?)\b/.test(words) ? "unsure" : covered;
}

export function isNeverOurs(phrase: string): boolean {
  return NEVER_TOLVOS.test(phrase.toLowerCase());
}

function anyChunk(text: string, kind: SpacingPaperKind | undefined, title: string): Covers {
  const answers = text
    .split(",")
    .map((chunk) =>
      chunk
        .trim()
        .replace(/^(?:and|or)\s+/, "")
        .trim(),
    )
    .filter(Boolean)
    .map((chunk) => chunkMatch(chunk, kind, title));
  return answers.includes("yes") ? "yes" : answers.includes("unsure") ? "unsure" : "no";
}

function chunkMatch(chunk: string, kind: SpacingPaperKind | undefined, title: string): Covers {
  const named = SPACING_PAPERS.filter(({ pattern }) => chunk.search(pattern) !== -1).map((paper) => paper.kind);
  const isDiscovery = named.includes("discovery");
  if (named.length === 0 || !kind) return "unsure";
  if (isDiscovery ? kind !== "discovery" : !named.includes(kind)) return "no";
  if (isDiscovery) return "yes";
  const rest = SPACING_PAPERS.reduce((text, { pattern }) => text.replace(pattern, " "), chunk);
  const qualifiers = (rest.match(/[a-z]{3,}/g) ?? []).filter((word) => !SPACING_STOP.has(word));
  return qualifiers.every((word) => title.includes(word.replace(/s$/, ""))) ? "yes" : "unsure";
}

/** What stands before the first match, or the whole text. */
export function before(text: string, pattern: RegExp): string {
  const at = text.search(pattern);
  return at === -1 ? text : text.slice(0, at);
}
