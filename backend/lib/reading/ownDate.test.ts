import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ownDate } from "./ownDate";

beforeEach(() => vi.useFakeTimers({ now: Date.parse("2027-01-02") }));
afterEach(() => vi.useRealTimers());

const CONTRACT = "3. On March 3, 2025, Vega and Harborline entered into a written subcontract\ndated March 3, 2025.";

test.each([
  ["a complaint is as old as its signature", "1.pdf", `COMPLAINT\n${CONTRACT}\nDated: October 5, 2026`, "2026-10-05"],
  ["a court's stamp", "2.pdf", `Case 2:26-cv-1 Document 1 Filed 10/06/26 Page 1 of 9\nDated: 10/5/2026`, "2026-10-06"],
  [
    "an amended order names the first one",
    "Order.pdf",
    "AND NOW, this 30th day of December, 2026, upon request, the Order of December 28, 2026 is amended.",
    "2026-12-30",
  ],
  ["a letter", "Letter.docx", "PITT LLP\nDecember 30, 2026\nMs. Vega signed on August 22, 2025.", "2026-12-30"],
  ["an e-mail", "m.eml", "From: O. Trask\nDate: Thu, 30 Oct 2025 16:12:00 -0400\nBy Thanksgiving.", "2025-10-30"],
  ["a contract", "Sub.pdf", "This Subcontract is made March 3, 2025 between Harborline and Vega.", "2025-03-03"],
  ["a lease", "L.pdf", 'THIS LEASE AGREEMENT (the "Lease") is made and entered into as of May\n1, 2024', "2024-05-01"],
  ["a deed", "D.pdf", "THIS DEED, made this 4th day of May, 2015, by and between Ames and Orr", "2015-05-04"],
  [
    "a will",
    "W.pdf",
    "My will of May 1, 2001 is revoked.\nIN WITNESS WHEREOF, I sign this Will this 3rd day of\nMarch, 2019",
    "2019-03-03",
  ],
  ["a request", "RFP.docx", "REQUESTS\nServed December 29, 2026 by electronic mail.", "2026-12-29"],
  ["only the name tells", "Punch list 12.30.26.docx", "Grout", "2026-12-30"],
  ["a caption tells of another paper", "MTC.pdf", "MOTION TO COMPEL\nComplaint Filed: May 2, 2024", undefined],
  ["only the contract's date is there", "Complaint.pdf", CONTRACT, undefined],
  ["a claim about a contract", "C.pdf", "This action concerns a contract that was dated March 3, 2025.", undefined],
  ["a bill's columns", "Invoice 2291.csv", "Invoice,Date,Amount\n2251,2025-06-30,210000.00", undefined],
])("the date of a paper: %s", (_, filename, text, day) => expect(ownDate(filename, [text])).toBe(day));
