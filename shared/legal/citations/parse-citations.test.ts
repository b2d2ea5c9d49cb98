/*
 * Holds parseCitations to exact results, with short legal texts as input and compact strings as
 * the expected output. A small helper boils a parsed record down to one string, and a second one
 * runs the parser without options and boils down what it returns, in the order returned. Tables of
 * rows feed these helpers, while single tests look at what the strings leave out, such as offsets,
 * raw wording and the number of occurrences. Some cases pass a court or the option for tax
 * sections, because the same words then give other citations. The last two tests compare the
 * parser with the table of rule forms and run it over very long texts.
 */
import { expect, test } from "vitest";
import { RULE_FORMS } from "../tables/rule-forms";
import type { ParsedCitation } from "./citation";
import { parseCitations } from "./parse-citations";

/** "fl:civ-1.510 (b)(6)", "550 U.S. 544", "2013 WL 12345 database". */
function brief({ kind, key, raw, pinpoints = [], databaseCite, incomplete }: ParsedCitation): string {
  // A flag that is undefined or false drops out at the filter, so an ordinary citation gets no
  // trailing word and the blanks in the joined string stay single. With both flags set the order
  // is fixed, "database" before "incomplete", and the expected strings depend on it.
  const flags = [databaseCite && "database", incomplete && "incomplete"].filter(Boolean);
  // A case is shown as written, and a statute, regulation or rule by its key. Pinpoints are shown
  // for court rules alone: "Fed. R. Civ. P. 56(a)" and a later "56 (c)" become "us:frcp-56 (a)
  // (c)", while "28 U.S.C. § 1332(a)(1)" is just "28:1332". A change in a statute's subdivisions
  // therefore does not show in these strings, and the table of subdivisions further down reads the
  // pinpoints directly.
  return [kind === "case" ? raw : key, ...(kind === "court_rule" ? pinpoints : []), ...flags].join(" ");
}

/**
 * Keeps the parser's order, which is not that of the text: statutes and regulations may come
 * before cases that are cited ahead of them, and a case with a blank page comes after those with a
 * full one. As the tables compare whole arrays, a change in the order of the parser's passes fails
 * rows even when the same citations are found.
 */
const found = (text: string) => parseCitations(text).map(brief);

// Each list is exact, so what a text contains beyond its list is asserted to give nothing: "1899
// WL 5" in the row on database numbers, or the whole row of prose and addresses, which expects an
// empty list. Repeats merge into one entry. In "368 U.S.C. § 1159(c)" the 36 is a note's number
// and title 8 remains, giving "8:1159"; "1229 C.F.R." likewise leaves title 29, but "99 U.S.C. §
// 12" keeps its 99. A range gives its first section alone, as "§§ 501.201-501.213" gives
// "fl:501.201". The first column serves only as the test's title.
test.each<[name: string, text: string, citations: string[]]>([
  [
    "a string cite with short forms around it",
    "See Bell Atl. Corp. v. Twombly, 550 U.S. 544, 570 (2007); accord Ashcroft v. Iqbal, 556 U.S. 662 (2009). Id. at 678. Twombly, 550 U.S. at 556; Iqbal, supra, at 679.",
    ["550 U.S. 544", "556 U.S. 662"],
  ],
  [
    "parallel citations, and a database number that only repeats them",
    "Zezi v. Rudazer, 100 Fla. 200, 123 So. 456 (1931); Smith v. Jones, 123 So. 3d 456, 460, 2013 WL 12345 (Fla. 2013)",
    ["100 Fla. 200", "123 So. 456", "123 So. 3d 456"],
  ],
  [
    "database numbers that stand alone",
    "Doe v. Roe, 2019 WL 1234567, at *3 (S.D. Fla. 2019); 2020 U.S. Dist. LEXIS 12345; 2019 Westlaw 1234567; 1899 WL 5",
    ["2019 WL 1234567 database", "2020 U.S. Dist. LEXIS 12345 database"],
  ],
  [
    "cases without their first page",
    "Doe v. Roe, 123 So. 3d ___ (Fla. 2020); 588 U. S. ___, ___ (2019) (slip op., at 3); 123 So. 3d 456 (Fla. 2020)",
    ["123 So. 3d 456", "123 So. 3d ___ incomplete", "588 U. S. ___ incomplete"],
  ],
  [
    "blanks for volumes, and cases that only their docket names",
    "Doe v. Roe, --- F.4th ---- (9th Cir. 2023); Poe v. Roe, No. 1:19-cv-01234, slip op. at 4 (S.D. Fla. Jan. 15, 2020); Moe v. Roe, No. 2:20-cv-1, 2020 W.L. 123456 (D. Mass. 2020); Case No. 1:24-cv-1 (S.D. Fla. 2024)",
    [
      "2020 W.L. 123456 database",
      "--- F.4th ---- incomplete",
      "No. 1:19-cv-01234, slip op. at 4 (S.D. Fla. Jan. 15, 2020) incomplete",
    ],
  ],
  [
    "reporters without their blanks or in capitals, but no section of a treatise",
    "Doe v. Roe, 340U.S.349 (1951); DOE V. ROE, 550 F. SUPP. 2D 123 (D. MASS. 2008); 25 I&N Dec. 34 (BIA 2009); 350 NLRB No. 12 (2007); 1 Nimmer §2A.08[B] (2016)",
    ["340 U.S. 349", "550 F. Supp. 2d 123", "25 I&N Dec. 34", "350 NLRB No. 12"],
  ],
  [
    "a page that no volume has, but no zip code and no docket",
    "Roe v. Nobody, 888 F.3d 99999 (9th Cir. 2018); 12 F. Supp. 3d 12345, 12350 (2014); 1401 N.W. 20005 (office); 88 Fed. Reg. 12345 (2023); No. 13 Civ. 12345 (JPO); 500 U.S. 12345 units",
    ["888 F.3d 99999", "12 F. Supp. 3d 12345"],
  ],
  [
    "a line's end behind a hyphen, and a publisher behind the reporter",
    "2013- Ohio-1234; 2013 IL App (1st) 133234- U; 45 Fair Empl. Prac. Cas. (BNA) 123 (1990); 123 Cal. Rptr. 2d (West) 456",
    ["2013-Ohio-1234", "2013 IL App (1st) 133234-U", "45 Fair Empl. Prac. Cas. (BNA) 123", "123 Cal. Rptr. 2d 456"],
  ],
  [
    "ages, scores and the line numbers of a transcript are no pages",
    "They questioned 500 U.S. 12-year-olds. It ended 21 Ohio St. 14-0. 12 U.S.\n13 Marshals came. 12 U.S. 13 (1815); 550 U.S. 544-5",
    ["12 U.S. 13", "550 U.S. 544"],
  ],
  [
    "the number of a note in front of a title",
    "368 U.S.C. § 1159(c); 1229 C.F.R. § 1630.9; 99 U.S.C. § 12",
    ["29:1630.9", "8:1159", "99:12"],
  ],
  [
    "official reporters in every spacing, and an early volume",
    "People v. Doe, 10 Cal.4th 55; 11 Cal. 4th 66; 9 Cal.5th 77; 12 Cal.App.5th 345; 579 Pa. 12; 27 N. Y. 2d 124; Marbury v. Madison, 5 U.S. (1 Cranch) 137 (1803)",
    [
      "10 Cal.4th 55",
      "11 Cal. 4th 66",
      "9 Cal.5th 77",
      "12 Cal.App.5th 345",
      "579 Pa. 12",
      "27 N. Y. 2d 124",
      "5 U.S. (1 Cranch) 137",
    ],
  ],
  [
    "a reporter that only its surroundings make a case",
    "Smith v. Jones, 5 Johns. Ch. 123; 6 Johns. Ch. 7 (1822). He bought 5 Johns. Ch. 9 shares.",
    ["5 Johns. Ch. 123", "6 Johns. Ch. 7"],
  ],
  [
    "line breaks, soft hyphens, non-breaking blanks and hyphens, footnote marks",
    "42\u00a0U.S.C.\r\n§\u00a01983,¹ 29 C.F.\u00adR. § 825.220[2] and N.C. Gen. Stat. § 1-\n15(a); 550\nU.S.\n544.³ Fla. Sta\u00ad\nt. § 768.72; Colo. Rev. Stat. § 13‑17‑102",
    ["29:825.220", "42:1983", "nc:1-15", "fl:768.72", "co:13-17-102", "550 U.S. 544"],
  ],
  [
    "curly and straight apostrophes",
    "Cal. Gov’t Code § 12940; Cal. Gov't Code § 12940(a); Ill. R. Prof’l Conduct (2010) R. 1.5; 45 F. App’x 12",
    ["ca:gov-12940", "il:rpc-1.5", "45 F. App'x 12"],
  ],
  [
    "the U.S. Code as courts print it",
    "28 U. S. C. § 1331; 15 USC 78j(b); 42 U.S.C. § 2000e–5(f); 42 U.S.C. §§ 1981-1983; 42 U.S.C.A. § 1985; 42 U.S.C. Section 1988; Title 18, United States Code, Section 1343; section 61 of the Internal Revenue Code; 28 U.S.C., 1982 ed.",
    ["28:1331", "15:78j", "42:2000e-5", "42:1981", "42:1985", "42:1988", "18:1343", "26:61"],
  ],
  [
    "lists and ranges of sections, of which no wrong one is made",
    "42 U.S.C. §§ 1983, 1985(3), and 1988; 15 U.S.C. §§ 78a-78pp; 28 U.S.C. §§ 1331, 550 U.S. 544 and §§ 2201 and 12 others; 29 C.F.R. §§ 1601.1–1601.5; Fla. Stat. §§ 501.201-501.213; Fed. R. Civ. P. 8(a), 9(b), and 12(b)(6)",
    [
      "29:1601.1",
      "42:1983",
      "42:1985",
      "42:1988",
      "15:78a",
      "28:1331",
      "fl:501.201",
      "us:frcp-8 (a)",
      "us:frcp-9 (b)",
      "us:frcp-12 (b)(6)",
      "550 U.S. 544",
    ],
  ],
  [
    "lists of few words, with what each section is about, and the code behind them",
    "28 U.S.C. §§ 1331 (federal question), 1332(a)(1), (c), and 1367 (supplemental); 42 U.S.C. § 1983 and § 1985; 9 U.S.C. § 2, 3, 14; 5 U.S.C. § 552 and § 5 of the lease; under 42 U.S.C. § 1983, 2014 and 2015 were busy; Rules 12(b)(1), (6) and 56 of the Federal Rules of Civil Procedure; sections 1441 and 1446 of title 28, United States Code; Fed. R. Evid. 403 and 702, and 3 cases",
    [
      "28:1331",
      "28:1332",
      "28:1367",
      "42:1983",
      "42:1985",
      "9:2",
      "5:552",
      "28:1441",
      "28:1446",
      "us:fre-403",
      "us:fre-702",
      "us:frcp-12 (b)(1) (b)(6)",
      "us:frcp-56",
    ],
  ],
  [
    "the year of an edition before the section, and codes by their full names",
    "Fla. Stat. (2023) § 768.72; Ala. Code 1975, § 6-2-38; 12 O.S. 2011 § 95; K.S.A. 2020 Supp. 60-513; Title 28 of the United States Code, Section 1331; Tennessee Code Annotated § 28-3-104; D.C. Official Code § 12-301",
    ["28:1331", "fl:768.72", "al:6-2-38", "ok:12-95", "ks:60-513", "tn:28-3-104", "dc:12-301"],
  ],
  [
    "regulations and rulings",
    "Treas. Reg. § 1.1001-1; Treas. Reg. § 1.401(k)-1(a); Prop. Treas. Reg. § 1.5-1; 17 C.F.R. § 240.10b–5; 41 CFR 60-1.4; 29 C.F.R. pt. 825; Rev. Rul. 2004-43; Rev. Proc. 87-41; I.R.C. § 61(a)",
    ["26:1.1001-1", "26:1.401(k)-1", "17:240.10b-5", "41:60-1.4", "26:61", "rr-04-43", "rp-87-41"],
  ],
  [
    "Florida, Delaware, New York and Illinois",
    "section 57.105(1), Florida Statutes; § 768.72, Fla. Stat.; 8 Del. C. § 141(a); Del. Code Ann. tit. 10, § 8106; N.Y. Gen. Oblig. Law § 5-701(a)(1); N.Y. C.P.L.R. 3211; 735 ILCS 5/2-619; 720 Ill. Comp. Stat. 5/12-3",
    [
      "fl:57.105",
      "fl:768.72",
      "de:8-141",
      "de:10-8106",
      "ny:GOB-5-701",
      "ny:CVP-3211",
      "il:735-5/2-619",
      "il:720-5/12-3",
    ],
  ],
  [
    "codes named after their subject",
    "Cal. Civ. Proc. Code § 425.16; Cal. Code Civ. Proc. § 425.17; Cal. Health & Saf. Code § 11350; Tex. Civ. Prac. & Rem. Code Ann. § 16.003; Tex. Code Crim. Proc. art. 38.23; Cal. Zezi Code § 12",
    ["ca:ccp-425.16", "ca:ccp-425.17", "ca:hsc-11350", "tx:cp-16.003", "tx:cr-38.23"],
  ],
  [
    "codes in capitals",
    "TEX. CIV. PRAC. & REM. CODE ANN. § 16.003; CAL. CODE CIV. PROC. § 425.16; N.Y. PENAL LAW § 120.05; FLA. STAT. ANN. § 57.105; DEL. CODE ANN. tit. 8, § 102; UNDER THE PENAL CODE § 5",
    ["fl:57.105", "de:8-102", "ny:PEN-120.05", "ca:ccp-425.16", "tx:cp-16.003"],
  ],
  [
    "other states",
    "N.C.G.S. § 75-1.1; C.R.S. § 38-12-510; C.G.S.A. § 42-110b; S.C. Code Ann. § 15-3-530; ORS 659A.030; N.J.S.A. 2A:14-2; s. 100.18(1), Stats.; Ark. Stats. § 80-1519; N.H. Rev. Stat. § 507:7-e",
    ["nc:75-1.1", "co:38-12-510", "ct:42-110b", "sc:15-3-530", "or:659A.030", "nj:2A:14-2", "wi:100.18", "nh:507:7-e"],
  ],
  [
    "all states by one rule",
    "D.C. Code § 12-301; Ohio Rev. Code Ann. § 2305.10; Ariz. Rev. Stat. §13–3883(A); MCL 600.5805; § 516.120, RSMo; Mass. Gen. Laws ch. 93A, § 2; 42 Pa. Cons. Stat. § 5524; Colo. Rev. Stat. § 13-17; Del. C. § 141; W. Va. Code § 46A-6; Md. Code Ann., Cts. & Jud. Proc. § 5-101; La. Civ. Code art. 2315",
    [
      "dc:12-301",
      "oh:2305.10",
      "az:13-3883",
      "mi:600.5805",
      "mo:516.120",
      "ma:93A-2",
      "pa:42-5524",
      "md:cts-jud-proc-5-101",
      "la:cc-2315",
    ],
  ],
  [
    "papers that leave out their own state",
    "See Penal Law § 120.05 and CPLR 3211(a)(7); (Code Civ. Proc., § 425.16.) See Pen. Code, § 187; Mich. Penal Code, § 750",
    ["ny:PEN-120.05", "ny:CVP-3211", "ca:ccp-425.16", "ca:pen-187"],
  ],
  [
    "citations that are the same in every print",
    "People v. Doe, 2015 IL App (1st) 133234, ¶ 12; State v. Roe, 2013-Ohio-1234; 2014 CO 45, ¶ 7; 2020 NY Slip Op 01234; T.C. Memo. 2011-84; 45 Fla. L. Weekly D123; in 2019 CO 2 rose",
    [
      "2015 IL App (1st) 133234",
      "2013-Ohio-1234",
      "2014 CO 45",
      "2020 NY Slip Op 01234",
      "T.C. Memo. 2011-84",
      "45 Fla. L. Weekly D123",
    ],
  ],
  [
    "reporters without full stops, and years in brackets",
    "(Smith v Jones, 30 NY3d 100, 105 [2017]); Doe v Roe, 316 Mich 614; 25 NW2d 638 (1947); 24 I. & N. Dec. 296",
    ["30 NY3d 100", "316 Mich 614", "25 NW2d 638", "24 I. & N. Dec. 296"],
  ],
  [
    "New York's tables, which have several cases on a page",
    "Doe v Roe, 66 Misc 3d 1213(A) (Sup Ct, NY County 2020); 66 Misc. 3d 1213(B); (Poe v Roe, 66 Misc 3d 1213[A], 2020 NY Slip Op 50137[U] [2020]); 66 Misc 3d 1213 (a)",
    ["2020 NY Slip Op 50137(U)", "66 Misc 3d 1213(A)", "66 Misc. 3d 1213(B)", "66 Misc 3d 1213"],
  ],
  [
    "court rules, whichever way round",
    "Fed. R. Civ. P. 56(a), Fed.R.Civ.P. 56 (c) and F. R. C. P. 12; Rule 1.510(c), Fla. R. Civ. P.; Rule 1.140(b)(6), Florida Rules of Civil Procedure; Rule 702 of the Federal Rules of Evidence; Federal Rules of Criminal Procedure 11(c) and 32(h); Wis. SCR 20:1.7; Va. Sup. Ct. R. 5:17; Iowa Ct. R. ch. 48, Canon 1",
    [
      "us:frcp-56 (a) (c)",
      "us:frcp-12",
      "us:frcrp-11 (c)",
      "us:frcrp-32 (h)",
      "wi:scr-20:1.7",
      "va:r-5-17",
      "ia:48-canon-1",
      "fl:civ-1.510 (c)",
      "fl:civ-1.140 (b)(6)",
      "us:fre-702",
    ],
  ],
  [
    "the rules of Maine, but not of New Mexico",
    "M. R. Civ. P. 12(b); N.M. R. Civ. P. 1-012; N. M. R. Evid. 11-702",
    ["me:mrcivp-12 (b)"],
  ],
  [
    "laws behind the letter or number of a heading",
    "A. N.J.S.A. 2A:14-2 bars the claim. II. See Plan B. F.R.C.P. 12(b)(6); C. M. R. Civ. P. 56",
    ["nj:2A:14-2", "us:frcp-12 (b)(6)", "me:mrcivp-56"],
  ],
  [
    "rules in the capitals of a heading",
    "MOTION UNDER FED. R. CIV. P. 12(b)(6) AND RULE 56 OF THE FEDERAL RULES OF CIVIL PROCEDURE",
    ["us:frcp-12 (b)(6)", "us:frcp-56"],
  ],
  [
    "years and odd groups behind a rule",
    "Fed. R. Civ. P. 56(c)(2019); Rule 26(b)(1.5)(A), Fed. R. Civ. P.; Fed. R. Civ. P. 12abcd; Fed. R. Civ. P. 15  (a)",
    ["us:frcp-56 (c)", "us:frcp-15", "us:frcp-26 (b)(A)"],
  ],
  [
    "prose, addresses, money, dates and exhibit numbers",
    "On 14 January 2020 in Smith v. Jones, 14 January 2020, the Court at 7500 S.W. 87 Avenue, Miami, and at 401 N.W. 2 Avenue, 4500 U.S. 1, heard Ex. 12, 3 Tr. 45, Exhibit 12 of 30 pages. In 2019 Congress 12 times paid $1,500 U.S. 20 for Section 5 and § 12. 720 Ill. Comp. Stat. 5 and 124 Stat. 119 (2010) and 98 Yale L.J. 1234 (1988) and 40 Anesthesiology 51 (1985) and 17 Op. Att'y Gen. 211 (1881). THE COURT RULE 5 PEOPLE.\n6 v.\n7 ALEXANDRE ZEZI.\n8",
    [],
  ],
])("%s", (_name, text, citations) => expect(found(text)).toEqual(citations));

// The pinpoints of all citations in a text are laid end to end, in the order of the citations and
// not of the text. A range gives its two ends and nothing between: "(1)-(3)" is "(1)" and "(3)".
// Its second end replaces the last level of the first, so "(a)(1)(A)(i)–(iv)" ends in
// "(a)(1)(A)(iv)". Groups inside a section's number are no subdivisions: "1.401(a)(9)-5(b)(2)"
// yields "(b)(2)" alone. Years, publishers and numbered points of prose, as in "§ 1983 (1) damages
// and (2) fees", must yield nothing, and a subdivision cited twice counts once.
test.each<[text: string, subdivisions: string[]]>([
  ["28 U.S.C. § 1332(a)(1) and 28 U.S.C. § 1332(c) (2018); 28 U.S.C. § 1332(a)(1)", ["(a)(1)", "(c)"]],
  ["18 U.S.C. §§ 1961(1)-(3), 1962(West 2000)", ["(1)", "(3)"]],
  ["28 U.S.C. § 1332(a)(1)–(2), (c)(1) and (d), (2) venue", ["(a)(1)", "(a)(2)", "(c)(1)", "(d)"]],
  ["Fed. R. Civ. P. 26(a)(1)(A)(i)–(iv), (b)(1), 3 times", ["(a)(1)(A)(i)", "(a)(1)(A)(iv)", "(b)(1)"]],
  ["section 57.105(7), Florida Statutes", ["(7)"]],
  ["Code Civ. Proc., § 430.10, subds. (e), (f); Labor Law § 240 (1).", ["(1)", "(e)", "(f)"]],
  ["under 42 U.S.C. § 1983 (1) damages and (2) fees", []],
  ["Treas. Reg. § 1.401(a)(9)-5(b)(2) and 26 C.F.R. § 1.401(a)(9)-1", ["(b)(2)"]],
])("the subdivisions in %s", (text, subdivisions) =>
  expect(parseCitations(text).flatMap(({ pinpoints = [] }) => pinpoints)).toEqual(subdivisions),
);

// A code's name may reach back over a list, but only over sections that can be its own. In "§§ 2,
// 95.11(3)(a) & 95.031–.04, Fla. Stat." the 2 is passed over and the range gives 95.031.
test("sections before the name of their code", () => {
  // Two stretches set one code against another. "Cal. Civ. Code § 12.5, Fla. Stat. § 95.12" must
  // leave 12.5 with California, since the Florida name there has a section of its own behind it.
  // In "42 U.S.C. §§ 1983, 1985, and 57.105, Fla. Stat." the name stands at the end, so 57.105
  // goes to Florida although the list began under title 42.
  const text =
    "Sections 768.72(1) and 768.73, Florida Statutes; §§ 2, 95.11(3)(a) & 95.031–.04, Fla. Stat. (2023); Cal. Civ. Code § 12.5, Fla. Stat. § 95.12; 42 U.S.C. §§ 1983, 1985, and 57.105, Fla. Stat.";
  const keys = [
    "fl:768.72",
    "fl:768.73",
    "fl:95.11",
    "fl:95.031",
    "ca:civ-12.5",
    "fl:95.12",
    "42:1983",
    "42:1985",
    "fl:57.105",
  ];
  // Both sides are sorted because the order is no part of this test. What still counts is that
  // nothing is missing, added or doubled. Sorting changes the arrays in place, which does no harm
  // here as neither is read again.
  expect(found(text).sort()).toEqual(keys.sort());
  // The wording of a list's member is put together, not cut out: the text has "95.031–.04, Fla.
  // Stat. (2023)", and the record shows the section with its sign and its code but without the
  // range's end or the year.
  expect(parseCitations(text).map(({ raw }) => raw)).toContain("§ 95.031, Fla. Stat.");
});

// An "id." takes the code of the citation before it and brings its own section, so "28 U.S.C. §
// 1331. See id. § 1332(a)(1)" adds "28:1332". The code must be certain: after "the lease § 12" an
// "Id. § 13" gives nothing, and after "ERISA § 502(a), 29 U.S.C. § 1132(a)" an "id. § 503" does
// not become a section of title 29. The last row also fixes the order, in which sections found
// through "id." follow those that are cited outright, even the California ones that come later in
// the text.
test.each<[text: string, keys: string[]]>([
  ["28 U.S.C. § 1331. See id. § 1332(a)(1); id. §§ 1367.", ["28:1331", "28:1332", "28:1367"]],
  ["Fla. Stat. § 768.72(1); id. § 768.73", ["fl:768.72", "fl:768.73"]],
  ["section 768.72 of the Florida Statutes. Id. § 768.73.", ["fl:768.72", "fl:768.73"]],
  ["9 U.S.C. §§ 3, 4; id. § 5", ["9:3", "9:4", "9:5"]],
  ["28 U.S.C. § 1331; the lease § 12. Id. § 13", ["28:1331"]],
  ["ERISA § 502(a), 29 U.S.C. § 1132(a); id. § 503", ["29:1132"]],
  [
    "28 U.S.C. § 1331; id. §§ 1332(a), 1367; Cal. Civ. Code §§ 5, 6",
    ["28:1331", "ca:civ-5", "ca:civ-6", "28:1332", "28:1367"],
  ],
])("sections cited by “id.”: %s", (text, keys) => expect(found(text)).toEqual(keys));

test("a citation is one record with every place where it stands in the text as it was passed", () => {
  // The two blanks and the line break are there on purpose: they make the wording differ from its
  // tidied form, so that offsets counted in a tidied copy would cut out the wrong stretch.
  const text = "See 42  U.S.C. §\n1983; again 42 USC 1983.";
  const [citation, ...others] = parseCitations(text);
  // The second spelling, without full stops or a section sign, must join the first record. A
  // second record here would mean that the two were given different keys.
  expect(others).toEqual([]);
  // The raw wording comes from the first place, with each run of blanks or line breaks made into
  // one blank.
  expect(citation?.raw).toBe("42 U.S.C. § 1983");
  // The offsets belong to the text that the caller holds, with the end exclusive as slice expects.
  // Anyone who marks citations in a document relies on this, so cleaning the text before the
  // search requires a way back to the original positions.
  expect(citation?.occurrences.map(({ start, end }) => text.slice(start, end))).toEqual([
    "42  U.S.C. §\n1983",
    "42 USC 1983",
  ]);
});

test("a bare section is tax law only for those who say so", () => {
  // Named codes and bare sections are mixed so that one text serves both readings. "I.R.C. §
  // 61(a)" and "Section 61" are meant to meet in one record, while "§ 768.72" has the look of a
  // Florida section and must not turn into tax law.
  const text = "I.R.C. § 61(a); Section 61; § 1031; § 5; § 768.72; Fla. Stat. § 768.28; section 162";
  const tax = parseCitations(text, { assumeIrcForBareSections: true });
  // The count behind each key is the number of occurrences: 61 has two, one named and one bare.
  // Since the list is exact, "§ 5", "§ 768.72" and the closing "section 162" must give nothing
  // even with the option on. The bare 1031 comes after the named Florida section, though the text
  // has it earlier.
  expect(tax.map((citation) => `${citation.key} ${citation.occurrences.length}`)).toEqual([
    "26:61 2",
    "fl:768.28 1",
    "26:1031 1",
  ]);
  // Without the option the bare 1031 disappears and 61 stays on the strength of its named citation
  // alone.
  expect(found(text)).toEqual(["26:61", "fl:768.28"]);
});

// The court is that of the paper, and undefined means that only the text can name one. A court
// named in the text goes before the paper's: "W.D. Tex. Rule CV-7(d)" is "us:txwd-cv7 (d)" even in
// a paper of us-district-txed, where an unnamed "Local Rule CV-7(h)" is "us:txed-cv7 (h)". The
// kind of court matters too: "Cir. R. 28" gives nothing in a district court's paper, nor does
// "Local Civil Rule 7.1" in a circuit's. A bare "Rule 12(b)(6)" is not taken for a local rule.
test.each<[text: string, court: string | undefined, citations: string[]]>([
  ["S.D.N.Y. Local Rule 7.1", undefined, ["us:nysd-lcivr7.1"]],
  [
    "M.D. Fla. R. 3.01(g); Bankr. M.D. Fla. R. 7001-1; in the M.D. Fla. Rule 12 governs",
    undefined,
    ["us:flmd-lr3.01 (g)"],
  ],
  [
    "Local Civil Rule 7.1(a); Local Criminal Rule 16.1; Cir. R. 28",
    "us-district-nysd",
    ["us:nysd-lcivr7.1 (a)", "us:nysd-lcrr16.1"],
  ],
  ["LR 7.1 and L.Cr.R. 16-1", "us-district-cacd", ["us:cacd-lr7.1", "us:cacd-lcrr16-1"]],
  ["Circuit Rule 28(a)", "us-cir7", ["us:cir7-28 (a)"]],
  ["Local Rule 27 and Local Civil Rule 7.1", "us-cir2", ["us:cir2-27"]],
  ["Local Rule 7.1", "fl-trial", []],
  ["D.D.C. Local Civil Rule 7(m); D. Idaho Local Civil Rule 7.1", undefined, ["us:dcd-lcvr7 (m)", "us:idd-lcivr7.1"]],
  // A district that names no state stops the rule from being taken for one of the paper's own court.
  ["D.P.R. Local Rule 7", "us-district-prd", []],
  ["Local Rule 7", "us-district-prd", ["us:prd-lcivr7"]],
  ["S.D. Ala. Local Rule 7", undefined, []],
  ["Local Criminal Rule 7.1", "us-district-flsd", ["us:flsd-lr7.1"]],
  ["LCR 7(d)(3)", "us-district-wawd", ["us:wawd-lcr7 (d)(3)"]],
  ["DUCivR 7-1(a)(2); Rule 12(b)(6)", "us-district-utd", ["us:utd-ducivr7-1 (a)(2)"]],
  ["Local Rule CV-7(h); W.D. Tex. Rule CV-7(d)", "us-district-txed", ["us:txwd-cv7 (d)", "us:txed-cv7 (h)"]],
  ["Rule 12(b)(6); D. Kan. Rule 7.1(e)", "us-district-ksd", ["us:ksd-rule7.1 (e)"]],
])("%s, in a paper of %s", (text, court, citations) => {
  // Calls the parser itself, as the short helper has no way to pass a court.
  expect(parseCitations(text, { court }).map(brief)).toEqual(citations);
});

test("local rules are those of the court in the caption", () => {
  // The asterisks and line breaks are part of the case: the court's name is spread over two bold
  // lines and must still be read as one district.
  const caption = "**UNITED STATES DISTRICT COURT**\n**SOUTHERN DISTRICT OF FLORIDA**\n\nCASE NO. 1:24-cv-1\n\n";
  // No court is passed, so "flsd" in the key can come only from the caption.
  expect(found(`${caption}Under Local Rule 7.1(a)(2), the motion fails.`)).toEqual(["us:flsd-lr7.1 (a)(2)"]);
});

// The expected keys are joined with commas, and an empty string means that nothing may be found.
// Rows open with a state's name or law because rules like "CR 56(c)" need one: "RCW" counts once
// for Washington, while Kentucky's CR wants a number like 56.02, so the key is
// "wa:washsuperctcivr-56". In the row with "Washington, D.C." the mark is refused and no state is
// left; "1 CR 56" is refused earlier, for the number before it. "United States Supreme Court Rule
// 10" falls away because the capitalised "States" stands before the set's name.
test.each([
  ["Code of Civil Procedure section 425.16", "ca:ccp-425.16"],
  ["section 1102.5(b) of the Labor Code", "ca:lab-1102.5"],
  ["Government Code sections 12940 and 12965", "ca:gov-12940, ca:gov-12965"],
  ["rule 8.204 of the California Rules of Court", "ca:crc-8.204"],
  ["California Rules of Court, rule 3.1350(d)", "ca:crc-3.1350 (d)"],
  ["Texas law controls. Family Code section 6.001", "tx:fa-6.001"],
  ["section 16.003 of the Texas Civil Practice and Remedies Code", "tx:cp-16.003"],
  ["La. Stat. Ann. § 9:5628", "la:9:5628"],
  ["La. C.C.P. art. 966(A)(3)", "la:lacodecivprocart-966 (A)(3)"],
  ["MCR 2.116(C)(10)", "mi:mcr-2.116 (C)(10)"],
  ["MCLA 600.2912d", "mi:600.2912d"],
  ["Pa.R.C.P. 1028(a)(4)", "pa:parcp-1028 (a)(4)"],
  ["HRS § 657-7\nIdaho Code § 5-219(4)", "hi:657-7, id:5-219"],
  ["Fed. R. Evid. 702(d), 803(6) and 902(11)", "us:fre-702 (d), us:fre-803 (6), us:fre-902 (11)"],
  ["Texas law controls. Family Code section 6.001; id. § 6.002", "tx:fa-6.001, tx:fa-6.002"],
  ["RCW 4.16.080; CR 56(c)", "wa:4.16.080, wa:washsuperctcivr-56 (c)"],
  ["(Unemp. Ins. Code, § 1256; Welf. & Inst. Code, § 300.)", "ca:uic-1256, ca:wic-300"],
  ["Tex. Code Crim. Proc. art. 38.22, § 3(a)(2)", "tx:cr-38.22"],
  ["EPTL 5-1.1-A; Family Ct Act § 1028; Town Law § 267-b", "ny:TWN-267-b, ny:EPT-5-1.1-A, ny:FCT-1028"],
  ["740 ILCS 14/15(b), 14/20", "il:740-14/15, il:740-14/20"],
  ["La. C.C. arts. 2315 and 2317.1", "la:cc-2315, la:cc-2317.1"],
  ["R.C. 2305.10(A), 2315.18(B)(2) and 2744.02.", "oh:2305.10, oh:2315.18, oh:2744.02"],
  ["§§ 13-21-102 to -102.5, C.R.S.", "co:13-21-102"],
  ["Connecticut: General Statutes §§ 42-110b (a) and 42-110g", "ct:42-110b, ct:42-110g"],
  ["North Carolina: G.S. 97-10.1", "nc:97-10.1"],
  ["Rhode Island: G.L. 1956 § 9-1-14(b)", "ri:9-1-14"],
  ["Idaho: I.C. § 5-219(4), and not Indiana's I.C. § 34-11-2-4", "id:5-219, in:34-11-2-4"],
  ["Virginia: Code § 8.01-273, Commercial Code § 9-610. General Statutes § 52-577", "va:8.01-273"],
  ["Practice Book § 10-39 (a).", "ct:pb-10-39 (a)"],
  ["CPLR 3211 (a) (7); Mass. R. Civ. P. 12 (b) (6), 365 Mass. 754 (1974)", "ny:CVP-3211, ma:massrcivp-12 (b)(6)"],
  ["2008-Ohio-4912; Evid.R. 403(A) and 801(D)(2)", "oh:ohioevidr-403 (A), oh:ohioevidr-801 (D)(2), 2008-Ohio-4912"],
  ["RCW 4.16.080. RAP 2.5(a)(3), 10.3(a)(6)", "wa:4.16.080, wa:washrappp-2.5 (a)(3), wa:washrappp-10.3 (a)(6)"],
  ["New Jersey: Rule 4:46-2(c)", "nj:njctr-4:46-2 (c)"],
  ["Virginia: Rule 5A:18; Rule 1:1(a)", "va:r-5a-18, va:r-1-1 (a)"],
  [
    "735 ILCS 5/2-619; Supreme Court Rule 341(h)(7), not United States Supreme Court Rule 10",
    "il:735-5/2-619, il:sct-341 (h)(7)",
  ],
  ["N.C. Gen. Stat. § 1A-1, Rule 12(b)(6)", "nc:1A-1, nc:ncrcivp-12 (b)(6)"],
  ["Montana: M. R. Civ. P. 56(c)(3)", "mt:montrcivp-56 (c)(3)"],
  ["Mississippi: M.R.E. 702; M.R.C.P. 56(c)", "ms:missrevid-702, ms:missrcivp-56 (c)"],
  [
    "CJP § 3-2A-04(b); § 5-101 of the Courts and Judicial Proceedings Article",
    "md:cts-jud-proc-3-2A-04, md:cts-jud-proc-5-101",
  ],
  // A docket's number is no reporter's page.
  ["Doe v. Roe, 1234 EDA 2019, 2020 WL 123456 (Pa. Super. 2020)", "2020 WL 123456 database"],
  [
    "§§ 718.116(5)(b)1. and 718.303(3), Florida Statutes; see Rule 1.510(c)(5)",
    "fl:718.116, fl:718.303, fl:civ-1.510 (c)(5)",
  ],
  [
    "In California, Local Rule 3.125 and rule 8.204(a)(1)(C), not Fla. R. App. P. 9.130",
    "fl:app-9.130, ca:crc-8.204 (a)(1)(C)",
  ],
  ["WIS. STAT. RULE 809.23(3)", "wi:809.23"],
  ["Louisiana: C.C.P. art. 966(A)(2); R.S. 9:2800.6", "la:9:2800.6, la:lacodecivprocart-966 (A)(2)"],
  ["Jones v. Acme Corp., 325 Or 404, 413, 939 P2d 608 (1997)", "325 Or 404, 939 P2d 608"],
  ["rule 12(b)(6) of the Utah Rules of Civil Procedure", "ut:utahrcivp-12 (b)(6)"],
  ["Minnesota Rule of Civil Procedure 12.02(e)", "mn:cp-12.02 (e)"],
  ["Neb. Rev. Stat. § 25-21,219", "ne:25-21,219"],
  ["KRS 411.182; SCR 3.130(1.7); KRE 702", "ky:411.182, ky:kyscr-3.130, ky:kyre-702"],
  ["12 O.S. Supp. 2019 § 990.3; §§ 70-24-303 and -425, MCA", "ok:12-990.3, mt:70-24-303"],
  // A heading has no full stop; a name may also go on in the next line.
  ["Whistleblowing\nLabor Code section 1102.5\n\nStatute of Frauds\nTown Law § 267-b.", "ny:TWN-267-b, ca:lab-1102.5"],
  ["Model\nPenal Code § 2.02; Florida\nProbate Code § 7; Business and\nProfessions Code § 17200", "ca:bpc-17200"],
  ["Civil Practice Law and Rules 3212; section 1304 of the RPAPL", "ny:CVP-3212, ny:RPA-1304"],
  // Several states have such rules, and a clerk's record has such pages.
  ["1 CR 56; 2 RR 45; CR 112; CR 56(c), as a firm in Washington, D.C., wrote", ""],
  ["RCW 4.16.080; CR 56; ER 404(b)", "wa:4.16.080, wa:washsuperctcivr-56, wa:washrevid-404 (b)"],
  ["ARGUMENT\nB. Civ.R. 37(A) allows it. Ohio law", "oh:ohiocivr-37 (A)"],
])("courts write of their own state's law: %s", (text, citations) => expect(found(text).join(", ")).toBe(citations));

// The raw wording runs from the word "section" to the end of the code's name, and "See" stays
// outside. Without the name the wording would not tell which code is meant.
test("a code that is named behind its section is shown whole", () =>
  expect(parseCitations("See section 1102.5 of the Labor Code.")[0]?.raw).toBe("section 1102.5 of the Labor Code"));

test("the tables hold every form once", () => {
  // Forms are compared without their blanks, so two that differ only in spacing count as one. The
  // figure is fixed by hand and has to be changed along with the table when a distinct form is
  // added or removed.
  expect(new Set(RULE_FORMS.map(([, written]) => written.replace(/\s/g, ""))).size).toBe(749);
  for (const [jurisdiction, written, prefix] of RULE_FORMS) {
    // Sends each form through the whole parser with the number 7 behind it. The first citation
    // must carry that form's own jurisdiction and prefix, so a form that another pattern reads
    // first, or reads only in part, fails here. The second argument of expect puts the form into
    // the failure message, which would otherwise not say which one of the table it was.
    expect(parseCitations(`${written} 7`)[0]?.key, written).toBe(`${jurisdiction}:${prefix}7`);
  }
});

test("a long hostile text is read to its end", () => {
  // Repeated, each unit offers a pattern a new place to begin at short intervals, often without a
  // proper end: "Rule 1(" opens brackets that are never closed, and "1-" makes one endless number.
  const units = [
    "A",
    "1",
    ".",
    "§",
    " ",
    "\n",
    "A.",
    "A ",
    "1.",
    "1-",
    "§ 1",
    "v. ",
    "R. ",
    "Cal. A ",
    "12 A. ",
    "Rule 1(",
  ];
  // Effort that grows with the square of the length would not end within a test's time.
  for (const unit of units) {
    const text = unit.repeat(400_000 / unit.length);
    // The bound on the count is loose, since the point is that the call returns at all. All
    // sixteen units share the time limit of this one test. With the option for tax sections on,
    // the search for bare sections runs as well, which matters for units such as "§ 1". A new
    // pattern with an unbounded repetition or lookbehind is likely to show up here first.
    expect(parseCitations(text, { assumeIrcForBareSections: true }).length).toBeLessThan(text.length);
  }
});
