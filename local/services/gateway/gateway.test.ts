/*
 * Runs the gateway over real HTTP and checks what a caller gets back. The shared gateway has
 * neither a provider nor billing, and its verifyToken turns down every token, so calls get in with
 * the service key alone. Tests of a connected model start a second gateway and a small server that
 * plays the model and shows what reached it. Scripted answers are state inside one gateway and are
 * used up by the calls that take them, so the order of requests within a test matters.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { readJson, type Server, serve } from "../http";
import type { Billing } from "./billing";
import { startGateway } from "./index";
import { providerFrom } from "./provider";

/**
 * What verifyToken yields for a valid token. A plain string instead of such an object means that
 * the token was turned down.
 */
const person = { subject: "user_1", issuer: "i", tokenIdentifier: "i|user_1" };
let gateway: Server;
beforeAll(async () => {
  gateway = await startGateway({ verifyToken: async () => "invalid", serviceKey: "backend" });
});
afterAll(() => gateway.stop());

/**
 * Gives the body back as text, so that a test can look for a fragment in JSON and in other formats
 * alike.
 */
async function post(path: string, body: unknown, key = "backend") {
  const answer = await fetch(gateway.url + path, {
    method: "POST",
    headers: { authorization: `Bearer ${key}` },
    body: JSON.stringify(body),
  });
  return { status: answer.status, text: await answer.text() };
}

/**
 * A bare string is wrapped as { query }, while an object is sent as the whole body.
 */
const research = (connector: string, query: unknown) =>
  post(`/v1/research/${connector}`, typeof query === "string" ? { query } : query);

test("citations are found, missing, unknown here, or no citations", async () => {
  const citations = ["504 U. S. 555", "999 U.S. 1", "123 F.3d 456", "the lease"];
  const body = JSON.parse((await research("citation-lookup", { citations })).text);
  expect(body).toMatchObject([
    { status: 200, clusters: [{ case_name: "Lujan v. Defenders of Wildlife" }] },
    { status: 404, source: "stattera" },
    { status: 404, reason: "reporter_not_indexed" },
    { status: 400 },
  ]);
  // toMatchObject overlooks extra fields, so this line is needed to tell the two 404s apart: 999
  // U.S. 1 is missing from a reporter that is covered, whereas F.3d is not indexed at all.
  expect(body[1].reason).toBeUndefined();
});

// The last column is a fragment of the raw body, so JSON fragments must match without spaces. A
// 404 says that something was looked for and not found; a 501 says that the question cannot be
// answered here.
test.each([
  [
    "case-by-name",
    { name: "Ritzen Group v. Jackson Masonry", court: "U.S." },
    200,
    "Ritzen Group, Inc. v. Jackson Masonry, LLC",
  ],
  ["opinion", { citation: "504 U.S. 555" }, 200, "injury in fact"],
  ["opinion", { citation: "999 U.S. 1" }, 404, "No such opinion"],
  ["courtlistener", "commerce clause milk", 200, "Dean Milk"],
  ["federalregister", "home mortgage disclosure", 200, "2012-360"],
  ["federalregister-document", "2012-02-15:2012-360", 200, "<pre>"],
  ["federalregister-document", "2012-02-16:2012-360", 404, "no such document"],
  ["statutes-lookup", "dc:statutes:42-3202", 200, "Notices to quit"],
  ["statutes-lookup", "us:rules:frcp-12:2020-01-01", 200, '"asOfApplied":false'],
  ["statutes-lookup", "us:statutes:28-99999", 404, "no_edition_on_file"],
  ["statutes-lookup", "zz:statutes:1-1", 404, "not_carried"],
  ["statutes-search", "dc:statutes:-:notice to quit tenant", 200, "42-3206"],
  ["statutes-coverage", "all", 200, '"jurisdiction":"dc"'],
  ["usc-section", "28:1331", 200, "28 U.S.C. § 1331"],
  ["usc-section", "28:99999", 404, "no such section"],
  ["usc-section", "7:136a", 501, "nothing can be said"],
  ["web-search", "opening hours", 501, "cannot be reached"],
])("%s %j answers %i", async (connector, query, status, text) => {
  const answer = await research(connector, query);
  expect(answer.status).toBe(status);
  expect(answer.text).toContain(text);
});

test("a script fails a connector once; nobody asks without a sign-in", async () => {
  await post("/local/script", [{ connector: "statutes-lookup", status: 500 }]);
  // The queued failure is taken by this call, so the same question succeeds on the next line.
  expect((await research("statutes-lookup", "us:rules:frcp-12")).status).toBe(500);
  expect((await research("statutes-lookup", "us:rules:frcp-12")).status).toBe(200);
  expect((await post("/v1/research/courtlistener", { query: "milk" }, "somebody")).status).toBe(401);
  expect((await post("/local/script", [{ steps: [{ sing: true }] }])).status).toBe(400);
});

test("a real model gets the call with its own key, and its thoughts come as pings", async () => {
  // The counters overlap on purpose: message_start reports 1 output token and message_delta later
  // 34. The later number replaces the earlier one, so the bill below says 34 and not 35.
  const usage = '{"input_tokens":12,"cache_read_input_tokens":900,"output_tokens":1}';
  const frames = [
    `event: message_start\ndata: {"type":"message_start","message":{"usage":${usage}}}\n\n`,
    'event: content_block_delta\ndata: {"type":"content_block_delta","delta":{"type":"thinking_delta","thinking":"Hm."}}\n\n',
    'event: message_delta\ndata: {"type":"message_delta","usage":{"output_tokens":34}}\n\n',
  ];
  let received: unknown;
  // Read anew at each request, so a later assignment changes how the running model answers.
  let status = 200;
  const model = await serve("the model", async (exchange) => {
    // The authorization header is kept so that the comparison below fails if the caller's own
    // token is ever passed on to the model.
    const { authorization, "x-api-key": key } = exchange.request.headers;
    received = { authorization, key, body: await readJson(exchange) };
    exchange.response.writeHead(status, { "content-type": "text/event-stream" }).end(frames.join(""));
  });
  const settings = { TOLVO_MODEL_KEY: "secret", TOLVO_MODEL_URL: model.url, TOLVO_MODEL: "big-model-2" };
  const provider = providerFrom(settings);
  const bills: unknown[] = [];
  const account = { organizationId: "firm" as never, role: "chat_default", effort: "normal" as const };
  const billing: Billing = {
    // Only a call with a subject and a matter finds an account. The later calls name no matter,
    // get null, and go ahead without adding to the bills.
    admit: async ({ subject, matterId }) => (subject && matterId ? { account } : null),
    record: async (_, units) => void bills.push(units),
  };
  const withModel = await startGateway({ verifyToken: async () => person, provider, billing });
  const ask = (headers: Record<string, string>) =>
    fetch(`${withModel.url}/v1/messages`, {
      method: "POST",
      headers: { authorization: "Bearer token", ...headers },
      body: JSON.stringify({ model: "any", messages: [], max_tokens: 5 }),
    });

  const answer = await ask({ "x-tolvo-reasoning": "1", "x-tolvo-matter": "m" });
  const text = await answer.text();
  // The caller asked for the model "any"; the provider's own model name takes its place, and
  // max_tokens arrives unchanged.
  expect(received).toEqual({ key: "secret", body: { model: "big-model-2", messages: [], max_tokens: 5 } });
  expect(Number(answer.headers.get("x-tolvo-context-budget"))).toBeGreaterThan(0);
  // The thinking frame itself stays in the stream, and the ping follows directly after it.
  expect(text).toContain(`${frames[1]}event: ping\ndata: {"type":"ping","tolvo_reasoning":"Hm."}\n\n${frames[2]}`);

  // The bill is written when the response closes, which can be after the client has read the last
  // byte, hence the polling.
  await expect.poll(() => bills).toEqual([{ ai_context: 12, ai_context_reuse: 900, ai_output: 34 }]);

  // The mark of what served the first reply. Sent back as an exclusion, it leaves no model for the
  // review, since the one connected model wrote the draft.
  const served = /"tolvo_served":"([\da-f]+)"/.exec(text)?.[1] ?? "";
  const review = await ask({ "x-tolvo-role": "deliverable_critic", "x-tolvo-review-exclude": served });
  expect(await review.text()).toContain("review_unavailable");

  // The gateway holds this same provider object and looks at it on each call, so changing it in
  // place adds a review model without a restart.
  Object.assign(provider ?? {}, providerFrom({ ...settings, TOLVO_REVIEW_MODEL: "other-1", TOLVO_REVIEW_KEY: "own" }));
  await (await ask({ "x-tolvo-role": "deliverable_critic", "x-tolvo-review-exclude": served })).text();
  expect(received).toMatchObject({ key: "own", body: { model: "other-1" } });
  status = 401;
  expect(await (await ask({})).text()).toContain("refuses the key in TOLVO_MODEL_KEY");
  await Promise.all([withModel.stop(), model.stop()]);
});

test("a broken reply goes on, also with a model that takes no beginning of one", async () => {
  const model = await serve("the model", async (exchange) => {
    const { messages } = (await readJson(exchange)) as { messages: { role: string }[] };
    // Refuses a conversation that ends with an assistant message, so "Went on." can arrive only if
    // the gateway asks again with a different ending.
    const isRefused = messages.at(-1)?.role === "assistant";
    exchange.response.writeHead(isRefused ? 400 : 200).end(isRefused ? "No assistant message prefill." : "Went on.");
  });
  const withModel = await startGateway({ verifyToken: async () => person, provider: { url: model.url, key: "k" } });
  const messages = [{ role: "assistant", content: "The lease ends" }];
  const answer = await fetch(`${withModel.url}/v1/messages`, {
    method: "POST",
    headers: { authorization: "Bearer token" },
    body: JSON.stringify({ model: "any", messages }),
  });
  expect(await answer.text()).toContain("Went on.");
  await Promise.all([withModel.stop(), model.stop()]);
});

test("no test ever calls a real model, whatever the machine's variables hold", () => {
  // Vitest sets VITEST in the processes it runs; with it, even a key that is present yields no
  // provider.
  expect(providerFrom({ TOLVO_MODEL_KEY: "secret", VITEST: "true" })).toBeUndefined();
  expect(providerFrom({ ANTHROPIC_API_KEY: "another program's" })).toBeUndefined();
});
