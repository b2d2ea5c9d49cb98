import { endsSentence } from "../sentence-ends";
import type { CitationKind } from "./citation";
import { announcesList, leadOfOne } from "./section-lists";
import { findSectionsOfTitles } from "./sections-of-titles";
import { findStateStatutes } from "./state-statutes";
import { FEDERAL_FORMS, type HomeState, STATE_FORMS, type StatuteForm, titleBehindNote } from "./statute-forms";

/** Enacted law cited in a plain text; without a key when it is of a code that nobody knows. */
export type FoundStatute = {
  kind: CitationKind;
  jurisdiction?: string;
  key: string | undefined;
  start: number;
  end: number;
  /** For a further section of a list, which does not name its code again. */
  raw?: string;
};

/** `home` is the state whose codes the whole paper means where it names none. */
export function* findStatutes(text: string, home: HomeState): Generator<FoundStatute> {
  yield* findForms(text, FEDERAL_FORMS);
  for (const section of findSectionsOfTitles(text)) yield plain(section);
  for (const statute of findStateStatutes(text)) yield plain({ kind: "state_statute", ...statute });
  const isRead = ({ homeState = home }: StatuteForm) => homeState === home;
  yield* findForms(text, STATE_FORMS.filter(isRead));
}

function* findForms(text: string, forms: readonly StatuteForm[]): Generator<FoundStatute> {
  for (const form of forms) {
    for (const match of text.matchAll(form.pattern))
      for (const found of readMatch(text, form, match)) yield plain(found);
  }
}

/** Courts also print the hyphens of a section's number as dashes: "42 U. S. C. § 2000e–5". */
function plain(statute: FoundStatute): FoundStatute {
  return { ...statute, key: statute.key?.replace(/–/g, "-") };
}

function readMatch(text: string, form: StatuteForm, match: RegExpExecArray): FoundStatute[] {
  const { kind, jurisdiction, key, readList, startsInGroup, startsWithTitle, startsWithSection } = form;
  const groups = match.slice(1);
  if (startsWithSection) {
    const [section = "", ...names] = groups;
    const { index, 0: written } = match;
    // "section 472 of the Code of Civil Procedure. Labor Code section 200": a sentence may end in the name.
    const whole = names.find(Boolean) ?? "";
    for (let name = whole; name; name = name.replace(/\W*\w+\W*$/, "")) {
      const own = key([name, section]);
      // "of the Family Code"
      const end = index + (name === whole ? written.length : written.lastIndexOf(name) + name.length);
      if (own) return [{ kind, ...(jurisdiction && { jurisdiction }), key: own, start: index, end }];
    }
    return [];
  }
  if (startsInGroup) {
    // "under the Act. Labor Code section 200", but "Mich. Penal Code § 750"
    const words = groups[0]?.split(/(?<= )/) ?? [];
    groups[0] = words.slice(words.findLastIndex((word) => endsSentence(word.trim())) + 1).join("") || words.join("");
  }
  let start = match.index - (startsInGroup ? (groups[0]?.length ?? 0) : 0);
  if (startsWithTitle) {
    const [written = ""] = groups;
    groups[0] = titleBehindNote(written);
    start += written.length - groups[0].length;
  }
  const end = match.index + match[0].length;
  const cited = { kind, ...(jurisdiction && { jurisdiction }) };
  const first = { ...cited, key: key(groups), start, end };

  const number = groups.at(-1) ?? "";
  const numberStart = text.lastIndexOf(number, end - number.length);
  const lead = text.slice(start, numberStart);
  // Without a section sign an unknown code may be something else: "Tex. Code Jud. Conduct Canon 7".
  if (!first.key && (form.homeState || !lead.includes("§"))) return [];
  const ofList = { end: numberStart + number.length, section: number };
  // "art. 38.22, § 3" is a section of the article.
  const further = (!/\bart\. ?$/.test(lead) && readList?.(text, ofList, announcesList(lead))) || [];
  return [
    first,
    ...further.map((place) => ({
      ...cited,
      key: key([...groups.slice(0, -1), place.section]),
      start: place.start,
      end: place.end,
      raw: leadOfOne(lead) + place.section,
    })),
  ];
}
