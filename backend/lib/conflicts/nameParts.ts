/** Takes a name apart: who is meant, by which words, as a company and as a person. */
import { ASIAN_FAMILIES } from "./familyNames";
import { FIRST_NAMES } from "./firstNames";
import {
  BEHIND,
  DEGREES,
  FORMS,
  FORMS_BEFORE,
  GENERATIONS,
  INSTITUTIONS,
  LETTERS_AFTER,
  PARTICLES,
  SHORT_FORMS,
  SMALL_WORDS,
  SPELLED,
  TITLES,
  WORKS,
} from "./nameWords";
import { toLatin } from "./spelling";

export type Name = {
  isMain: boolean;
  /** One of several people in a name, or the one behind an estate: never surely the same as somebody on their own. */
  isPart: boolean;
  /** All words in small letters, for names that are simply the same. */
  plain: string;
  company: Company | undefined;
  /** How a person's name may be read; none if nobody is called so. The first way is the usual one. */
  persons: Person[];
};

export type Person = {
  given: string[];
  family: string;
  pieces: string[];
  generation: string;
  /** Read with the family name first, though no comma says so. */
  isTurned: boolean;
  /** Turned, with the last word as the name that somebody is called by. */
  isCalled: boolean;
};

export type Company = {
  words: string[];
  joined: string;
  /** With the form: "Pepsi Co" is PepsiCo. */
  whole: string;
  /** As it was written, for "AcmeTech" is Acme Tech and no Acme Technologies. */
  written: string;
  /** With the small words between: "De La Cruz Drywall" is Delacruz Drywall. */
  run: string;
  /** As abbreviations take them, without and with the small words between, or without the country. */
  initials: string[];
  hasForm: boolean;
  /** Without the founder's initials and the last "s": "J Sainsbury plc" is Sainsbury's. */
  house: string;
  /** "Procter & Gamble": no single person. */
  isJoint: boolean;
};

// Reading a name

const OTHER_NAME =
  /\s*[,;(]?\s*(?:\b(?:d\s?\/\s?b\s?\/\s?a|dba|doing business as|t\s?\/\s?a|trading as|o\s?\/\s?a|operating as|a\s?\/\s?k\s?\/\s?a|aka|also known as|f\s?\/\s?k\s?\/\s?a|fka|n\s?\/\s?k\s?\/\s?a|formerly known as|formerly|previously known as|previously|now known as|(?<=[,(] ?)now)\b\.?:?)\s*/;
const BORN = /\s*[,(]?\s*\b(?:nee|born|geb)\b\.?\s+/;

const HAS_OTHER_NAME = /[/(]|\b(?:dba|aka|fka|doing|trading|known|formerly|previously|now|operating|nee|born|geb)\b/;

/** As captions write it; the "V." of John V. Smith is large, and stands before no company. */
const VERSUS = /\s(?:v\.?|[vV]s\.?|VS\.?|versus)\s/;

export function readNames(text: string): Name[] {
  const sides = text === text.toLowerCase() ? [] : text.split(VERSUS);
  const whole = readNamed(text);
  return sides.length < 2 ? whole : [...whole, ...sides.flatMap(readNamed).map((name) => ({ ...name, isPart: true }))];
}

function readNamed(text: string): Name[] {
  const folded = fold(text);
  if (!HAS_OTHER_NAME.test(folded)) return readOne(folded, true);
  return folded.split(OTHER_NAME).flatMap((part, place) => {
    const [now = "", born] = part.replace(/[)]\s*$/, "").split(BORN);
    const names = readOne(now, place === 0);
    if (!born) return names;
    // "Anna Jones, née Miller" was Anna Miller.
    const before = readName(`${names[0]?.persons[0]?.given.join(" ") ?? ""} ${born}`, false);
    return before ? [...names, before] : names;
  });
}

/** The name itself, and everybody who stands in it. */
function readOne(text: string, isMain: boolean): Name[] {
  const whole = readName(text, isMain);
  if (!whole) return [];
  const behind = text.split(CAPACITY).filter((part) => /\p{L}/u.test(part));
  const isActing = behind.length > 1 || (behind[0] ?? text).length < text.length;
  const people = behind.flatMap((part) => {
    const couple = coupleIn(part);
    if (couple.length > 0 || !isActing) return couple;
    // "Marriage of Smith and Jones" names two families.
    const families = part.trim().split(AND);
    return families.every((name) => !name.includes(" ")) ? families : [part];
  });
  if (people.length === 0) return [whole];
  return [
    // Two estates are no more kin for being estates.
    { ...whole, persons: [], company: isActing ? undefined : whole.company },
    ...people.flatMap((name) => readName(name, isMain) ?? []).map((name) => ({ ...name, isPart: true })),
  ];
}

const OFFICE =
  "(?:personal representative|representative|administrat(?:or|rix)|execut(?:or|rix)|trustee|guardian(?: ad litem)?|conservator|next friend|attorney[- ]in[- ]fact|parent|mother|father|assignee|subrogee|regent)s?";
/** What one company is to another: "Quill Bank, successor by merger to Zorin Savings". */
const TIE =
  "(?:successor|predecessor|division|subsidiar(?:y|ie)|affiliate|parent|owner|operator|agent|servicer|nominee|insurer|receiver|beneficiary)s?";
/** What makes a name an estate's, a child's, a trustee's or a board's, though somebody else stands behind it. */
const CAPACITY = new RegExp(
  `(?:${[
    String.raw`\b(?:the )?law (?:offices?|firm) of\b`,
    String.raw`\b(?:the )?(?:estate|est\.?|heirs|succession|marriage|guardianship|conservatorship|matter|interest) of\b`,
    String.raw`\b(?:the )?(?:probate|bankruptcy|custody|adoption|next of kin|widow|widower|surviving spouse|minor child|minor children) of\b`,
    String.raw`^(?:the )?(?:trust|will|last will|last will and testament) of\b`,
    String.raw`\b(?:the )?(?:board of (?:managers|directors|trustees|regents|governors)|council of (?:unit |co-?)?owners) of\b`,
    String.raw`\b(?:in re|ex rel|et al|et ux|et vir|individually|deceased|decedent|by and through|on behalf of|for the (?:use and )?benefit of|f\/?(?:u\/?)?b\/?o|[aoc]\/(?:[sb]\/)?o|s\/(?:b\/m|i\/i)(?: to)?|attn)\b\.?:?`,
    String.raw`\ban? (?:minor|infant|incapacitated person)\b`,
    String.raw`(?:,|\b(?:as|his|her|their)) (?:the )?${OFFICE}\b(?: (?:under the (?:last )?will )?(?:of|for)\b)?`,
    String.raw`\b${OFFICE} (?:under the (?:last )?will )?(?:of|for)\b`,
    String.raw`(?:[,(]|\b(?:as|and|its)) ?(?:an? |the |its )?(?:wholly[- ]owned )?${TIE}(?:[- ]in[- ]interest)?(?: by \p{L}+)? (?:of|to|for)\b`,
    String.raw`\b(?:and )?its (?:wholly[- ]owned )?${TIE}\b`,
  ].join("|")})(?: the\\b)?`,
  "u",
);

const AND = /\s*(?:&|\+|;|,?\s\band\b)\s*/;
const TRUST =
  /\s+(?:(?:revocable|irrevocable|living|family|testamentary|joint|special needs|inter vivos)\s+)*trust\b.*$/;

/** "Robert and Mary Smith" are two people, and so are "Smith, Robert & Mary"; "Smith & Sons" is nobody's couple. */
function coupleIn(text: string): string[] {
  const settlors = text.replace(TRUST, "");
  if (settlors === text && readCompany(wordsOf(text)).hasForm) return [];
  const people = settlors
    .replace(/^the |\b(?:his |her )?(?:wife|husband|spouse)\b,?/g, "")
    .split(AND)
    .map((part) => part.trim());
  if (people.length < 2) return [];
  const [, turned, first] = /^([^,]+), ([^,]+)$/.exec(people[0] ?? "") ?? [];
  if (turned && first) return [first, ...people.slice(1)].map((given) => `${given} ${turned}`);
  // "Mr. and Mrs. Smith" are known by one name.
  const named = people.filter((part) => bareWords(part).length > 0);
  const last = named.at(-1) ?? "";
  if (named.length < 2) return named;
  if (isGivenOnly(last)) return [];
  const family = readPersons(last)[0]?.family;
  // "Smith & Jones Plumbing"
  if (!family) return [];
  return named.map((part) => (isGivenOnly(part) ? `${part} ${family}` : part));
}

const bareWords = (text: string) => wordsOf(text).filter((word) => !TITLES.has(word));
/** "Mary", or "Mary B." */
const isGivenOnly = (text: string) => {
  const words = bareWords(text);
  return words.length === 1 || words.at(-1)?.length === 1;
};

/** Small letters without marks; what stands for one letter in another alphabet becomes what clerks type for it. */
const fold = (text: string): string =>
  toLatin(
    text
      .toLowerCase()
      .replace(ASIAN_FORM, " ")
      .replace(ARTICLE, "")
      .replace(/[äöüßæœøåłđðþ]/g, (letter) => LETTERS[letter] ?? letter),
  )
    .normalize("NFKD")
    .replace(/\p{M}/gu, "")
    .replace(/[’‘ʼ`´]/g, "'")
    // "AT&T" is one word, and so is "P & G".
    .replace(/(?<!\p{L})(?:(\p{L}{1,3})&(\p{L}{1,3})|(\p{L}) & (\p{L}))(?!\p{L})/gu, "$1$2$3$4")
    .replace(/\s+/g, " ")
    .trim()
    .replace(/\bnational association$/, "na")
    .replace(/^(?:the )?(?:people of (?:the )?)?(?:state|commonwealth) of /, "state of ")
    .replace("united states of america", "united states")
    .replace(/^ma\. /, "maria ")
    .replace(/\btriple a\b/, "aaa")
    // Companies of Mexico and Poland
    .replace(/ s\.? ?de r\.? ?l\b\.?/, " srl")
    .replace(/ sp\.? ?z ?o\.? ?o\b\.?/, " llc")
    .replace(/\bno\. ?(?=\d)/, "")
    .replace(/^no\. (?=\p{L})/u, "north ")
    .replace(/^so\. (?=\p{L})/u, "south ")
    // "A One Towing" is A-1 Towing.
    .replace(/^a[ -]?one\b/, "a1")
    .replace(/^l\.?a\.? (?=(?:city|county|unified|police|sheriff|fire)\b)/, "los angeles ")
    // "Teamsters Union Local 70"
    .replace(/^(\p{L}+) union,? (?=(?:local|lodge)\b)/u, "$1 ")
    .replace(/^(?:the )?county of ([\p{L} ]+)$/u, "$1 county")
    .replace(OFFICE_OF_PLACE, "$2 $1");
/** "Board of Education of the City of Dayton" is the Dayton Board of Education. */
const OFFICE_OF_PLACE =
  /^(?:the )?((?:\p{L}+ ){0,2}(?:agency|authority|board|bureau|commission|council|department|dept|division|office)\b\.?[\p{L} ]*?)(?:,| of| for) (?:the )?(?:city|state|town|village) of (?:the )?([\p{L} ]+)$/u;
/** "Limited company" and the like, which are written without a space. */
const ASIAN_FORM = /(?:股份)?有限(?:责任|責任)?公司|株式会社|有限会社|合同会社/g;
/** "The" is part of an Arabic word, and often left out. */
const ARTICLE = /(?<!\p{L})ال(?=\p{L}{2})/gu;
const LETTERS: Record<string, string> = Object.fromEntries(
  "ä:ae ö:oe ü:ue ß:ss æ:ae œ:oe ø:oe å:aa ł:l đ:d ð:d þ:th".split(" ").map((pair) => pair.split(":")),
);

function readName(text: string, isMain: boolean): Name | undefined {
  const words = wordsOf(text.replaceAll("&", " and "));
  if (words.length === 0) return undefined;
  const company = readCompany(words);
  // "John A. Smith, P.C." is a lawyer or doctor with a company's form.
  const practice = text.replace(PRACTICE, "");
  const isPerson = !company.hasForm || practice !== text;
  return {
    isMain,
    isPart: false,
    plain: words.join(" "),
    company,
    persons: isPerson ? readPersons(practice) : [],
  };
}

const PRACTICE = /,?\s+(?:p\.?\s?[ac]\.?|p\.?l\.?l\.?c\.?)$/;

const wordsOf = (text: string): string[] =>
  text
    .replace(/'/g, "")
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);

function readCompany(all: readonly string[]): Company {
  const spelled = joinLetters(all).flatMap((word, place) =>
    (SHORT_FORMS[word] ?? (word < ":" ? spellNumber(word) : (place > 0 && BEHIND[word]) || word)).split(" "),
  );
  const words = spelled.filter((word) => !SMALL_WORDS.has(word));
  const core = [...words];
  while (core.length > 1 && FORMS.has(core.at(-1) ?? "")) core.pop();
  if (core.length > 1 && FORMS_BEFORE.has(core[0] ?? "")) core.shift();
  const hasForm = core.length < words.length;
  const joined = core.join("");
  const [first = "", second = ""] = core;
  const named = all.slice(0, all.findLastIndex((word) => !FORMS.has(word)) + 1);
  // The U.S. Department of Justice is the DOJ, but the U.S. Postal Service the USPS.
  const isFederal = first === "united" && second === "states" && core.length > 3;
  const founder = hasForm && core.length > 1 && first.length <= 2 ? first.length : 0;
  return {
    words: core,
    joined,
    whole: words.join(""),
    written: named.filter((word) => !SMALL_WORDS.has(word)).join(""),
    run: named.join(""),
    initials: [core, spelled, ...(isFederal ? [spelled.slice(2)] : [])].map(initialsOf),
    hasForm,
    house: joined.slice(founder, joined.endsWith("s") ? -1 : undefined),
    isJoint: all.indexOf("and") > 0,
  };
}

/** "7" is "seven", and "3M" is "Three M". */
function spellNumber(word: string): string {
  return SPELLED[word] ?? word.replace(/^\d+(?=\p{L}+$)/u, (figures) => SPELLED[figures] ?? figures);
}

const initialsOf = (words: readonly string[]) => words.reduce((letters, word) => letters + word.charAt(0), "");

/** "I.B.M." is one word, and so is "L.L.C.". */
function joinLetters(words: readonly string[]): string[] {
  const joined: string[] = [];
  let letters = "";
  for (const word of [...words, ""]) {
    if (word.length === 1) {
      letters += word;
      continue;
    }
    if (letters) joined.push(letters);
    letters = "";
    if (word) joined.push(word);
  }
  return joined;
}

function readPersons(text: string): Person[] {
  const [before = "", after = "", ...more] = withoutLettersAfter(text);
  // "Smith, John" is John Smith, but "John Smith, Jr." is not Jr. John Smith.
  const isTurned = after !== "" && !wordsOf(after).every((word) => word in GENERATIONS);
  const ordered = (isTurned ? [after, before, ...more] : [before, after, ...more]).join(" ").replace(/ #\s?\d+$/, "");
  const all = ordered
    .replace(/'/g, "")
    .split(/[^\p{L}\p{N}-]+/u)
    .filter((word) => word && !TITLES.has(word));
  const generation = all.findLast((word, place) => place > 0 && isGeneration(word));
  const words = all.filter((word, place) => place === 0 || !isGeneration(word));
  const last = words.at(-1);
  if (!last || [INSTITUTIONS, WORKS].some((set) => set.has(last))) return [];
  // "Arlen Med. Ctr."
  if (SHORT_FORMS[last] && !/[aeiouy]/.test(last)) return [];
  // "Sunset Ridge HOA"; a Hoa is called Nguyen or Tran besides.
  if (last === "hoa" && !ALSO_FAMILIES.has(words[0] ?? "")) return [];
  if (words.some((word) => word === "of" || /\d/.test(word))) return [];
  const particles = words.slice(1, -1).findIndex((word) => PARTICLES.has(word)) + 1;
  const start = particles > 0 ? particles : words.length - 1;
  const build = (
    given: readonly string[],
    family: readonly string[],
    order: "usual" | "turned" | "called",
  ): Person => ({
    given: given.flatMap((word) => word.split("-")).flatMap((word, place) => (place === 0 ? initialsIn(word) : word)),
    ...familyOf(family),
    generation: generation ? (GENERATIONS[generation] ?? "") : "",
    isTurned: order !== "usual",
    isCalled: order === "called",
  });
  const usual = build(words.slice(0, start), words.slice(start), "usual");
  // "María del Carmen Ruiz" may be Carmen Ruiz.
  const between = words.slice(start, -1).filter((word) => !PARTICLES.has(word));
  const also = between.length > 0 ? [build([...words.slice(0, start), ...between], [last], "usual")] : [];
  const [first = "", ...others] = words;
  const isFamilyFirst = !FIRST_NAMES.has(first) || (ALSO_FAMILIES.has(first) && !FIRST_NAMES.has(last));
  const rest = others.flatMap((word) => word.split("-")).filter(Boolean);
  if (isTurned || rest.length === 0 || first.length < 2 || !isFamilyFirst) return [usual, ...also];
  // "Nguyen Thi Hoa" is called Hoa, "Wang Xiao Ming" Xiaoming.
  const called = rest.length > 1 ? [build([rest.at(-1) ?? "", ...rest.slice(0, -1)], [first], "called")] : [];
  return [usual, ...also, build(rest, [first], "turned"), ...called];
}

/** "Kim" may be either. */
const ALSO_FAMILIES = new Set(ASIAN_FAMILIES.flat());

/** "i" and "v" are initials more often than the first and the fifth. */
const isGeneration = (word: string) => word in GENERATIONS && word !== "i" && word !== "v";

function familyOf(words: readonly string[]): Pick<Person, "family" | "pieces"> {
  const whole = words.join(" ").replace(/\bsaint(e?)\b/g, "st$1");
  const family = whole.replace(/[ -]/g, "");
  const pieces = whole
    .split(/[ -]/)
    .filter((word) => word.length > 1 && !SMALL_WORDS.has(word) && !PARTICLES.has(word));
  return {
    family: family.length > 5 ? family.replace(/^mac/, "mc") : family,
    // "bin Salman Al Otaibi" is an Alotaibi, and "Van der Meer-Dolan" a Vandermeer.
    pieces: [
      ...pieces,
      ...(whole.includes("-") && whole.includes(" ") ? whole.split("-").map((half) => half.replace(/ /g, "")) : []),
      ...[...whole.matchAll(/(?<=[ -])al[ -](\p{L}{3,})/gu)].map(([, name]) => `al${name}`),
    ],
  };
}

/** "JP Morgan" is J. P. Morgan. */
const initialsIn = (word: string): string[] => {
  const isName = word === "ng" || FIRST_NAMES.has(word);
  return /^[^aeiouyA-Z]{2,3}$/.test(word) && !isName ? [...word] : [word];
};

/** The parts of a name between its commas, without what somebody has learned: "M.D.", "Ph. D.", "RN". */
function withoutLettersAfter(text: string): string[] {
  const [name = "", ...behind] = text.split(",").map((part) => part.trim());
  const isSingle = !/\S\s+\S/.test(name);
  const parts = behind.filter((part) => {
    const words = part
      .replace(/\b(\p{L}{1,4})\.\s?(?=\p{L}{1,4}\b)/gu, "$1")
      .split(/[\s./()]+/)
      .filter(Boolean);
    const isLearned =
      words.every((word) => DEGREES.has(word) || (!isSingle && LETTERS_AFTER.has(word))) ||
      (!isSingle && ABBREVIATED.test(part));
    // "Smith, J.D." has a first name.
    return !isLearned || (isSingle && words[0] === "jd");
  });
  return [withoutEnd(name), ...parts.map(withoutEnd)];
}

/** "M.Div." and "R.Ph.", but not the "J.R." of a Mr. Garcia Lopez. */
const ABBREVIATED = /^(?=.*\p{L}{2})(?:\p{L}{1,5}\.\s?)+(?:\p{L}{1,4}\.?)?$/u;

/** Degrees without a comma before them: "Gerald Adams M.D.", "Gerald Adams, Jr. MD". */
function withoutEnd(text: string): string {
  const [, before, letters = ""] = /^(.*\S)\s+((?:\p{L}{1,4}\.\s?)+\p{L}{0,4}|\p{L}+)$/u.exec(text) ?? [];
  const word = letters.replace(/[.\s]/g, "");
  const isLearned = DEGREES.has(word) || (LETTERS_AFTER.has(word) && letters.includes("."));
  return before && isLearned && word.length > 1 ? withoutEnd(before) : text;
}
