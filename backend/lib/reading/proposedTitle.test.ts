/*
 * Runs proposedTitle over a table of file names and first pages, with the title expected for each.
 * The sample papers hold lines that compete for the title: issuers, headings, subjects, dates and
 * names. Several rows reuse one paper under another name or with one word replaced, so that a
 * single choice decides the outcome.
 */
import { expect, test } from "vitest";
import { proposedTitle, SEEN_BY_TOLVO } from "./proposedTitle";

/**
 * Only the first line matches ISSUER. Without the heading, the department in the second line would
 * become the title.
 */
const NOTICE = `STATE OF CALIFORNIA
DEPARTMENT OF INDUSTRIAL RELATIONS
DIVISION OF OCCUPATIONAL SAFETY AND HEALTH

NOTICE OF INSPECTION

Employer: Bay Cartage, Inc.
An inspection was opened after a complaint received on August 11, 2026 concerning powered trucks.`;
/**
 * There is no greeting or subject here, so only headingIn keeps the court's name from being the
 * title.
 */
const COMPLAINT = `SUPERIOR COURT OF CALIFORNIA, COUNTY OF ALAMEDA

LUCIA RUIZ, Plaintiff,
v.
BAY CARTAGE, INC., Defendant.

COMPLAINT FOR DAMAGES

Plaintiff alleges that she was employed by the defendant in its Oakland warehouse for seven years.`;
const LETTER = `Bay Cartage, Inc.
2200 Harbor Street, Oakland, CA 94607

October 2, 2026

Re: End of your employment

Dear Ms. Ruiz:

We write to inform you that your employment ends on October 16, 2026, and thank you for your work.`;
/**
 * BIRTH cuts the subject before ", DOB", and "Mrs. Whitlock" in the body confirms the surname,
 * even for a first name that FIRST_NAMES lacks.
 */
const DOCTORS_LETTER = `Fairview Clinic

September 4, 2025

Re: Margaret Whitlock, DOB 3/14/1951

To whom it may concern:

Mrs. Whitlock has been my patient since 2019.`;

/**
 * SUBJECT strips one label only, so "RE:" stays in the title. As the page begins with "From: ",
 * the agreement's heading is passed over.
 */
const MAIL = `From: Dana Whitlock <dwhitlock@brightwater.example>
To: Kevin Ruiz <kruiz@brightwater.example>
Subject: RE: Temperature log
Date: Sat, 06 Jan 2024 14:00:00 +0000

SERVICE AGREEMENT

Do not tell the customer yet.`;

/** As a scanner's picture is read. */
const PASSPORT = `oaceLORT UNITED STATES OF AMERICA

IP USA 575034801

Surname / Nom/ Apellidos

RUIZ

Given Names / Prenoms / Nombres

LUCIA MARIA

P<USARUIZ<<LUCIA<MARIAK<<<<<<c<cccccdddddcccce
5750348012USA8103144F2512315<<<<<<<<<<<<<<@4`;

// In the passport row, MARIAK is dropped because that word isn't printed above the machine line.
// Where COMPLAINT gives undefined, the file name alone decided it, before the text was looked at.
test.each([
  ["scan0042.pdf", PASSPORT, "Passport of LUCIA RUIZ"],
  ["IMG_2041.jpg", "UNITED STATES OF AMERICA\nPASSPORT\nRUIZ", "PASSPORT"],
  ["IMG_2042.jpg", "California USA\nDRIVER LICENSE\nDL I1234562", "DRIVER LICENSE"],
  ["scan0001.pdf", NOTICE, "NOTICE OF INSPECTION"],
  [
    "IMG_2043.jpg",
    `${SEEN_BY_TOLVO}The image shows a wet bathroom ceiling. Paint peels off.`,
    "A wet bathroom ceiling",
  ],
  ["IMG_2231.pdf", COMPLAINT, "COMPLAINT FOR DAMAGES"],
  ["scan.pdf", LETTER, "End of your employment"],
  ["scan 2.pdf", "Forklift 7 has no brakes\nSeen on Monday", "Forklift 7 has no brakes"],
  ["scan 3.pdf", "September 4, 2025\n\nFairview Clinic\n\nTo whom it may concern:\n\nShe is well.", "Fairview Clinic"],
  [
    "scan 4.pdf",
    "September 4, 2025\n\nTo whom it may concern:\n\nMrs. Ruiz has been my patient",
    "Letter of September 4, 2025",
  ],
  ["scan 6.pdf", "Visit Date: 9/4/2025\n\nFairview Clinic\n\nThe patient was seen today.", "Fairview Clinic"],
  ["scan 7.pdf", DOCTORS_LETTER, "Letter re Margaret Whitlock"],
  ["scan 8.pdf", DOCTORS_LETTER.replace("Margaret", "Nkechi"), "Letter re Nkechi Whitlock"],
  ["scan 9.pdf", "From: Ana Ruiz\nSubject: WHITLOCK, MARGARET\n\nShe called today.", "Re: MARGARET WHITLOCK"],
  ["scan 10.pdf", LETTER.replace("End of your employment", "Consulting Agreement"), "Consulting Agreement"],
  ["scan 5.pdf", "To whom it may concern:\n\nMrs. Ruiz has been my patient", undefined],
  ["Notice to quit.pdf", NOTICE, undefined],
  ["BWL000023.eml", MAIL, "RE: Temperature log"],
  ["HMS-OPP-00012 - HMS-OPP-00031.pdf", COMPLAINT, "COMPLAINT FOR DAMAGES"],
  ["BWL000031.xlsx", "Sheet1\nMonth,Pallets lost", "Month,Pallets lost"],
  ["NDA20270103.pdf", COMPLAINT, undefined],
  ["TAX2026.pdf", COMPLAINT, undefined],
  ["BWL100010.pdf", COMPLAINT, "COMPLAINT FOR DAMAGES"],
  ["INVOICE 10234.pdf", COMPLAINT, undefined],
  ["INV-00012.pdf", COMPLAINT, undefined],
])("a file named %s is called what its paper is, not who wrote it", (filename, text, title) => {
  expect(proposedTitle(filename, text)).toBe(title);
});
