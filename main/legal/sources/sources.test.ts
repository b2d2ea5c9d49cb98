/*
 * Runs the research calls through the real transport and the real gateway post, down to a fake
 * `fetch`, so that what is checked is the request as sent and the answer as a caller reads it. The
 * corpus manifest gets a fake probe instead, and the citation reports a fake backend client. Each
 * test builds its own fakes, so neither call counts nor the set of published files carry over from
 * one to the next.
 */
import { describe, expect, test, vi } from "vitest";
import { createCitationTransport } from "../../../shared/legal/sources/citation-transport";
import { gatewayFailureText } from "../../../shared/legal/sources/failures";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import { createCitationReports } from "./citation-reports";
import { createGatewayPost } from "./gateway-post";
import { createCorpusManifest } from "./kept-corpus-manifest";

/** A gateway that gives one answer, or none. */
function ask(status: number, body: string, token: string | null = "token") {
  const reportError = vi.fn();
  const onClientUpdateRequired = vi.fn();
  const fetch = vi.fn(async (_address: string | URL | Request, _init?: RequestInit) => {
    // Status 0 stands for a network that fails. It has to throw, since a `Response` can't be built
    // with that status.
    if (status === 0) throw new Error("no route to host");
    return new Response(body, { status });
  });
  const post = createGatewayPost({
    modelBase: () => "https://gateway.test/v1",
    clientHeader: () => "desktop/1.0.0 (linux; x64)",
    onClientUpdateRequired,
    network: { fetch, attempts: 1 },
  });
  const transport = createCitationTransport({ post, getAccessToken: () => token, reportError });
  return { transport, reportError, onClientUpdateRequired, fetch };
}

test("a lookup posts with the user's token and reads each row, whatever it lacks", async () => {
  const cluster = (id: number) => ({ absolute_url: `/opinion/${id}/x/`, case_name: `Case ${id}` });
  // The first row has more clusters than are kept, the second lacks a citation, a status and the
  // address of its case, and the third has null where a value belongs.
  const rows = [
    {
      citation: "1 U.S. 1",
      status: 200,
      clusters: Array.from({ length: 10 }, (_, id) => cluster(id)),
      source: "stattera",
    },
    { source: "elsewhere", clusters: [{ case_name: "No address" }], reason: "reporter_not_indexed" },
    { citation: null, clusters: null },
  ];
  const { transport, fetch } = ask(200, JSON.stringify(rows));
  const found: unknown = await transport.lookupCaseCitations(["1 U.S. 1"]);
  const [first, second, third] = found as Record<string, unknown>[];
  expect(first).toMatchObject({ citation: "1 U.S. 1", status: 200, caseName: "Case 0", source: "stattera" });
  // Ten clusters go in and eight come out as candidates.
  expect(first?.candidates).toHaveLength(8);
  // A cluster without an address gives no candidate, yet its name still becomes `caseName`. The
  // source "elsewhere" isn't passed on, while "stattera" in the first row is.
  expect(second).toEqual({
    citation: "",
    status: 0,
    caseName: "No address",
    candidates: [],
    reason: "reporter_not_indexed",
  });
  // Null reads like a missing field: an empty citation, status 0 and no candidates.
  expect(third).toEqual({ citation: "", status: 0, candidates: [] });
  expect(fetch.mock.calls[0]).toMatchObject([
    "https://gateway.test/v1/research/citation-lookup",
    {
      headers: { authorization: "Bearer token", "x-tolvo-client": "desktop/1.0.0 (linux; x64)" },
      body: '{"citations":["1 U.S. 1"]}',
    },
  ]);
});

const REFUSAL = '{"code":"rate_limited","error":"Too many lookups today."}';

// The four expected values follow the order of the calls below. A word is the answer's own code, a
// number the bare HTTP status of an answer without one. The same status can read differently by
// body and by call: 403 is "blocked" everywhere with the refusal, but with an empty object it is
// "not_configured" for a lookup, "http_error" for a name and plain 403 for the other two.
test.each([
  [0, "", "unreachable", "unreachable", "unreachable", "unreachable"],
  [200, "no JSON", "unreachable", "unreachable", 200, 200],
  [403, REFUSAL, "blocked", "blocked", "blocked", "blocked"],
  [401, REFUSAL, "not_configured", "http_error", 401, "not_configured"],
  [403, "{}", "not_configured", "http_error", 403, 403],
  [400, "{}", "http_error", "unsupported_key", 400, "unsupported_key"],
  [404, "{}", "http_error", "http_error", 404, 404],
  [504, "{}", "http_error", "http_error", 504, 504],
])("status %s with %j: lookup %s, name %s, forms %s, probe %s", async (status, body, ...expected) => {
  const { transport, reportError } = ask(status, body);
  const answers = [
    await transport.lookupCaseCitations(["x"]),
    await transport.resolveCaseByName({ name: "A v. B", court: "Fla." }),
    await transport.citationForms(),
    await transport.probe("statutes-lookup", "fl:768.28"),
  ];
  // The code wins over the status. An answer with neither gives `false`, which no row expects.
  expect(answers.map((answer) => ("code" in answer ? answer.code : "status" in answer && answer.status))).toEqual(
    expected,
  );
  // One report for each "unreachable" and none for other failures: four when the network fails,
  // two when a 200 holds no JSON, none for a 403.
  expect(reportError).toHaveBeenCalledTimes(expected.filter((code) => code === "unreachable").length);
});

test("without a token nothing is posted; an outdated build is told so", async () => {
  // The null has to be passed explicitly, because leaving it out would give the default token.
  const signedOut = ask(200, "[]", null);
  expect(await signedOut.transport.lookupCaseCitations([])).toEqual({
    error: "Not signed in.",
    code: "not_configured",
  });
  expect(signedOut.fetch).not.toHaveBeenCalled();
  // The message is a number, not text, so only the version is handed on.
  const outdated = ask(426, '{"error":{"minVersion":"2.0.0","message":7}}');
  await outdated.transport.probe("ecfr-section", "1");
  expect(outdated.onClientUpdateRequired).toHaveBeenCalledWith({ minVersion: "2.0.0" });
});

// The rows cover a message that loses its full stop and space before the status is added, a text
// that already names 504 and so doesn't get it twice, a bare code that is moved into brackets, and
// a body that isn't JSON.
test.each([
  [504, '{"error":{"code":"upstream","message":"The source is down. "}}', "The source is down (504). [code:upstream]"],
  [504, '{"error":"Got a 504 from the source."}', "Got a 504 from the source."],
  [429, '{"error":"slow_down"}', "Search failed (429). [code:slow_down]"],
  [502, "<html>", "Search failed (502)."],
])("status %s with %s reads %s", (status, body, text) => expect(gatewayFailureText("Search", status, body)).toBe(text));

// An outage is reported by the name of the error, here "Error". The slow probe never settles, so
// neither its answer nor its `catch` is reached and nothing is reported.
test.each([
  ["kept", async () => ({ status: 200, body: '["statutes"]' }), ["statutes"], []],
  ["left out after an outage", async () => ({ status: 500, body: "" }), undefined, [["corpus-manifest", "Error"]]],
  ["left out when it is slow", () => new Promise<never>(() => undefined), undefined, []],
])("the corpus manifest is asked for once, and %s", async (_, answer, expected, reports) => {
  const probe = vi.fn(answer);
  const report = vi.fn();
  // Ten milliseconds instead of the usual wait, so the slow row ends quickly.
  const read = createCorpusManifest((found) => found as string[], probe, report, 10);
  // The second read gets the kept result without another probe, even when that result is
  // `undefined`.
  expect([await read(), await read(), probe.mock.calls.length]).toEqual([expected, expected, 1]);
  expect(report.mock.calls).toEqual(reports);
});

describe("reports on the side", () => {
  const start = (mutation = vi.fn(async (..._args: unknown[]) => null)) => {
    vi.spyOn(console, "log").mockImplementation(() => {});
    const reportError = vi.fn();
    const newBackendClient = () => ({ setAuth: () => {}, mutation: mutation as never });
    const reports = createCitationReports({
      getAccessToken: () => "token",
      newBackendClient,
      buildTag: () => "main@x",
      reportError,
    });
    // Keeps the arguments of each mutation and drops the function reference before them.
    return { reports, reportError, sent: () => mutation.mock.calls.map(([, args]) => args) };
  };
  const verdict = (kind: string, fields: object = {}) =>
    ({ kind, raw: "r".repeat(300), verdict: "not_found", ...fields }) as unknown as CitationVerdict;

  // Three calls give two sends. The first holds only a case, which isn't published, and the file
  // is still unknown, so nothing goes out. The second sends the statute with its text cut from 300
  // to 200 characters, and the third sends an empty list because the file is now known.
  test("a file's checks are published without its cases, and taken back when none are left", () => {
    const { reports, sent } = start();
    reports.publishCorpusCiteChecks("m1", "a.docx", [verdict("case")]);
    reports.publishCorpusCiteChecks("m1", "a.docx", [
      verdict("case"),
      verdict("statute", { provenance: { versionLabel: "2026" } }),
    ]);
    reports.publishCorpusCiteChecks("m1", "a.docx", []);
    // Needs no waiting: `send` reaches the mutation before its first pause. An `await` placed
    // ahead of that call would leave this list empty here.
    expect(sent()).toEqual([
      {
        matterId: "m1",
        filename: "a.docx",
        cites: [{ kind: "statute", raw: "r".repeat(200), verdict: "not_found", versionLabel: "2026" }],
      },
      { matterId: "m1", filename: "a.docx", cites: [] },
    ]);
  });

  test("a failing report only reports itself", async () => {
    const { reports, reportError } = start(vi.fn(async () => Promise.reject(new Error("offline"))));
    reports.withStatuteTelemetry({ probe: 1 }, "m1").recordUnresolved(["fl:1"]);
    // The recorder returns nothing to await. The rejection is handled in microtasks, which have
    // run by the time `setImmediate` fires.
    await new Promise(setImmediate);
    expect(reportError).toHaveBeenCalledWith("citation-telemetry", expect.any(Error));
  });
});
