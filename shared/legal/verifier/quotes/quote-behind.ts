/** Whose words a quotation gives by what follows it: "“…” 28 U.S.C. § 1331." */
import { type CitedPlaces, NEAR_CHARS } from "./cited-places";
import { onOneLine, startOfNote } from "./sentence-bounds";
import { BARE_REFERENCE, BEHIND, CITATION_ENDS, DOCUMENT_BEHIND, RECORD_BEHIND } from "./source-words";

export type Owner = {
  owner: number;
  /** Otherwise the words may also be somebody else's. */
  isClear: boolean;
  /** Though a case stands in between. */
  isNamed?: boolean;
};
/** Words of a document, or of what only an unread citation before them names. */
export type Nobody = "record" | "unknown";
type Behind = (Owner & { hasSignal: boolean }) | { ofCase: number } | Nobody;

export const BEHIND_CHARS = 80;
/** What stands between a quotation and the law that the case quotes. */
const IS_QUOTED_BY = /^[^;“"]*\((?:in turn |again )?quoting (?:the )?$/;

/** What directly follows the quotation, or what its footnote says first. */
export const readBehind = (cited: CitedPlaces, end: number): Behind | undefined =>
  readFrom(cited, startOfNote(cited.text, end) ?? end);

function readFrom(cited: CitedPlaces, end: number): Behind | undefined {
  const { text } = cited;
  // "Foman, 371 U.S. at 182 (quoting Fed. R. Civ. P. 15(a))": the case may quote what the rule said then.
  const quoted = cited.nextLawAfter(end - 1);
  if (quoted && quoted.start - end <= NEAR_CHARS && IS_QUOTED_BY.test(text.slice(end, quoted.start))) {
    return { owner: quoted.owner, isClear: false, hasSignal: false, isNamed: true };
  }
  const behind = text.slice(end, end + BEHIND_CHARS);
  const lead = BEHIND.exec(behind);
  const [between = "", signal] = lead ?? [];
  const inBrackets = end + between.length + 1;
  const isBracketed = text[inBrackets - 1] === "[" && cited.lastAt(inBrackets)?.start === inBrackets;
  const at = isBracketed ? inBrackets : inBrackets - 1;
  const hasSignal = signal !== undefined;
  const next = cited.lastAt(at);
  if (next && next.start <= at && next.end > at) {
    if (!next.isLaw) return { ofCase: next.owner };
    if (!CITATION_ENDS.test(text.slice(next.end, next.end + 40))) return undefined;
    // "“…” 28 U.S.C. § 158; Fed. R. Bankr. P. 8002" cites two for it.
    const second = cited.nextAfter(next.start);
    const isAlone =
      !second || !/^(?:[–-][\w–-]+)?[;,] (?:and |see )?$/i.test(onOneLine(text.slice(next.end, second.start)));
    return { owner: next.owner, isClear: !hasSignal && isAlone, hasSignal };
  }
  const rest = text.slice(at, at + BEHIND_CHARS);
  if (RECORD_BEHIND.test(rest) || DOCUMENT_BEHIND.test(rest)) return "record";
  const id = /^[*_]*(?:Id|Ibid)\b[.*_]*,?(?: ?§+ ?(\d[\w.:–-]*))?/i.exec(rest);
  if (id) {
    const last = cited.lastCited(end);
    if (last && !last.isLaw && !id[1]) return { ofCase: last.owner };
    const owner = id[1] ? cited.ofNumber(id[1], at, false) : last?.owner;
    return owner === undefined ? "unknown" : { owner, isClear: false, hasSignal: true };
  }
  const bare = BARE_REFERENCE.exec(rest);
  if (bare?.index !== 0 || !CITATION_ENDS.test(rest.slice(bare[0].length))) return undefined;
  const owner = cited.ofNumber(bare[2] ?? "", at, /^r/i.test(bare[1] ?? ""));
  return owner === undefined ? undefined : { owner, isClear: !hasSignal, hasSignal };
}
