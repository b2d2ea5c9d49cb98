/*
 * Runs short passages through the two readers of case names, one looking in front of a citation
 * and one behind it. In the table a mark shows where the citation begins; it is taken out before
 * the call, and its index becomes the offset that the reader gets. Each answer is flattened to its
 * kind and name, so a row fixes how sure the reader is as well as what it read, and undefined
 * means that no name may be offered. The last test gives the offset where the citation ends
 * instead.
 */
import { expect, test } from "vitest";
import { caseNameBefore, caseNameBehind } from "./case-name-before";

/** The citation begins at the "@". */
test.each<[text: string, name: string | undefined]>([
  ["See Meritor Sav. Bank, FSB v. Vinson, @477 U.S. 57", "certain: Meritor Sav. Bank, FSB v. Vinson"],
  ["Poe v. Doe, 343 U.S. 579 (1952). N.Y. Times Co. v. Roe, @376 U.S. 254", "certain: N.Y. Times Co. v. Roe"],
  ["We agree. The Court of Appeals in Smith & Sons, Inc. v. Poe, @1 F.3d 2", "certain: Smith & Sons, Inc. v. Poe"],
  ["Matter of Acme Holdings, @483 U.S. 203", "certain: Matter of Acme Holdings"],
  [
    "Nat’l Ins. Co. of Pittsburgh, Pa. v. Merchs. Lines, Inc., @1 F.3d 2",
    "certain: Nat’l Ins. Co. of Pittsburgh, Pa. v. Merchs. Lines, Inc.",
  ],
  ["He won, as in Poe, Ohio v. Doe, @1 F.3d 2", "certain: Ohio v. Doe"],
  ["§ 61.08, Fla. Stat. Poe v. Doe, @1 So. 2d 3", "certain: Poe v. Doe"],
  ["In Poe v. Doe the Court applied that rule to all, @1 F.3d 2", "near: Poe v. Doe"],
  ["It is settled. Id. See Poe v. Doe, @1 F.3d 2", "certain: Poe v. Doe"],
  ["He won. Acme Inv. Partners, LLC v. Poe, @1 F.3d 2", "certain: Acme Inv. Partners, LLC v. Poe"],
  ["as in *Estate of Zezi,* @483 U.S. 203", "certain: Estate of Zezi"],
  ["*Lujan* v. *Defenders of Wildlife*, @504 U.S. 555", "certain: Lujan v. Defenders of Wildlife"],
  ["- **Acme v. Zezi** (@483 U.S. 203)", "certain: Acme v. Zezi"],
  ["| ACME CO. V. ZEZI | @483 U.S. 203 |", "certain: ACME CO. V. ZEZI"],
  ["see roe v. wade @410 U.S. 113", "certain: roe v. wade"],
  [
    "Friends, Inc. v. Laidlaw Servs. (TOC), Inc., No. 98-822, @528 U.S. 167",
    "certain: Friends, Inc. v. Laidlaw Servs. (TOC), Inc.",
  ],
  ["Doe v. Roe, 1 F.3d 2, 5 (11th Cir. 1997), aff’d, @524 U.S. 1", "certain: Doe v. Roe"],
  ["Doe v. Roe, 1 F.3d 2 (11th Cir. 1997), overruled by @524 U.S. 1", undefined],
  ["under 42 U.S.C. § 1983 and Poe v. Doe, @3 F.3d 4", "certain: Poe v. Doe"],
  ["Doe v. Roe, 1 F.3d 2, and Acme, @483 U.S. 203", "short: Acme"],
  ["Doe v. Roe, 1 F.3d 2 and @483 U.S. 203", undefined],
  [
    "Doe v. Roe (N.D.Cal. 2019) 2019 WL 1234567 and Acme v. Superior Court (2012) @53 Cal.4th 1004",
    "certain: Acme v. Superior Court",
  ],
  ["The Golden Fleece, @483 U.S. 203", "short: Golden Fleece"],
  ["Acme v. Zezi controls here. @483 U.S. 203", "near: Acme v. Zezi"],
  ["The Acme decision, @483 U.S. 203", "short: Acme"],
  ["See Zezi, *supra*, @483 U.S. 203", "short: Zezi"],
  ["Zezi’s Case, @483 U.S. 203", "short: Zezi’s Case"],
  ["Child Labor Tax Case (Bailey v. Drexel Furniture), @259 U.S. 20", "certain: Bailey v. Drexel Furniture"],
  [
    "Lujan, Jr., Secretary of the Interior v. Doe, @504 U.S. 555",
    "certain: Lujan, Jr., Secretary of the Interior v. Doe",
  ],
  ["see *Poe v. Doe, supra; Roe v. Wade*, @410 U.S. 113", "certain: Roe v. Wade"],
  ["Under the Fourteenth Amendment, @483 U.S. 203", undefined],
  ["As the Court held, @483 U.S. 203", undefined],
  ["*Id.*, @483 U.S. 203", undefined],
  ["Authorities:\n@483 U.S. 203", undefined],
  ["TABLE OF AUTHORITIES\nCases\nDoe v. Roe,\n   @483 U.S. 203", "certain: Doe v. Roe"],
  ["Poe v. Doe, 1 F.3d 2 (1997) ......... 4, 7\nAcme Co. v. Zezi, @483 U.S. 203", "certain: Acme Co. v. Zezi"],
  ["TABLE OF AUTHORITIES Cases Doe v. Roe, @483 U.S. 203", "certain: Doe v. Roe"],
  ["of the law. STATEMENT OF THE CASE Doe v. Roe, @483 U.S. 203", "certain: Doe v. Roe"],
  ["LAW OFFICES OF DOE V. ROE, @483 U.S. 203", "certain: LAW OFFICES OF DOE V. ROE"],
  ["A. THE CLAIM IS BARRED BY DOE V. ROE, @483 U.S. 203", "certain: DOE V. ROE"],
  ["| Poe v. Doe | 4 |\n| Acme Co. v. Zezi, @483 U.S. 203", "certain: Acme Co. v. Zezi"],
  ["the holding of Acme Towing and\nRepair Co. v. Zezi, @483 U.S. 203", "certain: Acme Towing and Repair Co. v. Zezi"],
])("%s", (marked, name) => {
  // The text in front of the mark keeps its offsets when the mark goes, so this index is also
  // where the citation begins in the text that is passed on.
  const place = marked.indexOf("@");
  // With a string pattern, replace takes out just the first "@", the one that indexOf found. The
  // third argument stays 0, so in "Poe v. Doe, 343 U.S. 579 (1952). N.Y. Times Co. v. Roe" the
  // reader has to cut off the earlier citation by itself.
  const found = caseNameBefore(marked.replace("@", ""), place);
  // The && lets undefined through, to be compared with the rows that expect no name. The start of
  // the name plays no part in this comparison.
  expect(found && `${found.kind}: ${found.name}`).toBe(name);
});

test("a name may also stand behind its citation, and be no other citation's", () => {
  // 12 is the length of "410 U.S. 113", so reading begins at the space behind it. The year in
  // parentheses is skipped and the second pair gives the name.
  expect(caseNameBehind("410 U.S. 113 (1973) (Roe v. Wade)", 12)).toBe("Roe v. Wade");
  // "Roe v. Wade" is read as a candidate here, but ", 410" follows it, and a number there makes it
  // the name of the next citation.
  expect(caseNameBehind("504 U.S. 555, Roe v. Wade, 410 U.S. 113", 12)).toBeUndefined();
});
