/*
 * Runs the answers of the local registry through the shared code that reads records, derives
 * limits and checks briefs, so a record has to be usable there and not merely present. It covers
 * the preset courts, two circuits asked for by name, one circuit in depth, and the answer to an
 * unknown court.
 */
import { expect, test } from "vitest";
import { briefContentsFindings } from "../../../../shared/legal/court-rules/brief-findings";
import { effectiveLimitsFor } from "../../../../shared/legal/court-rules/length-limits";
import { courtPageReadiness } from "../../../../shared/legal/court-rules/missing-rules";
import { PRESET_COURT_IDS } from "../../../../shared/legal/court-rules/presets";
import { normalizeRegistryRecord } from "../../../../shared/legal/court-rules/read-registry-record";
import { courtFormats } from "./court-formats";

/**
 * An answer without `result`, as for an unknown court, hands undefined to the reader.
 */
const recordOf = (id: string) => {
  const { body } = courtFormats(`us:${id}`);
  return normalizeRegistryRecord("result" in body ? body.result?.[0] : undefined);
};

test.each([...PRESET_COURT_IDS, "us-cir2", "us-cirfed"])(
  "the local registry knows %s, with the rule behind it",
  (id) => {
    expect(recordOf(id)).toMatchObject({
      id,
      governingRule: { display: expect.any(String) },
      basis: { size: expect.stringMatching(/\d/) },
    });
  },
);

test("papers for a court of appeals are held to the federal rules, but to no number that its own may change", () => {
  const record = recordOf("us-cir11");
  if (!record) throw new Error("no record");
  // The federal rules come first and the circuit's own follow, without repeating a key.
  expect(record.rules.map(({ key }) => key)).toEqual(["frap-32", "frap-28", "cir11-32-3", "cir11-28-1"]);
  expect(courtPageReadiness(record)).toBe(true);
  expect(effectiveLimitsFor(record, "Appellant's Opening Brief").limits.map(({ words }) => words)).toContain(null);
  // Null stands for a limit that exists but has no figure here.
  expect(record.limits.every(({ words, pages }) => words === null && pages === null)).toBe(true);

  const brief = `UNITED STATES COURT OF APPEALS FOR THE ELEVENTH CIRCUIT
APPELLANT'S OPENING BRIEF
TABLE OF CONTENTS
TABLE OF AUTHORITIES
JURISDICTIONAL STATEMENT
STATEMENT OF THE ISSUES
STATEMENT OF THE CASE
SUMMARY OF THE ARGUMENT
The judgment is wrong.
ARGUMENT
The judgment is wrong, as shown.
CONCLUSION
Reverse.`;
  // Gives only the labels of the findings. The second check removes the heading of the summary but
  // leaves its sentence, so it is the heading that counts.
  const missing = (text: string) => briefContentsFindings(text, record.briefContents ?? []).map(({ label }) => label);
  expect(missing(brief)).toEqual([]);
  expect(missing(brief.replace("SUMMARY OF THE ARGUMENT\n", ""))).toEqual([
    "missing the Summary of the Argument (Fed. R. App. P. 28(a)(7))",
  ]);
});

test("what it doesn't know is a miss that names what it has", () => {
  const { status, body } = courtFormats("de:de-chancery");
  // The message goes on to list the records that do exist.
  expect([status, JSON.stringify(body)]).toEqual([404, expect.stringContaining("US records: us-district-flsd United")]);
  expect(courtFormats("fl:level:trial")).toMatchObject({ status: 200, body: { result: [{ id: "fl-trial" }] } });
});
