/** Finds the new files that are a slip of the keyboard away from an older one, or a working copy of it. */
import { baseName } from "../../../shared/file-names";

const WORKING_WORDS =
  "rebuild rebuilt final new fixed fix revised updated copy tmp temp test old backup bak wip draft2".split(" ");
const MARKER = new RegExp(`[ _-](?:(?:v|ver|rev|r)\\d{1,3}|(?:${WORKING_WORDS.join("|")})(?:[ _-]?\\d{1,3})?)$`, "i");
const NUMBERED_COPY = /\s*\(\d{1,3}\)$/;
const MIN_TWIN_CHARS = 3;

type NameParts = { dir: string; ext: string; words: string[] };

export function parts(name: string): NameParts {
  const slash = name.lastIndexOf("/");
  const { stem, ext } = splitExtension(name.slice(slash + 1));
  return {
    dir: name.slice(0, Math.max(slash, 0)).toLowerCase(),
    ext: ext.toLowerCase(),
    words: stem.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [],
  };
}

/** The one older file whose name differs by a keystroke. */
export function nearTwinName(name: string, existing: readonly string[]): string | undefined {
  const own = parts(name);
  const twins = existing.filter((other) => other !== name && isNearTwin(own, parts(other)));
  return twins.length === 1 ? twins[0] : undefined;
}

function isNearTwin(one: NameParts, other: NameParts): boolean {
  if (one.dir !== other.dir || one.ext !== other.ext || one.words.length !== other.words.length) return false;
  const [pair, ...more] = one.words.flatMap((word, index) => {
    const otherWord = other.words[index] ?? "";
    return word === otherWord ? [] : [[word, otherWord] as const];
  });
  if (!pair || more.length > 0) return false;
  return pair.every((word) => word.length >= MIN_TWIN_CHARS && !/\d/.test(word)) && oneKeystrokeApart(...pair);
}

/** One letter wrong, missing or too many, or two neighbors swapped. */
export function oneKeystrokeApart(one: string, other: string): boolean {
  if (one === other || Math.abs(one.length - other.length) > 1) return false;
  const [short, long] = one.length <= other.length ? [one, other] : [other, one];
  let at = 0;
  while (at < short.length && short[at] === long[at]) at++;
  if (short.length < long.length) return short.slice(at) === long.slice(at + 1);
  if (short.slice(at + 1) === long.slice(at + 1)) return true;
  return short[at] === long[at + 1] && short[at + 1] === long[at] && short.slice(at + 2) === long.slice(at + 2);
}

/** "v2" in "Brief v2.docx"; nothing when the marker is the whole name. */
export function workingCopyMarker(name: string): string | undefined {
  const stem = splitExtension(baseName(name)).stem.trim();
  const found = MARKER.exec(stem) ?? NUMBERED_COPY.exec(stem);
  return found && found.index > 0 ? found[0].replace(/^[\s_-]+/, "") : undefined;
}

function splitExtension(base: string): { stem: string; ext: string } {
  const dot = base.lastIndexOf(".");
  return dot > 0 ? { stem: base.slice(0, dot), ext: base.slice(dot + 1) } : { stem: base, ext: "" };
}
