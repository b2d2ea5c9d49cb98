/** The law that a sentence names as the source of a quotation, where no citation stands that a source could serve. */
import type { Span } from "../../citations/citation";
import { onOneLine, sentencesBeside, startOfSentence } from "./sentence-bounds";
import { BARE_REFERENCE, BEHIND, CITATION_ENDS, IS_SUBJECT, OTHER_BEHIND, SAYS_DIRECTLY } from "./source-words";

export type NamedSource = {
  /** As written: "U.S. Const. amend. XIV, § 1", "Commerce Clause", "§ 1441(b)". */
  name: string;
  /** Whether it is the Constitution of the United States, whose words are known here. */
  isConstitution: boolean;
  /** Otherwise it is only spoken of beside the quotation. */
  isClear: boolean;
};

const BEHIND_CHARS = 160;

/** A lease has articles and amendments as well: "Article V", "the First Amendment to the Lease". */
const IS_OF_LAW = /\b(?:Congress|Supreme Court|Clause)\b|\d U\. ?S\. ?(?:C\.|\d)/;
/** Its articles are cited as those of the United States are: "Art. V, § 3(b), Fla. Const." */
const STATE_CONSTITUTION =
  /\b[Ss]tate(?:['’]s)? [Cc]onstitution|\b(?:(?!(?:States|Federal|The|Our|This) )[A-Z][a-z]+\.?|[A-Z]\. ?(?!S)[A-Z]\.) Const(?:itution\b|\.(?! Co))/;
const CHANGES_CONTRACT = /\bAmendment to (?:[Tt]he |[Tt]his |[Tt]hat )?[A-Z]/;

/** Finds who is named for a quotation of the text, given the places of its marks. */
export function createSourceReader(text: string): (quotation: Span) => NamedSource | undefined {
  const isOfConstitution =
    /\bconstitution|\bConst\./i.test(text) || (IS_OF_LAW.test(text) && !CHANGES_CONTRACT.test(text));

  const readBehind = (end: number): NamedSource | undefined => {
    const behind = text.slice(end, end + BEHIND_CHARS);
    const cited = behind.slice((BEHIND.exec(behind)?.[0].length ?? 1) - 1).replace(/^[^\w§]/, "");
    const part = isOfConstitution ? CITED_PART.exec(cited)?.[0] : undefined;
    if (part && !OF_TREATY.test(cited.slice(part.length))) return partOf(part, cited.slice(part.length), true);
    const [section = "", , number = ""] = startOf(BARE_REFERENCE, cited) ?? [];
    return isSection(section, number) && CITATION_ENDS.test(cited.slice(section.length))
      ? { name: section, isConstitution: false, isClear: true }
      : undefined;
  };

  const readLead = (start: number, end: number): NamedSource | undefined => {
    const lead = onOneLine(text.slice(startOfSentence(text, start), start));
    const part = isOfConstitution ? lastOf(NAMED_PART, lead) : undefined;
    if (part && !OTHER_BEHIND.test(text.slice(end, end + BEHIND_CHARS / 2))) {
      const behind = lead.slice(part.index + part[0].length);
      const between = behind.replace(OF_WHOLE, "");
      const isHeading = /^[\s)*_]*:[\s*_>]*$/.test(between) && IS_SUBJECT.test(lead.slice(0, part.index));
      if (OWN_WORDS.test(between) || isHeading) return partOf(part[0], behind, true);
    }
    const law = lastOf(LAW, lead);
    if (!law || !isSaid(lead.slice(law.index + law[0].length))) return undefined;
    const [name, , number] = law;
    return number === undefined || isSection(name, number) ? { name, isConstitution: false, isClear: true } : undefined;
  };

  /** "The Fifteenth Amendment was ratified in 1870. It provides that “…”" */
  const readBeside = (start: number, end: number): NamedSource | undefined => {
    for (const { words } of sentencesBeside(text, start, end)) {
      const part = isOfConstitution ? lastOf(NAMED_PART, words) : undefined;
      if (part) return partOf(part[0], words.slice(part.index + part[0].length), false);
      const [name, , number = ""] = lastOf(new RegExp(BARE_REFERENCE, "g"), words) ?? [];
      if (name && isSection(name, number)) return { name, isConstitution: false, isClear: false };
    }
    return undefined;
  };

  const mayBeState = STATE_CONSTITUTION.test(text);
  return ({ start, end }) => {
    const found = readBehind(end) ?? readLead(start, end) ?? readBeside(start, end);
    return found && mayBeState && /^art/i.test(found.name) ? { ...found, isConstitution: false } : found;
  };
}

function lastOf(pattern: RegExp, text: string): RegExpExecArray | undefined {
  return Array.from(text.matchAll(pattern)).at(-1);
}

/** "provides that “", and not "permits suits on the basis of “". */
function isSaid(between: string): boolean {
  const verb = SAYS_DIRECTLY.exec(between);
  return verb !== null && between.length - verb[0].length <= NEAR_VERB_CHARS;
}
const NEAR_VERB_CHARS = 25;

function startOf(pattern: RegExp, text: string): RegExpExecArray | undefined {
  const found = pattern.exec(text);
  return found?.index === 0 ? found : undefined;
}

/** "Section 5.2 provides" speaks of a contract, "Section 1441(b) provides" of a code. */
function isSection(reference: string, number: string): boolean {
  return /^r/i.test(reference) || Number.parseInt(number, 10) >= 100;
}

function partOf(name: string, behind: string, isClear: boolean): NamedSource | undefined {
  const whole = OF_WHOLE.exec(behind)?.[1];
  if (whole && !/Constitution/.test(whole)) return undefined;
  const named = whole ?? /^(.*?) ?Const/.exec(name)?.[1] ?? "";
  const isState = /[A-Z]/.test(named) && !/U\. ?S\.|United States|Federal|^(?:The|Constitution)/.test(named);
  return { name: name.trim(), isConstitution: !isState, isClear };
}

const SUBDIVISION = "(?:,? ?(?:§+ ?|[Ss]ec(?:tion|\\.) ?)\\d+)?(?:,? ?(?:cls?\\.|[Cc]lause) ?\\d+)?";
const PART = `(?:(?:[A-Z][a-z]{0,12}\\.? ?){1,3}Const\\.,? ?)?(?:[Aa]rt(?:icle|\\.) ?[IVX]{1,5}|[Aa]m(?:endment|end\\.|dt\\.) ?(?:[IVX]{1,6}|\\d{1,2}))\\b${SUBDIVISION}`;
/** "U. S. Const., Amdt. 14, § 1", "Fla. Const. art. I, § 9". */
const CITED_PART = new RegExp(`^${PART}`);
const ORDINALS =
  "First|Second|Third|Fourth|Fifth|Sixth|Seventh|Eighth|Ninth|Tenth|Eleventh|Twelfth|Thirteenth|Fourteenth|Fifteenth|Sixteenth|Seventeenth|Eighteenth|Nineteenth|Twentieth|Twenty-[A-Za-z]+";
const CLAUSES =
  "Appointments|Bail|Commerce|Confrontation|Contracts?|Double Jeopardy|Due Process|Elections|Emoluments|Equal Protection|Establishment|Ex Post Facto|Free Exercise|Free Speech|Full Faith and Credit|Guarantee|Necessary and Proper|Privileges (?:and|or) Immunities|Spending|Speech or Debate|Supremacy|Suspension|Take Care|Takings|Taxing|Vesting|Impeachment Trial|Cruel and Unusual Punishments?";
const NAMED_PART = new RegExp(
  `(?:${ORDINALS}) Amendment(?! to (?:the|this|that|its)\\b)|(?:${CLAUSES}) Clause|(?:(?:U\\. ?S\\.|[A-Z][a-z]+(?: [A-Z][a-z]+)?) )?Constitution\\b|${PART}`,
  "g",
);
/** "Article I, § 8, of the Constitution", and "Article V of the bylaws". */
const OF_WHOLE = /^,? (?:of(?= [A-Z])|(?:of|to) (?:the|our|this|that|its)) ((?:[A-Z][\w.]* ?){1,4}|[a-z]+)/;
/** "The Amendment provides that “…”", "U.S. Const. art. I, § 4 (“…”)". */
const OWN_WORDS =
  /^[\s,)*_]*(?:\(|(?:\w+ly |further |also |which |itself |in (?:relevant|pertinent) part,? )*(?:provid|stat|say|read|declar|begin|command)\w*\b(?:[^“"]{0,25}\b(?:that|part|follows)\b[^“"]{0,15})?[,:]?)[\s*_>]*$/;
/** "Art. I, 21 U.S.T., at 326". */
const OF_TREATY = /^,? (?:\d+ [A-Z]|ibid)/;
const LAW = new RegExp(`${BARE_REFERENCE.source}|\\b(?:[Ss]tatute|Act|Code|[Rr]egulation|[Oo]rdinance)\\b`, "g");
