/*
 * Exercises the checks on papers filed together, from reading a single title up to a whole run
 * over files on disk. Small builders make papers as a name with a list of paragraphs, all on one
 * fictitious caption, so that each test changes just the line it is about. Most tests go through
 * `analyzeFilingSet`, which groups the papers and returns the findings; reading a paper's head and
 * judging a model's answer are tested directly. The last two write real files and go through the
 * entry points, with a stub in place of the model.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { matterFolder, paper } from "../testing";
import type { Complete } from "../types";
import { analyzeFilingSet } from "./analyze";
import { checkFacts, readFactFindings } from "./fact-check";
import { createFilingSetCheck, filingSetGateForRun } from "./filing-set";
import { parseFiling } from "./read-filing-head";

/**
 * Kept in separate pieces because tests leave out or replace the court, the number or single party
 * lines.
 */
const COURT = ["IN THE CIRCUIT COURT OF THE", "FIFTEENTH JUDICIAL CIRCUIT IN AND FOR", "PALM BEACH COUNTY, FLORIDA"];
const CASE = "CASE NO.: 2024-CA-001234";
const PARTIES = ["JOHN DOE,", "Plaintiff,", "v.", "RICHARD ROE,", "Defendant."];
const CAPTION = [...COURT, CASE, ...PARTIES];
const filing = (name: string, ...paragraphs: string[]) => ({ name, paragraphs });
const motion = (...body: string[]) => filing("Motion.docx", ...CAPTION, "MOTION TO COMPEL", ...body);
const declaration = (...body: string[]) =>
  filing("Declaration.docx", ...CAPTION, "DECLARATION OF J. DOE IN SUPPORT OF MOTION TO COMPEL", ...body);

// The title is not judged by one word. An order "granting motion" is an order and a response to a
// motion is "other", while a notice of motion that also holds the motion counts as a motion,
// unlike a notice of hearing.
test.each([
  ["MOTION TO COMPEL", "motion"],
  ["Plaintiff's Motion to Compel", "motion"],
  ["DECLARATION OF J. DOE IN SUPPORT OF MOTION", "declaration"],
  ["[PROPOSED] ORDER GRANTING MOTION", "order"],
  ["NOTICE OF MOTION AND MOTION TO COMPEL; MEMORANDUM OF POINTS AND AUTHORITIES", "motion"],
  ["NOTICE OF HEARING ON MOTION", "notice"],
  ["PROOF OF SERVICE", "certificate_of_service"],
  ["RESPONSE TO MOTION", "other"],
])("%s is the title of a paper of kind %s", (title, kind) => {
  // The body begins after the title, so the caption must not show up in it.
  expect(parseFiling(filing("a.docx", ...CAPTION, title, "Text."))).toMatchObject({ kind, title, body: ["Text."] });
});

test("the head of a paper tells its court, case and parties", () => {
  const parsed = parseFiling(motion("The Court should grant the motion. It is timely."));
  // The county line is not taken into the court but stands first among the caption lines, and so
  // it opens `partyKey` too. The line with the case number is in neither.
  expect(parsed).toMatchObject({
    court: "IN THE CIRCUIT COURT OF THE FIFTEENTH JUDICIAL CIRCUIT IN AND FOR",
    caseNumber: "2024-CA-001234",
    captionLines: ["PALM BEACH COUNTY, FLORIDA", ...PARTIES],
    partyKey: "palm beach county florida john doe plaintiff v richard roe defendant",
  });
  // An empty paragraph inside the name of the court doesn't end it.
  const spaced = ["IN THE UNITED STATES DISTRICT COURT", "", "FOR THE MIDDLE DISTRICT OF FLORIDA", "TAMPA DIVISION"];
  expect(parseFiling(filing("a", ...spaced)).court).toBe(spaced.filter(Boolean).join(" "));
  // With no caption or title in the text, the title comes from the file name, without folder and
  // extension and with blanks for underscores.
  expect(parseFiling(filing("sub/Certificate_of_Service.docx", "Served today."))).toMatchObject({
    title: "Certificate of Service",
    kind: "certificate_of_service",
    captionLines: [],
    body: ["Served today."],
  });
  const isExhibit = (name: string, ...text: string[]) => parseFiling(filing(name, ...text)).isExhibit;
  // Either the file name or the first paragraph with text can mark an exhibit; the plural
  // "Exhibits" does not.
  expect([isExhibit("Exhibit 3 - Lease.docx"), isExhibit("a", "", "EXHIBIT A"), isExhibit("a", "Exhibits")]).toEqual([
    true,
    true,
    false,
  ]);
});

/**
 * Writes each set as its names joined by "+", so "1+2" is one set of two papers and an empty list
 * means that nothing was grouped.
 */
const setsOf = (...papers: Parameters<typeof analyzeFilingSet>[0]) =>
  analyzeFilingSet(papers).sets.map((set) => set.map(({ name }) => name).join("+"));
const under = (name: string, number: string, parties: string, title: string) =>
  filing(name, "DISTRICT COURT", `Case No. ${number}`, parties, title);

test("papers of one case are one set", () => {
  const one = under("1", "1:24-cv-00123", "DOE v. ROE", "MOTION TO STAY");
  // The second number is written with en dashes and only one party is named, yet the number joins
  // the papers.
  expect(setsOf(one, under("2", "1:24–cv–00123", "ROE", "ORDER"))).toEqual(["1+2"]);
  // Here the numbers differ and the equal parties join the papers; in the next line neither
  // agrees, so there is no set.
  expect(setsOf(one, under("2", "1:24-cv-00999", "DOE v. ROE", "ORDER"))).toEqual(["1+2"]);
  expect(setsOf(one, under("2", "1:24-cv-00999", "SMITH", "ORDER"))).toEqual([]);
  // Sharing the year and the letters "DRB" is not sharing a number.
  const ofOneYear = [under("1", "2021 DRB 001874", "DOE", "MOTION"), under("2", "2021 DRB 002001", "SMITH", "ORDER")];
  expect(setsOf(...ofOneYear)).toEqual([]);
  const numbered = (label: string) =>
    setsOf(filing("1", `${label} 27-104`, "MOTION TO STAY"), filing("2", `${label} 27-104`, "ORDER"));
  expect(["Adv. Proc. No.", "Civil Number", "Docket #:"].map(numbered)).toEqual([["1+2"], ["1+2"], ["1+2"]]);
  // Letters bear these.
  expect(["Our File No.", "Claim No."].map(numbered)).toEqual([[], []]);
  // Neither of these has a case number or parties. They join the one case at hand, but with two
  // cases around, as in the second check below, the order could belong to either and is left out.
  const bare = filing("order", "DISTRICT COURT", "ORDER GRANTING THE MOTION");
  const service = filing("Certificate of Service.docx", "Served.");
  expect(setsOf(service, one, bare)).toEqual(["Certificate of Service.docx+1+order"]);
  expect(setsOf(one, bare, under("3", "2:24-cv-1", "SMITH", "MOTION"))).toEqual([]);
  // The exhibit carries the very same caption and still doesn't count, which leaves one paper and
  // so no set.
  expect(setsOf(one, filing("Exhibit A.docx", ...one.paragraphs))).toEqual([]);
});

const findingsOf = (...papers: Parameters<typeof analyzeFilingSet>[0]) =>
  analyzeFilingSet(papers).findings.map(({ code, severity, fault }) => `${code} ${severity}: ${fault.join()}`);

test("papers of one set carry one caption", () => {
  expect(findingsOf(motion(), declaration())).toEqual([]);
  const order = (...caption: string[]) => filing("Order.docx", ...caption, "ORDER GRANTING MOTION TO COMPEL");
  // A number that is missing beside papers that have it is a defect. Two different numbers,
  // further down, are only for review.
  expect(findingsOf(motion(), declaration(), order(...COURT, ...PARTIES))).toEqual([
    "caption_case_number defect: Order.docx",
  ]);
  // Bracketed notes and lines with dates may stand between caption and title; they must be taken
  // neither for parties nor for the title.
  const dated = [
    ...CAPTION,
    "[FILED WITH THE DECLARATION OF J. DOE]",
    "Complaint Filed: May 3, 2024",
    "Date: June 3, 2025",
  ];
  expect(
    findingsOf(filing("Motion.docx", ...dated, "MOTION TO COMPEL"), declaration(), order(...CAPTION, "[PROPOSED]")),
  ).toEqual([]);
  expect(parseFiling(filing("a", ...dated, "MOTION TO COMPEL")).title).toBe("MOTION TO COMPEL");
  const other = CASE.replace("1234", "4321");
  const [numbers] = analyzeFilingSet([motion(), order(...COURT, other, ...PARTIES)]).findings;
  // With one paper against one there is no majority, and the fault goes to the later paper.
  expect(numbers).toMatchObject({ code: "caption_case_number", severity: "review", fault: ["Order.docx"] });
  expect(numbers?.summary).toBe("Case numbers differ across the filing set: 2024-CA-001234 vs 2024-CA-004321.");
  // The words of the parties are the same and only the line breaks differ, so this concerns
  // layout. "JON" for "JOHN" in the next check changes a party and is a defect.
  expect(findingsOf(motion(), order(...COURT, CASE, "JOHN DOE, Plaintiff", "v.", ...PARTIES.slice(3)))).toEqual([
    "caption_layout review: Order.docx",
  ]);
  expect(findingsOf(motion(), order(...COURT, CASE, "JON DOE,", ...PARTIES.slice(1)))).toEqual([
    "caption_parties defect: Order.docx",
  ]);
  // Two papers agree on the court against one, so the odd one is at fault, and the message offers
  // the first paper of the set as the model to copy.
  const [court] = analyzeFilingSet([
    declaration(),
    motion(),
    order("IN THE COUNTY COURT", ...CAPTION.slice(2)),
  ]).findings;
  expect(court).toMatchObject({ code: "caption_court", fault: ["Order.docx"] });
  expect(court?.message).toMatch(/Use the court line from "Declaration.docx" in "Order.docx"\.$/);
});

test("a certificate of service names every paper that is served", () => {
  const certificate = (text: string) => filing("Service.docx", ...CAPTION, "CERTIFICATE OF SERVICE", text);
  const order = filing("Order.docx", ...CAPTION, "[PROPOSED] ORDER GRANTING MOTION TO COMPEL");
  const omitted = (text: string) =>
    analyzeFilingSet([motion(), declaration(), order, certificate(text)]).findings.map(({ summary }) => summary);
  // Three ways of being named: the motion by its full title, the declaration by its bare noun
  // because it is the only one, and the order by its title without "Proposed".
  expect(omitted("I served the Motion to Compel, the Declaration and the Order Granting Motion to Compel.")).toEqual(
    [],
  );
  // All that is missing goes into one finding, in the order of the set, and the certificate is not
  // among it.
  expect(omitted("I served it.")).toEqual([
    "Certificate of service does not name: Motion.docx, Declaration.docx, Order.docx.",
  ]);
});

test("a declaration is not the motion", () => {
  // The phrase opens the paragraph and a verb follows, which makes the declaration itself the
  // speaker.
  expect(findingsOf(motion(), declaration("This motion is supported by the facts below."))).toEqual([
    "declaration_self_reference defect: Declaration.docx",
  ]);
  // In the middle of a sentence, with a comma after it, the phrase gets the milder finding and not
  // both.
  expect(findingsOf(motion(), declaration("I have read, as set out in this motion, the lease."))).toEqual([
    "declaration_mentions_this_motion review: Declaration.docx",
  ]);
});

test("names keep one form", () => {
  const found = (one: string, other: string) =>
    analyzeFilingSet([motion(one), declaration(other)]).findings.map(({ summary }) => summary);
  // The form with the comma is named first whichever paper it is in. "Plaintiff" is trimmed off,
  // and the comma after "Jr." keeps the second kind of finding away.
  expect(found("Plaintiff John Smith, Jr., agrees.", "John Smith Jr. agrees.")).toEqual([
    'Name written two ways across the filing set: "John Smith, Jr." and "John Smith Jr.".',
  ]);
  // Both papers set off the suffix, so there are no variants, and "and" after the suffix asks for
  // no comma; only "testified" does.
  expect(found("John Smith, Jr. testified.", "John Smith, Jr. and Mary Smith left.")).toEqual([
    'Missing closing comma after a name suffix: → "John Smith, Jr., testified".',
  ]);
  // "World War II" and "World War, II" would be two forms of one name if "war" were not excluded
  // as a surname. "JR." in capitals is not read as a suffix at all.
  expect(found("Under Title IV, World War II", "In World War, II and JOHN SMITH JR.")).toEqual([]);
});

test("nobody tells the court that it has decided what its staff approved", () => {
  const decided = "The Court has already approved the accommodation.";
  // The staff approval stands in the declaration, but the fault lies with the motion that claims a
  // ruling.
  expect(findingsOf(motion(decided), declaration("The ADA coordinator approved the request."))).toEqual([
    "procedural_overstatement review: Motion.docx",
  ]);
  expect(findingsOf(motion(decided), declaration("I asked."))).toEqual([]);
});

test("a model's findings count as far as the papers bear them out", () => {
  const papers = [motion("Doe can't be present."), declaration("I cannot confirm Doe's availability.")];
  // "DOE" differs from the paper in case on purpose, and the blanks around the issue have to be
  // trimmed.
  const finding = { document: "Motion.docx", quote: "DOE can't be present", issue: " Say less. " };
  const read = (findings: unknown) => readFactFindings(`Here: ${JSON.stringify({ findings })}`, papers);
  // An empty list is a proper answer, unlike `undefined`, which stands for a reply that can't be
  // read.
  expect(read([])).toEqual([]);
  // Three items are dropped one by one: a null, a quote credited to the wrong paper and a quote
  // without words. The good one survives them and keeps the model's own spelling.
  expect(read([null, { ...finding, document: "Declaration.docx" }, { ...finding, quote: "!?" }, finding])).toEqual([
    '"Motion.docx": "DOE can\'t be present". Say less.',
  ]);
  // The paper says "Doe's" where the quote has "Doe", and it must still be found.
  const conflict = { conflictsWith: "Declaration.docx", conflictQuote: "cannot confirm Doe availability" };
  expect(read([{ ...finding, ...conflict }])?.[0]).toContain('compare "Declaration.docx": "cannot confirm');
  expect(read(Array(10).fill(finding))).toHaveLength(8);
  const unreadable = ["no braces", "{broken}", '{"findings": 1}', '{"findings": [{"paper": "Motion.docx"}]}'];
  // An empty array is truthy, so `filter` would also catch a broken reply that was wrongly read as
  // "no findings".
  expect(unreadable.filter((reply) => readFactFindings(reply, papers))).toEqual([]);
});

test("a model that doesn't answer in time is given up", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  // Settles only when aborted, and then with a plain error, so the reason "timeout" has to come
  // from the signal and not from the name of the error.
  const never: Complete = ({ abortSignal }) =>
    new Promise((_, reject) => abortSignal.addEventListener("abort", () => reject(new Error("aborted"))));
  const prompt = { prompt: "", sworn: [], papers: [] };
  expect(await checkFacts(never, prompt, [], 10)).toEqual({ ok: false, findings: [], reason: "timeout" });
});

const asFile = ({ paragraphs }: { paragraphs: string[] }) => paper(paragraphs);

test("a turn's papers are compared, with a model for the facts, and the check is on record", async () => {
  vi.spyOn(console, "log").mockImplementation(() => undefined);
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  // The last two files can't be read as papers; they must neither stop the run nor keep the other
  // two from being compared.
  const root = matterFolder({
    "Motion.docx": asFile(motion("Doe can't come.")),
    "Declaration.docx": asFile(declaration("This motion is true. I may not come.")),
    "notes.md": "Nothing",
    "broken.docx": "no container",
  });
  const names = ["Motion.docx", "Declaration.docx", "notes.md", "broken.docx"];
  const files = names.map((name) => ({ name, abs: join(root, name) }));
  const prompts: string[] = [];
  const complete: Complete = async ({ prompt }) => {
    prompts.push(prompt);
    return '{"findings":[{"document":"Motion.docx","quote":"Doe can\'t come","issue":"Say less."}]}';
  };
  const { defects, review } = await filingSetGateForRun({ root, files, complete });
  expect(defects).toEqual([expect.stringMatching(/^- Filing set: "Declaration.docx" is a declaration but/)]);
  expect(review).toEqual(['- "Motion.docx": "Doe can\'t come". Say less.']);
  // The sworn paper comes first in the prompt although the motion comes first in the list of
  // files.
  expect(prompts[0]).toMatch(
    /^## SWORN PAPERS[\s\S]*### SWORN: Declaration.docx — DECLARATION OF[\s\S]*### PAPER: Motion/,
  );

  // "Sorry." holds no JSON. The user is told that the check didn't take place, since silence would
  // look like a pass.
  const silent = await filingSetGateForRun({ root, files, complete: async () => "Sorry." });
  expect(silent.review[0]).toMatch(
    /^- The automatic check that "Motion.docx" says no more than the sworn "Declaration/,
  );
  expect((await filingSetGateForRun({ root, files })).review).toEqual([]);
  // Three runs leave two lines: the one without a model made no check of the facts and has nothing
  // to record.
  const passes = readFileSync(join(root, ".tolvo/filing-set-passes.jsonl"), "utf8").trim().split("\n");
  expect(passes.map((line) => JSON.parse(line).outcome)).toEqual(["ok", "unparseable"]);
});

test("each file hears what its set says of it", async () => {
  const root = matterFolder({
    "Generated Documents/a/Motion.docx": asFile(motion()),
    "Generated Documents/Declaration.docx": asFile(declaration("This motion is true.")),
  });
  const [one, other] = ["Generated Documents/a/Motion.docx", "Generated Documents/Declaration.docx"] as const;
  // The second callback lists the papers that belong with a path; for "alone" it returns just that
  // path, so there is nothing to compare.
  const check = createFilingSetCheck(
    () => root,
    async (_, path) => (path.includes("alone") ? [path] : [one, "Generated Documents/notes.md", other]),
  );
  // The motion has no hits of its own but still learns what was found in the declaration. The
  // notes are left out of `members`.
  expect(await check("m1", one)).toEqual({
    hits: [],
    members: { [one]: [], [other]: [expect.stringContaining("defect declaration_self_reference")] },
  });
  // Asked about the declaration, the same set yields a defect, because now the file at fault is
  // the one being checked.
  expect((await check("m1", other))?.defect?.rules).toEqual(["declaration_self_reference"]);
  expect(await check("m1", "Generated Documents/alone.docx")).toBeUndefined();
  expect(await check("m1", "Generated Documents/notes.md")).toBeUndefined();
});
