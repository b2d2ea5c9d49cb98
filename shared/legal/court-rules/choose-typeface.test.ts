/*
 * Checks how a court's format record becomes a concrete face, size and spacing, and how the same
 * record feeds the checks of finished papers. Built-in records pin the results for real courts,
 * while courtRecord makes a record from a few overridden fields, so that one rule can be tried at
 * a time. Later tests cover wanted faces and sizes, the least size of monospaced faces, the
 * pattern that finds a court's papers and the form of its word statement.
 */
import { expect, test } from "vitest";
import { renderWithFace, renderWithPreference } from "./choose-typeface";
import { courtFontRule, courtTriggerSource } from "./font-rule";
import { PRESET_COURT_IDS, presetCourtFormat } from "./presets";
import { type CourtFormatRecord, jurisdictionOf, wordStatementForm } from "./record";
import { courtRecord } from "./testing";
import { monospacedMinSizePt } from "./typefaces";

/**
 * Throws on an unknown id, so that a mistyped one fails by name and not as a property read on
 * undefined.
 */
function preset(id: string): CourtFormatRecord {
  const record = presetCourtFormat(id);
  if (!record) throw new Error(`no preset for ${id}`);
  return record;
}

test("each built-in court is set in a face and size that its rule allows", () => {
  const renders = PRESET_COURT_IDS.map((id) => {
    const { font, sizePt, lineSpacing } = preset(id).render;
    return `${id}: ${font} ${sizePt}, ${lineSpacing}`;
  });
  expect(renders).toEqual([
    "fl-trial: Times New Roman 12, 2",
    "fl-dca: Arial 14, 2",
    "us-district-flsd: Times New Roman 12, 1.5",
    "us-district-flmd: Times New Roman 14, 2",
    "us-cir11: Times New Roman 14, 2",
  ]);
  // A second id leads to the same record, which keeps its own id.
  expect(preset("fed-appellate-11th").id).toBe("us-cir11");
  expect(presetCourtFormat("de-chancery")).toBeUndefined();
});

// Where no other rule decides, the result is Times New Roman 12. Georgia beats Cambria because the
// order of preference counts, not the order of the court's list. In the row with a largest size,
// the 13-point floor is worked out first and then capped at 12.
test.each<[string, Partial<CourtFormatRecord>, string, number]>([
  ["no typeface rule", { typeface: { allowed: null }, minSizePt: 14 }, "Times New Roman", 14],
  ["a list", { typeface: { allowed: ["Cambria", "georgia"] } }, "Georgia", 12],
  ["a list of unusual faces", { typeface: { allowed: ["Helvetica"] } }, "Helvetica", 12],
  ["an empty list", { typeface: { allowed: [] } }, "Times New Roman", 12],
  ["a largest size", { minSizePt: 13, maxSizePt: 12 }, "Times New Roman", 12],
  ["a careful clerk", { id: "us-district-njd" }, "Times New Roman", 14],
])("a court with %s", (_, rules, font, sizePt) => expect(courtRecord(rules).render).toMatchObject({ font, sizePt }));

test("a wanted face is used only where the court allows it", () => {
  // The null and the blank are skipped without a report, calibri is refused, and the match comes
  // back in the court's own spelling.
  const dca = renderWithFace(preset("fl-dca"), [null, " ", "calibri", "bookman old style"]);
  expect(dca).toMatchObject({ applied: "Bookman Old Style", notAllowed: ["calibri"], render: { sizePt: 14 } });
  // Monospaced faces are allowed there, and still not chosen over a serif face.
  expect(renderWithFace(preset("us-cir11"), ["Courier"])).toMatchObject({ notAllowed: ["Courier"] });
});

// A wanted size counts only above 14 and up to 20, so 12, 21 and NaN change nothing and leave no
// note. 18 does count, is capped at 16 and is explained.
test.each([
  [12, 14, undefined],
  [21, 14, undefined],
  [Number.NaN, 14, undefined],
  [15, 15, undefined],
  [18, 16, expect.stringContaining("18-point is larger than the court's rule allows (at most 16-point)")],
])("asked for %s-point, a 14-point court gets %s", (wanted, sizePt, sizeNotAllowed) => {
  const choice = renderWithPreference(courtRecord({ minSizePt: 14, maxSizePt: 16 }), [], wanted);
  expect(choice.render.sizePt).toBe(sizePt);
  expect(choice.sizeNotAllowed).toEqual(sizeNotAllowed);
});

// At 10.5 characters an inch each one gets 72 / 10.5 = 6.857 points. Courier's letters are 0.6 em
// wide, so it needs 6.857 / 0.6 = 11.43 points. Arial isn't monospaced and has no such floor.
test.each([
  ["Courier", 11.43],
  ["menlo", 11.4],
  ["Consolas", 12.47],
  ["Arial", undefined],
])("%s under a cap of 10.5 characters an inch starts at %s points", (face, sizePt) =>
  expect(monospacedMinSizePt(preset("us-cir11"), face)).toBe(sizePt),
);

test("the checks of finished papers get the court's faces and what a certificate can't say", () => {
  const dca = courtFontRule(preset("fl-dca"));
  expect(dca?.allowed).toEqual([
    { font: "arial", minSizePt: 14 },
    { font: "bookman old style", minSizePt: 14 },
  ]);
  expect(dca?.bannedInCertificate).toContain("13-point");
  expect(dca?.bannedInCertificate).toContain("times new roman");
  expect(dca?.bannedInCertificate).not.toContain("arial");
  expect(courtFontRule(preset("us-cir11"))).toMatchObject({ anyFace: false, monospacedMinSizePt: { consolas: 12.47 } });
  // A null face list alone doesn't do away with the rule: the 13.5-point floor can still be
  // checked, whatever the face.
  const noFaces = courtFontRule(courtRecord({ typeface: { allowed: null }, minSizePt: 13.5 }));
  expect(noFaces).toMatchObject({ anyFace: true, minSizePt: 13.5 });
  // Sizes are counted in whole points while they are below the floor, so 13 is still banned under
  // 13.5.
  expect(noFaces?.bannedInCertificate).toContain("13 point");
  expect(courtFontRule(courtRecord({ coverage: "no-statewide-typography-rule" }))).toBeUndefined();
});

test("a court's papers are told by its name and its own rules", () => {
  const finds = (id: string, text: string) => new RegExp(courtTriggerSource(preset(id)), "i").test(text);
  expect(finds("us-cir11", "complies with 11th Cir. R. 28-1")).toBe(true);
  // A nationwide rule is cited in the papers of many courts, so it can't mark one as this court's.
  expect(finds("us-cir11", "complies with Fed. R. App. P. 32")).toBe(false);
  // Each gap in the name matches any run of white space, so captions with doubled blanks or line
  // breaks are still found.
  expect(finds("us-district-flsd", "SOUTHERN  DISTRICT\nOF FLORIDA")).toBe(true);
  expect(finds("us-district-flsd", "S.D. Fla. L.R. 7.1")).toBe(true);
  expect(courtTriggerSource(preset("fl-dca"))).toBe("Florida\\s+District\\s+Courts\\s+of\\s+Appeal");
});

test("the form of the word statement follows from the certificate", () => {
  const form = (certificate: object) =>
    wordStatementForm(
      courtRecord({ certificateOfCompliance: { required: true, rule: null, contents: "", ...certificate } }),
    );
  // The explicit form wins here although `required` is true by default.
  expect(form({ form: "none-required" })).toBeUndefined();
  expect(form({ contents: "No separate certificate is needed." })).toBe("signature-block");
  expect(form({})).toBe("certificate");
  expect(form({ required: null })).toBeUndefined();
  expect([jurisdictionOf("fl-dca"), jurisdictionOf("fed-appellate-11th")]).toEqual(["fl", undefined]);
});
