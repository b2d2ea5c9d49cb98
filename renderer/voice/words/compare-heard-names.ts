/** Compares names as they are heard with names on file: spelled out, with numbers as words, with small mistakes. */
import { plainLetters } from "../../../shared/text/plain-letters";
import { levenshtein } from "../../../shared/text/similar-names";
import { spokenNumbers } from "./numbers";

const SHORT_FORMS = new Map([
  ["incorporated", "inc"],
  ["incorporation", "inc"],
  ["corporation", "corp"],
  ["company", "co"],
  ["limited", "ltd"],
]);
const FILLERS = new Set(["the", "a", "an", "client", "matter", "named", "called", "number"]);
/** Words for a kind of thing, not for the thing. */
export const KIND_WORDS: ReadonlySet<string> = new Set(["chat", "thread", "file", "document", "doc", "draft"]);

const MOST_KEPT = 50_000;
const kept = new Map<string, readonly string[]>();

/** Read once for each text: a firm has thousands of names, and each question goes through all of them. */
export function nameWords(text: string): readonly string[] {
  const known = kept.get(text);
  if (known) return known;
  if (kept.size >= MOST_KEPT) kept.clear();
  const words = readNameWords(text);
  kept.set(text, words);
  return words;
}

function readNameWords(text: string): string[] {
  const words = plainLetters(text)
    .replace(/&/g, " and ")
    .split(/[^a-z0-9]+/)
    .filter((word) => word && word !== "dash" && word !== "hyphen");
  return joinLetters(spokenNumbers(words))
    .map((word) => SHORT_FORMS.get(word) ?? word)
    .filter((word) => !FILLERS.has(word));
}

/** "r", "t", "k" were spelled, and are one word. */
function joinLetters(words: readonly string[]): string[] {
  const joined: string[] = [];
  let isSpelling = false;
  for (const word of words) {
    const isLetter = /^[a-z]$/.test(word);
    if (isLetter && isSpelling) joined[joined.length - 1] += word;
    else joined.push(word);
    isSpelling = isLetter;
  }
  return joined;
}

/** From 0 to 1, the same; words with different numbers have nothing in common. */
export function wordScore(x: string, y: string): number {
  if (x === y) return 1;
  if (/\d/.test(x) && /\d/.test(y) && x.replace(/\D/g, "") !== y.replace(/\D/g, "")) return 0;
  return 1 - levenshtein(x, y) / Math.max(x.length, y.length);
}

export const nameSimilarity = (heard: string, onFile: string): number =>
  similarityOf(nameWords(heard), nameWords(onFile));

function similarityOf(a: readonly string[], b: readonly string[]): number {
  if (a.length === 0 || b.length === 0) return 0;
  const sum = a.reduce((total, word) => total + bestScore(word, b), 0);
  return bestScore(a.join(""), [b.join("")], sum / Math.max(a.length, b.length));
}

/** What two words can score at most, by their lengths alone: few are worth comparing letter by letter. */
const mostScore = (x: string, y: string): number => Math.min(x.length, y.length) / Math.max(x.length, y.length, 1);

const scoresAtLeast = (x: string, y: string, least: number): boolean =>
  mostScore(x, y) >= least && wordScore(x, y) >= least;

const bestScore = (word: string, others: readonly string[], least = 0): number =>
  others.reduce(
    (best, other) => (mostScore(word, other) > best ? Math.max(best, wordScore(word, other)) : best),
    least,
  );

/** John and Jon, Stephen and Steven: whoever only hears them can't tell them apart. */
export function soundAlike(x: string, y: string): boolean {
  const [a, b] = [nameWords(x), nameWords(y)];
  return a.length === b.length && a.every((word, place) => isHomophone(word, b[place] ?? ""));
}

const isHomophone = (x: string, y: string): boolean =>
  x === y || (scoresAtLeast(x, y, 0.7) && consonantsOf(x) === consonantsOf(y));

const consonantsOf = (word: string): string =>
  word
    .replace(/ph|v/g, "f")
    .replace(/ck|[cq]/g, "k")
    .replace(/z/g, "s")
    .replace(/[aeiouyhw]/g, "")
    .replace(/([a-z])\1+/g, "$1");

const soundsSame = (x: string, y: string): boolean =>
  x === y || (x.length >= 4 && y.length >= 4 && scoresAtLeast(x, y, 0.8));

/** Like `nameSimilarity`, but part of a title is enough to mean it. */
export function titleSimilarity(heard: string, title: string): number {
  const base = nameSimilarity(heard, title);
  const a = nameWords(heard).filter((word) => !KIND_WORDS.has(word));
  const b = nameWords(title);
  if (a.length === 0 || b.length === 0) return base;
  const start = b.findIndex((_, from) => a.every((word, place) => soundsSame(word, b[from + place] ?? "")));
  if (start >= 0) return Math.max(base, start === 0 ? 0.9 : 0.88);
  if (a.length > 1 && a.every((word) => b.some((other) => soundsSame(word, other)))) return Math.max(base, 0.8);
  return Math.max(base, runTogether(a.join(""), b));
}

/** "casefile" for "Case File Notes". */
function runTogether(said: string, title: readonly string[]): number {
  if (said.length < 4) return 0;
  let best = 0;
  for (let start = 0; start < title.length; start++) {
    let run = "";
    for (let place = start; place < title.length && run.length < said.length + 2; place++) {
      run += title[place];
      if (run === said) best = Math.max(best, start === 0 ? 0.9 : 0.88);
      else if (scoresAtLeast(said, run, 0.8)) best = Math.max(best, 0.85);
      else if (/\d/.test(said) && run.startsWith(said)) best = Math.max(best, 0.75);
    }
  }
  return best;
}

/** Whether the microphone has heard the assistant itself. */
export function repeatsWhatWasSaid(heard: string, spoken: readonly string[]): boolean {
  const words = nameWords(heard);
  if (words.length < 2) return false;
  const said = [...new Set(spoken.flatMap(nameWords))];
  const found = words.filter((word) => said.some((other) => isEcho(word, other)));
  return found.length / words.length >= 0.6;
}

function isEcho(word: string, said: string): boolean {
  const shorter = Math.min(word.length, said.length);
  return (
    word === said ||
    (shorter >= 3 && Math.abs(word.length - said.length) === 1 && levenshtein(word, said) === 1) ||
    (shorter >= 4 && wordScore(word, said) >= 0.5)
  );
}

/** `joined`: without the blanks, which may stand elsewhere: "Blue Water" for "Bluewater". */
type Words = { words: readonly string[]; joined: string };
const toWords = (words: readonly string[]): Words => ({ words, joined: words.join("") });

/** Word for word: "in line" is not "in limine", though half of it is the same. One word alone has to sound the same. */
const isMisheard = (heard: Words, name: Words): boolean =>
  heard.words.length === name.words.length
    ? heard.words.every((word, at) => {
        const meant = name.words[at] ?? "";
        return isHomophone(word, meant) || (name.words.length > 1 && scoresAtLeast(word, meant, 0.75));
      })
    : heard.joined === name.joined || isPulledApart(heard.joined, name.joined);

/** "Bell Weather" for "Bellwether". Of thousands of names few begin alike. */
const isPulledApart = (heard: string, name: string): boolean =>
  heard[0] === name[0] && scoresAtLeast(heard, name, 0.85) && consonantsOf(heard) === consonantsOf(name);

const isCapital = (words: readonly HeardWord[], at: number): boolean =>
  /^\P{L}*\p{Lu}/u.test(words[at]?.word ?? "") && !/[.!?:]["”’)]*$/.test(words[at - 1]?.word ?? ".");

/** "The case" speaks of no Mr. Chase: a name has a capital, and not only because a sentence begins with it. */
const isNamed = (words: readonly HeardWord[], from: number, to: number, name: string): boolean =>
  !/^\p{Lu}/u.test(name) || words.slice(from, to).some((_, at) => isCapital(words, from + at));

/** "John Browne" is not short for "Brown & Sons, Inc." */
const isInLongerName = (words: readonly HeardWord[], from: number, to: number): boolean =>
  isCapital(words, from - 1) || isCapital(words, to);

type HeardWord = { gap: string; word: string; isSettled: boolean };
type Candidate = Words & { name: string; isShort: boolean };

const LEGAL_FORM =
  /[\s,]+(?:l\.?l\.?[cp]|p\.?l\.?l\.?c|inc|incorporated|corp|corporation|co|company|ltd|limited|l\.?p|p\.?[ac]|plc|gmbh)\.?$/i;

/** "Main Street Bakery, Inc." is not what somebody means who speaks of Maine. */
const LEAST_SHORT = 5;

/** Nobody says "Bluewater Holdings, LLC": it is "Bluewater Holdings", or "Bluewater". */
function shortNames(name: string): string[] {
  if (!LEGAL_FORM.test(name)) return [];
  const called = name.replace(LEGAL_FORM, "").replace(/^the\s+/i, "");
  const [first = ""] = called.split(/[\s,]+/);
  return first.length < LEAST_SHORT ? [called] : [called, first];
}

/** Another name on file holds words that sound like these, and are written otherwise: either can be meant. */
const hasNamesake = (short: Words, onFile: readonly Candidate[]): boolean => {
  const { length } = short.words;
  return onFile.some(({ words }) =>
    words.some((_, start) =>
      [length - 1, length, length + 1].some((span) => {
        const other = words.slice(start, start + span);
        const isSame = other.join(" ") === short.words.join(" ");
        return other.length === span && !isSame && isMisheard(toWords(other), short);
      }),
    ),
  );
};

const PUNCTUATION = /[.,;:!?)"'’]*$/;
const OWNER_AND_PUNCTUATION = /(?:['’]s)?[.,;:!?)"'’]*$/;

/** What some words of a text say, and what stands behind them; nothing where a name was found already. */
type Said = (Words & { key: string; end: string }) | undefined;

/** Read once, and anew when a name was found: thousands of names are compared with the same few words. */
function createSpans(words: readonly HeardWord[]) {
  const known = new Map<RegExp, Said[][]>();
  return {
    forget: () => known.clear(),
    read(ending: RegExp, start: number, span: number): Said {
      const spans = known.get(ending) ?? [];
      if (!known.has(ending)) known.set(ending, spans);
      spans[start] ??= [];
      const found = spans[start];
      if (!(span in found)) found[span] = readSaid(words.slice(start, start + span), ending);
      return found[span];
    },
  };
}

function readSaid(said: readonly HeardWord[], ending: RegExp): Said {
  if (said.some(({ isSettled }) => isSettled)) return undefined;
  const spoken = said.map(({ word }) => word).join(" ");
  const [end = ""] = ending.exec(spoken) ?? [];
  const heard = nameWords(spoken.slice(0, spoken.length - end.length));
  return { ...toWords(heard), key: heard.join(" "), end };
}

type Read = { candidates: readonly Candidate[]; onFile: ReadonlySet<string> };
const readBefore = new WeakMap<readonly string[], Read>();

/** What can be said of these names, the longest first. The same list comes with each word that is heard. */
function read(names: readonly string[]): Read {
  const known = readBefore.get(names);
  if (known) return known;
  const whole = new Set(names.map((name) => name.trim()));
  const short = new Set([...whole].flatMap(shortNames).filter((name) => !whole.has(name)));
  const candidates = [...whole, ...short]
    .map((name): Candidate => ({ name, ...toWords(nameWords(name)), isShort: short.has(name) }))
    .filter(({ words }) => words.length > 1 || (words[0]?.length ?? 0) >= 4)
    .sort((a, b) => b.words.length - a.words.length);
  const found = { candidates, onFile: new Set(candidates.map(({ words }) => words.join(" "))) };
  readBefore.set(names, found);
  return found;
}

/** The text with misheard names written as they are on file, as far as somebody says them. */
export function correctNames(text: string, names: readonly string[], floor = 0.8): string {
  const words: HeardWord[] = [...text.matchAll(/(\s*)(\S+)/g)].map(([, gap = "", word = ""]) => ({
    gap,
    word,
    isSettled: false,
  }));
  const spans = createSpans(words);
  const { candidates, onFile } = read(names);
  for (const candidate of candidates) {
    const { name, isShort } = candidate;
    const { length } = candidate.words;
    const ending = /['’]s$/.test(name) ? PUNCTUATION : OWNER_AND_PUNCTUATION;
    for (const span of [length, length + 1, length - 1]) {
      for (let start = 0; span > 0 && start + span <= words.length; start++) {
        const said = spans.read(ending, start, span);
        if (!said) continue;
        // Jon Smith stays Jon Smith, although there is a John Smith too.
        if (onFile.has(said.key)) {
          for (const word of words.slice(start, start + span)) word.isSettled = true;
          spans.forget();
        } else if (isMisheard(said, candidate) && (length > 1 || isNamed(words, start, start + span, name))) {
          if (similarityOf(said.words, candidate.words) < floor) continue;
          if (isShort && length === 1 && isInLongerName(words, start, start + span)) continue;
          if (isShort && hasNamesake(candidate, candidates)) continue;
          words.splice(start, span, { gap: words[start]?.gap ?? "", word: name + said.end, isSettled: true });
          spans.forget();
        }
      }
    }
  }
  return words.map(({ gap, word }) => gap + word).join("") + (/\s*$/.exec(text)?.[0] ?? "");
}
