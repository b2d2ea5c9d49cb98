/*
 * Checks how a drafted paper is compared with the form of a paper already filed, and how that form
 * is worded for the prompt. A shared form and a builder of short papers supply the input; each
 * case varies the title and the closing lines and expects the parts that depart, in order. A
 * second test extends the right caption column with rows that belong to the filed paper alone and
 * follows them through both the prompt and the check.
 */
import { expect, test } from "vitest";
import { checkAgainstFilingForm, filingFormPromptBlock } from "./filing-form";

const form = {
  captionLeft: [{ text: "JUNE CALLOWAY," }],
  captionRight: [{ text: "Case No. 24-cv-101" }],
  signatureLines: ["Dated: June 3, 2026", "/s/ E. Whitcombe", "Counsel for Plaintiff"],
  certificateText: "I certify that a true copy was served on all counsel of record.",
};
/**
 * The caption rows match the form, so a finding in the table below comes from the title or the
 * closing lines.
 */
const paper = (title: string, ...end: string[]) => [
  "IN THE CIRCUIT COURT OF POLK COUNTY",
  "JUNE CALLOWAY,",
  "Case No. 24-cv-101",
  title,
  "The roof leaked from March on.",
  ...end,
];
const COUNSEL = ["/s/ E. Whitcombe", "Counsel for Plaintiff"];

// No case without a certificate heading expects a certificate finding: its absence is not
// reported, only a differing opening.
test.each([
  ["PLAINTIFF'S MOTION TO COMPEL", COUNSEL, []],
  ["PLAINTIFF'S MOTION TO COMPEL", ["June Calloway"], ["signature"]],
  ["MEMORANDUM IN SUPPORT OF MOTION TO COMPEL", [], ["signature"]],
  // Another lawyer of the firm may sign, and nobody knows yet who stands behind a placeholder.
  ["REPLY", ["________________", "Daniel Okafor", "Bar No. 1017365", "Counsel for Plaintiff"], []],
  ["REPLY", ["________________", "Daniel Okafor", "Bar No. 1017365"], ["signature"]],
  ["REPLY", ["________________", "[ATTORNEY NAME]", "Counsel for Plaintiff"], ["signature"]],
  // Whoever declares, signs; a judge signs orders.
  ["DECLARATION OF JUNE CALLOWAY IN SUPPORT OF MOTION TO COMPEL", ["June Calloway"], []],
  ["AFFIDAVIT OF JUNE CALLOWAY", ["June Calloway", "CERTIFICATE OF SERVICE", "I mailed it."], ["certificate"]],
  ["VERIFICATION", ["June Calloway"], []],
  ["[PROPOSED] ORDER ON MOTION TO COMPEL", ["Circuit Judge"], []],
])("%s signed %j departs from the confirmed form in %j", (title, end, parts) => {
  expect(checkAgainstFilingForm(paper(title, ...end), form).map(({ part }) => part)).toEqual(parts);
});

test("a paper is not held to the title, hearing and jury demand that stood beside the parties of the filed one", () => {
  const rows = [
    "Case No. 24-cv-101",
    "",
    "COMPLAINT FOR BREACH OF",
    "CONTRACT",
    "",
    "Judge: K. Wu",
    "Date: May 4, 2026",
  ];
  const filed = {
    ...form,
    captionRight: [...rows, "DEMAND FOR JURY TRIAL"].map((text) => ({ text })),
    signatureLines: ["By: /s/ E. Whitcombe", "Counsel for Plaintiff"],
  };
  // The title's two rows, the date and the jury demand go, while the blank rows on either side of
  // the title stay, hence two empty strings in a row.
  expect(filingFormPromptBlock({ form: filed, sourceTitle: "Complaint" })).toContain(
    'by index): ["Case No. 24-cv-101", "", "", "Judge: K. Wu"].',
  );
  const [court = "", ...rest] = paper("MOTION TO COMPEL", ...COUNSEL);
  // Index 2 puts the judge's row straight after the case number, the order in which the filed
  // caption has it.
  expect(checkAgainstFilingForm([court, ...rest.toSpliced(2, 0, "Judge: K. Wu")], filed)).toEqual([]);
  expect(checkAgainstFilingForm([court, ...rest], filed).map(({ part }) => part)).toEqual(["caption"]);
});
