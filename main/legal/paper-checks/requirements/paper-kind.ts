/**
 * Whether a finished draft is a memo on deviations, a legal analysis or another paper: each kind has requirements of
 * its own.
 */
import { captionCourtText } from "../../../../shared/legal/courts/caption-court";
import { isLetter, isMemo } from "../../court/letter-or-memo";
import type { DocumentClass } from "./requirement-row";

const CLASS_CHARS = 4000;
/** Court memoranda, and how contracts and recorded memoranda begin, unless a review quotes it. */
const NO_ANALYSIS =
  /\bmemorandum (?:of (?:law|points)|in (?:support|opposition))\b|(?<!["“])\bthis (?:[\w"“”()-]+ ){1,8}is (?:hereby )?(?:made|entered into)\b[^\n]{0,80}\b(?:between|among)\b/;

export function classifyDeliverable(fileName: string, text: string): DocumentClass {
  const name = fileName.toLowerCase();
  const head = text.slice(0, CLASS_CHARS).toLowerCase();
  if (/deviation|redline|markup|conformity/.test(name)) return "deviation-memo";
  if (/deviation report|redline analysis|counterparty markup/.test(head)) return "deviation-memo";
  if (!name.includes("memo") && !head.includes("privileged and confidential")) return "any";
  // "Memorandum of Law", "Memorandum of Lease" and a confidential offer of settlement rate no issues.
  const isOther = isLetter(head) || NO_ANALYSIS.test(head) || captionCourtText(text) !== undefined;
  return isMemo(head) || !isOther ? "analysis-memo" : "any";
}
