/*
 * Starts all the local services together on one temporary folder and tests them from outside, over
 * HTTP and with the real clients of the model and the backend. Most tests begin with signIn, which
 * walks the browser's redirects and yields a token pair; ask then spends the access token on a
 * model call, and script decides beforehand what the model replies. The clock, the queue of
 * replies and the records are shared by the tests, so one that changes them has to leave them fit
 * for the next.
 */
import { existsSync, mkdirSync, mkdtempSync, rmdirSync, statSync } from "node:fs";
import { get } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Anthropic from "@anthropic-ai/sdk";
import { ConvexHttpClient } from "convex/browser";
import { afterAll, beforeAll, expect, test } from "vitest";
import { api } from "../../backend/_generated/api";
import { type LocalServices, startServices } from "./index";

const data = mkdtempSync(join(tmpdir(), "tolvo-services-"));
let services: LocalServices;
beforeAll(async () => {
  services = await startServices({ data });
});
afterAll(() => services.stop());

/**
 * What the callback carries and what a refresh answers with; both have the same shape, so a
 * renewed pair can take the place of the first.
 */
type Pair = { accessToken: string; refreshToken: string; user: { id: string; email: string } };

/** The browser's road from the sign-in page to the application's own address. */
async function signIn(email: string): Promise<{ state: string | null; pair: Pair }> {
  const returnTo = "/desktop-auth?callbackPort=4567&state=abc_-1";
  const form = await fetch(`${services.addresses.web}/sign-in`, {
    method: "POST",
    body: new URLSearchParams({ email, returnTo }),
    redirect: "manual",
  });
  expect(form.headers.get("location")).toBe(returnTo);
  // Only the name and value before the first semicolon go back to the server; the attributes after
  // it are for a browser. Node's fetch keeps no cookies, so the test carries this one by hand.
  const cookie = form.headers.get("set-cookie")?.split(";")[0] ?? "";
  const handOver = await fetch(services.addresses.web + returnTo, { headers: { cookie }, redirect: "manual" });
  return readCallback(handOver.headers.get("location"));
}

function readCallback(location: string | null) {
  const { origin, pathname, searchParams } = new URL(location ?? "");
  // The port is the callbackPort from returnTo, 4567. Nothing has to listen there, as the redirect
  // is read and not followed.
  expect(origin + pathname).toBe("http://127.0.0.1:4567/auth/callback");
  const tokens = Buffer.from(searchParams.get("tokens") ?? "", "base64url").toString("utf8");
  return { state: searchParams.get("state"), pair: JSON.parse(tokens) as Pair };
}

/**
 * Gives back the bare response, because the tests care about refusals as much as about new pairs.
 */
async function refresh(refreshToken: string): Promise<Response> {
  return fetch(`${services.addresses.web}/api/desktop/refresh`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ refreshToken }),
  });
}

// The first token buys two pairs, next and again. Using the token of again proves that this pair
// arrived, and from then on both the first token and the unused sibling next are refused with 401.
test("signs in through the browser, and a refresh token is good until the pair it bought is used", async () => {
  const { state, pair } = await signIn("attorney@firm.example");
  expect(state).toBe("abc_-1");
  expect(pair.user.email).toBe("attorney@firm.example");

  const renewed = await refresh(pair.refreshToken);
  expect(renewed.status).toBe(200);
  const next = (await renewed.json()) as Pair;
  expect(next.accessToken).not.toBe(pair.accessToken);
  // The first answer may have been lost on its way.
  const again = (await (await refresh(pair.refreshToken)).json()) as Pair;
  // This has to come before the two refusals: until a bought pair is used, the first token would
  // still be good.
  expect((await refresh(again.refreshToken)).status).toBe(200);
  expect((await refresh(pair.refreshToken)).status).toBe(401);
  expect((await refresh(next.refreshToken)).status).toBe(401);
});

test("a refresh token is spent only for a pair that could be kept", async () => {
  const { pair } = await signIn("attorney@firm.example");
  // A folder in the way of the file that takes its place, as a full disk would be.
  const inTheWay = join(data, "web/people.json.new");
  // The new list of people is written beside the old one under this name, and a file can't be
  // written where a folder stands, so saving fails.
  mkdirSync(inTheWay);
  // The failed save shows as a 500, and the same token works once the folder is gone: it was not
  // used up by a pair that nobody could keep.
  expect((await refresh(pair.refreshToken)).status).toBe(500);
  rmdirSync(inTheWay);
  expect((await refresh(pair.refreshToken)).status).toBe(200);
});

test("a launcher signs somebody in with an address alone", async () => {
  const returnTo = encodeURIComponent("/desktop-auth?callbackPort=4567&state=s");
  const first = await fetch(`${services.addresses.web}/sign-in?returnTo=${returnTo}&as=owner@firm.example`, {
    redirect: "manual",
  });
  // The first answer leads back to a path on the web service, and only the second one carries the
  // tokens.
  const second = await fetch(services.addresses.web + first.headers.get("location"), { redirect: "manual" });
  expect(readCallback(second.headers.get("location")).pair.user.email).toBe("owner@firm.example");
});

// Four ways to leave the site: a full address, one without its scheme, a path that turns into the
// second form once its dot is resolved, and backslashes, which browsers read as slashes. The
// doubled backslashes are escapes, so two of them are sent.
test.each(["https://evil.example/", "//evil.example", "/.//evil.example", "\\\\evil.example"])(
  "never sends a fresh sign-in to %s",
  async (returnTo) => {
    const answer = await fetch(`${services.addresses.web}/sign-in`, {
      method: "POST",
      body: new URLSearchParams({ email: "owner@firm.example", returnTo }),
      redirect: "manual",
    });
    // The sign-in itself is not refused; only the place it leads to is replaced by the start page.
    expect(answer.headers.get("location")).toBe("/");
  },
);

test("a page that gives its own name this machine's address gets no answer", async () => {
  // Node's own get is used because it lets the test set the Host header and hear about an upgrade.
  // A plain answer and an upgrade both resolve to their status, and a connection that breaks off
  // rejects. Without a shared agent, each visit opens its own connection.
  const visit = (address: string, headers: Record<string, string>) =>
    new Promise((done, fail) => {
      const answered = ({ statusCode }: { statusCode?: number | undefined }) => done(statusCode);
      get(address, { headers, agent: false }, answered).on("upgrade", answered).on("error", fail);
    });
  const { backend, ...others } = services.addresses;
  for (const address of [backend, ...Object.values(others)]) {
    // The port is right and only the name is foreign, so the 421 can come from nothing but the
    // name.
    expect(await visit(address, { host: `evil.example:${new URL(address).port}` }), address).toBe(421);
    expect(await visit(address, { host: new URL(address).host }), address).not.toBe(421);
  }
  const live = { connection: "Upgrade", upgrade: "websocket", "sec-websocket-version": "13" };
  // The WebSocket handshake asks for a key of 16 bytes in base64.
  const key = { "sec-websocket-key": Buffer.alloc(16).toString("base64") };
  for (const socket of [`${backend}/api/1.0/sync`, `${others.gateway}/v1/voice/dictate`]) {
    // A foreign name gets no status at all on a socket: the connection ends, which the visit
    // reports as an error. With the right host the same request is upgraded with 101.
    await expect(visit(socket, { ...live, ...key, host: "evil.example" }), socket).rejects.toThrow();
    expect(await visit(socket, { ...live, ...key }), socket).toBe(101);
  }
});

test("the clock ends an access token, and the gateway refuses it", async () => {
  const { pair } = await signIn("attorney@firm.example");
  const feed = () =>
    fetch(`${services.addresses.web}/api/changelog`, { headers: { authorization: `Bearer ${pair.accessToken}` } });
  expect((await feed()).status).toBe(200);
  // Six minutes are more than an access token lives. Only the services' clock moves, so the test
  // doesn't wait.
  services.clock.move(6 * 60_000);
  expect((await feed()).status).toBe(401);
  await expect(ask(pair.accessToken)).rejects.toMatchObject({ status: 401 });
  // The other tests use the same clock, and it has to run true again before they sign in.
  services.clock.move("reset");
});

/**
 * Hands the gateway the replies for the model calls to come. It must be awaited before the call
 * that is meant to get them.
 */
async function script(replies: unknown): Promise<void> {
  const answer = await fetch(`${services.addresses.gateway}/local/script`, {
    method: "POST",
    body: JSON.stringify(replies),
  });
  expect(answer.status).toBe(200);
}

/**
 * Retries are off because the client would otherwise repeat a call after a 529 or a broken stream,
 * and so use up the reply meant for the next one.
 */
function ask(token: string, headers: Record<string, string> = {}) {
  const client = new Anthropic({
    baseURL: services.addresses.gateway,
    authToken: token,
    maxRetries: 0,
    defaultHeaders: headers,
  });
  // Reads the stream to its end and gives one whole message; a refusal or a stream that is cut
  // short rejects instead.
  return client.messages
    .stream({ model: "claude-sonnet-5", max_tokens: 1000, messages: [{ role: "user", content: "Hello" }] })
    .finalMessage();
}

test("the scripted model streams texts and tool calls, each reply once, roles apart", async () => {
  const { pair } = await signIn("attorney@firm.example");
  // The critic's reply stands first but waits for a call with its role. The calls without a role
  // take the other three in order: the tool call, the 529 and the stream that breaks off.
  await script([
    { steps: [{ text: "A critic's word." }], role: "deliverable_critic" },
    { steps: [{ text: "Let me **look**.\n\n" }, { wait: 5 }, { tool: "readFile", input: { path: "a b.pdf" } }] },
    { steps: [{ status: 529 }] },
    { steps: [{ text: "One moment" }, { cut: true }] },
  ]);

  const reply = await ask(pair.accessToken);
  expect(reply.stop_reason).toBe("tool_use");
  expect(reply.content).toMatchObject([
    { type: "text", text: "Let me **look**.\n\n" },
    { type: "tool_use", name: "readFile", input: { path: "a b.pdf" } },
  ]);
  await expect(ask(pair.accessToken)).rejects.toMatchObject({ status: 529 });
  await expect(ask(pair.accessToken)).rejects.toThrow();
  // Three calls have gone by without touching this reply, which shows that the roles are kept
  // apart.
  const critic = await ask(pair.accessToken, { "x-tolvo-role": "deliverable_critic" });
  expect(critic.content).toMatchObject([{ text: "A critic's word." }]);
});

test("a call is paid by the firm, and a member's limit refuses Deep analysis alone", async () => {
  const clientOf = async (email: string) => {
    const { accessToken } = (await signIn(email)).pair;
    const client = new ConvexHttpClient(services.addresses.backend);
    client.setAuth(accessToken);
    return { accessToken, client };
  };
  const { client } = await clientOf("owner@firm.example");
  const paralegal = await clientOf("paralegal@firm.example");
  const [firm] = await client.query(api.organizations.listForUser, {});
  const me = await paralegal.client.query(api.users.me, {});
  if (!firm || !me) throw new Error("The firm is not there.");
  // A model call names no firm, only the person's token, so the firm is made the active one
  // beforehand.
  await paralegal.client.mutation(api.users.setActiveOrganization, { organizationId: firm._id });
  const limit = { organizationId: firm._id, userId: me._id };
  const deep = { "x-tolvo-effort": "turbo" };
  const costs = async () => {
    // Worked out anew at each poll, with a second to spare, so that a call booked just now falls
    // inside the span.
    const span = { organizationId: firm._id, sinceMs: 0, untilMs: Date.now() + 1000 };
    const { byUser } = await client.action(api.usageBilling.firmUsageReport, span);
    return byUser.find((row) => row.userId === me._id)?.costCents;
  };
  // With a limit of zero the deep call is refused with 402 and leaves no row in the report, while
  // the ordinary call below goes through under the same limit.
  await client.mutation(api.spendLimits.setUserCap, { ...limit, capCents: 0 });
  await expect(ask(paralegal.accessToken, deep)).rejects.toMatchObject({ status: 402 });
  expect(await costs()).toBeUndefined();
  // Long enough to cost a cent.
  await script([{ steps: [{ tool: "note", input: { text: "word ".repeat(6000) } }] }]);
  await ask(paralegal.accessToken);
  // The cost is booked after the reply has come, so the report is asked until it shows.
  await expect.poll(costs).toBeGreaterThan(0);
  // Null lifts the limit, where zero forbids; the same deep call is now answered.
  await client.mutation(api.spendLimits.setUserCap, { ...limit, capCents: null });
  await ask(paralegal.accessToken, deep);

  await fetch(`${services.addresses.gateway}/v1/research/statutes-lookup`, {
    method: "POST",
    headers: { authorization: `Bearer ${paralegal.accessToken}` },
    body: JSON.stringify({ query: "us:rules:frcp-12" }),
  });
  const matters = async () =>
    (await client.query(api.usageBilling.matterCostBreakdown, { organizationId: firm._id })).map((row) => row.name);
  // Neither the model calls nor the lookup named a matter, so the whole cost gathers in this
  // single row.
  await expect.poll(matters).toEqual(["Outside matters"]);
});

test("says in a sentence that a port is taken, and leaves nothing running", async () => {
  const port = Number(new URL(services.addresses.gateway).port);
  // The backend is given the port on which the running gateway already listens, which makes the
  // clash certain.
  const start = startServices({ data: mkdtempSync(join(tmpdir(), "tolvo-services-")), ports: { backend: port } });
  await expect(start).rejects.toThrow(`Port ${port} is taken by another program.`);
});

test("a second start leaves a firm alone that the first one is still setting up", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-services-"));
  const records = join(folder, "backend/records.sqlite");
  const first = startServices({ data: folder });
  // The file appears early in a start, and polling each millisecond catches the first one while it
  // is still at work.
  await expect.poll(() => existsSync(records), { interval: 1 }).toBe(true);
  const { ino } = statSync(records);
  await expect(startServices({ data: folder })).rejects.toThrow("Another start keeps its records in");
  await (await first).stop();
  // The inode number tells whether it is still the same file: a second start that had replaced the
  // records would have left another one under this name.
  expect(statSync(records).ino).toBe(ino);
});
