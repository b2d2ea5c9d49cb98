/*
 * Feeds sample entries to applyLiveRuleForms and checks, through the citation parser, what was
 * learned and why entries were refused. The last two tests call ensureLiveRuleForms with a made-up
 * clock and transport. Its record of the last question lives in the module and outlasts a test, so
 * their order and times matter.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { replaceLearnedRuleForms } from "../../citations/known-rule-forms";
import { parseCitations } from "../../citations/parse-citations";
import { silentTransport } from "../testing";
import type { SourceAnswer } from "../transport";
import { applyLiveRuleForms, ensureLiveRuleForms } from "./live-rule-forms";

// The void matters: Vitest runs a function returned from beforeEach as a cleanup, and a spy is a
// function.
beforeEach(() => void vi.spyOn(console, "warn").mockImplementation(() => undefined));
// Learned forms are shared by the whole module, so they would otherwise be known in the next test.
afterEach(() => replaceLearnedRuleForms([]));

const entry = (jurisdiction: string, display: string, citationKey: string, more = {}) => ({
  jurisdiction,
  example: { display, citationKey },
  ...more,
});
const keysIn = (text: string) => parseCitations(text).map(({ key, pinpoints = [] }) => [key, ...pinpoints].join(" "));

test("a set is learned from one sample, and its rules are found from then on", () => {
  expect(keysIn("Ga. St. Bar R. 4-102(d)")).toEqual([]);
  const summary = applyLiveRuleForms({
    version: "7",
    forms: [
      entry("GA", "Ga. St. Bar R. 4-102", "sbr-4-102"),
      entry("ok", "Okla. R. 5:17", "r-5-17"),
      entry("mn", "Minn. Zezi R. 5:17", "zezi-5-17"),
      entry("ia", "Iowa Zezi R. 1.981", "1.981", { keyPrefix: "" }),
    ],
  });
  // The Oklahoma entry is dropped, as no pattern says how a form names that state. "GA" counts,
  // since the code is lowercased first.
  expect(summary).toEqual({ version: "7", offered: 4, added: 3, dropped: { "names no jurisdiction": 1 } });
  expect(keysIn("Ga. St. Bar R. 4-102(d); Minn. Zezi R. 6:18; Iowa Zezi R. 2.1; Fed. R. Civ. P. 12")).toEqual([
    "ga:sbr-4-102 (d)",
    "mn:zezi-6-18",
    "ia:2.1",
    "us:frcp-12",
  ]);
});

test.each<[reason: string, ...forms: unknown[]]>([
  ["not the rules corpus", entry("ga", "Ga. St. Bar R. 1", "s-1", { corpus: null })],
  ["malformed", entry("geo", "Ga. St. Bar R. 1", "s-1")],
  ["malformed", entry("ga", `Ga. ${"x".repeat(155)} 1`, "s-1")],
  ["no trailing rule number", entry("ga", "Ga. St. Bar R.", "s-1")],
  ["number does not reproduce key", entry("ga", "Ga. St. Bar R. 1", "s-2")],
  ["number does not reproduce key", entry("ia", "Iowa Zezi R. 1", "1")],
  ["already baked", entry("us", "Fed.R.Civ.P. 5", "other-5")],
  ["names no jurisdiction", entry("ga", "St. Bar R. 5", "s-5")],
  ["names no jurisdiction", entry("me", "Me. R. Zezi 5", "s-5")],
  ["ambiguous", entry("ga", "Ga. St. Bar R. 1", "a-1"), entry("ga", "Ga. St.Bar R. 1", "b-1")],
])("a form is refused: %s", (reason, ...forms) => {
  expect(applyLiveRuleForms({ forms })).toMatchObject({ added: 0, dropped: { [reason]: 1 } });
});

test("runs share one question, which is asked again only when its answer has aged", async () => {
  let asked = 0;
  let answer: SourceAnswer = { status: 200, body: '{"forms":[]}' };
  const citationForms = async () => {
    asked++;
    return answer;
  };
  const transport = { ...silentTransport, citationForms };
  const minute = 60_000;
  // Passes the time as an argument, so hours go by without fake timers.
  const at = (minutes: number) => ensureLiveRuleForms(transport, undefined, 1e12 + minutes * minute);
  await Promise.all([at(0), at(0)]);
  await at(359);
  expect(asked).toBe(1);
  answer = { status: 200, body: "no json" };
  // An answer holds for 360 minutes, so this call asks again. It gets no JSON, and a failure holds
  // for only 15: 374 is too early, 375 isn't.
  await at(360);
  await at(374);
  expect(asked).toBe(2);
  await at(375);
  expect(asked).toBe(3);
});

test("a silent service holds nobody up for long", async () => {
  vi.useFakeTimers();
  const transport = { citationForms: () => new Promise<SourceAnswer>(() => undefined) };
  // Starts at 2e12, long after the times above, so the earlier record has aged. The promise never
  // settles and stays in flight in the module, so a later test here would wait on it.
  const first = ensureLiveRuleForms(transport, undefined, 2e12);
  const second = ensureLiveRuleForms(transport, undefined, 2e12);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await Promise.all([first, second])).toEqual([undefined, undefined]);
  vi.useRealTimers();
});
