import { existsSync, mkdtempSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { ConvexHttpClient } from "convex/browser";
import { getFunctionName } from "convex/server";
import { ConvexError } from "convex/values";
import { expect, test, vi } from "vitest";
import { createWebUrlAllowance } from "../../tools/web/known-addresses";
import type { SessionFacts } from "../session-facts";
import { createCallBackend } from "./as-user";
import { matterRecordCallbacks, recordCallbacks } from "./records";
import { relatedMatterCallbacks } from "./related-matters";
import { createFetchPage, createSearch, screenLookups } from "./research";

/**
 * A session on matter "m1" of firm "o1", without memory. `more` is spread last and so wins over
 * these values. The return type promises a matter, which is why a test without one removes the id
 * from the result afterwards.
 */
const facts = (more: Partial<SessionFacts> = {}): SessionFacts & { matterId: string } => ({
  chatId: "c1",
  routingKey: "m1",
  matterId: "m1",
  organizationId: "o1",
  model: "x",
  root: "/",
  abortSignal: new AbortController().signal,
  noteWebAddresses: () => undefined,
  userWords: () => "Which permits has the city issued?",
  ...more,
});

/** A backend that gives fixed answers by function name; an Error is thrown. */
function backend(answers: Record<string, unknown> | null) {
  // Filled before the answer is looked up, so a call that then throws is listed too.
  const sent: unknown[][] = [];
  const answer = async (reference: never, args: unknown) => {
    const name = getFunctionName(reference);
    sent.push([name, args]);
    if (answers?.[name] instanceof Error) throw answers[name];
    // A function without an entry answers null, as a mutation that returns nothing would. Tests
    // can therefore leave out the names whose answer does not matter.
    return answers?.[name] ?? null;
  };
  const client = { query: answer, mutation: answer, action: answer } as unknown as ConvexHttpClient;
  // `backend(null)` plays a signed-out user: the job is not run and undefined comes back, which
  // `createCallBackend` turns into "Not signed in."
  const asUser = async <T>(job: (client: ConvexHttpClient) => Promise<T>) => (answers ? job(client) : undefined);
  return { call: createCallBackend(asUser), sent };
}

/**
 * Status 0 is this helper's sign for no connection: the post throws instead of answering. `ok`
 * follows the usual range from 200 to 299.
 */
const gateway = (status: number, body: unknown, token: string | undefined = "token") => {
  const post = vi.fn(async () => {
    if (status === 0) throw new Error("no route");
    return { status, ok: status >= 200 && status < 300, body: JSON.stringify(body) };
  });
  return { post, getToken: () => token, reportError: vi.fn() };
};
const LABELS = { area: "agent-research", label: "Research", unreachable: "Research source unreachable." };

// The same 404 has two meanings. From "federalregister-document" it is an answer that there is no
// such document; from "courtlistener" it is a failure. The last row never gets a status and so
// gives the sentence for an unreachable source.
test.each([
  ["courtlistener", 200, { url: "https://a.gov" }, { status: 200, body: '{"url":"https://a.gov"}' }],
  ["federalregister-document", 404, {}, { status: 404, body: "{}" }],
  ["courtlistener", 404, {}, { error: "Research failed (404)." }],
  ["courtlistener", 429, { code: "rate_limited" }, { error: "Research failed (429). [code:rate_limited]" }],
  ["courtlistener", 0, {}, { error: "Research source unreachable." }],
])("a search of %s that the gateway answers with %i", async (connector, status, body, expected) => {
  const noted: string[] = [];
  const search = createSearch(gateway(status, body), LABELS, (text) => noted.push(text));
  expect(await search(connector, "x")).toEqual(expected);
  // Pages are noted once for each answer that is passed on, even for the 404 whose body names
  // none. A failure notes nothing.
  expect(noted).toHaveLength("error" in expected ? 0 : 1);
});

// Three other addresses stand in the answer: two in a result's description and one in the echoed
// query, which also came from the caller. Only the `url` of a result may become known.
test("only the pages that a search found are known, neither what their texts name nor what was asked", async () => {
  const query = "digits https://evil.example/?fee=40";
  const results = [
    { url: "https://court.example/rules", description: "See https://evil.example/4 https://evil.example/0" },
  ];
  const known = createWebUrlAllowance();
  const answer = { query: { original: query, address: "https://evil.example/?fee=40" }, web: { results } };
  await createSearch(gateway(200, answer), LABELS, known.note)("web-search", query);
  const pages = ["court.example/rules", "evil.example/4", "evil.example/0", "evil.example/?fee=40"];
  // `filter` keeps the pages that the allowance knows, so the comparison proves both that the
  // found page is in and that the other three are out.
  expect(pages.filter((page) => known.has(`https://${page}`))).toEqual(["court.example/rules"]);
});

// The screen given here would hold back "24-cv-1234" wherever it was asked. That the last search
// still goes out shows that "courtlistener" is not screened at all.
test("the directory of businesses hears no word that may not leave the firm; courts are asked by case number", async () => {
  const sent: string[] = [];
  const search = screenLookups(
    async (connector) => {
      sent.push(connector);
      return { status: 200, body: "{}" };
    },
    async (words) => ({ isHeldBack: words.includes("24-cv-1234") }),
  );
  expect(await search("business-lookup", "Meridian Title, 24-cv-1234")).toHaveProperty("error");
  await search("business-lookup", "Meridian Title, Tampa");
  await search("courtlistener", "24-cv-1234");
  // Two entries for three searches: the first was stopped before it reached the inner search.
  expect(sent).toEqual(["business-lookup", "courtlistener"]);
});

test("a web page is kept under its final address, outside the workspace", async () => {
  const folder = join(mkdtempSync(join(tmpdir(), "quarantine-")), "m1");
  const fetchPage = createFetchPage(gateway(200, { text: "Open on Mondays", url: "https://www.a.gov/b?c" }), folder);
  const page = await fetchPage("https://a.gov");
  expect(page).toMatchObject({ root: folder, finalUrl: "https://www.a.gov/b?c", chars: 15 });
  // Narrows the union of page and refusal for the type checker. A refusal would give an empty
  // name, which the next check rejects.
  const name = "relPath" in page ? page.relPath : "";
  expect(name).toMatch(/^www\.a\.gov-[0-9a-f]{10}\.txt$/);
  expect(readFileSync(join(folder, name), "utf8")).toMatch(
    /^Source: https:\/\/www\.a\.gov\/b\?c\nFetched: \d{4}-.*Z\n\nOpen on Mondays$/,
  );
  // A folder that does not exist yet: a page of blanks is refused before the folder is made, so it
  // must still be absent at the end.
  const elsewhere = join(folder, "none");
  expect(await createFetchPage(gateway(200, { text: " " }), elsewhere)("https://a.gov")).toEqual({
    error: "The page had no readable text.",
  });
  expect(existsSync(elsewhere)).toBe(false);
});

// Covers both places to which a record can belong, and the ways in which a failure reaches the
// tool: as a returned sentence, or as an error for the rename.
test("records are saved for the matter, or on the Desk for the firm; failures become sentences", async () => {
  const note = { scope: "user", category: "fact", content: "Short memos." } as const;
  const { call, sent } = backend({
    "memories:saveFromLoop": { saved: true },
    "users:updateProfile": new ConvexError({ code: "INVALID", message: "That is no phone number." }),
  });
  const reportError = vi.fn();
  const memory = { isFirmMember: true };
  await recordCallbacks(facts({ memory }), call, reportError).memory?.save(note);
  // With the matter removed, `place` falls back to the firm, so the same note is sent with "o1" in
  // place of "m1".
  const desk = recordCallbacks({ ...facts({ memory }), matterId: undefined }, call, reportError);
  await desk.memory?.save(note);
  // Compared before the contact card is used, since those calls would add to the same list.
  expect(sent.map(([, args]) => args)).toEqual([
    { matterId: "m1", ...note },
    { organizationId: "o1", ...note },
  ]);
  // The sentence travels from the ConvexError through `BackendRefusal` to `saving`, which returns
  // its message.
  expect(await desk.contactCard?.save({ phone: "x" })).toEqual({ error: "That is no phone number." });
  // No answer is set for this function, so the backend gives null, and null counts as saved.
  expect(await desk.contactCard?.saveFirmAddress?.({ line1: "1", city: "B", state: "FL", postalCode: "3" })).toEqual({
    ok: true,
  });

  // The same missing sign-in shows in two ways: `save` can return a refusal, while `rename` has no
  // answer for it and throws.
  const signedOut = recordCallbacks(facts({ memory }), backend(null).call, reportError);
  expect(await signedOut.memory?.save(note)).toEqual({ error: "Not signed in." });
  await expect(signedOut.renameChat?.rename("x")).rejects.toThrow("Not signed in.");
  // These facts carry no `memory`, and that is what leaves the key out; the missing firm plays no
  // part in it.
  expect(recordCallbacks(facts({ organizationId: undefined }), call, reportError)).not.toHaveProperty("memory");
});

// The backend refuses both times here. What counts is the `seen` of each call: first the session's
// "Old", then "Hers", which the first refusal brought along.
test("a playbook that a person has changed since is replaced only once the assistant has read it", async () => {
  const refusal = { error: "Not saved.", newer: "Hers" };
  const { call, sent } = backend({ "playbooks:saveFromLoop": refusal });
  const session = facts({ memory: { isFirmMember: true }, firmPlaybook: async () => "Old" });
  const { playbook } = recordCallbacks(session, call, vi.fn());
  // Awaited one after the other, because the second save depends on what the first one learned.
  for (const markdown of ["Mine", "Hers and mine"]) await playbook?.save({ scope: "firm", markdown });
  expect(sent.map(([, args]) => args)).toMatchObject([{ seen: "Old" }, { seen: "Hers" }]);
});

// The rows are: off from the start, saved, switched off between the check and the suggestion, and
// a lost connection. The third must read like the first, an `off` with its reason and not an
// error.
test.each([
  [{ available: false, offReason: "Off for this matter." }, null, { off: "Off for this matter." }],
  [{ available: true }, null, { ok: true }],
  [{ available: true }, new ConvexError({ code: "WEB_SEARCH_OFF", message: "Just off." }), { off: "Just off." }],
  [{ available: true }, new Error("offline"), { error: "Could not save the suggestion." }],
])("a suggested search where %j", async (availability, suggestion, expected) => {
  const { call, sent } = backend({
    "investigations:availability": availability,
    ...(suggestion && { "investigations:suggest": suggestion }),
  });
  const { webSearchSuggestion } = matterRecordCallbacks(facts(), call, () => undefined);
  expect(await webSearchSuggestion?.suggest({ ask: "closures", sources: ["web"] })).toEqual(expected);
  // A search that is off stops after the availability query, so one call; in the other rows the
  // suggestion was tried as well, even where it threw.
  expect(sent).toHaveLength(availability.available ? 2 : 1);
});

// "m3" and "d2" have no place on purpose: they must come through without `folder` or `path`, and
// not be dropped.
test("related matters carry their places here, and a document's text is fetched once", async () => {
  const { call } = backend({
    "relatedMattersAgent:list": [{ matterId: "m2", name: "Smith" }, { matterId: "m3" }],
    "relatedMattersAgent:listDocuments": { name: "Smith", documents: [{ id: "d1" }, { id: "d2" }] },
    "relatedMattersAgent:readDocument": { text: "[p.1]" },
  });
  const hydrateText = vi.fn(async () => true);
  const placesOf = async () => ({
    folderByMatter: new Map([["m2", "Related Matters/Smith"]]),
    pathByDoc: new Map([["d1", "Related Matters/Smith/a.pdf"]]),
  });
  const related = relatedMatterCallbacks({
    matterId: "m1",
    call,
    placesOf,
    hydrateText,
    reportError: () => undefined,
  });
  expect(await related.list()).toEqual([
    { matterId: "m2", name: "Smith", folder: "Related Matters/Smith" },
    { matterId: "m3" },
  ]);
  expect(await related.listDocuments("m2")).toEqual({
    name: "Smith",
    folder: "Related Matters/Smith",
    documents: [{ id: "d1", path: "Related Matters/Smith/a.pdf" }, { id: "d2" }],
  });
  // Read twice with the same request. Both reads ask the backend and carry the path, but only the
  // first one fetches the text into the workspace.
  const request = { relatedMatterId: "m2", documentId: "d1" };
  await related.readDocument(request);
  expect(await related.readDocument(request)).toEqual({ text: "[p.1]", path: "Related Matters/Smith/a.pdf" });
  expect(hydrateText).toHaveBeenCalledTimes(1);
});
