/** What four courts ask of a paper's type, for as long as their live records were never fetched. */
import { type CourtFontRule, sizesBetween } from "../../../../shared/legal/court-rules/font-rule";

/**
 * The font rule and the names it goes by. `courtRequirementRows` looks for a live record under
 * `courtIds[0]`, so the order of the ids matters.
 */
type CourtTypography = CourtFontRule & {
  id: string;
  /** The court's own id first, then those that follow the same rule. */
  courtIds: readonly string[];
  /**
   * The source of a pattern and not a RegExp, because a live record's pattern may be joined to it
   * with "|" before it is compiled, with case ignored.
   */
  trigger: string;
  preset: string;
};

/**
 * Gives each face the same smallest size: `faces(14, ["arial"])` is `[{ font: "arial", minSizePt:
 * 14 }]`. Names are in lower case because `isAllowed` lower-cases the file's font before it
 * compares them.
 */
const faces = (minSizePt: number, fonts: readonly string[]) => fonts.map((font) => ({ font, minSizePt }));
/**
 * Shared by the Eleventh Circuit and the Southern District. The Middle District spells out its own
 * list, which has no Cambria.
 */
const SERIF_SET = ["book antiqua", "cambria", "century schoolbook", "georgia", "palatino", "palatino linotype"];
/**
 * With `anyFace` false a font has to be on the `allowed` list, and the size is taken from its
 * entry there, so no common minimum is needed.
 */
const EACH_FACE_ITS_SIZE = { anyFace: false, minSizePt: null };

/**
 * `allowed` is held against the file's own font, `bannedInCertificate` against the words of the
 * paper. In the Middle District, Times New Roman at 13 points fails, as its entry asks for 14,
 * while Georgia at 13 passes. The Florida appellate entry alone has a `maxSizePt`: Arial at 16
 * points fails there and passes in the Eleventh Circuit. Sizes are listed with a hyphen and with a
 * space, because the search is for the exact characters.
 */
export const COURT_TYPOGRAPHY: readonly CourtTypography[] = [
  {
    id: "fl-appellate",
    courtIds: ["fl-dca", "fl-supreme"],
    trigger: [
      String.raw`fla\.? ?r\.? ?app\.? ?p\.|florida rules? of appellate procedure|rule 9\.(?:045|100|210)`,
      "district court of appeal|supreme court of florida|(?:initial|answer|reply) brief|petition for writ",
    ].join("|"),
    allowed: faces(14, ["arial", "bookman old style"]),
    ...EACH_FACE_ITS_SIZE,
    maxSizePt: 14,
    bannedInCertificate: [
      "times new roman",
      "courier",
      "garamond",
      "calibri",
      "12-point",
      "12 point",
      "13-point",
      "13 point",
      ...sizesBetween(15, 25),
    ],
    rule: "Fla. R. App. P. 9.045(b): Arial 14-point or Bookman Old Style 14-point, double-spaced",
    preset: "fl-appellate",
  },
  {
    id: "fed-appellate-11th",
    courtIds: ["us-cir11"],
    trigger: String.raw`eleventh circuit|11th cir\.|fed\.? ?r\.? ?app\.? ?p\.|federal rules? of appellate procedure|rule 32\(a\)`,
    allowed: faces(14, ["times new roman", "arial", "bookman old style", "garamond", ...SERIF_SET]),
    ...EACH_FACE_ITS_SIZE,
    bannedInCertificate: ["courier", "12-point", "12 point", "13-point", "13 point"],
    rule: "Fed. R. App. P. 32(a)(5)(A) and 11th Cir. R. 32: proportionally spaced, 14-point or larger",
    preset: "fed-appellate-11th",
  },
  {
    id: "fed-district-flmd",
    courtIds: ["us-district-flmd"],
    trigger: String.raw`middle district of florida|m\.d\. fla\.|local rule 1\.08`,
    allowed: [
      ...faces(14, ["times new roman"]),
      ...faces(13, ["book antiqua", "calisto mt", "century schoolbook", "georgia", "palatino", "palatino linotype"]),
    ],
    ...EACH_FACE_ITS_SIZE,
    bannedInCertificate: ["courier", "arial", "cambria", "12-point", "12 point"],
    rule: "M.D. Fla. L.R. 1.08: Times New Roman at least 14-point, or Book Antiqua / Calisto MT / Century Schoolbook / Georgia / Palatino at least 13-point",
    preset: "fed-district-flmd",
  },
  {
    id: "fed-district-flsd",
    courtIds: ["us-district-flsd"],
    trigger: String.raw`southern district of florida|s\.d\. fla\.|local rule 5\.1`,
    allowed: faces(12, ["times new roman", "arial", "bookman old style", "garamond", ...SERIF_SET]),
    ...EACH_FACE_ITS_SIZE,
    bannedInCertificate: ["courier", "10-point", "10 point", "11-point", "11 point"],
    rule: "S.D. Fla. L.R. 5.1(a)(4): type no smaller than 12-point, double-spaced",
    preset: "fed-district-flsd",
  },
];
