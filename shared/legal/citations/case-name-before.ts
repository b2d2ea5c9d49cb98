/** The name that a text gives a case where it cites it: one reader for the verifier, the search by name and the links. */
import { STATE_NAMES } from "../courts/state-names";
import { endsSentence } from "../sentence-ends";
import { STATE_OF_COURT } from "../tables/courts-of-states";

export type CaseName = {
  name: string;
  /** Where it begins in the text, with the mark of emphasis that opens it. */
  start: number;
  /**
   * "certain" stands right before the citation and has both parties, names a proceeding or is set off by emphasis;
   * "short" is a part of a name, or looks like one; "near" stands earlier in the sentence.
   */
  kind: "certain" | "short" | "near";
};

/** No name is longer, so nothing before it has to be searched. */
const WINDOW = 400;
const WINDOW_BEHIND = 200;

/** "504 Mich 152, 159-160; 934 NW2d 665" cites one case. */
const MICHIGAN_PARALLEL = /(\d Mich(?: App)? \d{1,4}[\d\s,n–-]{0,30});(\s*)$/;

/** `from` is the end of what can't belong to the name, such as the citation before. */
export function caseNameBefore(text: string, place: number, from = 0): CaseName | undefined {
  const offset = Math.max(from, place - WINDOW);
  const before = text.slice(offset, place).replace(MICHIGAN_PARALLEL, "$1,$2");
  const between = readBetween(before);
  if (!between) return undefined;
  const cut = endOfCitation(before.slice(0, between.start));
  const head = before.slice(cut, between.start);
  const words = wordsOf(head);
  const found =
    emphasisedName(head) ??
    partiesAtEnd(head, words) ??
    proceedingAtEnd(head, words) ??
    (between.isSetOff ? titleAtEnd(head) : undefined) ??
    nearName(head, words);
  return found && { ...found, start: offset + cut + found.start };
}

const CITATION = /(?:,|(?<=\d\)))\s*\d{1,4}\s\p{Lu}[\p{L}\d.'’\s]{0,25}?\s\d{1,8}(?![\d\p{L}])/gu;

/** Where the last citation ends: "Ashcroft v. Iqbal, 556 U.S. 662, and Chevron" names another case behind it. */
function endOfCitation(head: string): number {
  const other = Array.from(head.matchAll(CITATION)).at(-1);
  return other ? other.index + other[0].length : 0;
}

const AFTER = /^(?:,? ?(?:at )?[\d–-]+)?(?: ?\([^()]{0,60}\d{4}\))?[\s*_]*(?:[,:—–(|-]|\[)[\s*_]*/;

/** "483 U.S. 203 (Dole)", "483 U.S. 203, 207 (1987) (Dole)" */
const TITLE_BEHIND =
  /^(?:,? ?(?:at )?[\d–-]+)?(?: ?\([^()]{0,60}\d{4}\))? ?[([][*_]*(\p{Lu}[^()[\]\d;:]{2,60}?)[*_]*[)\]]/u;
/** "562 U.S. 1 (CSX Transp., Inc. v. McBride)" */
const PARTIES_BEHIND =
  /^(?:,? ?(?:at )?[\d–-]+)?(?: ?\([^()]{0,60}\d{4}\))? ?[([][*_]*(\p{Lu}[^()[\]]{2,100} v\. [^()[\]]{2,80}?)[*_]*[)\]]/u;
/** A court's abbreviation, or the judge who wrote. */
const NO_TITLE_BEHIND = /^(?:[^\s.]+\.[\s,]*)+$|\bC?\. ?J\.|\bJJ?\.|^CA[A-Z]*$| v\. |,/;

/** The name behind a citation: "410 U.S. 113 (Roe v. Wade)". */
export function caseNameBehind(text: string, place: number): string | undefined {
  const behind = text.slice(place, place + WINDOW_BEHIND);
  const [, aside = ""] = PARTIES_BEHIND.exec(behind) ?? [];
  const parties = partiesAtEnd(aside)?.name;
  if (parties && parties.length >= aside.length - 1) return parties;
  const title = TITLE_BEHIND.exec(behind)?.[1];
  if (title && !NO_TITLE_BEHIND.test(title)) return titleAtEnd(title)?.name;
  const lead = AFTER.exec(behind)?.[0];
  const name =
    lead && /^(?:[^\s,;()|]+ ){1,8}vs?\.? [^,;()|\n]{1,60}(?=([,;()|.\n]|$))/.exec(behind.slice(lead.length));
  // "504 U.S. 555, Roe v. Wade, 410 U.S. 113" names the next case.
  if (!name || /^,?\s*\(?\d/.test(behind.slice(lead.length + name[0].length))) return undefined;
  return partiesAtEnd(name[0].replace(/\.$/, ""))?.name;
}

type Found = Omit<CaseName, "start"> & { start: number };

const PARALLEL =
  /(?:,|\[|(?<=\d\)))[\s*_]*(?:\d{1,4}\s\p{Lu}[\p{L}\d.'’\s]{0,25}?\s\d{1,5}(?:\[[A-Z]\])?|(?:19|20)\d\d-\p{Lu}\w{2,5}-\d+|\d{1,3} Nev\., Adv\. Op\. \d+)(?:[\s\d,&*¶–-]|\bat\s|nn?\.|\bSyl\.)*$/u;
const HISTORY =
  /(?:^|[\s,;(])(?:aff['’]?(?:d|g)|affirm(?:ed|ing)|rev['’]?(?:d|g)|revers(?:ed|ing)|vacat(?:ed|ing)|remanded|cert\. (?:denied|granted|dismissed)|(?:reh['’]?g|appeal) (?:denied|dismissed)|modified|superseded|abrogated|overruled)(?: (?:in part|on other grounds|on reh['’]?g|per curiam|mem\.|and remanded|as modified|en banc|sub nom\.?))*$/;
const BARE_YEAR = /,\s*(?:1[6-9]|20)\d\d$/;
const COURT_AND_YEAR = /\s*[([](?:[^()[\]]{0,50}\s)?(?:1[6-9]|20)\d\d[)\]]$/;
/** "(Lujan I)", "(per curiam)" */
const IN_PARENTHESES = /\s*\([^()]{1,60}\)$/;
/** Louisiana leaves out "No.": "Samaha v. Rau, 2007-1726, p. 4 (La. 2/26/08)" */
const DOCKET =
  /,\s*(?:(?:[\p{Lu}\d][\w.]*\s){0,4}Nos?\.\s[^,;()\n]{1,50}|(?<!\d,\s*)\d{2,4}-\d{3,5}(?:, pp?\. ?[\d–-]+)?)$/u;
const REPORTED = /,?\s(?:(?:reported|cited|published|found) (?:at|as|in)|at)$/;
const SUPRA = /,\s*[*_]*supra[*_]*(?:,? (?:note|at) \d+)?$/;
const LINK_TARGET = /\]\([^()\s]{1,200}\)$/;
/** What follows is of another case. */
const OTHER_CASE = /\b(?:quot(?:ing|ed)|cit(?:ing|ed)|by|with|from|than|to)$/i;

/** What stands between a name and the citation: marks, a docket's number, earlier citations of the same case. */
function readBetween(before: string): { start: number; isSetOff: boolean } | undefined {
  let head = before;
  let isSetOff = false;
  let hasHistory = false;
  for (let step = 0; step < 12; step++) {
    const marks = /[\s,:;([|"”'’—–-]*$/.exec(head)?.[0] ?? "";
    if (/;/.test(marks)) return step === 0 || !hasHistory ? undefined : { start: head.length, isSetOff: false };
    // A line of its own above a citation is a heading.
    if (/[,([|:—–]|^ +$/.test(marks)) isSetOff = true;
    const bare = head.slice(0, head.length - marks.length);
    if (OTHER_CASE.test(bare)) return undefined;
    const comma = marks.includes(",") ? "," : "";
    let next = bare;
    const history = HISTORY.exec(bare);
    const year = COURT_AND_YEAR.exec(bare);
    if (history) {
      next = bare.slice(0, history.index);
      hasHistory = true;
    } else if (year) {
      next = bare.slice(0, year.index);
      // Behind a closed citation a comma begins the next authority, unless the words tell what became of the case.
      if (comma && !hasHistory && PARALLEL.test(next)) return undefined;
    } else {
      const piece = [PARALLEL, SUPRA, DOCKET, REPORTED, LINK_TARGET, BARE_YEAR]
        .map((pattern) => pattern.exec(bare))
        .find(Boolean);
      const aside = piece ?? IN_PARENTHESES.exec(bare);
      // "Child Labor Tax Case (Bailey v. Drexel Furniture)"
      if (!piece && aside && VERSUS_INSIDE.test(aside[0])) return { start: bare.length - 1, isSetOff };
      if (aside) next = bare.slice(0, aside.index);
    }
    if (next === bare) return { start: bare.length, isSetOff };
    head = next;
  }
  return { start: head.length, isSetOff };
}

const EMPHASISED = /(?<![*_])(\*{1,3}|_{1,3})([^*_]{2,200}?)\1$/;
const SIGNAL = /^(?:(?:but )?(?:see|cf\.|accord|compare|contra|quoting|citing)(?: also| generally)?,?(?: e\.g\.,?)? )/i;
const NO_NAME = /^(?:id|ibid|supra|infra|see|accord|cf|e\.g|held|the court)\b/i;

function emphasisedName(head: string): Found | undefined {
  const found = EMPHASISED.exec(head);
  if (!found) return undefined;
  // "*Poe v. Doe, supra; Roe v. Wade*" emphasises two, and "*see, e. g., Roe v. Wade*" more than a name.
  const inner = found[2] ?? "";
  if (/;|\be\. ?g\./.test(inner) && VERSUS_INSIDE.test(inner)) return undefined;
  const name = oneLine(inner).replace(SIGNAL, "");
  // "*Lujan* v. *Defenders of Wildlife*" has its other party in front.
  if (/(?:\bvs?\.?|\b(?:in re|ex parte|of))[\s*_]+$/i.test(head.slice(0, found.index))) return undefined;
  if (NO_NAME.test(name) || !(/^[\p{Lu}\p{N}]/u.test(name) || VERSUS_INSIDE.test(name))) return undefined;
  return { name, start: found.index, kind: "certain" };
}

const VERSUS_INSIDE = /\s(?:vs?\.?|versus)\s/i;

type Word = {
  text: string;
  start: number;
  end: number;
  /** No name reaches from the word before to this one. */
  isApart: boolean;
};

/** Words without the marks that touch them. */
function wordsOf(head: string): Word[] {
  let end = 0;
  return Array.from(head.matchAll(/[^\s|—]+/g), ({ 0: text, index: start }) => {
    const between = head.slice(end, start);
    const line = between.includes("\n") ? head.slice(head.lastIndexOf("\n", end - 1) + 1, end) : "";
    const isApart = /[|—]|\n[ \t]*\r?\n/.test(between) || (line !== "" && isApartFromNext(line, text));
    end = start + text.length;
    return { text, start, end, isApart };
  });
}

/** "Cases", "State Cases", "Page(s)". */
const HEADING_OF_LIST =
  /^[\s*_#]*(?:table of (?:authorities|cases|citations)|(?:\p{Lu}[\p{L}.]* ){0,3}(?:cases|authorities|decisions)|pages?(?:\(s\))?)(?:\s+pages?(?:\(s\))?)?[\s*_:]*$/iu;
/** "ARGUMENT", "# Argument" */
const HEADING = /^[^\p{Ll}]*\p{Lu}{3}[^\p{Ll}]*$|^\s*#/u;
/** The page at the end of an entry: "........ 4, 7" */
const ENTRY_ENDS = /(?:\.{3}|…|\t| {3})[\s.]*(?:[\divxl, ]+|passim)$/;

/** Whether a line is a heading, or ends an entry of a table of authorities. */
function isApartFromNext(line: string, next: string): boolean {
  return HEADING_OF_LIST.test(line) || ENTRY_ENDS.test(line) || (HEADING.test(line) && /\p{Ll}/u.test(next));
}

const plainWord = (word: string) => word.replace(/^[*_"“‘'([]+|[*_"”'’)\]]+$/g, "");
const SMALL = /^(?:of|the|and|for|de|del|du|dos|da|la|le|van|von|der|den|ter|y|e|ex|rel\.|et|al\.?|&|d\/b\/a|f\/k\/a)$/;
const SMALL_RIGHT = /^(?:in|on|to|with|by|at|a|an|as|his|her|its|their)$/;
const COMPANY =
  /^(?:Inc|Corp|Co|Cos|Ltd|FSB|F\.S\.B|PLC|PLLC|GmbH|LLC|L\.L\.C|LLP|L\.L\.P|L\.?P|P\.?A|P\.?C|N\.?A|S\.?A|U\.?S\.?A|Jr|Sr|I{2,3}|et)\b/;

/** "Lujan, Secretary of the Interior v. Defenders of Wildlife" */
const OFFICE =
  /^(?:Acting|Administrat(?:or|rix)|Attorney|Att'y|Chair(?:man|woman)?|Collector|Commissioner|Comm'r|Director|Execut(?:or|rix)|Governor|Mayor|Secretary|Sheriff|Superintendent|Treasurer|Trustee|Warden)\b/;

function isNameWord(word: string): boolean {
  const plain = plainWord(word);
  return /^(?:\p{Ll}{0,2}\p{Lu}|[$#]?\d)/u.test(plain) || SMALL.test(plain);
}

/** "v.", "vs", "versus", and "V." among capitals. */
function isVersus(words: readonly Word[], at: number): boolean {
  const text = plainWord(words[at]?.text ?? "");
  if (/^(?:vs?\.?|versus)$/.test(text)) return true;
  const isCapitals = (word?: Word) => word !== undefined && /^[^\p{Ll}]*\p{Lu}{2}[^\p{Ll}]*$/u.test(word.text);
  return /^VS?\.?$/.test(text) && isCapitals(words[at - 1]) && isCapitals(words[at + 1]);
}

/** The longest party behind "v." has not more words. */
const MAX_PARTY_WORDS = 24;

/** "the Poe v. Doe decision", "as Poe v. Doe held" */
const BEHIND_NAME =
  /\s(?:decision|opinion|ruling|holding|judgment|case|(?<!\b(?:Superior|District|Circuit|County|Municipal|Family|Probate|Juvenile|Justice|City|Dist\.|Super\.) )[Cc]ourt|test|standard|framework|factors|analysis|held|holds|teaches|explains|explained|makes clear)$/;

function partiesAtEnd(head: string, words = wordsOf(head)): Found | undefined {
  if (BEHIND_NAME.test(head)) return partiesAtEnd(head.replace(BEHIND_NAME, ""));
  let versus = words.length - 2;
  while (versus > 0 && !isVersus(words, versus)) {
    if (words.length - versus > MAX_PARTY_WORDS || !isPartOfParty(words, versus + 1)) return undefined;
    versus--;
  }
  if (versus < 1) return undefined;
  // Small letters throughout are a careless "roe v. wade".
  const right = words.slice(versus + 1);
  if (right.length > 3 && !right.some(({ text }) => isNameWord(text) && !SMALL.test(text))) return undefined;
  const first = startOfParty(words, versus);
  return nameFrom(head, words, first, "certain");
}

/** Whether the party goes on from this word to the next. */
function isPartOfParty(words: readonly Word[], at: number): boolean {
  const [word = "", next = ""] = [words[at]?.text, words[at + 1]?.text];
  if (!next) return true;
  if (/[;:]$/.test(word) || endsBefore(word, next)) return false;
  // "in Poe v. Doe the Court held", but "Poe v. Clerk of the Court"
  if (next === "the" && word !== "of" && /^(?:Supreme|Court|Justices?)\b/.test(words[at + 2]?.text ?? "")) return false;
  return isNameWord(next) || SMALL_RIGHT.test(plainWord(next));
}

/** No sentence begins with an abbreviation: "Hawley Prods. Co.". */
function endsBefore(word: string, next: string): boolean {
  return endsSentence(word) && (LEAD.test(plainWord(next)) || !/^[\p{L}'’.&]{1,9}\.[,)]*$/u.test(next));
}

/** Words that begin a sentence or lead to a name, and are no part of one. */
const LEAD =
  /^(?:See|Cf\.?|But|Accord|Compare|Contra|Under|In|As|And|E\.g\.|Citing|Quoting|Per|Following|Also|Both|Although|While|Since|Because|Unlike|Like|With|From|Thus|Here|By|On|After|Before|Relying|Cases?|Authority|The|That|So|When|Where|Even|Indeed|Then|Generally)[,:]?$/;

/** Also in the capitals of a heading. */
function isLead(word: string): boolean {
  return LEAD.test(/^[A-Z]{2,}$/.test(word) ? word.charAt(0) + word.slice(1).toLowerCase() : word);
}

/** "42 U.S.C. § 1983 and Poe v. Doe" */
const NUMBERED =
  /(?:§|^(?:[Ss]ec(?:tions?|s?\.)|Rules?|Nos?\.|Part|Art(?:\.|icle)|Title|Amendment|R\.|P\.|Stat\.|at))$/;

function startOfParty(words: readonly Word[], versus: number): number {
  let first = versus - 1;
  while (first > 0 && versus - first < MAX_PARTY_WORDS) {
    const [before = "", word = ""] = [words[first - 1]?.text, words[first]?.text];
    // "the Court's Poe v. Doe decision"
    if (words[first]?.isApart || /^[([][^)\]]*$/.test(word) || /^(?:Court|Circuit|Panel)['’]s$/.test(before)) break;
    // "§ 61.08, Fla. Stat. Poe v. Doe", "Id. Poe v. Doe"
    if (/^(?:Stat|[Ii]d|[Ii]bid)\.$/.test(before)) break;
    // "Chevron, U.S.A., Inc. v. Doe", "Rock Island, A. & L. R. Co. v. Doe"
    const isJoined =
      !before.endsWith(",") ||
      COMPANY.test(plainWord(word)) ||
      OFFICE.test(word) ||
      /^(?:\p{Lu}\.|&$)/u.test(word) ||
      isStateOfPlace(words, first);
    if (
      !isJoined ||
      /[;:)\]§]$|\d\)\.$|[.,](?:["”'’]+|\d+)$/.test(before) ||
      endsBefore(before, word) ||
      !isNameWord(before)
    )
      break;
    if (/^(?:\d|[IVXL]+\.?$)/.test(before) && NUMBERED.test(words[first - 2]?.text ?? "")) break;
    first--;
  }
  return withoutLead(words, first, versus - 1);
}

const STATE_SHORT: ReadonlySet<string> = new Set(STATE_OF_COURT.map(([abbreviation]) => abbreviation));

/** "Fire Ins. Co. of Pittsburgh, Pa. v. Doe", but not "as in Poe, Ohio v. Doe" */
function isStateOfPlace(words: readonly Word[], at: number): boolean {
  const state = plainWord(words[at]?.text ?? "").toLowerCase();
  if (!STATE_SHORT.has(state) && !STATES.has(state)) return false;
  const of = [2, 3].find((back) => words[at - back]?.text === "of");
  return of !== undefined && /^\p{Lu}/u.test(words[at - of - 1]?.text ?? "");
}

const HEADING_WORD =
  /^(?:TABLE|CONTENTS|AUTHORITIES|Authorities|CASES|Cases|PAGES?|Page(?:s|\(s\))?|INTRODUCTION|ARGUMENT|CONCLUSION|DISCUSSION|BACKGROUND|FACTS?|CASE|ANALYSIS|STANDARD|REVIEW|SUMMARY|JURISDICTION|STATEMENT|ISSUES?|MEMORANDUM|LAW)$/;

/** Among capitals only these tell where a name begins: "THE CLAIM IS BARRED BY ROE V. WADE". */
const LEADS_IN_HEADING =
  /^(?:UNDER|BY|BECAUSE|SINCE|THAT|WITH|FROM|TO|IN|IS|ARE|SEE|UNLIKE|AFTER|FOLLOW(?:S|ED)?|APPL(?:Y|IES)|MEETS?|SATISF(?:Y|IES)|OVERRULED?|DISTINGUISH(?:ES)?|VIOLATES?|CONTRADICTS?|MISREADS?)$/;

/** Past signals and small words, up to the last word that has to stay. */
function withoutLead(words: readonly Word[], first: number, last: number): number {
  let at = first;
  const text = (place: number) => plainWord(words[place]?.text ?? "");
  // The number of a note or heading: "7 See People v. Harlan", "II. UNDER ROE V. WADE".
  if (/^(?:\d{1,3}|[IVX]{1,4}|[A-Z])\.?$/.test(text(at)) && isLead(text(at + 1))) at++;
  // "Gibbons and United States v. Darby"
  for (let place = at + 1; place < last; place++) {
    if (text(place) === "and" && /^(?:United|State|People|Commonwealth)$/.test(text(place + 1))) at = place + 1;
  }
  // The text of a PDF may be one line, its headings among the words: "TABLE OF AUTHORITIES Cases Poe v. Doe".
  for (
    let place = at;
    place < last && (HEADING_WORD.test(text(place)) || SMALL.test(text(place).toLowerCase()));
    place++
  ) {
    if (HEADING_WORD.test(text(place)) && /\p{Ll}/u.test(text(place + 1))) at = place + 1;
  }
  if (words.slice(at, last).every(({ text: word }) => !/\p{Ll}/u.test(word))) {
    for (let place = at; place < last; place++) {
      if (LEADS_IN_HEADING.test(text(place)) && !/^(?:RE|PARTE)\b/.test(text(place + 1))) at = place + 1;
    }
  }
  while (at < last) {
    const word = plainWord(words[at]?.text ?? "");
    const isProceeding = /^(?:In|Ex)$/.test(word) && /^(?:re|parte)\b/.test(words[at + 1]?.text ?? "");
    if (isProceeding || !(isLead(word) || SMALL.test(word))) break;
    at++;
  }
  return at;
}

function nameFrom(head: string, words: readonly Word[], first: number, kind: CaseName["kind"]): Found | undefined {
  const start = words[first]?.start;
  if (start === undefined) return undefined;
  let written = head.slice(start).replace(/^["“‘'([]+/, "");
  // Emphasis that closes only behind the citation is not the name's.
  const [mark = ""] = /^[*_]+/.exec(written) ?? [];
  if (mark && !written.includes(mark, mark.length)) written = written.slice(mark.length);
  const name = oneLine(written.replace(/[*_]+/g, ""))
    .replace(/["”'’)\],;:]+$/, (end) => (written.includes("(") && end.startsWith(")") ? ")" : ""))
    .trim();
  return name.length < 3 ? undefined : { name, start: head.length - written.length, kind };
}

const PROCEEDING =
  /(?<![\p{L}\d])(?:[Ii][Nn] [Rr][Ee]:?|[Ee]x [Pp]arte|EX PARTE|(?:[Ii]n the )?(?:Matter|MATTER|Interest) (?:of|OF)|(?:Estate|Succession|Application|Petition|Guardianship|Conservatorship|Adoption|Marriage|Custody|Appeal|Claim|Will|Trust|Complaint|Welfare|Dependency|Commitment|Parentage) of)\s(?=\S)/gu;

function proceedingAtEnd(head: string, words: readonly Word[]): Found | undefined {
  for (const { index } of head.replace(/[*_]/g, " ").matchAll(PROCEEDING)) {
    const first = words.findIndex(({ end }) => end > index);
    // "Matter" in "In the Matter of" is no second beginning.
    const party = words.slice(first);
    if (party.every((_, at) => at < 2 || isPartOfParty(words, first + at - 1))) {
      return nameFrom(head, words, first, "certain");
    }
  }
  return undefined;
}

/** Capitals that name no case: "under the Fourteenth Amendment, 1 U.S. 2". */
const NO_TITLE =
  /^(?:\d.*|[IVX]+|(?:On|.+(?:al|ous|ent|ant|iv|ed|ing|ar|in|te|ab|nd|st|rd|re))ly|(?:Courts?|Circuit|Amendments?|Clause|Act|Constitution|Congress|Article|Part|Section|Title|Rules?|Code|Restatement|Justices?|Judges?|Chief|Id|Ibid|Supra|Infra|First|Second|Third|Last|However|Therefore|Moreover|Furthermore|Instead|Again|Plaintiffs?|Defendants?|Appell(?:ant|ee)s?|Petitioners?|Respondents?|Authorit(?:y|ies)|Holding|Citations?|Cite|Source|Honor|Today|January|February|March|April|May|June|July|August|September|October|November|December))\b\.?$/;

const STATES: ReadonlySet<string> = new Set(Object.values(STATE_NAMES));

/** "the Zezi decision", "Zezi's second rule", "as Zezi teaches" */
const WHAT_IS_NAMED =
  /(?<=\b[Tt]he (?:[\p{Ll}\d-]+ ){0,3}(?:\p{Lu}\S* ){1,6}|(?<!\p{L})\p{Lu}[\p{L}.&-]*(?:['’]s|s['’]) )[\p{Ll}-]+(?: [\p{Ll}-]+){0,2}$|(?<=\p{Lu}\S* )(?:controls|governs|teaches|taught|holds|held|decided|settles|settled|requires|says|said|explains|explained)(?: so| this| here| it)?$/u;

/** "The Paquete Habana", or the "Lujan" of a case cited before. */
function titleAtEnd(head: string): Found | undefined {
  const named = head.replace(WHAT_IS_NAMED, "").trimEnd();
  const words = wordsOf(named);
  let first = words.length;
  while (first > 0 && words.length - first < 9) {
    const { text = "" } = words[first - 1] ?? {};
    if (words[first]?.isApart) break;
    if (first < words.length && (/[,;:)\]]$/.test(text) || endsSentence(text))) break;
    if (!isNameWord(text) || text.includes("§")) break;
    first--;
  }
  first = withoutLead(words, first, words.length);
  // "the famous 1987 Acme case"
  if (first < words.length - 1 && /^\d{4}$/.test(words[first]?.text ?? "")) first++;
  const title = words.slice(first);
  if (title.length === 0 || title.length > 8) return undefined;
  // "Zezi's Case", but not a heading
  if (title.length === 1 && /^Cases?\b/.test(title[0]?.text ?? "")) return undefined;
  if (title.some(({ text }) => NO_TITLE.test(plainWord(text).replace(/(?:,|['’]s?)$/, "")))) return undefined;
  const found = nameFrom(named, words, first, "short");
  // "Florida's rule"
  return found && STATES.has(found.name.toLowerCase().replace(/['’]s?$/, "")) ? undefined : found;
}

/** "Roe v. Wade was decided in 1973, 410 U.S. 113": the only name in the sentence, or in the one before a bare citation. */
function nearName(head: string, words: readonly Word[]): Found | undefined {
  const isOpen = !endsSentence(words.at(-1)?.text ?? "");
  for (let at = words.length - 2; at > 0; at--) {
    if (isOpen && endsSentence(words[at]?.text ?? "")) return undefined;
    if (/\d{4}\)|;$/.test(words[at]?.text ?? "")) return undefined;
    if (!isVersus(words, at)) continue;
    let last = at + 1;
    while (last + 1 < words.length && isPartOfParty(words, last) && !words[last]?.text.endsWith(",")) last++;
    const first = startOfParty(words, at);
    const found = nameFrom(head.slice(0, words[last]?.end), words, first, "near");
    return found && { ...found, name: found.name.replace(/(?<=[a-z]{4})\.$/, "") };
  }
  return undefined;
}

function oneLine(text: string): string {
  return text
    .replace(/\u00AD\s*|[\u200B-\u200D\u2060]/g, "")
    .replace(/\s+/g, " ")
    .replace(/[,\s]+$/, "")
    .trim();
}
