/** Letters show for whom the firm acts, and who is on the other side. */
import type { Note } from "./mentions";
import { nameKey, severalNames, toName } from "./writtenNames";

export const LAW_FIRM = /\b(?:LLP|PLLC|P\.\s?[CA]\.|PC|Law (?:Offices?|Firm|Group)|Attorneys at Law)(?:\s|,|$)/i;

const bareFirm = (name: string) => nameKey(name).replace(/ (?:llp|pllc|llc|pc|pa|inc|lp)$/, "");
export const namesFirm = (text: string, firmName: string) => {
  const firm = bareFirm(firmName);
  return firm.length > 2 && ` ${nameKey(text)} `.includes(` ${firm} `);
};

export type Letter = {
  firmName: string;
  isFromUs: boolean;
  isToUs: boolean;
  sender?: string;
  addressee: string[];
  greeting?: string;
};

const DATE_LINE = /^\s*(?:date:\s*)?(?:\p{L}+ \d{1,2}, \d{4}|\d{1,2}\/\d{1,2}\/\d{2,4}|\d{4}-\d\d-\d\d)\s*$/iu;

const GREETING = /^\s*(?:dear\b|to whom it may concern|ladies and gentlemen|counsel\s*[:,])/i;

/** Above its date stands who wrote a letter, under it to whom. */
export function letterOf(lines: readonly string[], firmName: string, own: readonly string[]): Letter | undefined {
  const dear = lines.findIndex((line) => GREETING.test(line));
  const date = lines.findIndex((line) => DATE_LINE.test(line));
  if (dear < 0 || date < 0 || date > dear) return undefined;
  const head = lines.slice(0, date).filter((line) => line.trim());
  const under = lines.slice(date + 1, dear).map((line) => line.trim());
  const start = under.findIndex((line) => line && !/^(?:via|by|sent|re)\b/i.test(line));
  const end = under.findIndex((line, at) => at > start && (!line || /^re:/i.test(line)));
  const addressee = start < 0 ? [] : under.slice(start, end < 0 ? undefined : end);
  const ours = own.map(nameKey);
  const isToUs = namesFirm(addressee.join(" "), firmName) || addressee.some((line) => ours.includes(nameKey(line)));
  return {
    firmName,
    isFromUs: !isToUs && namesFirm(head.join(" "), firmName),
    isToUs,
    sender: head.find((line) => LAW_FIRM.test(line)),
    addressee,
    greeting: /Dear (?:Mr|Ms|Mrs|Dr|Mx)?\.?\s*([^,:]+)/.exec(lines[dear] ?? "")?.[1]?.trim(),
  };
}

const ENGAGED =
  /\b(?:(?:engage|retain)(?:d|ment|er)?\b[^.]{0,80}\b(?:firm|us|agreement|letter)|engagement (?:letter|agreement|of)|(?:will|to) represent you\b|agree(?:s|d)? to represent you\b)/i;
/** Words between names; a line may end there, but no paragraph. */
const GAP = String.raw`(?:[^\S\n]+|[^\S\n]*\n[^\S\n]*(?=\S))`;
const WORD = String.raw`\p{Lu}[\p{L}.'’&-]*`;
const NAMED = `(${WORD}(?:,?${GAP}(?:(?:of|and|the|de|van)${GAP})?${WORD}){0,6})`;
const REPRESENTS = new RegExp(
  `\\b(?:this (?:firm|office)|our (?:firm|office)|we|the undersigned)\\s+(?:(?:now|will)\\s+)?(?:represents?|acts? for|(?:has|have) been retained (?:by|to represent)|(?:is|are) (?:pleased|happy|glad|delighted|honou?red) to (?:represent|act for))\\s+${NAMED}`,
  "iu",
);
/** "Thank you for asking Whitcombe Hale LLP to represent Northgate Dental Group, P.C." */
const ASKED = new RegExp(
  `\\b(?:ask|choos|engag|hir|retain|select)(?:ing|ed)\\s+([^.]{2,80}?)\\s+to (?:represent|act for)\\s+${NAMED}`,
  "iu",
);

/** "Your client, Tomás Herrera, claims" */
const CLIENT_NAMED = new RegExp(`\\b([Yy]our|[Oo]ur) client,?\\s+${NAMED}`, "gu");

/** "in her claim for damages against Capital Couriers, Inc.", "its dispute with Harlow Freight" */
const AGAINST = new RegExp(
  `\\b(?:(?:claims?|case|actions?|(?:law)?suits?|complaint|petition|proceedings?|litigation|arbitration|matter)\\s+(?:[a-z]+\\s+){0,3}against|(?:dispute|litigation|arbitration|negotiations)\\s+with|divorce\\s+from)\\s+${NAMED}`,
  "gu",
);

/** A letter of the firm shows for whom it acts, and against whom; another lawyer's letter to the firm, whom the other side is. */
export function readLetter(text: string, lines: readonly string[], letter: Letter | undefined, note: Note): void {
  if (!letter) return;
  const { isFromUs, isToUs, sender } = letter;
  const represented = noteRepresented(text, letter, note);
  if (isFromUs || isToUs) noteNamedClients(text, letter, note);
  if (isFromUs) noteOpponents(text, represented ? [represented] : letter.addressee, note);
  if (isFromUs) noteAddressee(text, letter, represented !== undefined, note);
  if (isToUs && sender) noteOpposingCounsel(lines, sender, note);
}

/** Gives whom the letter says that its writer's firm represents. */
function noteRepresented(text: string, { firmName, isFromUs, isToUs }: Letter, note: Note): string | undefined {
  const [, whom = "", asker = ""] = (isFromUs && ASKED.exec(text)) || [];
  const isUs = /^(?:us|(?:this|our) (?:firm|office))\b/i.test(whom) || namesFirm(whom, firmName);
  const represented = beginningName(isUs ? asker : (REPRESENTS.exec(text)?.[1] ?? ""));
  const sentence = sentenceWith(isUs ? ASKED : REPRESENTS, text);
  if (represented && sentence && isFromUs) note(represented, sentence, { isProven: true });
  if (represented && sentence && isToUs) note(represented, sentence, { role: "adverse" });
  return represented;
}

function noteNamedClients(text: string, { isFromUs, isToUs }: Letter, note: Note): void {
  for (const [words, whose, named = ""] of text.matchAll(CLIENT_NAMED)) {
    const client = beginningName(named);
    const isOurs = whose?.toLowerCase() === "our" ? isFromUs : isToUs;
    if (client) note(client, words, isOurs ? { isProven: true } : { role: "adverse" });
  }
}

/** "The lawsuit against Rosa Quint", in a letter to her, speaks of the one whom the firm defends. */
function noteOpponents(text: string, defended: readonly string[], note: Note): void {
  const ours = new Set(defended.map(nameKey));
  for (const [words, named = ""] of text.matchAll(AGAINST)) {
    for (const opponent of namesIn(named)) {
      if (!ours.has(nameKey(opponent))) note(opponent, words, { role: "adverse" });
    }
  }
}

function noteAddressee(text: string, { addressee, greeting = "" }: Letter, hasOtherClient: boolean, note: Note): void {
  const [name = ""] = addressee;
  if (greeting === "" || !nameKey(name).endsWith(nameKey(greeting))) return;
  // Whoever is written to for a company, or for a child, is not the client.
  const terms = hasOtherClient ? undefined : sentenceWith(ENGAGED, text);
  note(name, terms ?? name, terms ? { isProven: true } : { role: "other" });
}

const CLOSING = /^\s*(?:sincerely|very truly yours|(?:best |kind )?regards|respectfully)\b/i;

function noteOpposingCounsel(lines: readonly string[], sender: string, note: Note): void {
  note(sender, sender, { role: "opposing_counsel" });
  const close = lines.findIndex((line) => CLOSING.test(line));
  const signed = close < 0 ? undefined : lines.slice(close + 1, close + 6).find((line) => line.trim());
  if (signed) note(signed.replace(/^\s*\/s\/\s*/, ""), signed, { role: "opposing_counsel" });
}

/** A whole sentence or line tells more than the words that were looked for. */
function sentenceWith(pattern: RegExp, text: string): string | undefined {
  const match = pattern.exec(text);
  if (!match) return undefined;
  const start = Math.max(
    ...[". ", ".\n", "\n\n", ":\n"].map((end) => text.lastIndexOf(end, match.index) + end.length),
    0,
  );
  const rest = text.slice(match.index + match[0].length);
  const end = /\n\s*\n|[.;](?=\s|$)/.exec(rest)?.index ?? rest.length;
  return text.slice(start, match.index + match[0].length + end);
}

/** What ends a name though the next word is written large. */
const LAST_OF_COMPANY = /^(?:inc|corp|ltd|llc|llp|pllc|p\.?c|l\.l\.[cp]|n\.a)\.?,?$/i;
const LAST_OF_SENTENCE = /^(?!(?:jr|sr|co|dr|st|mrs?|ms|bros)\.$).*\p{L}{2}\.$/iu;

/** The capitalised words up to where the sentence goes on. */
function beginningName(text: string): string | undefined {
  const all = text.trim().split(/\s+/);
  const last = all.findIndex((word) => LAST_OF_COMPANY.test(word) || LAST_OF_SENTENCE.test(word));
  const words = last < 0 ? all : all.slice(0, last + 1);
  for (let count = words.length; count > 0; count--) {
    const name = toName(words.slice(0, count).join(" "));
    if (name) return name;
  }
  return undefined;
}

/** "Capital Couriers, Inc. and Alan Petty" are two; each may be somebody whom the firm knows. */
function namesIn(text: string): string[] {
  const name = beginningName(text);
  if (!name) return [];
  const last = name.split(" ").at(-1) ?? "";
  const rest = /^[\s,.]*and\s+(.*)$/s.exec(text.slice(text.indexOf(last) + last.length))?.[1];
  return [...severalNames(name), ...(rest ? namesIn(rest) : [])];
}
