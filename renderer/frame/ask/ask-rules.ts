/** What the ask palette finds for a text, and where a question goes. */
import { SAY } from "../../../shared/edition-words";
import { isDevelopmentBuild } from "../../../shared/service-addresses";
import { plainLetters } from "../../../shared/text/plain-letters";
import type { IconName } from "../../kit/icon";
import type { AreaPage } from "../../platform/pages";
import { PAGES } from "../pages";

export type AskItem =
  | { kind: "matter" | "client"; id: string; label: string; sharedBy?: string }
  | { kind: "nav"; id: string; label: string; to: string; icon: IconName };

type Destination = Extract<AskItem, { kind: "nav" }> & { words?: string };
type Named = { _id: string; name: string; sharedBy?: string };

const page = (to: string, { label, icon, words }: NonNullable<AreaPage["found"]>): Destination => ({
  kind: "nav",
  id: to,
  label,
  to,
  icon,
  words,
});

const DESTINATIONS: readonly Destination[] = [
  ...PAGES.flatMap(({ path, found }) => (found ? [page(path, found)] : [])),
  page("external:/help", { label: "Help and guides", icon: "doc", words: "help user guide manual documentation docs" }),
  // Shows those who build screens what there is to build them from.
  ...(isDevelopmentBuild
    ? [page("/kit", { label: "The kit", icon: "layers", words: "components pieces gallery" })]
    : []),
];

const FILLER = new Set(
  "find me open go to the a an my pull up show take please case matter client for about on".split(" "),
);
const HELP_RE = /^(how (do|can|to)|where (is|do|are|can)|can tolvo|does tolvo|what does)\b/i;
const MOST_SUGGESTIONS = 6;
const SHORTEST_SEARCH = 3;

/** The words that name something: "open the smith case" searches "smith". */
export function stripFiller(query: string): string {
  const words = query
    .toLowerCase()
    .split(/\s+/)
    .map((word) => word.replace(/[?!.,;:'"]+$/, ""))
    .filter((word) => word && !FILLER.has(word));
  return words.length > 0 ? words.join(" ") : query;
}

/** How well a name fits the words typed; 0 unless every word occurs in it. */
export function matchScore(candidate: string, query: string): number {
  const text = plainLetters(candidate);
  let score = 0;
  for (const word of plainLetters(query).split(/\s+/).filter(Boolean)) {
    if (text.startsWith(word)) score += 3;
    else if (startsWord(text, word)) score += 2;
    else if (text.includes(word)) score += 1;
    else return 0;
  }
  return score;
}

function startsWord(text: string, word: string): boolean {
  const isWordCharacter = (character: string | undefined) => character !== undefined && /\w/.test(character);
  for (let place = text.indexOf(word); place >= 0; place = text.indexOf(word, place + 1)) {
    if (isWordCharacter(text[place - 1]) !== isWordCharacter(word[0])) return true;
  }
  return false;
}

export function suggest(text: string, matters: Named[], clients: Named[], say = SAY.firm): AskItem[] {
  const query = stripFiller(text.trim());
  if (query.length < SHORTEST_SEARCH) return [];
  const scored: { item: AskItem; score: number }[] = [];
  const add = (item: AskItem, score: number, extra = 0) => {
    if (score > 0) scored.push({ item, score: score + extra });
  };
  for (const { _id, name, sharedBy } of matters) {
    add({ kind: "matter", id: _id, label: name, sharedBy }, matchScore(name, query), 1);
  }
  for (const { _id, name } of clients) add({ kind: "client", id: _id, label: name }, matchScore(name, query));
  for (const item of DESTINATIONS) {
    const label = say(item.label);
    add({ ...item, label }, matchScore(`${label} ${say(item.words ?? "")}`, query));
  }
  return scored
    .sort((a, b) => b.score - a.score)
    .slice(0, MOST_SUGGESTIONS)
    .map(({ item }) => item);
}

const wordsOf = (text: string): string[] => plainLetters(text).match(/[\p{L}\p{N}]+/gu) ?? [];

/**
 * The place of what somebody named: their words are whole words of its name, and of no other name of its kind.
 * -1 when there is none.
 */
export function namedPlace(text: string, items: readonly AskItem[]): number {
  const words = wordsOf(stripFiller(text.trim()));
  const named = items.filter(({ label }) => {
    const name = new Set(wordsOf(label));
    return words.length > 0 && words.every((word) => name.has(word));
  });
  // A client's matter mostly bears the client's name; it comes first.
  const [first] = named;
  const isOnlyOne = first && named.every((item) => item === first || item.kind !== first.kind);
  return isOnlyOne ? items.indexOf(first) : -1;
}

/** The matter that a question is meant for; undefined when it belongs to research. */
export function askedMatter(facts: {
  text: string;
  items: AskItem[];
  selected: AskItem | undefined;
  path: string;
}): string | undefined {
  if (isAboutTolvo(facts.text, facts.path)) return undefined;
  if (facts.selected?.kind === "matter") return facts.selected.id;
  const found = facts.items.filter((item) => item.kind === "matter");
  if (found.length === 1 && found[0] === facts.items[0]) return found[0]?.id;
  return matterOfPath(facts.path);
}

/** Inside a matter "What does the police report say?" is a question for it, and "How do I add a client?" is not. */
function isAboutTolvo(text: string, path: string): boolean {
  const isHelp = HELP_RE.test(text.trim());
  return isHelp && (matterOfPath(path) === undefined || /\btolvo\b|^\s*how (do i|can i|to)\b/i.test(text));
}

export const matterOfPath = (path: string): string | undefined => /^\/matters\/([^/?#]+)/.exec(path)?.[1];

/** Where opening a suggestion leads. */
export function addressOf(item: AskItem): string {
  if (item.kind === "nav") return item.to;
  return `/${item.kind === "matter" ? "matters" : "clients"}/${item.id}`;
}
