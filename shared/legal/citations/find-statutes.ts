import { STATE_NAMES } from "../courts/state-names";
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

/** Whether a line begins at a place of a plain text, which has blanks for line breaks. */
type LineTest = (at: number) => boolean;

/** `home` is the state whose codes the whole paper means where it names none. */
export function* findStatutes(
  text: string,
  home: HomeState,
  startsLine: LineTest = () => false,
): Generator<FoundStatute> {
  yield* findForms(text, FEDERAL_FORMS, startsLine);
  for (const section of findSectionsOfTitles(text)) yield plain(section);
  for (const statute of findStateStatutes(text)) yield plain({ kind: "state_statute", ...statute });
  const isRead = ({ homeState = home }: StatuteForm) => homeState === home;
  yield* findForms(text, STATE_FORMS.filter(isRead), startsLine);
}

function* findForms(text: string, forms: readonly StatuteForm[], startsLine: LineTest): Generator<FoundStatute> {
  for (const form of forms) {
    for (const match of text.matchAll(form.pattern))
      for (const found of readMatch(text, form, match, startsLine)) yield plain(found);
  }
}

/** Courts also print the hyphens of a section's number as dashes: "42 U. S. C. § 2000e–5". */
function plain(statute: FoundStatute): FoundStatute {
  return { ...statute, key: statute.key?.replace(/–/g, "-") };
}

/** Tells the code of one subject from another: "Model Penal Code", "Uniform Probate Code". */
const PART_OF_NAME = new RegExp(
  `^(?:Model|Uniform|Revised|Internal|Federal|${Object.values(STATE_NAMES)
    .map((name) => name.split(" ").at(-1))
    .join("|")})$|\\.$`,
  "i",
);

/** The name without the heading above it: "Whistleblowing" and, in the next line, "Labor Code section 1102.5". */
function withoutHeading(name: string, end: number, startsLine: LineTest): string {
  const words = name.split(/(?<= )/);
  for (let at = words.length - 1; at > 0; at--) {
    const own = words.slice(at).join("");
    const before = words[at - 1]?.trim() ?? "";
    if (startsLine(end - own.length)) return PART_OF_NAME.test(before) ? name : own;
  }
  return name;
}

function readMatch(text: string, form: StatuteForm, match: RegExpExecArray, startsLine: LineTest): FoundStatute[] {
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
    if (!key(groups)) groups[0] = withoutHeading(groups[0], match.index, startsLine);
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
