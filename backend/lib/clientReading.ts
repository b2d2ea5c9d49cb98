/**
 * What a new client's papers say of themselves, by rules that hold: captions, signatures, letterheads, labelled lines.
 * Whatever they leave open stays open. A guess would put an opponent's telephone on the client's record.
 */
import { STATE_NAMES } from "../../shared/legal/courts/state-names";
import type { Doc, Id } from "../_generated/dataModel";
import { createConflictMatcher, isCompanyName } from "./conflicts/matchNames";
import { datesIn } from "./manifest";
import { inUsualLetters, nameKey, toName } from "./paperNames";

/**
 * These types come from the stored record itself, so a change to the proposal's shape in the
 * schema reaches the rules below as a type error.
 */
type Names = NonNullable<Doc<"clientReads">["names"]>;
type Details = NonNullable<Doc<"clientReads">["details"]>;
export type NamesProposal = NonNullable<Names["proposal"]>;
export type DetailsProposal = NonNullable<Details["proposal"]>;
export type ReadSource = NamesProposal["parties"][number]["source"];
export type ReadRole = NamesProposal["parties"][number]["role"];

/**
 * One page with its own text. The reading below goes page by page, so a caption, letter or
 * signature block is not followed from one page onto the next.
 */
export type ReadPage = { documentId: Id<"documents">; page: number; text: string };

/**
 * Petitioners and claimants count as plaintiffs; respondents count as defendants.
 */
type Side = "plaintiff" | "defendant";
/** What one place in one paper says of somebody. */
type Mention = {
  name: string;
  source: ReadSource;
  /**
   * Set from captions alone; labels, letters and signatures leave it undefined.
   */
  side?: Side;
  role?: ReadRole;
  /** A paper of the firm, or one written to it, calls them its client. */
  isProven?: boolean;
  /** The paper is about them, as a patient's record is. */
  isSubject?: boolean;
};

/**
 * Who the papers name. `own` are the firm and its people, who are never parties of their own intake. Once somebody has
 * said who the client is, a caption tells the other side from the client's place in it.
 */
export function readNames(
  pages: readonly ReadPage[],
  firmName: string,
  own: readonly string[] = [],
  chosenClient?: string,
): NamesProposal {
  // The order of the pages counts: where two mentions of somebody differ, the earlier one mostly
  // wins in the merge below.
  const papers = pages.map((page) => readPaper(page, firmName, own));
  const sides = new Set(papers.flatMap(({ ourSide }) => ourSide ?? []));
  const ours = new Set([firmName, ...own].map(nameKey));
  const people = new Map<string, Mention>();
  for (const mention of papers.flatMap(({ mentions }) => mentions)) {
    const key = nameKey(mention.name);
    // A key of one or two letters is too little to tell people apart, and the firm and its own
    // people are dropped here, before any role is worked out.
    if (key.length < 3 || ours.has(key)) continue;
    const known = people.get(key);
    // The first source stays until a mention proves somebody the client. Then the proving quote
    // takes its place, so that the basis shown for a client is the sentence that made them one.
    const isWeightier = mention.isProven && !known?.isProven;
    // The fields named after the two spreads decide the merge. The first spelling and the first
    // side stay, and proof or subject, once set, is not lost again. "other" gives way to a more
    // telling role: "other", then "witness", then "insurer" ends as "witness". A caption's mention
    // has no role and so leaves the known one alone.
    people.set(key, {
      ...known,
      ...mention,
      name: known?.name ?? mention.name,
      source: known && !isWeightier ? known.source : mention.source,
      side: known?.side ?? mention.side,
      role: known?.role && known.role !== "other" ? known.role : (mention.role ?? known?.role),
      isProven: known?.isProven || mention.isProven,
      isSubject: known?.isSubject || mention.isSubject,
    });
  }
  // A Map keeps the order of insertion, so this list has the people in the order in which the
  // papers first name them.
  const found = [...people.values()];
  // Whoever is the firm's client on one side of a caption makes it the firm's side.
  if (sides.size === 0) for (const { isProven, side } of found) if (isProven && side) sides.add(side);
  // The client somebody has chosen outweighs the signatures. Without one, a single side must
  // remain: if the firm seems to stand on both, ourSide is undefined and nobody becomes adverse by
  // their place in a caption.
  const ourSide = sideOf(chosenClient, found) ?? (sides.size === 1 ? [...sides][0] : undefined);
  // A signature of the firm speaks for its whole side, so two plaintiffs both become clients. A
  // side known only from one proven or chosen client makes the opposite side adverse, but does not
  // turn a co-plaintiff into a client.
  const signedFor = papers.some((paper) => paper.ourSide !== undefined);
  const texts = pages.map(({ text }) => text);
  const parties = found.map((mention) => ({
    name: inUsualLetters(mention.name, texts),
    role: roleOf(mention, ourSide, signedFor),
    source: mention.source,
    ...(mention.side && { side: mention.side }),
  }));
  const person = (party: (typeof parties)[number]) => ({ name: party.name, basis: party.source });
  // One client is named as such. With two or more, neither a client nor a candidate is returned,
  // and the choice stays with whoever reads the list of parties.
  const [client, ...moreClients] = parties.filter(({ role }) => role === "client");
  if (client && moreClients.length === 0) return { client: person(client), parties };
  // The index works because parties was mapped from found one to one; filtering or sorting either
  // list before this would put the subject mark on somebody else. A candidate is offered when
  // there is no client and exactly one subject.
  const [subject, ...moreSubjects] = parties.filter((_, at) => found[at]?.isSubject);
  return { ...(!client && subject && moreSubjects.length === 0 && { candidate: person(subject) }), parties };
}

/** On which side of a caption somebody stands, also when the caption writes the name in another way. */
export function sideOf(name: string | undefined, parties: readonly { name: string; side?: Side }[]): Side | undefined {
  if (!name) return undefined;
  // The conflict matcher scores likeness, so a name need not have the same key as in the caption
  // to be placed.
  const match = createConflictMatcher(name);
  const placed = parties.flatMap((party) =>
    party.side ? [{ side: party.side, score: match(party)?.score ?? 0 }] : [],
  );
  // The 0 keeps an empty list from giving -Infinity. Below, a best score of 0 counts as no match
  // at all.
  const best = Math.max(...placed.map(({ score }) => score), 0);
  // Everyone who shares the best score has a say. Scores of 2 for a plaintiff and 1 for a
  // defendant give "plaintiff"; 2 for both give two sides, and so undefined.
  const sides = new Set(placed.flatMap(({ side, score }) => (best > 0 && score === best ? [side] : [])));
  return sides.size === 1 ? [...sides][0] : undefined;
}

/**
 * The order of the tests is the rule: the caption's side comes before a role from elsewhere. With
 * the firm on the plaintiff's side, an insurer who is sued is "adverse", not "insurer".
 */
function roleOf({ side, role, isProven }: Mention, ourSide: Side | undefined, signedFor: boolean): ReadRole {
  if (side && ourSide && side !== ourSide) return isProven ? "other" : "adverse"; // the papers contradict each other
  if (isProven || (side && side === ourSide && signedFor)) return "client";
  return role ?? "other";
}

// One paper

const INSURER =
  /(?:\p{Lu}[\p{L}&'’-]+ ){1,4}(?:Insurance|Indemnity|Assurance|Casualty) (?:Company|Co\.|Corporation|Group|Exchange)/gu;

function readPaper(page: ReadPage, firmName: string, own: readonly string[]) {
  // A tab becomes four spaces because leftColumn takes a gap of four or more as the border between
  // columns.
  const lines = page.text.split("\n").map((line) => line.replace(/\t/g, "    ").trimEnd());
  const mentions: Mention[] = [];
  // All readers report through this. Text in which toName finds no name is dropped here, so they
  // may hand over a raw piece of a line without checking it first.
  const note = (text: string, quote: string, facts: Omit<Mention, "name" | "source">) => {
    const name = toName(text);
    if (name) mentions.push({ name, source: sourceOf(page, quote), ...facts });
  };
  // Captions come first, then labels, insurers, the letter and signatures. As readNames keeps the
  // first side, spelling and telling role, changing this order changes who wins.
  for (const { name, side, quote } of captionOf(lines)) note(name, quote, { side });
  // Worked out before the labels are read, since "your client" and "our client" change their
  // meaning with the direction of the letter.
  const letter = letterOf(lines, firmName, own);
  readLabels(lines, letter, note);
  for (const [name] of page.text.matchAll(INSURER)) note(name, name, { role: "insurer" });
  readLetter(page.text, lines, letter, note);
  readSignatures(lines, firmName, note);
  return { mentions, ourSide: sideOfFirm(lines, firmName) };
}

type Note = (text: string, quote: string, facts: Omit<Mention, "name" | "source">) => void;

/**
 * White space is folded and the quote cut at 200 characters, so it may not be found letter for
 * letter in the page's text.
 */
export const sourceOf = ({ documentId, page }: ReadPage, quote: string): ReadSource => ({
  documentId,
  page,
  quote: quote.replace(/\s+/g, " ").trim().slice(0, 200),
});

/**
 * Tells the two sides apart wherever a side word has been found; a word that is not one of these
 * counts as the defendant's.
 */
const OURS = /\b(?:plaintiff|petitioner|claimant)s?\b/i;
/**
 * A piece of a pattern, not a pattern: whether capitals matter depends on the flags of the
 * expression it is put into.
 */
const SIDE = "(?:Plaintiff|Petitioner|Claimant|Defendant|Respondent)s?";
/**
 * The first group is what stands before the side word. "Ann Low, Plaintiff," gives "Ann Low";
 * "Plaintiff," alone gives an empty string, which tells captionOf to look at the lines above.
 */
const SIDE_AT_END = new RegExp(String.raw`^(.*?)[,\s]*\b${SIDE}\s*[.,;:)]*$`, "i");
/**
 * "and" is among these because a divorce paper may part its sides with it. isWithinSide is asked
 * first, so an "and" between two plaintiffs does not end the search for names.
 */
const VERSUS = /^\W*(?:v|vs|versus|and|-against-|against)\W*$/i;
const BENCH = /^\W*(?:judge|justice|magistrate|hon\.|dept\.?|department|room)\s/i;
const AND_ALONE = /^\W*and\W*$/i;
const COURT = /\b(?:court|county|division|district|circuit)\b/i;
const CAPTION_LINES = 60;

/** A caption's left column: what stands right of it are numbers and judges. */
const leftColumn = (line: string) =>
  line
    .split(/\s{4,}(?=\S)|\s+[)§|:](?:\s|$)/)
    .find((part) => part.trim())
    ?.trim() ?? "";

/** The parties of a court paper: each name stands above, or before, the word for its side. */
function captionOf(lines: readonly string[]): { name: string; side: Side; quote: string }[] {
  // "Ann Low, Plaintiff, v. Harlow Freight, Inc., Defendant." in one line becomes three: Ann Low
  // with her side, the "v.", and the company with its side. SIDE_AT_END needs the side word at the
  // end of a line, so without these breaks the first party would be lost.
  const text = lines
    .slice(0, CAPTION_LINES)
    .map(leftColumn)
    .join("\n")
    // Text taken from a PDF may hold the whole caption in one line.
    .replace(new RegExp(String.raw`(\b${SIDE}\s*[,.;]?)\s+(vs?\.)\s+`, "g"), "$1\n$2\n")
    .replace(new RegExp(String.raw`(, ${SIDE}\.)\s+(?=\p{Lu})`, "gu"), "$1\n")
    .split("\n");
  return text.flatMap((line, at) => {
    // Undefined means that the line does not end in a side word; an empty string means that the
    // word stands alone. The two must stay apart. A "v." still left in the line is cut off with
    // all before it.
    const before = SIDE_AT_END.exec(line)?.[1]?.replace(/^.*\bvs?\.\s+/, "");
    if (before === undefined) return [];
    const side: Side = OURS.test(line.slice(before.length)) ? "plaintiff" : "defendant";
    // A name in the same line is taken as it is; otherwise the names are gathered from above.
    const named = before.trim() ? [before] : namesAbove(text, at);
    const whole = named.join(" and ");
    return named.flatMap(severalNames).map((name) => ({
      name,
      side,
      quote: `${whole.replace(/[,\s]+$/, "")}, ${line.slice(before.length).replace(/^[,\s]+/, "")}`,
    }));
  });
}

/** An "and", or a blank line beside it, joins two of one side; or it parts the sides of a divorce. */
function isWithinSide(lines: readonly string[], at: number): boolean {
  // Looks at the line itself, then below, then above, so that blank lines around an "and" are
  // bridged as well. A neighbouring "and" helps a blank line only, not one with text in it.
  const and = [at, at + 1, at - 1].find((place) => AND_ALONE.test(lines[place] ?? ""));
  if (and === undefined || (and !== at && lines[at]?.trim())) return false;
  // The last line with text above the "and" decides. After "Ann Low," it joins the next name to
  // hers; after "Ann Low, Petitioner," it begins the other side. With nothing above it, it joins
  // nothing.
  const above = lines.slice(0, and).findLast((line) => line.trim());
  return above !== undefined && !SIDE_AT_END.test(above);
}

/** The names above the word for their side, without the addresses under them. */
function namesAbove(lines: readonly string[], at: number): string[] {
  // Up to two blank lines may stand between the names and the word for their side.
  let end = at;
  while (end > 0 && at - end < 2 && !lines[end - 1]?.trim()) end--;
  let start = end;
  // Climbs at most 12 lines, up to a blank line or a "v." that does not belong within the side.
  while (start > 0 && end - start < 12) {
    const line = lines[start - 1] ?? "";
    if (!isWithinSide(lines, start - 1) && (!line.trim() || VERSUS.test(line))) break;
    // A court's heading ends the names, but a party may have such a word in its own name: "County
    // of Harlow," ends in a comma and is kept.
    if (COURT.test(line) && !line.trim().endsWith(",")) break;
    start--;
  }
  // One list of lines for each name; a line with nothing but "and" opens the next list.
  const names: string[][] = [[]];
  for (const line of lines.slice(start, end)) {
    if (AND_ALONE.test(line)) names.push([]);
    // What stood right of the names comes between them in text that was taken from a PDF.
    else if (line.trim() && !CASE_NUMBER.test(line) && !BENCH.test(line)) names.at(-1)?.push(line);
  }
  return names.map((name) => {
    // A name runs to the first line that ends in a comma. "Harlow Freight, Inc., a Nevada" and
    // "corporation," are joined, and the street below is left out. With no such comma, the first
    // line alone is the name.
    const last = name.findIndex((line) => line.trim().endsWith(","));
    return name.slice(0, last < 0 ? 1 : last + 1).join(" ");
  });
}

function severalNames(text: string): string[] {
  const parts = text.split(/;\s*(?:and\s+)?|,?\s+and\s+/i).map((part) => part.trim());
  // Split only if each part is a name of two words or more: "Anna Veldt and Mara Low" becomes two,
  // while "Anna and Mara Low" stays whole, as "Anna" alone would lose her family name.
  const areAll = !isCompanyName(text) && parts.every((part) => toName(part)?.includes(" "));
  return areAll ? parts : [text];
}

const COUNSEL =
  /\b(?:attorneys?|counsel|solicitors?) for (?:the )?(plaintiff|petitioner|claimant|defendant|respondent)s?\b/i;
const LAW_FIRM = /\b(?:LLP|PLLC|P\.\s?[CA]\.|PC|Law (?:Offices?|Firm|Group)|Attorneys at Law)(?:\s|,|$)/i;

/** For which side a signature block with the firm's name in it speaks. Two blocks side by side say nothing. */
function sideOfFirm(lines: readonly string[], firmName: string): Side | undefined {
  const sides = blocksOf(lines, COUNSEL).flatMap(({ block, side }) => {
    const isOurs = namesFirm(block.join(" "), firmName);
    // When the block has two lines of the "Attorneys for" kind, the firm's name in it cannot be
    // tied to either of them.
    const isSingle = block.filter((line) => COUNSEL.test(line)).length === 1;
    return isOurs && isSingle ? [side] : [];
  });
  return new Set(sides).size === 1 ? sides[0] : undefined;
}

/** Lawyers of other firms, who sign for a side. */
function readSignatures(lines: readonly string[], firmName: string, note: Note): void {
  for (const { block } of blocksOf(lines, COUNSEL)) {
    if (namesFirm(block.join(" "), firmName)) continue;
    // The signer and the law firm are noted separately, each if found, with the whole block as the
    // quote. "/s/ Mara Low" gives "Mara Low".
    const signed = block.map((line) => /^\s*\/s\/\s*(.+)$/.exec(line)?.[1]).find(Boolean);
    const firm = block.find((line) => LAW_FIRM.test(line));
    for (const name of [signed, firm]) if (name) note(name, block.join(" "), { role: "opposing_counsel" });
  }
}

const SIGNATURE_LINES = 8;

/** The lines around a match that hang together with it. */
function blocksOf(lines: readonly string[], pattern: RegExp): { block: string[]; side: Side }[] {
  // A block reaches up to 8 lines above the match and 7 below it, and ends sooner at a blank line.
  // The side comes from the matched words, not from the rest of the block.
  return lines.flatMap((line, at) => {
    const match = pattern.exec(line);
    if (!match) return [];
    let start = at;
    while (start > 0 && at - start < SIGNATURE_LINES && lines[start - 1]?.trim()) start--;
    let end = at + 1;
    while (end < lines.length && end - at < SIGNATURE_LINES && lines[end]?.trim()) end++;
    const side: Side = OURS.test(match[0]) ? "plaintiff" : "defendant";
    return [{ block: lines.slice(start, end), side }];
  });
}

/**
 * Without its legal ending the firm is also found where a paper leaves "LLP" or "Inc." away.
 */
const bareFirm = (name: string) => nameKey(name).replace(/ (?:llp|pllc|llc|pc|pa|inc|lp)$/, "");
const namesFirm = (text: string, firmName: string) => {
  const firm = bareFirm(firmName);
  // The spaces around both make it match whole words: a firm "low" is not found in "harlow". A key
  // of two letters or fewer matches nothing.
  return firm.length > 2 && ` ${nameKey(text)} `.includes(` ${firm} `);
};

// Letters

type Letter = { isFromUs: boolean; isToUs: boolean; sender?: string; addressee: string[]; greeting?: string };

/**
 * The date must fill the line, so a date within a sentence is not taken for the head of a letter.
 */
const DATE_LINE = /^\s*(?:date:\s*)?(?:\p{L}+ \d{1,2}, \d{4}|\d{1,2}\/\d{1,2}\/\d{2,4}|\d{4}-\d\d-\d\d)\s*$/iu;

/** Above its date stands who wrote a letter, under it to whom. */
function letterOf(lines: readonly string[], firmName: string, own: readonly string[]): Letter | undefined {
  const dear = lines.findIndex((line) => /^\s*Dear\b/.test(line));
  const date = lines.findIndex((line) => DATE_LINE.test(line));
  // Without a date above a "Dear" there is no letter, and labels such as "our client" then say
  // nothing about sides.
  if (dear < 0 || date < 0 || date > dear) return undefined;
  const head = lines.slice(0, date).filter((line) => line.trim());
  const under = lines.slice(date + 1, dear).map((line) => line.trim());
  // Skips blank lines and lines like "Via email" under the date; the addressee then goes on to the
  // next blank line or "Re:". From "", "Via email", "Ann Low", "12 Elm Street", "", "Re: Claim"
  // come the third and fourth.
  const start = under.findIndex((line) => line && !/^(?:via|by|sent|re)\b/i.test(line));
  const end = under.findIndex((line, at) => at > start && (!line || /^re:/i.test(line)));
  const addressee = start < 0 ? [] : under.slice(start, end < 0 ? undefined : end);
  const ours = own.map(nameKey);
  const isToUs = namesFirm(addressee.join(" "), firmName) || addressee.some((line) => ours.includes(nameKey(line)));
  // Being written to the firm wins over coming from it, so the two are not both true, even when
  // the firm's name stands at the head and in the address.
  return {
    isFromUs: !isToUs && namesFirm(head.join(" "), firmName),
    isToUs,
    sender: head.find((line) => LAW_FIRM.test(line)),
    addressee,
    greeting: /Dear (?:Mr|Ms|Mrs|Dr|Mx)?\.?\s*([^,:]+)/.exec(lines[dear] ?? "")?.[1]?.trim(),
  };
}

/**
 * At most 80 characters without a full stop may lie between "retained" and "firm", which keeps
 * both within one sentence.
 */
const ENGAGED =
  /\b(?:(?:engage|retain)(?:d|ment|er)?\b[^.]{0,80}\b(?:firm|us|agreement|letter)|engagement (?:letter|agreement|of)|(?:will|to) represent you\b|agree(?:s|d)? to represent you\b)/i;
/**
 * The group takes up to seven words and, because of the i flag, words in small letters too.
 * beginningName has to cut it back to the name.
 */
const REPRESENTS =
  /\b(?:this (?:firm|office)|our (?:firm|office)|we|the undersigned)\s+(?:now\s+)?(?:represents?|acts? for|(?:has|have) been retained (?:by|to represent))\s+((?:\p{Lu}[\p{L}.'’&-]*,?\s+(?:(?:of|and|the|de|van)\s+)?){1,7})/iu;

/** "Your client, Tomás Herrera, claims" */
const CLIENT_NAMED = /\b([Yy]our|[Oo]ur) client,?\s+((?:\p{Lu}[\p{L}.'’&-]*,?\s+(?:(?:of|and|the|de|van)\s+)?){1,7})/gu;

/** A letter of the firm shows for whom it acts; another lawyer's letter to the firm, whom the other side is. */
function readLetter(text: string, lines: readonly string[], letter: Letter | undefined, note: Note): void {
  if (!letter) return;
  const { isFromUs, isToUs, sender, addressee, greeting = "" } = letter;
  const represented = beginningName(REPRESENTS.exec(text)?.[1] ?? "");
  const sentence = sentenceWith(REPRESENTS, text);
  // The same sentence has opposite meanings: "we represent" in the firm's letter proves a client,
  // in a letter to the firm it names an opponent.
  if (represented && sentence && isFromUs) note(represented, sentence, { isProven: true });
  if (represented && sentence && isToUs) note(represented, sentence, { role: "adverse" });
  for (const [, whose, named = ""] of text.matchAll(CLIENT_NAMED)) {
    const client = beginningName(named);
    // "Our client" is the firm's in a letter from it, "your client" in a letter to it. The other
    // two pairings mean the adverse party, and a letter that is neither is passed over.
    const isOurs = whose?.toLowerCase() === "our" ? isFromUs : isToUs;
    if (client && (isFromUs || isToUs)) {
      note(client, `${whose} client, ${client}`, isOurs ? { isProven: true } : { role: "adverse" });
    }
  }
  const [name = ""] = addressee;
  // The greeting must be the end of the addressee's first line: "Ann Low" with "Dear Ms. Low"
  // passes. A company whose manager is greeted by name does not, as the letter is not written to a
  // person of that name.
  const isGreeted = greeting !== "" && nameKey(name).endsWith(nameKey(greeting));
  if (isFromUs && isGreeted) {
    // Words of engagement make the addressee a client, with that sentence as proof. Without them
    // the firm has merely written to somebody, who stays "other".
    const terms = sentenceWith(ENGAGED, text);
    note(name, terms ?? name, terms ? { isProven: true } : { role: "other" });
  }
  if (!isToUs || !sender) return;
  note(sender, sender, { role: "opposing_counsel" });
  const close = lines.findIndex((line) =>
    /^\s*(?:sincerely|very truly yours|(?:best |kind )?regards|respectfully)\b/i.test(line),
  );
  // Takes the first line with text among the five after the closing words, which leaves room for a
  // blank line before the signature.
  const signed = close < 0 ? undefined : lines.slice(close + 1, close + 6).find((line) => line.trim());
  if (signed) note(signed.replace(/^\s*\/s\/\s*/, ""), signed, { role: "opposing_counsel" });
}

/** A whole sentence or line tells more than the words that were looked for. */
function sentenceWith(pattern: RegExp, text: string): string | undefined {
  // The pattern must not have the g flag. readLetter runs REPRESENTS once for the name and once
  // here; with g, the second search would start behind the first match and miss it.
  const match = pattern.exec(text);
  if (!match) return undefined;
  const start = Math.max(
    ...[". ", ".\n", "\n\n", ":\n"].map((end) => text.lastIndexOf(end, match.index) + end.length),
    0,
  );
  const rest = text.slice(match.index + match[0].length);
  // Ends at a blank line, or at a full stop or semicolon with white space after it, so the stop
  // inside "$1,200.50" does not cut the sentence. The closing mark is left out.
  const end = /\n\s*\n|[.;](?=\s|$)/.exec(rest)?.index ?? rest.length;
  return text.slice(start, match.index + match[0].length + end);
}

/** The capitalised words up to where the sentence goes on. */
function beginningName(text: string): string | undefined {
  const words = text.trim().split(/\s+/);
  // Tries the longest run first and drops words from the end, so "Tomás Herrera in this matter"
  // shrinks until a name is left. The other way round, "Tomás" alone would win.
  for (let count = words.length; count > 0; count--) {
    const name = toName(words.slice(0, count).join(" "));
    if (name) return name;
  }
  return undefined;
}

// Labelled lines

type Labelled = Omit<Mention, "name" | "source">;
/**
 * The labels are pieces of a pattern, with | between alternatives. The meaning is a function
 * because some labels turn on the letter's direction; without a letter, those say no more than
 * "other".
 */
const LABELS: readonly [label: string, meaning: (letter?: Letter) => Labelled][] = [
  [
    "your client",
    (letter) => (letter?.isToUs ? { isProven: true } : letter?.isFromUs ? { role: "adverse" } : { role: "other" }),
  ],
  [
    "our client",
    (letter) => (letter?.isFromUs ? { isProven: true } : letter?.isToUs ? { role: "adverse" } : { role: "other" }),
  ],
  ["our insured|your insured", (letter) => ({ role: letter ? "adverse" : "other" })],
  ["patient(?: name)?|client(?: name)?|injured (?:party|person)", () => ({ role: "other", isSubject: true })],
  ["witness(?: \\d+)?", () => ({ role: "witness" })],
  ["(?:claims? )?adjuster|claims? representative", () => ({ role: "adjuster" })],
  ["insurer|insurance(?: company| carrier)?|carrier", () => ({ role: "insurer" })],
  ["insured|policyholder|driver(?: \\d+)?|passenger|owner|spouse|emergency contact", () => ({ role: "other" })],
];
/**
 * Used twice: to read people, and in isAnotherPerson to end the client's lines. A new label
 * therefore also shortens the block from which the client's telephone and address are taken.
 */
const LABEL_LINES = LABELS.map(([label, meaning]) => ({
  meaning,
  pattern: new RegExp(String.raw`^\s*(?:re:\s*)?(?:${label})\s*:\s*(\S.*)$`, "i"),
}));

function readLabels(lines: readonly string[], letter: Letter | undefined, note: Note): void {
  for (const line of lines) {
    for (const { pattern, meaning } of LABEL_LINES) {
      const value = pattern.exec(line)?.[1];
      if (value) note(valueIn(value), line, meaning(letter));
    }
  }
}

/** A form may hold the next field in the same line. */
const valueIn = (text: string) => text.split(/\s{2,}|\s*[(;]|\s+(?=[A-Z][\w ]{1,20}:)/)[0] ?? "";

// Details

type Field = DetailsProposal["fields"][number];

/** What the papers tell of the client and the case. A value that two papers give differently is left open. */
export function readDetails(
  pages: readonly ReadPage[],
  clientName: string,
  firmName: string,
  own: readonly string[] = [],
): DetailsProposal {
  // Read again with the client now known, so that the parties opposite them in a caption become
  // adverse.
  const { parties } = readNames(pages, firmName, own, clientName);
  const others = parties.filter(({ name }) => nameKey(name) !== nameKey(clientName));
  const client = nameKey(clientName);
  const captions = pages.flatMap((page) => readCaption(page, client));
  const clients = captions.filter(({ isClients }) => isClients);
  // Captions that name the client come first, so the number of a stranger's case among the papers
  // does not count. If none names them, all captions are used.
  const cases = clients.length > 0 ? clients : captions;
  const fields = [
    ...readAboutClient(pages, client),
    ...only(
      "matter.caseNumber",
      cases.flatMap(({ caseNumber }) => caseNumber ?? []),
    ),
    ...only(
      "matter.court",
      cases.flatMap(({ court }) => court ?? []),
    ),
    ...only(
      "matter.state",
      cases.flatMap(({ state }) => state ?? []),
    ),
    ...only("matter.incidentDate", pages.flatMap(incidentIn)),
    ...readInsurance(pages, client),
  ];
  const value = (key: string) => fields.find((field) => field.key === key)?.value;
  // Counts the numbers of all captions, not just the client's, since its purpose is to point out
  // papers of more than one matter.
  const numbers = new Set(captions.flatMap(({ caseNumber }) => (caseNumber ? [nameKey(caseNumber.value ?? "")] : [])));
  const against = others.filter(({ role }) => role === "adverse");
  // An opponent from a caption is preferred to one known only from a letter or a label.
  const adverse = against.find(({ side }) => side) ?? against[0];
  // A matter is called as its caption is, whichever side the client stands on.
  const sides = [clientName, adverse?.name ?? ""];
  // A client who is sued comes second: Ann Low against Harlow Freight, Inc. gives "Harlow Freight,
  // Inc. v. Low".
  if (sideOf(clientName, parties) === "defendant") sides.reverse();
  const text = pages.map((page) => page.text).join("\n");
  // Needs an incident date that the papers agree on as well as a word of injury; if they give two
  // dates, the field is missing and no matter type is suggested.
  const isInjury =
    value("matter.incidentDate") !== undefined && /\b(?:injur(?:y|ies|ed)|struck|collision)\b/i.test(text);
  const court = value("matter.court");
  return {
    fields,
    suggested: {
      matterName: adverse ? sides.map(shortName).join(" v. ") : clientName,
      ...(isInjury && { matterType: "pi" }),
      ...(court && { courtSystem: /united states|federal/i.test(court) ? "federal" : "state" }),
      ...(/\b(?:diagnos[ie]s|discharge summary|treatment plan|radiology|chief complaint)\b/i.test(text) && {
        medicalRecords: true,
      }),
    },
    parties: [
      { name: clientName, role: "client", entityType: entityTypeOf(clientName) },
      // Somebody else on the firm's side stays among the people of the matter.
      ...others.map(({ name, role, source }) => ({
        name,
        role: role === "client" ? ("other" as const) : role,
        entityType: entityTypeOf(name),
        source,
      })),
    ],
    client: { name: clientName },
    ...(numbers.size > 1 && { multipleMatters: "The files carry more than one case number." }),
  };
}

export const entityTypeOf = (name: string) =>
  isCompanyName(name) ? ("organization" as const) : ("individual" as const);

/**
 * Cuts the suffix before taking the last word: "Tomás Herrera, Jr." gives "Herrera", not "Jr.".
 */
const shortName = (name: string) =>
  isCompanyName(name)
    ? name
    : (name
        .replace(/,? (?:jr|sr|ii|iii|iv)\.?$/i, "")
        .split(" ")
        .at(-1) ?? name);

/** A field, when all that speak of it say the same. */
function only(key: string, found: readonly Omit<Field, "key">[]): Field[] {
  // Nothing found gives no field, and so does one value that differs. Values are compared by their
  // keys; when they agree, the first one and its source are kept.
  const [first, ...rest] = found;
  const isAgreed = rest.every(({ value }) => nameKey(value ?? "") === nameKey(first?.value ?? ""));
  return first && isAgreed ? [{ key, ...first }] : [];
}

/**
 * The separator before the last four digits is required, so ten digits in a row, as a claim number
 * may have, are not taken for a telephone.
 */
const PHONE = /(?:\+?1[ .-]?)?\(?\b\d{3}\)?[ .-]?\d{3}[ .-]\d{4}\b(?: ?(?:x|ext\.?) ?\d+)?/;
const EMAIL = /\b[\w.+-]+@[\w-]+(?:\.[\w-]+)+\b/;
const STREET = /^\d+[\w-]* .*\p{L}{2}/u;
const TOWN = /,\s*[A-Z]{2}\.?\s+\d{5}(?:-\d{4})?$/;
const BLOCK_LINES = 10;

/** The client's own facts stand under their name: in an address, or in the lines of a form about them. */
function readAboutClient(pages: readonly ReadPage[], client: string): Field[] {
  // Collects from all pages before anything is decided, so that two papers with different
  // telephones cancel each other in only().
  const found: Record<string, Omit<Field, "key">[]> = {};
  for (const page of pages) {
    const lines = page.text.split("\n").map(leftColumn);
    for (const [at, line] of lines.entries()) {
      // Either "Patient: Ann Low" or a line that is just the name: without a label, value falls
      // back to the whole line.
      const [, label, value = line] = /^(?:re:\s*)?([\w ]{3,24}):\s*(\S.*)$/i.exec(line) ?? [];
      if (nameKey(valueIn(value).replace(/,$/, "")) !== client) continue;
      // "Our client: …" heads a letter, not a form about that person.
      if (label && /\b(?:your|our|to|from|attn)\b/i.test(label)) continue;
      // Stops at a blank line or where somebody else begins. Without this, the telephone of a
      // witness listed right below would become the client's.
      const end = lines.findIndex((next, place) => place > at && (!next || isAnotherPerson(next)));
      const block = lines.slice(at + 1, Math.min(end < 0 ? lines.length : end, at + 1 + BLOCK_LINES));
      const add = (key: string, text: string | undefined, quote: string | undefined) => {
        found[key] ??= [];
        if (text && quote) found[key].push({ value: text.trim(), source: sourceOf(page, quote) });
      };
      const having = (pattern: RegExp) => block.find((each) => pattern.test(each));
      // A line that mentions a fax is passed over, even when it holds a telephone number too.
      const phone = block.find((each) => PHONE.test(each) && !/\bfax\b/i.test(each));
      add("client.phone", PHONE.exec(phone ?? "")?.[0], phone);
      add("client.email", EMAIL.exec(having(EMAIL) ?? "")?.[0], having(EMAIL));
      // The date of birth may stand in the same line as the name, so that line is searched along
      // with the block.
      const born = [line, ...block].find((each) => BORN.test(each));
      add("client.dateOfBirth", datesIn(BORN.exec(born ?? "")?.[1] ?? "")[0], born);
      const employer = block.find((each) => /^employer:/i.test(each));
      add("client.employer", employer && valueIn(employer.replace(/^employer:\s*/i, "")), employer);
      const address = addressIn(block);
      add("client.address", address, address);
    }
  }
  return Object.entries(found).flatMap(([key, values]) => only(key, values));
}

const BORN = /\b(?:date of birth|d\.?o\.?b\.?|born)[: ]{1,3}([\w/, -]{8,20}\d)/i;
const isAnotherPerson = (line: string) =>
  LABEL_LINES.some(({ pattern }) => pattern.test(line)) || SIDE_AT_END.test(line) || /^\s*(?:re:|dear\b)/i.test(line);

function addressIn(block: readonly string[]): string | undefined {
  // A labelled address wins. Otherwise a street line and a town line are needed, the town in the
  // same line or at most two below, which leaves room for a suite.
  const labelled = block.map((line) => /^(?:home )?address:\s*(.+)$/i.exec(line)?.[1]).find(Boolean);
  if (labelled) return valueIn(labelled);
  const street = block.findIndex((line) => STREET.test(line) && !PHONE.test(line));
  const town = block.findIndex((line, at) => at >= street && TOWN.test(line));
  if (street < 0 || town < 0 || town - street > 2) return undefined;
  return block
    .slice(street, town + 1)
    .map((line) => line.replace(/,$/, ""))
    .join(", ");
}

/**
 * The number must hold a digit and end in a letter or digit: "Case No. 22-1234." gives "22-1234"
 * without the stop. namesAbove uses the same pattern to drop such lines from between the names.
 */
const CASE_NUMBER = /\b(?:case|civil action|index|docket|cause) (?:no|number|#)\.?\s*:?\s*([\w:.-]*\d[\w:.-]*\w)/i;
const COURT_HEADING =
  /^\s*(?:in the )?((?:united states|superior|circuit|district|county|supreme|family|probate|municipal|state|commonwealth)\b[^\n]*\bcourt\b[^\n]*|[^\n]{0,40}\bcourt\b (?:of|for|in)\b[^\n]*)$/i;
/**
 * Longest names first, because the first one found in the heading is taken: "west virginia" must
 * be tried before "virginia".
 */
const STATES = Object.entries(STATE_NAMES).sort(([, a], [, b]) => b.length - a.length);

type Caption = {
  isClients: boolean;
  caseNumber?: Omit<Field, "key">;
  court?: Omit<Field, "key">;
  state?: Omit<Field, "key">;
};

function readCaption(page: ReadPage, client: string): Caption[] {
  const lines = page.text.split("\n");
  const parties = captionOf(lines);
  // A page without parties gives no caption, so a case number quoted in a letter is not read as
  // the case's own.
  if (parties.length === 0) return [];
  const top = lines.slice(0, CAPTION_LINES);
  // The lines are joined because the number may stand in the line below its "Case No.".
  const [quote = "", number] = CASE_NUMBER.exec(top.join("\n")) ?? [];
  const at = top.findIndex((line) => COURT_HEADING.test(line));
  const next = top[at + 1]?.trim() ?? "";
  // A heading may go on in the next line: "Superior Court of Nevada" and "for the County of
  // Harlow" become one. Other lines below it are left out.
  const heading = at < 0 ? undefined : [top[at]?.trim(), ...(/^(?:for|of|in) /i.test(next) ? [next] : [])].join(" ");
  const court = heading && inUsualLetters(heading.replace(/^in the /i, "").replace(/\s+/g, " "), []);
  const state = heading && STATES.find(([, name]) => heading.toLowerCase().includes(name))?.[0];
  return [
    {
      isClients: parties.some(({ name }) => nameKey(toName(name) ?? "") === client),
      ...(number && { caseNumber: { value: number, source: sourceOf(page, quote) } }),
      ...(court && { court: { value: court, source: sourceOf(page, heading) } }),
      ...(state && { state: { value: state.toUpperCase(), source: sourceOf(page, heading) } }),
    },
  ];
}

const DATED = /\bdate of (?:loss|accident|incident|injury|occurrence)\s*:?\s*([\w/, -]{8,24})/i;
/**
 * No full stop may come between the date and the event, so both belong to one sentence.
 */
const HAPPENED =
  /\bon or about ([\w/]+(?: \d{1,2}, \d{4})?)[^.]{0,200}?\b(?:struck|hit|injur(?:ed|ies)|collided|collision|crash(?:ed)?|accident|fell|slipped|attacked|exploded)\b/i;

function incidentIn(page: ReadPage): Omit<Field, "key">[] {
  // Folding the white space lets a phrase match that was broken over two lines.
  const text = page.text.replace(/\s+/g, " ");
  // Both patterns may find a date in one page. If these differ, or differ from another page's,
  // only() leaves the incident date open.
  return [DATED, HAPPENED].flatMap((pattern) => {
    const [quote = "", when = ""] = pattern.exec(text) ?? [];
    const [value] = datesIn(when);
    return value ? [{ value, source: sourceOf(page, quote) }] : [];
  });
}

/**
 * The claim and policy numbers need a digit, so "claim number pending" gives nothing. Limits may
 * have several parts: "policy limits of $100,000/$300,000" is kept whole.
 */
const CLAIM_FIELDS: [string, RegExp][] = [
  ["otherSide.claimNumber", /\bclaim (?:no|number|#)\.?\s*:?\s*([\w-]*\d[\w-]*)/i],
  ["otherSide.policyNumber", /\bpolicy (?:no|number|#)\.?\s*:?\s*([\w-]*\d[\w-]*)/i],
  ["otherSide.policyLimits", /\bpolicy limits?(?: (?:of|are|is))?\s*:?\s*(\$[\d,]+(?:\s*\/\s*\$?[\d,]+)*)/i],
];

/** The other side's insurance: papers in which the client is the insured speak of the client's own. */
function readInsurance(pages: readonly ReadPage[], client: string): Field[] {
  // The whole page is left out when its first "Insured:" or "Policyholder:" is the client, so
  // their own policy number does not land on the other side. A page without such a label stays in.
  const theirs = pages.filter(({ text }) => {
    const insured = /\b(?:insured|policyholder)\s*:\s*(\S.*)/i.exec(text)?.[1];
    return !insured || nameKey(valueIn(insured)) !== client;
  });
  return CLAIM_FIELDS.flatMap(([key, pattern]) =>
    only(
      key,
      theirs.flatMap((page) => {
        const [quote = "", value] = pattern.exec(page.text) ?? [];
        return value ? [{ value, source: sourceOf(page, quote) }] : [];
      }),
    ),
  );
}
