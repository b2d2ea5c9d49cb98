/** The wordings by which a sentence says whose words it quotes, such as "provides:" or "in relevant part reads". */
import { DOCUMENT } from "../../record-quotes/source-marks";

/** Closing marks, an opening parenthesis, and a signal. */
export const BEHIND =
  /^[\s>.,:)\]’”"'*_(—–⁰¹²³⁴-⁹-]*(?:((?:but )?(?:see|accord|cf\.|compare|citing|quoting)\b(?: also| generally)?,?(?: e\.g\.,?)?)[\s*_]+|(?:so\s)?(?:says|reads|runs|states|provides|commands)\s(?:the\s)?)?/i;
/** A citation, and not the subject of the next sentence: "29 U.S.C. § 623 forbids that". */
export const CITATION_ENDS = /^[*_]*\s*(?:$|[.;,:)\]”"\n—–(&]|and\b|\[)/;
/** "Tr. 12", "ECF No. 7", and with a name "Ruiz Decl. Ex. A § 6.3", "Dale Dep. 42:7", "Pl.’s Br. at 4". */
export const RECORD_BEHIND =
  /^(?:\[|(?:\d{1,2} )?(?:CR|RR|CT|RT|CP|RP|VRP|JA|NYSCEF)\b|(?:R|Tr|Dep|Ex|Exh|Exhibit|Compl|Answer|Doc|Dkt|ECF|App|Aff|Decl|Hr'g|Deposition|Trial|(?:[A-Z][\w.’'-]* ){1,3}(?:Tr|Dep|Exh?|Compl|Answer|Aff|Decl|Br|Mem|Mot|Opp|Resp))\b\.? ?(?:Tr\.|Dep\.|No\.|Exh?\.|at|¶+|[A-Z]\b|\d)|(?:Brief for|(?:Reply )?Br\.|Pet\.|Mot\.|Opp\.|Mem\.|App\. to|S\. Rep\.|H\. ?R\. Rep\.) |\d{1,3} (?:[A-Z][\w.’'-]* (?:& )?){1,5}§)/;
/** "Cold Chain Services Agreement § 11.3" */
export const DOCUMENT_BEHIND = new RegExp(
  String.raw`^(?:[A-Z][\w.’'&-]* ){0,5}${DOCUMENT},?(?: at)? (?:[§¶]|[Ss]ection )`,
);
/** "Section 1331", "§ 1331(a)", "Rule 56(a)". */
export const BARE_REFERENCE = /(§§? ?|\b[Ss]ections? |\b[Rr]ules? )(\d[\w:/–‐‑-]*(?:\.\d[\w–-]*)*)(?:\([\w.]{1,6}\))*/;

const SAYS =
  "(?:provid|stat|sa(?:ys?\\b|id)|read|defin|declar|requir|prohibit|mean|quot|mandat|direct|permit|allow|authoriz|establish|forbid|bar|grant|giv|confer|specif|explain|guarantee|instruct|command|recogniz|vest|make)\\w*";
/** "provides:", ", which expressly states that", "in relevant part reads". */
export const SAYS_DIRECTLY = new RegExp(
  `^[\\s,)*_]*(?:(?:which|that|it|and|also|then|now|itself|\\w+ly|does|as|to|in (?:relevant|pertinent) part|(?:the )?(?:(?:full )?text|language|wording|words?|phrase|term)(?: of which)?)[\\s,]+)*${SAYS}\\b`,
  "i",
);
/** What a law brings about, which courts say in words of their own: "Rule 60(b) requires “extraordinary circumstances.”" */
export const TELLS_EFFECT =
  /\b(?:requir|prohibit|mean|mandat|direct|permit|allow|authoriz|establish|forbid|bar|grant|giv|confer|guarantee|recogniz|vest|make)\w*$/i;
/** "requires that “", "bars any “" */
export const IS_DIRECT =
  /^[\s,:*_—(]*(?:that(?: \w+){1,3} $|(?:that|only|an?|the|to|any|all|no|each|every)[\s,:*_]+)*$/i;
/** "Section 1983 “is not itself a source of substantive rights”" speaks of the section. */
export const PREDICATE =
  /^(?:is|are|was|were|has|have|had|does|do|did|must|may|can|cannot|will|would|should|(?:only |merely |simply |\w+ly )?(?:provides|creates|confers|grants|requires|permits|authorizes|allows|serves|applies|protects|embodies|reflects|establishes|sets|gives|imposes|prohibits|bars|codifies))\b/;
export const PLURAL = /^[\s,]*(?:both |each )?[a-z]+(?<!s)\b/;
export const WORDS_OF =
  /\b(?:text|language|wording|words?|phrase|terms?|commands?|mandate|quot(?:es?|ed|ing))(?: (?:of|in|from|under))?(?: the)?$/i;
export const IS_EMPTY = /^[\s,():;|*_—–-]*$/;
/** The reference begins its clause. */
export const IS_SUBJECT =
  /(?:^|[;:,—–(|]|\b(?:and|but|while|because|since|that|when|where|whereas|although|see|cf\.|accord|thus|here|first|second|third))[\s*_>•-]*(?:the )?$/i;
/** Somebody else speaks. */
const SPEECH =
  /\b(?:said|sa(?:y|ys|ying)|stat(?:ed|ing)|held|hold(?:s|ing)|testif\w+|wrote|writes|explain\w*|argu\w+|told|ask(?:ed|s)|alleg\w+|admit\w*|observ\w+|noted|reason\w+|conclud\w+|found|called|claimed|contend\w*|assert\w*|promis(?:ed|ing)|in (?:his|her|their|\w+['’]s) (?:own )?words|announc\w+|email\w*|texted|recall\w*)\b[^"“]*$/i;
/** The law speaks, or who makes it: "the statute says", "Congress wrote". */
export const LAWGIVER =
  /\b(?:Congress|[Ll]egislat(?:ure|ors)|[Ll]awmakers|[Dd]rafters|[Ss]tatute|(?:[Ss]ub)?[Ss]ection|[Rr]ule|[Rr]egulation|[Pp]rovision|Code|Act)(?: \w+){1,3}\b[^"“]{0,40}$/;
/** Beside no section, these are what is quoted: "She points to one remark:". */
export const PAPER =
  /\b(?:remarks?|e-?mails?|letters?|messages?|testimony|handbook|lease|contract|agreement)\b[^"“]{0,60}$/i;
export const isSpeech = (words: string) => SPEECH.test(words) && !LAWGIVER.test(words);
/** A short citation of a case, a treatise or an exhibit. */
export const OTHER_BEHIND =
  /^[^;“"]*?(?:\bsupra\b|\bat (?:_|\*?\d[\d–-]*(?=[.,;)]| \(|$))|¶|\b\d+ (?:Fed\. Reg|Cong\. Rec)\.|\bExhs?\.)/;
