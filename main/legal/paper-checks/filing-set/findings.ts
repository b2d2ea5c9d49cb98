/** What can be wrong among papers filed together, and whether it holds a paper back or is the attorney's to judge. */
import type { FilingSet } from "./find-filing-sets";
import type { PaperKind } from "./read-filing-head";

type FindingCode =
  | "caption_court"
  | "caption_case_number"
  | "caption_parties"
  | "caption_layout"
  | "certificate_omits"
  | "declaration_self_reference"
  | "declaration_mentions_this_motion"
  | "name_variants"
  | "suffix_comma"
  | "procedural_overstatement";

export type FilingSetFinding = {
  code: FindingCode;
  /** A paper with a defect is refused until it is mended. */
  severity: "defect" | "review";
  /** For the attorney. */
  summary: string;
  /** The papers that it is about, and those of them that have to change. */
  documents: string[];
  fault: string[];
  /** For the assistant. */
  message: string;
};

export type SetMember = { name: string; kind: PaperKind; title: string };

export type CheckSet = (set: FilingSet) => FilingSetFinding[];
