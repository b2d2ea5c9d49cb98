import { readFileSync } from "node:fs";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startGateway } from "../../../local/services/gateway";
import { silentTransport, transportTo } from "./testing";
import type { CitationTransport } from "./transport";
import type { CachedVerdict, CitationVerdict, SourceHealthTally } from "./verdict";
import { verifyCitationsInText } from "./verify";

let gateway: Awaited<ReturnType<typeof startGateway>>;
beforeAll(async () => {
  gateway = await startGateway({ verifyToken: async () => "invalid", serviceKey: "test" });
});
afterAll(() => gateway.stop());

type IndexedCase = { citation: string; caseName: string; year: number };

const MEMO = `**MEMORANDUM**

Standing needs an injury in fact. *Lujan v. Defenders of Wildlife*, 504 U.S. 555, 560 (1992). See also Pike v. Church,
397 U. S. 137 (1970). The contrary view of Zezi v. Rudazer, 483 U.S. 203 (1987), and of Smith v. Jones, 999 U.S. 12
(1990), fails. Cf. Doe v. Roe, 2019 WL 1234567 (S.D. Fla. 2019); Dunlap v. State Farm Fire & Cas. Co., 878 A.2d 999
(Del. 2005); Kittle v. United States, 65 A.3d 1199 (D.C. 2013).

Section 1331 provides: “The district courts shall have original jurisdiction of all civil actions arising under the
Constitution, laws, or treaties of the United States.” 28 U.S.C. § 1331.

By contrast, section 1332 reads: "The district courts shall have exclusive jurisdiction of every civil action." 28 U.S.C.
§ 1332.

Nothing in 28 U.S.C. § 99999, 28 U.S.C. § 1334(z) or 7 U.S.C. § 136a helps. Under Fed. R. Civ. P. 12(b)(6) and Fed. R. Civ. P. 8(z), and
Fed. R. Civ. P. 999, the complaint falls. Fla. Stat. § 768.72 and N.C. Gen. Stat. § 1-15 are no answer.`;

const brief = (verdicts: CitationVerdict[]) =>
  Object.fromEntries(verdicts.map(({ raw, verdict, source }) => [raw, `${verdict} ${source}`]));

test("a memo's real, mistyped, misquoted and invented authorities each get what they deserve", async () => {
  const verdicts = await verifyCitationsInText(MEMO, { transport: transportTo(gateway.url, "test") });
  expect(brief(verdicts)).toEqual({
    "28 U.S.C. § 1331": "verified stattera",
    "28 U.S.C. § 1332": "misquoted stattera",
    "28 U.S.C. § 99999": "not_found uscode",
    "28 U.S.C. § 1334(z)": "ambiguous stattera",
    "7 U.S.C. § 136a": "unverifiable uscode",
    "N.C. Gen. Stat. § 1-15": "unverifiable stattera",
    "Fla. Stat. § 768.72": "verified stattera",
    "Fed. R. Civ. P. 12": "verified stattera",
    "Fed. R. Civ. P. 8": "ambiguous stattera",
    "Fed. R. Civ. P. 999": "unverifiable stattera",
    "2019 WL 1234567": "unverifiable none",
    "504 U.S. 555": "verified courtlistener",
    "397 U. S. 137": "verified courtlistener",
    "483 U.S. 203": "ambiguous courtlistener",
    "999 U.S. 12": "not_found courtlistener",
    "878 A.2d 999": "ambiguous stattera",
    "65 A.3d 1199": "ambiguous stattera",
  });
  const detailOf = (raw: string) => verdicts.find((verdict) => verdict.raw === raw)?.detail;
  expect(detailOf("483 U.S. 203")).toMatch(
    /resolves to a different case: South Dakota v. Dole. The draft calls it Zezi/,
  );
  expect(detailOf("878 A.2d 999")).toMatch(/^Found by name, but at another page: Dunlap v. State Farm.*878 A.2d 434/);
  expect(detailOf("28 U.S.C. § 1332")).toMatch(/does not contain the quotation “The district courts shall have exclu/);
  expect(detailOf("Fed. R. Civ. P. 8")).toMatch(/subdivision \(z\) was NOT found/);
});

test("a quotation that the sentence gives to nobody is told as such, though the section's text was served", async () => {
  const text = "Under 28 U.S.C. § 1331, “the court shall dismiss any action within ten days of its filing.”";
  const [verdict] = await verifyCitationsInText(text, { transport: transportTo(gateway.url, "test") });
  expect(verdict).toMatchObject({ verdict: "unverifiable", source: "stattera", quoteUnchecked: true });
  expect(verdict?.detail).toMatch(/does not say whose words they are/);
});

test("with every source silent, nothing is called missing, and each source's outage is told once", async () => {
  const tallies: SourceHealthTally[] = [];
  const verdicts = await verifyCitationsInText(MEMO, {
    transport: silentTransport,
    onSourceHealth: (tally) => tallies.push(tally),
  });
  expect(verdicts).toHaveLength(17);
  expect(new Set(verdicts.map(({ verdict }) => verdict))).toEqual(new Set(["unverifiable"]));
  expect(tallies).toHaveLength(1);
  expect(tallies[0]).toMatchObject({ hasTotalFailure: true, cacheHits: 0 });
  expect(tallies[0]?.entries.map(({ source }) => source).sort()).toEqual(["courtlistener", "stattera", "uscode"]);
});

test("what was confirmed is not asked again, until it has aged or the draft says something else", async () => {
  const stored = new Map<string, CachedVerdict>();
  const cache = {
    get: (id: string) => stored.get(id),
    set: (id: string, verdict: CachedVerdict) => stored.set(id, verdict),
  };
  const now = Date.parse("2026-03-09T12:00:00Z");
  const check = async (text: string, hoursLater: number, asOf?: string) => {
    const transport = transportTo(gateway.url, "test");
    const verdicts = await verifyCitationsInText(
      text,
      { transport, cache },
      { now: now + hoursLater * 3_600_000, ...(asOf && { asOf }) },
    );
    return { asked: transport.asked, verdicts: verdicts.map(({ verdict }) => verdict) };
  };

  await check(MEMO, 0);
  expect([...stored.values()].every(({ verdict }) => verdict === "verified")).toBe(true);
  const lujan = "Lujan v. Defenders of Wildlife, 504 U.S. 555, 560 (1992)";
  expect(await check(`${lujan}; Fla. Stat. § 768.72`, 23)).toEqual({ asked: [], verdicts: ["verified", "verified"] });
  expect((await check(`${lujan}; Fla. Stat. § 768.72`, 25)).asked).toEqual(["statutes-lookup fl:statutes:768.72"]);
  expect((await check("28 U.S.C. § 1331", 0, "2026-01-02")).asked).toHaveLength(1);
  expect((await check("28 U.S.C. § 1331", 6 * 24, "2026-01-02")).asked).toEqual([]);
  expect((await check("Lujan v. Rudazer, 504 U.S. 555 (1992)", 1)).asked).toHaveLength(1);
});

test("a quotation that can't be cut out leaves its section unconfirmed, also when the cache knows the section", async () => {
  const transport = transportTo(gateway.url, "test");
  const cache = { get: () => expect.unreachable("asked the cache"), set: () => expect.unreachable("kept a doubt") };
  const text = "28 U.S.C. § 1331 is short. Section 1331 provides: “The district courts shall";
  const [verdict] = await verifyCitationsInText(text, { transport, cache });
  expect(verdict).toMatchObject({ verdict: "unverifiable", detail: expect.stringContaining("could not be located") });
});

const MISS = { status: 404, body: '{"error":{"code":"no_edition_on_file","message":"None."}}' };

test("an outage holds nobody up, and what a slow source answered in time counts", async () => {
  const sections = Array.from({ length: 60 }, (_, at) => `28 U.S.C. § ${1300 + at}`).join("; ");
  const asked: string[] = [];
  const down: CitationTransport = {
    ...silentTransport,
    probe: (connector, key) => {
      asked.push(key);
      return new Promise((resolve) => {
        setTimeout(() => resolve({ error: `${connector} is unreachable.`, code: "unreachable" }), 20);
      });
    },
  };
  const verdicts = await verifyCitationsInText(sections, { transport: down });
  expect(verdicts.map(({ sourceFailure }) => sourceFailure)).toEqual(Array(60).fill("unreachable"));
  expect(asked.length).toBeLessThan(20);

  const slow: CitationTransport = {
    ...silentTransport,
    probe: (_, key) =>
      key.endsWith("1300")
        ? Promise.resolve({ status: 200, body: '{"result":{"bodyText":"The text."}}' })
        : new Promise(() => {}),
  };
  const late = await verifyCitationsInText(sections, { transport: slow }, { timeLimitMs: 50 });
  expect(late.map(({ verdict }) => verdict)).toEqual(["verified", ...Array(59).fill("unverifiable")]);
});

test("only a source can say that a section does not exist, not a gateway without the route", async () => {
  const answering = (body: string): CitationTransport => ({
    ...silentTransport,
    probe: async () => ({ status: 404, body }),
  });
  const verdictOf = async (body: string) =>
    (await verifyCitationsInText("28 U.S.C. § 1331", { transport: answering(body) }))[0]?.verdict;
  expect(await verdictOf(MISS.body)).toBe("not_found");
  expect(await verdictOf("<h1>Not Found</h1>")).toBe("unverifiable");
  expect(await verdictOf('{"code":"not_found","error":"There is no such route."}')).toBe("unverifiable");
});

test("a section that only its publisher confirms leaves its quotation unchecked", async () => {
  const transport: CitationTransport = {
    ...silentTransport,
    probe: async (connector) => (connector === "usc-section" ? { status: 200, body: "§ 1 exists." } : MISS),
  };
  const quoted = 'Section 1 provides: "No person shall do anything at all." 1 U.S.C. § 1.';
  const [checked] = await verifyCitationsInText(quoted, { transport });
  expect(checked).toMatchObject({
    verdict: "unverifiable",
    source: "uscode",
    quoteUnchecked: true,
    coverageMiss: true,
  });
  const [plain] = await verifyCitationsInText("1 U.S.C. § 1", { transport });
  expect(plain).toMatchObject({ verdict: "verified", source: "uscode" });
  const [beyond] = await verifyCitationsInText("99 U.S.C. § 1", { transport });
  expect(beyond).toMatchObject({ verdict: "not_found", detail: expect.stringContaining("no title 99") });
});

test("a section of which only the heading is served is neither misquoted nor without its subdivisions", async () => {
  const body = JSON.stringify({ result: { catchline: "Punitive damages", bodyText: "" } });
  const transport: CitationTransport = { ...silentTransport, probe: async () => ({ status: 200, body }) };
  const verdictOf = async (text: string) => (await verifyCitationsInText(text, { transport }))[0];
  expect(await verdictOf("Fla. Stat. § 768.72(1)")).toMatchObject({ verdict: "verified" });
  expect(
    await verdictOf('Fla. Stat. § 768.72(1) provides: "No claim for punitive damages is permitted."'),
  ).toMatchObject({ verdict: "unverifiable", quoteUnchecked: true });
});

test("a footnote's number before a title of one digit is told from a title of two", async () => {
  const transport: CitationTransport = {
    ...silentTransport,
    probe: async (connector, key) =>
      connector === "usc-section" && key.startsWith("8:") ? { status: 200, body: "§ 1159 exists." } : MISS,
  };
  const [section] = await verifyCitationsInText("18 U.S.C. § 1159(c)", { transport });
  expect(section).toMatchObject({ verdict: "ambiguous", detail: expect.stringContaining('If "1" is the number') });
  const [missing] = await verifyCitationsInText("17 U.S.C. § 99999", { transport });
  expect(missing?.verdict).toBe("not_found");
});

test("what the corpus does not carry is not asked for", async () => {
  const transport = transportTo(gateway.url, "test");
  const [verdict] = await verifyCitationsInText(
    "Fla. Stat. § 768.72",
    { transport },
    { coverage: new Set(["us:rules"]) },
  );
  expect(verdict).toMatchObject({ verdict: "unverifiable", coverageMiss: true });
  expect(verdict?.detail).toContain("doesn't cover statutes for FL");
  expect(transport.asked).toEqual([]);
});

test("an invented case is not confirmed by a real page, nor by the cache, and a bare page shows whose it is", async () => {
  const stored = new Map<string, CachedVerdict>();
  const cache = {
    get: (id: string) => stored.get(id),
    set: (id: string, verdict: CachedVerdict) => stored.set(id, verdict),
  };
  const check = async (text: string) => {
    const verdicts = await verifyCitationsInText(text, { transport: transportTo(gateway.url, "test"), cache });
    return verdicts.map(({ verdict, detail, occurrences: [place] }) => [verdict, place?.start, detail?.slice(0, 46)]);
  };
  const real = "Dean Milk Co. v. City of Madison, 340 U.S. 349 (1951).";
  const other = "This citation resolves to a different case: De";
  expect(await check(real)).toEqual([["verified", 34, "Dean Milk Co. v. City of Madison"]]);
  expect(await check("See 340 U.S. 349.")).toEqual([["verified", 4, "Dean Milk Co. v. City of Madison"]]);
  expect(await check(`${real} Ostrow Cartage v. Village of Pell, 340 U.S. 349 (1951).`)).toEqual([
    ["verified", 34, "Dean Milk Co. v. City of Madison"],
    ["ambiguous", 90, other],
  ]);
  for (const name of ["Matter of Acme Holdings", "*The Golden Fleece*", "Estate of Zezi"]) {
    expect(await check(`${name}, 340 U.S. 349`)).toEqual([["ambiguous", name.length + 2, other]]);
  }
  expect((await check("The Golden Fleece, 340 U.S. 349"))[0]?.[0]).toBe("ambiguous");
});

test("of two cases without a page in one volume each is looked for by its own name", async () => {
  const asked: string[] = [];
  const transport: CitationTransport = {
    ...silentTransport,
    resolveCaseByName: async ({ name }) => {
      asked.push(name);
      return name === "Iancu v. Brunetti" ? [{ clusterId: 1, caseName: name }] : [];
    },
  };
  const text = "Iancu v. Brunetti, 588 U.S. ___ (Fed. Cir. 2019); Zezi v. Rudazer, 588 U.S. ___ (Fed. Cir. 2019).";
  const verdicts = await verifyCitationsInText(text, { transport });
  expect(verdicts.map(({ verdict }) => verdict)).toEqual(["verified", "unverifiable"]);
  expect(asked).toEqual(["Iancu v. Brunetti", "Zezi v. Rudazer"]);
});

test("one case can't be of two circuits, nor of a state's high court and the one below it", async () => {
  const transport: CitationTransport = {
    ...silentTransport,
    lookupCaseCitations: async (cites) =>
      cites.map((citation) => ({ citation, status: 200, caseName: "Poe v. Doe", candidates: [] })),
  };
  const seen = async (text: string) =>
    (await verifyCitationsInText(text, { transport })).map(
      ({ verdict, occurrences }) => `${verdict} ${occurrences.length}`,
    );
  const poe = "Poe v. Doe, 644 S.W.2d 449";
  expect(await seen(`${poe} (Tex. 1982); ${poe} (Tex. App.—Waco 1982). Poe, 644 S.W.2d at 451.`)).toEqual([
    "verified 1",
    "ambiguous 2",
  ]);
  const [high, chancery] = ["Poe v. Doe, 698 A.2d 959 (Del. 1996)", "Poe v. Doe, 698 A.2d 959, 967 (Del. Ch. 1996)"];
  expect(await seen(`${high}; ${chancery}.`)).toEqual(["ambiguous 2"]);
  for (const [one, other] of [
    ["1 F.3d 2 (2d Cir. 1993)", "1 F.3d 2, 4 (2nd Cir. 1993)"],
    ["1 N.E.2d 2 (N.Y. 1936)", "1 N.E.2d 2 (N.Y. Ct. App. 1936)"],
  ])
    expect(await seen(`Poe v. Doe, ${one}; Poe v. Doe, ${other}.`)).toEqual(["verified 2"]);
});

test("an order that denies review stands in no index of opinions", async () => {
  const transport: CitationTransport = {
    ...silentTransport,
    lookupCaseCitations: async (cites) => cites.map((citation) => ({ citation, status: 404, candidates: [] })),
  };
  const verdicts = await verifyCitationsInText(
    "Poe v. Doe, 428 F.2d 1071 (D.C. Cir. 1970), cert. denied, 400 U.S. 925 (1970).",
    { transport },
  );
  expect(verdicts.map(({ raw, verdict }) => `${raw} ${verdict}`)).toEqual([
    "428 F.2d 1071 not_found",
    "400 U.S. 925 unverifiable",
  ]);
});

test("a footnote's number before a volume makes no case an invented one", async () => {
  const verdicts = await verifyCitationsInText("1504 U.S. 555 (1992). 2999 U.S. 555 (1992).", {
    transport: transportTo(gateway.url, "test"),
  });
  expect(verdicts.map(({ verdict }) => verdict)).toEqual(["ambiguous", "not_found"]);
  expect(verdicts[0]?.detail).toMatch(/there is 504 U\.S\. 555, Lujan .* If "1" is the number of a footnote/);

  const ofTwoDigits = ["50 U.S. 7", "12 ND 12"];
  const transport: CitationTransport = {
    ...silentTransport,
    lookupCaseCitations: async (citations) =>
      citations.map((citation) => ({ citation, status: ofTwoDigits.includes(citation) ? 200 : 404, candidates: [] })),
  };
  const [ofYear, behindTen] = await verifyCitationsInText("Doe v. Roe, 2012 ND 12. 1050 U.S. 7 (1850).", { transport });
  expect(behindTen?.detail).toContain('If "10" is the number of a footnote');
  expect(ofYear?.detail).not.toContain("footnote");
});

test("a wrong year or court is told, and so is that a case's own words were not compared", async () => {
  const detailOf = async (text: string) => {
    const [verdict] = await verifyCitationsInText(text, { transport: transportTo(gateway.url, "test") });
    return `${verdict?.verdict}: ${verdict?.detail}`;
  };
  expect(await detailOf("Lujan v. Defenders of Wildlife, 504 U.S. 555, 560 (1995)")).toMatch(
    /^ambiguous: Lujan .* was decided in 1992, not 1995/,
  );
  expect(await detailOf("Lujan v. Defenders of Wildlife, 504 U.S. 555 (11th Cir. 1992)")).toMatch(
    /^ambiguous: Lujan .* by the Supreme Court .* \(11th Cir\.\)/,
  );
  expect(await detailOf("Ezell v. Chicago, 651 F.3d 684 (N.D. Ill. 2011)")).toMatch(
    /^ambiguous: Ezell .* by a federal court of appeals, .* \(N\.D\. Ill\.\)/,
  );
  expect(await detailOf("Ezell v. Chicago, 651 F.3d 684 (7th Cir. 2011)")).toMatch(/^verified/);
  expect(await detailOf("“Standing is a matter of taste.” Lujan v. Defenders of Wildlife, 504 U.S. 555 (1992).")).toBe(
    "verified: Lujan v. Defenders of Wildlife — the words quoted from it were NOT compared with the opinion.",
  );
});

/** As it is copied out of the court's files: with a number beside each line, and a stamp on each page. */
function asFiled(brief: string): string {
  const lines = brief.split("\n").flatMap((paragraph) => paragraph.match(/.{1,85}(?: |$)/g) ?? [""]);
  const numbered = lines.map((line, at) => `${(at % 28) + 1}  ${line}`);
  const pages = Array.from({ length: Math.ceil(lines.length / 28) }, (_, at) => numbered.slice(at * 28, at * 28 + 28));
  return pages
    .map((page, at) => [...page, `- ${at + 1} -`].join("\n"))
    .join("\nCase 3:20-cv-01234-ABC   Document 55   Filed 01/02/21   Page 6 of 20\n");
}

test("a sound brief full of quotations raises no question, and each invented one in it does", async () => {
  const brief = readFileSync(new URL("samples/brief.txt", import.meta.url), "utf8");
  const doubted = async (text: string) => {
    const verdicts = await verifyCitationsInText(text, { transport: transportTo(gateway.url, "test") });
    return verdicts.filter(({ verdict }) => verdict !== "verified").map(({ raw, verdict }) => `${verdict} ${raw}`);
  };
  expect(await doubted(brief)).toEqual([]);
  expect(await doubted(asFiled(brief))).toEqual([]);
  const invented = brief
    .replace("particular parts of materials in the record", "whatever a careful reader would look at")
    .replace("or otherwise to discriminate against any individual", "or to treat anybody with less respect")
    .replace("may decline to exercise supplemental jurisdiction", "has to hear every claim that it likes")
    .replace("a reasonable attorney’s fee as part of the costs", "whatever its lawyers have charged for their work");
  expect(await doubted(invented)).toEqual([
    "misquoted 42 U.S.C. § 2000e-2(a)(1)",
    "unverifiable 28 U.S.C. § 1367(c)(3)",
    "unverifiable 42 U.S.C. § 1988(b)",
    "misquoted Fed. R. Civ. P. 56",
  ]);
});

test("real cases are known by their own names, and by no others", async () => {
  const index = readFileSync("local/services/corpus/case-index.jsonl", "utf8").trim().split("\n");
  const cases = index.filter((_, place) => place % 12 === 0).map((row) => JSON.parse(row) as IndexedCase);
  const memoOf = (nameAt: (place: number) => string | undefined) =>
    cases
      .map(({ citation, year }, place) => `It is settled. See ${nameAt(place)}, ${citation}, 12 (${year}).`)
      .join("\n");
  const mismatches = async (memo: string) => {
    const verdicts = await verifyCitationsInText(memo, { transport: transportTo(gateway.url, "test") });
    expect(verdicts).toHaveLength(cases.length);
    return verdicts.filter(({ caseNameMismatch }) => caseNameMismatch).length;
  };
  expect(await mismatches(memoOf((place) => cases[place]?.caseName))).toBe(0);
  const ofOthers = await mismatches(memoOf((place) => cases[(place + 7) % cases.length]?.caseName));
  expect(ofOthers).toBeGreaterThan(cases.length * 0.98);
});
