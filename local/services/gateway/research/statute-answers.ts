/**
 * Answers from the local selection what a statute, regulation or court rule says, whether it exists, and which law is
 * covered.
 */
import { createHash } from "node:crypto";
import { HttpError } from "../../http";
import { type Corpus, type Section, sectionKey } from "./corpus";
import { searchTexts } from "./search";

/**
 * Turns keys whose parts are joined by colons into answers with a status and a body, drawn from
 * the sections of the given corpus. lookUpSection reads one section, searchSections goes through
 * the words of many, and coverage counts what is held. When lookUpSection finds nothing, missing
 * decides whether a whole body of law is absent or just this section. confirmSection is stricter
 * and throws when the selection can't settle whether a section exists.
 */
const CORPORA = [
  {
    corpus: "statutes",
    label: "Statutes",
    authority: "binding",
    dating: "observed",
    keyFormat: "title-section",
    examples: [
      { printed: "28 U.S.C. § 1331", jurisdiction: "us", key: "28-1331" },
      { printed: "D.C. Code § 42-3202", jurisdiction: "dc", key: "42-3202" },
    ],
  },
  {
    corpus: "regulations",
    label: "Federal regulations",
    authority: "binding",
    dating: "observed",
    keyFormat: "title-section",
    examples: [{ printed: "12 C.F.R. § 1002.1", jurisdiction: "us", key: "12-1002.1" }],
  },
  {
    corpus: "rules",
    label: "Federal court rules",
    authority: "binding",
    dating: "observed",
    keyFormat: "set-number",
    examples: [{ printed: "Fed. R. Civ. P. 12", jurisdiction: "us", key: "frcp-12" }],
  },
];

const DISCLAIMER = "From a small local selection of public law; check the official text before you rely on it.";

/** `key` is jurisdiction, corpus and section, with a date at its end when the edition of a day is wanted. */
export function lookUpSection(corpus: Corpus, key: string) {
  // "us:statutes:28-1331:2024-05-01" splits into the plain key "us:statutes:28-1331" and the date.
  // Without a date at the end, the whole key is the plain key and asOf stays undefined.
  const [, plainKey = key, asOf] = /^(.*?)(?::(\d{4}-\d\d-\d\d))?$/.exec(key) ?? [];
  const section = corpus.sections.get(plainKey);
  if (!section) return { status: 404, body: { error: missing(corpus, plainKey) } };
  const edition = section.asOf ?? section.version;
  // Dates written year first compare correctly as strings: a wish for "2020-01-01" against a
  // section observed on "2024-05-01" is older. The held text is returned all the same, and
  // asOfApplied: false tells the caller that the date had no effect. A section without a date of
  // its own can't satisfy any wanted date.
  const isOlder = asOf !== undefined && (section.asOf === undefined || asOf < section.asOf);
  return {
    status: 200,
    body: {
      result: {
        citation: { display: section.citation, key: section.key },
        catchline: section.heading,
        bodyText: section.text,
        ...(section.status && { status: section.status }),
        ...(section.history && { historyNote: section.history }),
        ...(isOlder && { asOfApplied: false }),
        temporalBasis: "as-observed",
        ...(edition && { versionLabel: edition }),
        disclaimer: DISCLAIMER,
        provenance: {
          ...(edition && { versionLabel: edition }),
          contentHash: createHash("sha256").update(section.text).digest("hex"),
        },
      },
    },
  };
}

/** `key` is jurisdiction or "all", corpus, a date or "-", and the words. */
export function searchSections(corpus: Corpus, key: string) {
  // The third part, the date, is skipped. Words that contain colons themselves are split here too,
  // so they are joined again with colons before the search.
  const [jurisdiction = "", name = "", , ...words] = key.split(":");
  const sections = [...corpus.sections.values()].filter(
    (section) => section.corpus === name && (jurisdiction === "all" || section.jurisdiction === jurisdiction),
  );
  // Nothing held for this place and corpus is a 404, whereas a search without hits in a corpus
  // that is held gives 200 with an empty list.
  if (sections.length === 0) return { status: 404, body: { error: notCarried(jurisdiction, name) } };
  const found = searchTexts(sections, words.join(":"), ({ heading, text }) => ({ title: heading, text }));
  const results = found.map(({ item, snippet }) => ({
    jurisdiction: item.jurisdiction,
    corpus: item.corpus,
    citationKey: item.key,
    citation: item.citation,
    catchline: item.heading,
    snippet,
  }));
  return { status: 200, body: { results } };
}

export function coverage(corpus: Corpus, jurisdiction: string) {
  const holdings = new Map<string, { jurisdiction: string; corpus: string; sections: number; latestVersion: string }>();
  for (const section of corpus.sections.values()) {
    if (jurisdiction !== "all" && section.jurisdiction !== jurisdiction) continue;
    const id = `${section.jurisdiction}:${section.corpus}`;
    // One row for each pair of jurisdiction and corpus, started at the first section of that pair.
    // The empty latestVersion sorts before every date and stays empty if no section of the pair
    // has one.
    const holding = holdings.get(id) ?? { ...pickPlace(section), sections: 0, latestVersion: "" };
    holding.sections++;
    if ((section.asOf ?? "") > holding.latestVersion) holding.latestVersion = section.asOf ?? "";
    holdings.set(id, holding);
  }
  const label = (name: string) => CORPORA.find(({ corpus }) => corpus === name)?.label;
  return {
    coverage: [...holdings.values()].map((row) => ({ ...row, name: label(row.corpus), temporalBasis: "as-observed" })),
    corpora: CORPORA,
  };
}

/** Whether a section exists at all, as the publishers' own sites tell: `key` is title and section. */
export function confirmSection(corpus: Corpus, name: "statutes" | "regulations", key: string) {
  const [title = "", number = ""] = key.split(":");
  const section = corpus.sections.get(sectionKey({ jurisdiction: "us", corpus: name, key: `${title}-${number}` }));
  if (section) return { status: 200, body: `${section.citation}. ${section.heading}.` };
  // Checked after the lookup, so a held section wins over these bounds. parseInt reads the leading
  // digits only: "1002.1" counts as 1002 and "2000e-5" as 2000. A title or number that isn't
  // numeric gives NaN, which is greater than nothing, and so ends in the 501 below instead of a
  // denial.
  const isBeyond = Number(title) > 54 || Number.parseInt(number, 10) > HIGHEST_SECTION[name];
  if (isBeyond)
    return { status: 404, body: { error: { code: "no_such_section", message: "There is no such section." } } };
  // The selection lacks most sections, and "not here" must not be taken for "does not exist".
  throw new HttpError(
    501,
    "The local selection does not hold this section, so nothing can be said about it.",
    "not_held",
  );
}

const HIGHEST_SECTION = { statutes: 80_000, regulations: 9_999 };

function missing(corpus: Corpus, key: string) {
  const [jurisdiction = "", name = "", ...rest] = key.split(":");
  const near = [...corpus.sections.values()].filter(
    (section) => section.jurisdiction === jurisdiction && section.corpus === name,
  );
  const wanted = rest.join(":").toLowerCase();
  // Of court rules whole sets are carried, or nothing: "frcrp-29" is of none of them.
  const set = name === "rules" ? /^.*?-/.exec(wanted)?.[0] : "";
  // For other corpora the set is empty and every key starts with it, so this asks only whether
  // anything is held there. A rule's key without a hyphen has no set and counts as not carried.
  if (set === undefined || !near.some(({ key }) => key.startsWith(set))) return notCarried(jurisdiction, name);
  // Helps a caller who left out the title: "1331" finds "28-1331", and any other title with a
  // section 1331, up to five.
  const close = near.filter((section) => section.key.toLowerCase().endsWith(`-${wanted}`)).slice(0, 5);
  return {
    code: "no_edition_on_file",
    message: `No edition of ${wanted} is on file.`,
    ...(close.length > 0 && { didYouMean: close.map(({ key, citation }) => ({ citationKey: key, citation })) }),
  };
}

function notCarried(jurisdiction: string, name: string) {
  return {
    code: "not_carried",
    reason: "not_yet_built",
    message: `The local selection of law has no ${name} for "${jurisdiction}".`,
  };
}

function pickPlace({ jurisdiction, corpus }: Section) {
  return { jurisdiction, corpus };
}
