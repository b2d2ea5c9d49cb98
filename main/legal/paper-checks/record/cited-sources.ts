/** Which of the matter's documents a paper speaks of by name. There may be 200,000 to ask for. */
import { baseName } from "../../../../shared/file-names";
import { needleMatches, normalizeForQuoteMatch } from "../../../../shared/legal/holds-quotation";
import { errorCode } from "../../../../shared/reports";
import { CORPUS_ROOTS } from "../../../../shared/workspace-paths";
import { reportCaught } from "../../../shell/report";
import { listSourceRelsWithMirror, readSourceMirrorText } from "../../../workspace/files-on-disk";
import { daysIn } from "./absence-claims";

export type MatterSources = {
  cited: { name: string; text: string }[];
  /** How many more are cited, of which no text lies here. */
  withoutText: number;
  names: string[];
  /** There are more names than were asked for. */
  areNamesCut: boolean;
};

/** Longer texts and lists are cut there. */
export type SourceCaps = {
  charsPerText: number;
  charsOfNames: number;
  /** Documents that come before all others, by their paths in the workspace: the paper was written from them. */
  first?: readonly string[];
  /** A matter of no more characters is shown whole: papers speak of documents without naming them. */
  charsOfWhole?: number;
};

export async function readCitedSources(
  root: string,
  texts: readonly string[],
  { charsPerText, charsOfNames, first = [], charsOfWhole = 0 }: SourceCaps,
): Promise<MatterSources> {
  const all = listSourceRelsWithMirror(root, reportTo("critic-source-list"));
  const cited: MatterSources["cited"] = [];
  let withoutText = 0;
  const known = new Set(all);
  const named = [...first.map(nameInCorpus).filter((name) => known.has(name)), ...citedNames(texts, all)];
  for (const name of new Set([...named, ...(await citedInShort(root, texts, all, new Set(named)))])) {
    try {
      const text = await readSourceMirrorText(root, name);
      if (text === null) withoutText++;
      else cited.push({ name, text: text.slice(0, charsPerText) });
    } catch (error) {
      reportCaught("critic-source-read", errorCode(error));
    }
  }
  const others = all.filter((name) => !cited.some((source) => source.name === name));
  cited.push(
    ...(await readIfShort(root, others, charsOfWhole - cited.reduce((sum, { text }) => sum + text.length, 0))),
  );
  const names = firstNames(all, charsOfNames);
  return { cited, withoutText, names, areNamesCut: names.length < all.length };
}

/** All of them, or none where they are more than the room that is left. */
async function readIfShort(root: string, names: readonly string[], room: number): Promise<MatterSources["cited"]> {
  const read: MatterSources["cited"] = [];
  let left = room;
  for (const name of names) {
    if (left <= 0) return [];
    const text = await readMirroredText(root, name);
    left -= text.length + name.length;
    if (text) read.push({ name, text });
  }
  return left >= 0 ? read : [];
}

const nameInCorpus = (path: string) => path.replace(new RegExp(`^(?:${CORPUS_ROOTS.join("|")})/`), "");

function firstNames(names: readonly string[], maxChars: number): string[] {
  const first: string[] = [];
  let left = maxChars;
  for (const name of names) {
    left -= name.length + 1;
    if (left < 0) break;
    first.push(name);
  }
  return first;
}

/** Each document by its path and by its bare name, in lower case. */
export function namesInMatter(root: string): string[] {
  const names = new Set<string>();
  for (const path of listSourceRelsWithMirror(root, reportTo("delivery-gate-requirements"))) {
    const lower = path.toLowerCase();
    names.add(lower).add(baseName(lower));
  }
  return [...names];
}

/** Papers cite a document by its path or by its bare name. */
function citedNames(texts: readonly string[], sourceNames: readonly string[]): string[] {
  const nameOfKey = new Map(sourceNames.map((name) => [name, name]));
  for (const name of sourceNames) if (!nameOfKey.has(baseName(name))) nameOfKey.set(baseName(name), name);
  return [...new Set(selectCitedSources(texts, [...nameOfKey.keys()]).flatMap((key) => nameOfKey.get(key) ?? []))];
}

/** So many documents are looked into; in a larger matter the names have to do. */
const MAX_LOOKED_INTO = 400;
const OPENING_CHARS = 500;
const QUOTATION = /["“]([^"“”\n]{20,400})["”]/g;
const MAX_QUOTATIONS = 40;
const TESTIMONY = /\b([A-Z][\w'’-]{2,}) (?:Dep|Decl|Aff|Tr)\b/g;
const TESTIMONY_FILE = /dep|decl|aff|transcript|testimony|hearing/;

/** Lawyers cite "Dale Dep. 41:5", "the letter of March 3, 2026" and "the Lease", whatever the files are called. */
async function citedInShort(
  root: string,
  texts: readonly string[],
  sourceNames: readonly string[],
  known: ReadonlySet<string>,
): Promise<string[]> {
  const text = texts.join("\n");
  const witnesses = Array.from(text.matchAll(TESTIMONY), ([, name = ""]) => name.toLowerCase());
  const days = daysIn(text);
  const bearsDay = (piece: string) => days.some((day) => piece.includes(day));
  const quotations = Array.from(text.matchAll(QUOTATION), ([, quoted = ""]) => normalizeForQuoteMatch(quoted));
  const others = sourceNames.filter((name) => !known.has(name));
  const areLookedInto = days.length + quotations.length > 0 && others.length <= MAX_LOOKED_INTO;
  const found: string[] = [];
  for (const name of others) {
    const file = baseName(name).toLowerCase();
    const isTestimony = TESTIMONY_FILE.test(file) && witnesses.some((witness) => file.includes(witness));
    if (isTestimony || bearsDay(file) || (areLookedInto && (await isMeant(name)))) found.push(name);
  }
  return found;

  async function isMeant(name: string): Promise<boolean> {
    const content = await readMirroredText(root, name);
    if (bearsDay(content.slice(0, OPENING_CHARS).toLowerCase())) return true;
    if (quotations.length === 0) return false;
    const record = normalizeForQuoteMatch(content);
    return quotations.slice(0, MAX_QUOTATIONS).some((quoted) => needleMatches(record, quoted));
  }
}

async function readMirroredText(root: string, name: string): Promise<string> {
  try {
    return (await readSourceMirrorText(root, name)) ?? "";
  } catch (error) {
    reportCaught("critic-source-read", errorCode(error));
    return "";
  }
}

const MIN_STEM_CHARS = 4;
const STRETCH_CHARS = 4;

/** Those of the names that the texts mention, with or without the ending. */
export function selectCitedSources(texts: readonly string[], sourceNames: readonly string[]): string[] {
  const text = texts.join("\n").toLowerCase();
  // Looking every name up in a long text takes minutes: one with a stretch that the text lacks isn't there.
  const stretches = new Set<string>();
  for (let at = 0; at + STRETCH_CHARS <= text.length; at++) stretches.add(text.slice(at, at + STRETCH_CHARS));
  return sourceNames.filter((name) => {
    const stem = name.toLowerCase().replace(/\.[a-z0-9]{2,5}$/, "");
    if (stem.length < MIN_STEM_CHARS) return false;
    for (let at = 0; at + STRETCH_CHARS <= stem.length; at += STRETCH_CHARS) {
      if (!stretches.has(stem.slice(at, at + STRETCH_CHARS))) return false;
    }
    return text.includes(stem);
  });
}

const reportTo = (area: string) => (reason: string) => reportCaught(area, reason);
