/** The rules of five courts, which stand in when the registry can't be reached. */
import type { CourtFormatRecord } from "./record";

/**
 * In the rows below, `key` is a short code for the rule and `display` the citation as a reader
 * would see it, such as "flsd-lr5.1" and "S.D. Fla. L.R. 5.1".
 */
type Rule = { key: string; display: string };
/**
 * The picked fields take their types from the court record, so a change there shows up here when
 * the types are checked. Margins are not among them: where a row knows of a margin, as "fl-trial"
 * does, it stands only as words in `basis`, and code that needs a number won't find one.
 */
export type Preset = Pick<
  CourtFormatRecord,
  "id" | "jurisdiction" | "court" | "level" | "typeface" | "minSizePt" | "footnoteMinSizePt" | "lineSpacing" | "basis"
> & {
  /**
   * Given only where a rule fixes the size instead of setting a least one. In "fl-dca" it equals
   * `minSizePt`, 14, so 13 and 15 points both fall outside; a row without it has no upper bound.
   */
  maxSizePt?: number;
  /**
   * The one rule that stands for the row as a whole; other rules that a row draws on are cited in
   * `basis`, `rules` or `certificate`.
   */
  governingRule: Rule;
  /**
   * For a court whose format rests on several rules. The Eleventh Circuit's list names its
   * governing rule again, so the list is complete by itself and joining the two would count that
   * rule twice.
   */
  rules?: Rule[];
  /**
   * A row can leave this out, as "fl-trial" does, which is not the same as `required: false`:
   * there the row states that no certificate is needed, `rule` is null and `contents` gives the
   * reason, including which other certificate might be mistaken for it.
   */
  certificate?: { required: boolean; rule: Rule | null; contents: string };
};

/**
 * A null says that the row states no value, while "any" is a statement in itself: the rule leaves
 * the typeface open. `minSizePt` and `footnoteMinSizePt` hold the lowest size for any permitted
 * face, and `faceMinimums` the stricter ones. In "us-district-flmd" they are 13 and 11, but Times
 * New Roman needs 14 and 12, so a check that reads only the row's own sizes would pass 13-point
 * Times New Roman. `lineSpacing` is prose that opens with the spacing of the main text, then any
 * exceptions or source. Change a value together with its words in `basis`.
 */
export const PRESETS: Preset[] = [
  {
    id: "fl-trial",
    jurisdiction: "fl",
    court: "Florida trial courts (circuit and county courts)",
    level: "trial",
    typeface: { allowed: "any" },
    minSizePt: 12,
    footnoteMinSizePt: null,
    lineSpacing: null,
    governingRule: { key: "jud-2.520", display: "Fla. R. Gen. Prac. & Jud. Admin. 2.520" },
    basis: {
      size: 'Fla. R. Gen. Prac. & Jud. Admin. 2.520(b): computer-generated documents "in at least 12-point type".',
      margins: "Fla. R. Gen. Prac. & Jud. Admin. 2.520(b): 1-inch margins.",
    },
  },
  {
    id: "fl-dca",
    jurisdiction: "fl",
    court: "Florida District Courts of Appeal",
    level: "intermediate-appellate",
    typeface: {
      allowed: ["Arial", "Bookman Old Style"],
      prohibited: ["script or type made in imitation of handwriting"],
    },
    minSizePt: 14,
    // "14-point" is no least size: the rule names these two faces in this size.
    maxSizePt: 14,
    footnoteMinSizePt: 14,
    lineSpacing: "double",
    governingRule: { key: "app-9.045", display: "Fla. R. App. P. 9.045" },
    basis: {
      typeface: "Fla. R. App. P. 9.045(b): Arial 14-point or Bookman Old Style 14-point.",
      size: "Fla. R. App. P. 9.045(b): 14-point.",
      spacing: "Fla. R. App. P. 9.045(b): double-spaced.",
      certificate:
        "Fla. R. App. P. 9.045(e): certificate of compliance with the font and word-count limit, immediately after the certificate of service.",
    },
    certificate: {
      required: true,
      rule: { key: "app-9.045", display: "Fla. R. App. P. 9.045" },
      contents:
        "Rule 9.045(e): a certificate signed by counsel that the document complies with the applicable font and word-count limit, placed immediately after the certificate of service.",
    },
  },
  {
    id: "us-district-flsd",
    jurisdiction: "us",
    court: "United States District Court for the Southern District of Florida",
    level: "trial",
    typeface: { allowed: "any" },
    minSizePt: 12,
    footnoteMinSizePt: 12,
    lineSpacing: "not less than 1.5 (quoted material of fifty words or more and footnotes may be single-spaced)",
    governingRule: { key: "flsd-lr5.1", display: "S.D. Fla. L.R. 5.1" },
    basis: {
      size: 'S.D. Fla. L.R. 5.1(a)(4): "Fonts for typewritten documents, including footnotes and quotations, must be no smaller than twelve (12) point."',
      spacing:
        'S.D. Fla. L.R. 5.1(a)(4): "not less than one and one-half (1 1/2) spaces between lines" (quotations of fifty words or more and footnotes may be single-spaced).',
      typeface: "S.D. Fla. L.R. 5.1(a)(4) names no typeface.",
    },
    certificate: {
      required: false,
      rule: null,
      contents:
        "No certificate of compliance with the form rules is required; L.R. 7.1(a)(3)'s certificate is one of pre-filing conferral, not format.",
    },
  },
  {
    id: "us-district-flmd",
    jurisdiction: "us",
    court: "United States District Court for the Middle District of Florida",
    level: "trial",
    typeface: {
      allowed: ["Book Antiqua", "Calisto MT", "Century Schoolbook", "Georgia", "Palatino", "Times New Roman"],
      faceMinimums: [
        {
          face: "Times New Roman",
          minSizePt: 14,
          quotationMinSizePt: 13,
          footnoteMinSizePt: 12,
          basis: "M.D. Fla. L.R. 1.08(b)",
        },
        {
          face: "proportional",
          minSizePt: 13,
          quotationMinSizePt: 12,
          footnoteMinSizePt: 11,
          basis: "M.D. Fla. L.R. 1.08(a)",
        },
      ],
    },
    minSizePt: 13,
    footnoteMinSizePt: 11,
    lineSpacing: "double (2.0) for main text; indented quotations and footnotes single-spaced",
    governingRule: { key: "flmd-lr1.08", display: "M.D. Fla. L.R. 1.08" },
    basis: {
      typeface:
        'M.D. Fla. L.R. 1.08(a): "Typeface: Book Antiqua, Calisto MT, Century Schoolbook, Georgia, Palatino"; 1.08(b): Times New Roman is permitted if the main text is at least 14-point.',
      size: 'M.D. Fla. L.R. 1.08(a): "Main Text: At least 13-point, 2.0 double-spaced"; for Times New Roman, 1.08(b): at least 14-point.',
      spacing: 'M.D. Fla. L.R. 1.08(a): "2.0 double-spaced".',
    },
    certificate: {
      required: false,
      rule: null,
      contents:
        "No certificate of compliance with the typography rules is required; the Local Rule 3.01(g) certificate is one of conferral.",
    },
  },
  {
    id: "us-cir11",
    jurisdiction: "us",
    court: "United States Court of Appeals for the Eleventh Circuit",
    level: "intermediate-appellate",
    typeface: { allowed: "any-serif", monospaced: { allowed: true, maxCharsPerInch: 10.5 } },
    minSizePt: 14,
    footnoteMinSizePt: 14,
    lineSpacing: "double (11th Cir. R. 32-3)",
    governingRule: { key: "cir11-32-3", display: "11th Cir. R. 32-3" },
    rules: [
      { key: "frap-32", display: "Fed. R. App. P. 32" },
      { key: "cir11-32-3", display: "11th Cir. R. 32-3" },
      { key: "cir11-28-1", display: "11th Cir. R. 28-1" },
    ],
    basis: {
      size: 'Fed. R. App. P. 32(a)(5)(A): "A proportionally spaced face must be 14-point or larger." No smaller size for footnotes.',
      typeface: 'Fed. R. App. P. 32(a)(5)(A): "A proportionally spaced face must include serifs".',
      spacing: "11th Cir. R. 32-3: double-spaced.",
      certificate: "Fed. R. App. P. 32(g)(1); 11th Cir. R. 28-1(l).",
    },
    certificate: {
      required: true,
      rule: { key: "cir11-28-1", display: "11th Cir. R. 28-1" },
      contents:
        "Fed. R. App. P. 32(g)(1): a brief filed under the type-volume limit must include a certificate stating the number of words; 11th Cir. R. 28-1(l) places it after the conclusion and before the certificate of service.",
    },
  },
];
