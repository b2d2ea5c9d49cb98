/*
 * Runs withShortSections over a text whose first sentence cites one section in full, with the
 * citations parsed from that same text, and compares the subdivisions this first citation ends up
 * with.
 */
import { expect, test } from "vitest";
import { parseCitations } from "../../citations/parse-citations";
import { withShortSections } from "./short-sections";

const REMOVAL = "Removal is due in time, 28 U.S.C. § 1446(b). ";

// "(b)" comes from REMOVAL; a row that expects it alone shows a short form left out.
test.each<[text: string, subdivisions: string[]]>([
  ["Smith v. Jones, 123 F.3d 456, 460 (11th Cir. 1999). Id. § 1446(b)(1).", ["(b)", "(b)(1)"]],
  ["Under § 1446(a), (d) and Smith's § 1446(c) notice", ["(b)", "(a)", "(d)", "(c)"]],
  ["Id. § 1447(c); § 1446", ["(b)"]],
  ["11 U.S.C. § 1446 differs from § 1446(a).", ["(b)"]],
  ["ERISA § 1446(a) and so § 1446(c)", ["(b)"]],
  ["Miller § 1446(a); § 1446(c)", ["(b)", "(c)"]],
  ["The deed says so in § 1446(a) of its annex.", ["(b)"]],
])("the subdivisions of the section cited before “%s”", (text, subdivisions) => {
  const [section] = withShortSections(REMOVAL + text, parseCitations(REMOVAL + text));
  expect(section?.pinpoints).toEqual(subdivisions);
});
