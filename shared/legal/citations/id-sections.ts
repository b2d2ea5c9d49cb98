/** "Id. § 1332" is a section of the code that was cited just before. */
import { type FoundStatute, findStatutes } from "./find-statutes";
import type { HomeState } from "./statute-forms";

const ID_SECTION = /(?<![A-Za-z])[Ii]d\.,? ?(?:at )?§§? ?(\d(?:[\w.:–-]*\w)?)(?:\(\w{1,5}\))*/g;
/** What stands before the section's own number, "28 U.S.C. § ", or around it, "§ " and ", Fla. Stat." */
const AROUND = /^(.*?(?:§ ?|[A-Za-z.)] ))\d[\w.:–-]*(?:\(\w{1,5}\))*(,? (?:of the )?[A-Z].*)?$/;
const LONGEST_GAP = 300;
/** Something else may have been cited in between. */
const OTHER_SOURCE =
  /[§¶]|\bvs?\. |\bat \d|\bsupra\b|\b(?:Ex|Exh|Dkt|Doc|ECF|Tr|Dep|Art|Lease|Agreement|Contract|Restatement)\b/;
/** "ERISA § 502(a), 29 U.S.C. § 1132(a)": the next section may be of the Act. Items of a list have a `raw` and follow one. */
const SECTION_OF_ACT = /§ ?\d[\w().–-]*, ?$/;
const ACT_CHARS = 40;

/** `laws` are those that the text cites in full. */
export function findIdSections(text: string, laws: readonly FoundStatute[], home: HomeState): FoundStatute[] {
  const known = laws.filter(({ key }) => key).sort((a, b) => a.end - b.end);
  const found: FoundStatute[] = [];
  let next = 0;
  let last: FoundStatute | undefined;
  for (const { index, 0: written, 1: section = "" } of text.matchAll(ID_SECTION)) {
    for (let law = known[next]; law && law.end <= index; law = known[++next]) {
      if (!last || law.end > last.end) last = law;
    }
    if (!last || index - last.end > LONGEST_GAP || OTHER_SOURCE.test(text.slice(last.end, index))) continue;
    const before = text.slice(Math.max(0, last.start - ACT_CHARS), last.start);
    if (!last.raw && SECTION_OF_ACT.test(before)) continue;
    const [, lead, tail = ""] = AROUND.exec(last.raw ?? text.slice(last.start, last.end)) ?? [];
    const raw = lead && lead.replace(/§ ?§/, "§") + section + tail;
    const [cited] = raw ? findStatutes(raw, home) : [];
    if (!raw || !cited?.key) continue;
    last = { ...cited, raw, start: index, end: index + written.length };
    found.push(last, ...(tail || !/§ ?§/.test(written) ? [] : furtherOfList(text, last, lead, section, home)));
  }
  return found;
}

const LIST_CHARS = 200;

/** "33.001" and "41.003" in "id. §§ 16.004(a)(5), 33.001, 41.003". */
function furtherOfList(
  text: string,
  first: FoundStatute,
  lead: string,
  section: string,
  home: HomeState,
): FoundStatute[] {
  const from = text.indexOf(section, first.start);
  const announced = lead.replace(/§ ?§?/, "§§");
  const [, ...others] = findStatutes(announced + text.slice(from, from + LIST_CHARS), home);
  const end = others.findIndex(({ raw, kind }) => !raw || kind !== first.kind);
  return (end < 0 ? others : others.slice(0, end)).map((item) => ({
    ...item,
    start: item.start - announced.length + from,
    end: item.end - announced.length + from,
  }));
}
