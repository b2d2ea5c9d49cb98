/** Names as papers write them: cut free of what stands around them, and known again in another spelling. */
import { escapeRegExp } from "../../../shared/text/escape-regexp";
import { FIRST_NAMES } from "../conflicts/firstNames";
import { isCompanyName } from "../conflicts/matchNames";

/** The same for "HERRERA, Tomás A." and "Tomas Herrera". */
export function nameKey(name: string): string {
  const plain = inOrder(name)
    .normalize("NFKD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, " ")
    .trim()
    .split(" ");
  const whole = plain.filter((word) => word.length > 1);
  return (whole.length > 1 ? whole : plain).join(" ");
}

/** Without a middle name it is the same name: "Theodora Blackwell" for Theodora Jane Blackwell. By their keys. */
const isShorter = (short: string, long: string): boolean => {
  const [few, many] = [short.split(" "), long.split(" ")];
  const [first = "", last = ""] = [few[0], few.at(-1)];
  const isPerson = few.length > 1 && FIRST_NAMES.has(first);
  return isPerson && few.length < many.length && first === many[0] && last === many.at(-1);
};

type Named = { name: string; source?: { documentId: string } };

/**
 * Which names are others with a middle name left out, by their keys. A paper that has both means two people, and so does
 * a name that may be short for two.
 */
export function findShorterNames(named: readonly Named[]): Map<string, string> {
  const papers = new Map<string, Set<string>>();
  for (const { name, source } of named) {
    const key = nameKey(name);
    papers.set(key, (papers.get(key) ?? new Set()).add(source?.documentId ?? ""));
  }
  const shorter = new Map<string, string>();
  for (const [short, places] of papers) {
    const [long, ...others] = [...papers.keys()].filter((key) => isShorter(short, key));
    if (long === undefined || others.length > 0) continue;
    if (![...places].some((paper) => papers.get(long)?.has(paper))) shorter.set(short, long);
  }
  return shorter;
}

/** Returns a test for the names that mean this person, of whom the papers name these people. */
export function isNameOf(person: string, people: readonly { name: string }[]) {
  const own = nameKey(person);
  const keys = new Set(people.map(({ name }) => nameKey(name)));
  return (name: string): boolean => {
    const key = nameKey(name);
    return key === own || ((isShorter(key, own) || isShorter(own, key)) && !(keys.has(key) && keys.has(own)));
  };
}

const SMALL = new Set(
  "a an of the and de del della di da la las los van von der den y e for d/b/a dba by in".split(" "),
);
/** Words that stand in headings and sentences, never in a name. */
const NO_NAME =
  /^(?:plaintiffs?|defendants?|petitioners?|respondents?|claimants?|court|counsel|attorneys?|case|civil|complaint|dear|re|subject|date|telephone|phone|you|your|our|we|this|that|it|on|at|to|from|page|exhibit|unknown|none|n\/a|same|see)$/i;
const MOST_WORDS = 9;

/** The name at the start of a piece of text; undefined when what stands there is none. */
export function toName(text: string): string | undefined {
  const name = inOrder(
    text
      .replace(/\s+/g, " ")
      .trim()
      .replace(/^(?:(?:in re|in the matter of)[: ]+|(?:mr|ms|mrs|dr|hon)\.? )/i, "")
      .replace(/,? (?:et al\b\.?|individually\b.*|by and through\b.*|esq\b\.?)[\s,;:]*$/i, "")
      .replace(/,\s+an?\s.+$/i, "")
      .replace(/[\s,;:]+$/, ""),
  );
  const tidy = /(?:\b(?:inc|corp|co|ltd|jr|sr|bros)|\.\p{L}|\b\p{Lu})\.$/iu.test(name)
    ? name
    : name.replace(/\.+$/, "");
  const words = tidy.split(" ");
  const isName =
    words.length <= MOST_WORDS &&
    /\p{L}{2}/u.test(tidy) &&
    words.every((word) => !NO_NAME.test(word) && (/^["“(]?[\p{Lu}\d&]/u.test(word) || SMALL.has(word.toLowerCase())));
  const isWhole = [words[0], words.at(-1)].every((word = "") => !SMALL.has(word.toLowerCase()));
  return isName && isWhole ? tidy : undefined;
}

/** "Anna Veldt and Mara Low" are two; a company may have an "and" in its name, but hardly behind its "Inc.". */
export function severalNames(text: string): string[] {
  const whole = wholeNames(text);
  if (whole.length > 1) return whole.flatMap(severalNames);
  const parts = text.split(/;\s*(?:and\s+)?|,?\s+and\s+/i).map((part) => part.trim());
  const areAll = !isCompanyName(text) && parts.every((part) => toName(part)?.includes(" "));
  return areAll ? parts : [text];
}

/** A company that is named to its end, or somebody with a first name: what follows is the next one. */
function isWhole(name: string): boolean {
  const words = name.trim().split(/\s+/);
  if (isCompanyName(name)) return isCompanyName(`Any ${words.at(-1)}`);
  return words.length > 1 && FIRST_NAMES.has(words[0]?.toLowerCase() ?? "");
}

/** Cuts "Alan Petty, Harlow Freight, Inc., and Kern Surety Co." between those who are named there. */
function wholeNames(text: string): string[] {
  const names: string[] = [];
  let [name, joint] = ["", ""];
  for (const [place, part] of text.split(/(;\s*(?:and\s+)?|,\s+and\s+|\s+and\s+|,\s+)/i).entries()) {
    if (place % 2 === 1) joint = part;
    else if (isWhole(name) && toName(part)?.includes(" ")) {
      names.push(name);
      name = part;
    } else name += joint + part;
  }
  return [...names, name];
}

/** "HERRERA, Tomás" is Tomás Herrera; "Harlow Freight, Inc." stays. */
export function inOrder(name: string): string {
  const [, family, given, suffix = ""] = FAMILY_FIRST.exec(name.trim()) ?? [];
  return family && given && !isCompanyName(name) && !/^(?:jr|sr|i{1,3}|iv|m\.?d|ph\.?d|esq)\b/i.test(given)
    ? `${given} ${family}${suffix}`
    : name;
}
const FAMILY_FIRST =
  /^((?:(?:de|del|la|las|los|di|da|van|von|der|den|st\.?) )*[\p{L}'’-]+), ([\p{L}'’.-]+(?: [\p{L}'’.-]+)??)((?:, ?| )(?:jr|sr|i{2,3}|iv|esq|m\.?d|ph\.?d)\.?)?$/iu;

/** A court's caption writes all in capitals; a client's record doesn't. Another paper's spelling is the better one. */
export function inUsualLetters(name: string, papers: readonly string[]): string {
  if (name !== name.toUpperCase()) return isCompanyName(name) ? name : name.split(" ").map(calm).join(" ");
  const anywhere = new RegExp(name.split(" ").map(escapeRegExp).join("\\s+"), "giu");
  for (const text of papers) {
    for (const [found] of text.matchAll(anywhere)) if (found !== found.toUpperCase()) return found.replace(/\s+/g, " ");
  }
  return name.split(" ").map(calmAlways).join(" ");
}
const KEPT = /^(?:llc|llp|lllp|pllc|lp|plc|usa|us|ii|iii|iv|dc|n\.a|p\.[ac]|l\.l\.[cp]|[\p{L}\p{N}])\b[.,]*$/iu;

/** "HERRERA" in "Tomás HERRERA"; short words in capitals may be initials. */
const calm = (word: string) =>
  word.length > 3 && /^\p{Lu}+$/u.test(word) && !KEPT.test(word) ? calmAlways(word) : word;

function calmAlways(word: string): string {
  if (KEPT.test(word)) return word;
  const small = word.toLowerCase();
  return SMALL.has(small)
    ? small
    : small.replace(/(^|[-'’&/.("“])(\p{L})/gu, (_, before, letter) => before + letter.toUpperCase());
}
