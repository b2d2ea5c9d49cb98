import { expect, test } from "vitest";
import { silentTransport } from "../testing";
import type { CaseLookupRow, CaseNameQuery } from "../transport";
import { verifyCitationsInText } from "../verify";
import { candidatesFromClusters, matchRows, pickCandidateByName } from "./case-lookup";
import { findByName } from "./find-by-name";

const row = (citation: string, normalized: string[] = []): CaseLookupRow => ({
  citation,
  status: 200,
  normalized,
  candidates: [],
});

test("each citation gets its own row, not one that happens to hold its text", () => {
  const rows = [
    row(""),
    row("3 U.S. 5"),
    row("13 U.S. 5"),
    row("13 U.S. 54"),
    row("x", ["550 U.S. 544"]),
    row("1 F.2d 3"),
  ];
  // The third citation, with its spaced "U. S.", equals no row and holds none, so it stays without
  // one. The fourth gets "x" through the normalized form, and the last finds its row in the
  // second, looser pass because "See " stands before it.
  const matched = matchRows(["13 U.S. 54", "13 U.S. 5", "550 U. S. 544", "550 U.S. 544", "See 1 F.2d 3"], rows);
  expect(matched.map((each) => each?.citation)).toEqual(["13 U.S. 54", "13 U.S. 5", undefined, "x", "1 F.2d 3"]);
});

// In the fourth case "State" is noise, which leaves one word, and a tie on one word settles
// nothing. In the fifth a single shared word is enough, because no other opinion has any.
test.each<[drafted: string, names: string[], picked: string | undefined]>([
  ["Green v. Brown", ["White v. Black", "Brown v. Green", "Green v. Gray"], "Brown v. Green"],
  ["Green v. Brown", ["Green v. Gray", "Brown v. White"], undefined],
  ["Green v. Brown", ["Green v. Brown", "Brown v. Green"], "Green v. Brown"],
  ["State v. Green", ["State v. Green", "Green v. State"], undefined],
  ["Green v. Brown", ["Green v. Gray", "White v. Black"], "Green v. Gray"],
  ["", ["Green v. Gray", "White v. Black"], undefined],
])("of several opinions a draft's %s means %j: %s", (drafted, names, picked) => {
  // No `id` is given, so the cluster's number has to be read from the URL.
  const clusters = names.map((name, i) => ({ absolute_url: `/opinion/${i}/x/`, case_name: name }));
  expect(pickCandidateByName(drafted, candidatesFromClusters(clusters))?.caseName).toBe(picked);
});

test("a case that only its name can find is verified, doubted, or found elsewhere", async () => {
  const smith = { clusterId: 1, caseName: "Smithson v. Jonas Mills", court: "Fla. 3d DCA", docketNumber: "3D20-1234" };
  // The keys are the courts as the index is asked for them: "Fla. 3d DCA" in the draft has to
  // arrive as "Fla. 3rd DCA". Two clusters whose docket numbers differ only in case and
  // punctuation are one case, but 3D20-1234 and 5 are two. The "fl" entry serves the search beyond
  // the named court.
  const courts: Record<string, (typeof smith)[] | "unsupported_key"> = {
    "Fla. 3rd DCA": [smith, { ...smith, clusterId: 2, docketNumber: "3d20 1234" }],
    "Fla. 4th DCA": [],
    "Fla. Zezi Ct.": "unsupported_key",
    "Ga. Ct. App.": [smith, { ...smith, clusterId: 3, docketNumber: "5" }],
    fl: [smith],
  };
  const resolveCaseByName = async ({ court }: CaseNameQuery) => {
    const rows = courts[court] ?? [];
    return rows === "unsupported_key" ? { error: "No such court.", code: rows } : rows;
  };
  const find = async (court: string) => {
    const found = await findByName("1 So. 3d 2", { name: "Smithson v. Jonas Mills", court }, { resolveCaseByName });
    return found && `${found.verdict}: ${found.detail?.split(":")[0]}`;
  };
  expect(await find("Fla. 3d DCA")).toBe("verified: Found by name");
  expect(await find("Fla. 4th DCA")).toBe(
    "ambiguous: Found by name, but not in the court the citation names (Fla. 4th DCA)",
  );
  expect(await find("Fla. Zezi Ct.")).toBe("verified: Found by name");
  expect(await find("Ga. Ct. App.")).toContain("(2 cases in that court match this caption)");
  expect(await find("Tex. App.")).toBeUndefined();
});

/** An index that answers every page of a case with the case, and may have its opinion. */
const indexOfTibble = (text?: string) => ({
  ...silentTransport,
  lookupCaseCitations: async (citations: string[]) =>
    citations.map((citation) => ({
      citation,
      status: 200,
      caseName: "Tibble v. Edison International",
      year: 2015,
      candidates: candidatesFromClusters([
        { id: 1, case_name: "Tibble v. Edison International", citations: ["575 U.S. 523", "135 S. Ct. 1823"] },
      ]),
    })),
  readOpinion: async () => (text ? { text } : {}),
});
/**
 * Star pages run from 524 to 531, so 530 can be confirmed and 532 lies past the end.
 */
const MARKED = "The question *524 is one *525 of time. *526 *527 *528 *529 *530 *531 It is so ordered.";

// The first page needs no opinion to be confirmed, a later one does. Star pages of another
// reporter (*1825) confirm nothing about page 530, and one pinpoint out of reach (811) is enough
// to leave the citation's pages unchecked.
test.each([
  ["575 U.S. 523 (2015)", undefined, "verified", "Tibble v. Edison International"],
  ["575 U.S. 523, 523 (2015)", undefined, "verified", "Tibble v. Edison International"],
  ["575 U.S. 523, 530 (2015)", undefined, "verified", "Tibble v. Edison International — page not checked."],
  ["575 U.S. 523, 530 (2015)", "*1825 of *1826 another reporter", "verified", "… — page not checked."],
  ["575 U.S. 523, 530 (2015)", MARKED, "verified", "Tibble v. Edison International"],
  ["575 U.S. 523, 530, 135 S. Ct. 1823 (2015)", undefined, "verified", "… — page not checked."],
  ["575 U.S. 523, 135 S. Ct. 1823 (2015)", undefined, "verified", "Tibble v. Edison International"],
  ["575 U.S. 523, 524–25, 530 & n.1 (2015)", MARKED, "verified", "Tibble v. Edison International"],
  ["575 U.S. 523, 530, 811 (2015)", MARKED, "verified", "… — page not checked."],
  ["575 U.S. 523, 532 (2015)", MARKED, "ambiguous", "… has no page 532: it ends at page 531. Correct the page."],
  ["575 U.S. 811 (2015)", undefined, "ambiguous", "575 U.S. 811 resolves to …, which begins at 575 U.S. 523."],
  ["135 S. Ct. 1823 (2015)", undefined, "verified", "Tibble v. Edison International"],
])("Tibble at %s, its opinion being %j: %s", async (cited, opinion, verdict, detail) => {
  const [found] = await verifyCitationsInText(`Tibble v. Edison Int’l, ${cited}.`, {
    transport: indexOfTibble(opinion),
  });
  expect(found).toMatchObject({
    verdict,
    detail: expect.stringContaining(detail.replace("…", "Tibble v. Edison International")),
  });
  // The flag and the wording have to go together, in both directions.
  expect(found?.pageUnchecked === true).toBe(detail.includes("page not checked"));
});

test("a page is looked up again when the opinion could not be read the first time", async () => {
  let opinion: { text: string } | { error: string } = { error: "The source is busy." };
  // `readOpinion` reads the variable at each call, so the assignment below changes what the second
  // check gets. If the first verdict had been served again from the shared cache, page 532 would
  // still pass.
  const deps = { transport: { ...indexOfTibble(), readOpinion: async () => opinion }, cache: new Map() };
  const check = async () =>
    (await verifyCitationsInText("Tibble v. Edison Int’l, 575 U.S. 523, 532 (2015).", deps))[0]?.verdict;
  expect(await check()).toBe("verified");
  opinion = { text: MARKED };
  expect(await check()).toBe("ambiguous");
});
