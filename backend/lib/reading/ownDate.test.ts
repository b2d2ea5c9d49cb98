/*
 * Checks which day `ownDate` takes for a paper's own, or that it takes none. Each case hands over
 * a file name and a single page of text, and the clock is held still because the function compares
 * what it finds with today. Where a paper bears several dates, the case settles which of them
 * wins.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ownDate } from "./ownDate";

// `ownDate` accepts days up to tomorrow, here January 3, 2027. So December 30, 2026 can be a
// letter's date, while January 15, 2027 is passed over as a day ahead.
beforeEach(() => vi.useFakeTimers({ now: Date.parse("2027-01-02") }));
// The held clock must not outlast the test that needed it.
afterEach(() => vi.useRealTimers());

/**
 * The line break matters: it puts "dated March 3, 2025" at the start of a line, where a paper's
 * own date would stand. Only its small letter shows that it goes on with a sentence.
 */
const CONTRACT = "3. On March 3, 2025, Vega and Harborline entered into a written subcontract\ndated March 3, 2025.";

// The columns are the case's name, the file name, the text and the expected day, where `undefined`
// means that no date is the paper's own. A court's stamp wins over a signature, so 10/06/26 beats
// 10/5/2026. Otherwise the earlier place in the text counts, as with the lease made on May 1 and
// dated May 9. The file name is asked last, as for the order whose only date in the text stands
// below "Trial".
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
  [
    "an order's schedule",
    "Docket Control Order.pdf",
    "DOCKET CONTROL ORDER\n1.\nMarch 5, 2026\nJOINDER. All parties must be served by this date.\nSIGNED on August 31, 2025.",
    "2025-08-31",
  ],
  ["an order for one day", "O 2025-08-31.pdf", "ORDER\nTrial\nMarch 5, 2026\n9:00 a.m.", "2025-08-31"],
  ["a day ahead is no paper's own", "N.pdf", "NOTICE OF TRIAL\nJanuary 15, 2027", undefined],
  [
    "a motion is heard later",
    "MTC.pdf",
    "MOTION\nDate: March 5, 2026\nTime: 9:00 a.m.\nServed on May 4, 2025, the requests are unanswered.\nDated: June 4, 2025",
    "2025-06-04",
  ],
  [
    "a lease's terms",
    "L.pdf",
    "LEASE\nCommencement Date: June 1, 2024\nThis Lease is made as of May 1, 2024 by Ames\nDated: May 9, 2024",
    "2024-05-01",
  ],
  [
    "a letter about an older paper",
    "L.pdf",
    "PITT LLP\nDecember 30, 2026 via e-mail\nRe: Subcontract\nDated March 3, 2025\nDear Ms. Vega:\nNext:\nMay 3, 2026",
    "2026-12-30",
  ],
  [
    "a letter behind a complaint",
    "C.pdf",
    "COMPLAINT\nDated: October 5, 2026\nEXHIBIT A\nMay 4, 2025\nDear Ms. Vega:",
    "2026-10-05",
  ],
  [
    "a printed e-mail above the one it answers",
    "M.pdf",
    "Grout\nO. Trask <o@trask.example> Thu, Oct 30, 2025 at 4:12 PM\nTo: A. Vega\nYes.\nFrom: A. Vega\nSent: Monday, October 27, 2025",
    "2025-10-30",
  ],
  [
    "a notary's commission",
    "A.pdf",
    "AFFIDAVIT\nSWORN TO before me on this the 3rd day of March, 2024.\nMy commission expires:\nJune 1, 2025",
    "2024-03-03",
  ],
  ["minutes", "M.docx", "MINUTES OF THE BOARD\nMarch 3, 2026\nThe meeting was called to order.", "2026-03-03"],
  ["an invoice is due later", "I.pdf", "INVOICE\nDue Date: 10/31/2026\nInvoice Date: 10/01/2026", "2026-10-01"],
  ["a table of days", "S.pdf", "STATEMENT\nDate\n09/03/2026\n09/05/2026\nDeposit", undefined],
  ["a bill's columns", "Invoice 2291.csv", "Invoice,Date,Amount\n2251,2025-06-30,210000.00", undefined],
])("the date of a paper: %s", (_, filename, text, day) => expect(ownDate(filename, [text])).toBe(day));
