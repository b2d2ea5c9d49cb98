/*
 * Checks the plain text that court blocks are copied as. Each case builds a real node from a
 * record, turns it into text and compares it line by line, so blank lines and tabs between columns
 * count as well.
 */
import { expect, test } from "vitest";
import type { CourtPageStyle } from "../../../shared/editor/court-page";
import { paperSchema } from "../../../shared/editor/schema";
import { wordsAsText } from "./block-words";

const margins = { top: 1, right: 1, bottom: 1, left: 1 };
const page: CourtPageStyle = { paper: "letter", font: "Arial", sizePt: 12, lineSpacing: 2, margins, align: "left" };
const RULE = "_".repeat(32);
/**
 * The asterisks are marks for bold and must not turn up in the copied text; the comma after the
 * name and the full stop after the label are added by the layout.
 */
const parties = {
  first: { names: ["**ANN**"], label: "Plaintiff" },
  caseLines: ["CIVIL ACTION NO. 1:26-cv-02817-TWC"],
};

// A case holds its title, the node's type, its record and the lines expected. Beside parentheses,
// three party rows become four lines, because the case number wraps within the second row and
// brings a second parenthesis with it. Tabs at the end of a line are trimmed.
test.each<[string, string, unknown, string[]]>([
  ["without a record", "courtCaption", null, [""]],
  ["that can't be read", "courtWherefore", { items: 5 }, [""]],
  [
    "above a line",
    "courtCaption",
    { court: ["COURT"], ...parties, terminator: "____/" },
    ["COURT", "", `ANN,\t${parties.caseLines[0]}`, "", "Plaintiff.", "____/"],
  ],
  [
    "beside parentheses",
    "courtCaption",
    { court: ["COURT"], ...parties, layout: "parenthesis" },
    ["COURT", "", "ANN,\t)", "\t)\tCIVIL ACTION NO.", "\t)\t1:26-cv-02817-TWC", "Plaintiff.\t)", ""],
  ],
  [
    "signed electronically",
    "courtSignature",
    { kind: "filer", closing: "Yours,", dateLine: "Dated:", esign: true, lines: ["Bo", "*Counsel*"] },
    ["", "Dated:\tYours,", "", "/s/ Bo", "Bo", "Counsel"],
  ],
  [
    "before a notary",
    "courtSignature",
    { kind: "declarant", lines: ["Bo"], jurat: { text: ["Sworn"] } },
    ["", RULE, "Bo", "", "Sworn", "", RULE, "Notary Public"],
  ],
  [
    "with the recipients as they were drafted",
    "courtCertificate",
    { text: "Served:", served: ["Motion"], serviceList: [["Ann", "1 Main St"]], serviceListStyle: "bullets" },
    ["", "CERTIFICATE OF SERVICE", "", "Served:", "1. Motion", "• Ann", "1 Main St"],
  ],
  ["asking for relief", "courtWherefore", { lead: "Grant:", items: ["a", "b"] }, ["Grant:", "(a) a", "(b) b"]],
])("a block %s is copied as it reads (%s)", (_, name, data, lines) =>
  expect(wordsAsText(paperSchema.node(name, { data }), page).split("\n")).toEqual(lines),
);
