/** What the statute corpus says about itself: its corpora, their keys, and examples for the model. */

export type CorpusManifestEntry = {
  corpus: string;
  label: string;
  /**
   * "non_binding" adds a warning to the corpus's line in the guidance; "binding" adds nothing.
   */
  authority: "binding" | "non_binding";
  /**
   * Only "observed" is told to the model, as current text without effective dates. The other two
   * values are accepted but leave no words in the guidance.
   */
  dating: "effective" | "observed" | "mixed";
  /**
   * The one text that may hold angle brackets, for shapes like "art-<roman numeral>-<section>".
   */
  keyFormat?: string;
  examples: { printed: string; jurisdiction: string; key: string }[];
};

/**
 * Counts what the manifest lists, before anything is checked, so an unusable entry takes up a
 * place. The same goes for the examples.
 */
const MAX_CORPORA = 20;
const MAX_EXAMPLES = 6;
const LABEL_CAP = 40;
const KEY_FORMAT_CAP = 160;
const PRINTED_CAP = 80;

export const CORPUS_NAME = /^[a-z][a-z_]{1,31}$/;
/**
 * One to 120 characters, the first a letter or digit: "5-100/1-1" passes. Spaces and quotation
 * marks don't, so a key can stand between quotes in the guidance.
 */
export const CITATION_KEY = /^[A-Za-z0-9][A-Za-z0-9./:()_-]{0,119}$/;
/**
 * Checks the form alone: "us" passes like any state, "FL" in capitals fails.
 */
export const JURISDICTION = /^[a-z]{2}$/;

/** Its texts go into the model's instructions, so only short plain ones are taken. */
export function parseCorpusManifest(value: unknown): CorpusManifestEntry[] | undefined {
  const { corpora } = (value ?? {}) as { corpora?: unknown };
  if (!Array.isArray(corpora)) return undefined;
  const entries = new Map<string, CorpusManifestEntry>();
  for (const each of corpora.slice(0, MAX_CORPORA)) {
    const entry = parseEntry(each);
    // Of two entries for one corpus the first usable one wins.
    if (entry && !entries.has(entry.corpus)) entries.set(entry.corpus, entry);
  }
  // Undefined instead of an empty list, so a manifest without a usable entry counts as no
  // manifest.
  return entries.size > 0 ? [...entries.values()] : undefined;
}

function parseEntry(value: unknown): CorpusManifestEntry | undefined {
  const { corpus, label, authority, dating, keyFormat, examples } = (value ?? {}) as Record<string, unknown>;
  const plainLabel = plain(label, LABEL_CAP);
  // Name, label, authority and dating are required, and one bad value discards the whole entry. An
  // overlong label is refused, not shortened.
  if (typeof corpus !== "string" || !CORPUS_NAME.test(corpus) || !plainLabel) return undefined;
  if (authority !== "binding" && authority !== "non_binding") return undefined;
  if (dating !== "effective" && dating !== "observed" && dating !== "mixed") return undefined;
  // A key format that fails the check is merely left out, and the corpus stays.
  const format = plain(keyFormat, KEY_FORMAT_CAP, true);
  return {
    corpus,
    label: plainLabel,
    authority,
    dating,
    ...(format && { keyFormat: format }),
    examples: (Array.isArray(examples) ? examples : []).slice(0, MAX_EXAMPLES).flatMap(parseExample),
  };
}

/**
 * Returns a list of one or none, so that `flatMap` drops an unusable example without losing its
 * neighbours.
 */
function parseExample(value: unknown): CorpusManifestEntry["examples"] {
  const { printed, jurisdiction, key } = (value ?? {}) as Record<string, unknown>;
  const text = plain(printed, PRINTED_CAP);
  const isUsable =
    typeof jurisdiction === "string" &&
    JURISDICTION.test(jurisdiction) &&
    typeof key === "string" &&
    CITATION_KEY.test(key);
  return text && isUsable ? [{ printed: text, jurisdiction, key }] : [];
}

/**
 * Trims first, then measures. A line break at the end is therefore harmless, but one in the middle
 * is refused, since it could start a new line in the instructions; so are other control characters
 * and backticks.
 */
function plain(value: unknown, cap: number, mayHaveAngles = false): string | undefined {
  const text = typeof value === "string" ? value.trim() : "";
  const isPlain = text !== "" && text.length <= cap && !/[\x00-\x1f\x7f`]/.test(text);
  return isPlain && (mayHaveAngles || !/[<>]/.test(text)) ? text : undefined;
}

/** The part of a tool's description that names the corpora and their keys. */
export function corpusSection(manifest: readonly CorpusManifestEntry[] | undefined): string {
  // An empty manifest falls back to the built-in guidance just like a missing one.
  return manifest?.length ? renderCorpusGuidance(manifest) : BAKED_CORPUS_GUIDANCE;
}

function renderCorpusGuidance(manifest: readonly CorpusManifestEntry[]): string {
  // Each corpus becomes one line, its optional pieces empty when they don't apply. Final dots come
  // off the key format because the next piece brings its own: "title-section." followed by
  // examples gives "title-section. e.g." with a single dot.
  const lines = manifest.map(({ corpus, label, authority, dating, keyFormat, examples }) =>
    [
      `- corpus=${corpus} — ${label}`,
      authority === "non_binding" ? " (NON-BINDING — flag it as guidance, never as law)" : "",
      dating === "observed" ? " (current text only; no per-section effective dates)" : "",
      keyFormat ? `. Keys: ${keyFormat.replace(/[. ]+$/, "")}` : "",
      examples.length > 0
        ? `. e.g. ${examples.map(({ printed, jurisdiction, key }) => `"${printed}" → ${jurisdiction} "${key}"`).join("; ")}`
        : "",
    ].join(""),
  );
  return [
    "CORPORA stattera serves right now (from its live manifest; anything not listed may still exist — lookupStatute answers not_carried honestly):",
    ...lines,
  ].join("\n");
}

/**
 * Used when there is no manifest. It is a fixed text that doesn't pass through the checks above,
 * so its names and key shapes have to be kept right by hand.
 */
const BAKED_CORPUS_GUIDANCE = `CORPORA besides "statutes":
- corpus=constitutions: article and section as "art-<roman numeral>-<section>" ("Fla. Const. art. VII, § 5" → fl "art-VII-5"), amendments as "amend-<roman numeral>-<section>" ("U.S. Const. amend. XIV, § 1" → us "amend-XIV-1"). Clauses are not separate keys ("U.S. Const. art. I, § 8, cl. 3" → us "art-I-8"); an article or amendment without a section is "art-VII" or "amend-I". Write the numeral as the jurisdiction prints it; a lettered article drops the space ("Cal. Const. art. XIII A, § 1" → ca "art-XIIIA-1").
- corpus=regulations: the C.F.R. and the Colorado regulations ("42 C.F.R. § 418.112" → us "42-418.112").
- corpus=rules: state court rules.
- corpus=guidance: agency manuals, with keys such as "som-ap-m-l545". Without the force of law: flag it as guidance, never as law.
- corpus=jury_instructions: state pattern jury instructions ("Fla. Std. Jury Instr. (Civ.) 401.14"), with keys scoped by publication ("fl-sji-civil-401.14").`;
