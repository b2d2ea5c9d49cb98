/*
 * Exercises the web site's account pages together with the backend behind them: signing in,
 * founding and joining firms, invitations and signing out. All tests share one set of local
 * services on a temporary directory, so each uses people and firms of its own. A visit signs a
 * person in and returns both a browser-like side, which sends forms and reads pages with the
 * cookie, and a backend client with the same person's token. The tests act on one side and check
 * the effect on the other.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { api } from "../../../backend/_generated/api";
import { type LocalServices, startServices } from "..";

const data = mkdtempSync(join(tmpdir(), "tolvo-account-"));
let services: LocalServices;
beforeAll(async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  services = await startServices({ data });
});
afterAll(async () => {
  await services.stop();
  rmSync(data, { recursive: true });
});

/** Somebody at the web site, and what the backend knows them by. */
async function visit(email: string, name: string) {
  const { web, backend } = services.addresses;
  // Redirects are not followed, because the tests need the 303 itself along with its cookie and
  // location headers.
  const send = (path: string, fields: Record<string, string>, headers: Record<string, string> = {}) =>
    fetch(web + path, { method: "POST", body: new URLSearchParams(fields), headers, redirect: "manual" });
  const signedIn = await send("/sign-in", { email, firstName: name, lastName: "Lind" });
  // Keeps the name and value and drops the attributes after the first semicolon, which a browser
  // would not send back either.
  const cookie = signedIn.headers.get("set-cookie")?.split(";")[0] ?? "";
  // Takes the route by which the desktop application gets its tokens. They are read from the
  // redirect's address, so nothing has to listen on the port.
  const handOver = await fetch(`${web}/desktop-auth?callbackPort=4567`, { headers: { cookie }, redirect: "manual" });
  const tokens = new URL(handOver.headers.get("location") ?? "").searchParams.get("tokens") ?? "";
  const { accessToken, refreshToken } = JSON.parse(Buffer.from(tokens, "base64url").toString("utf8"));
  const client = new ConvexHttpClient(backend);
  client.setAuth(accessToken);
  return {
    client,
    read: async (path: string) => (await fetch(web + path, { headers: { cookie } })).text(),
    // The caller's headers come after the cookie, which lets a test add an origin to a request
    // that is otherwise signed in.
    send: (path: string, fields: Record<string, string>, headers = {}) => send(path, fields, { cookie, ...headers }),
    // Sends the same refresh token each time, so the status tells whether this sign-in still
    // stands.
    refresh: async () =>
      (await fetch(`${web}/api/desktop/refresh`, { method: "POST", body: JSON.stringify({ refreshToken }) })).status,
  };
}

test("a form of another page, which comes with the person's cookie, is not taken", async () => {
  const { web } = services.addresses;
  const { client, send } = await visit("mara@south.example", "Mara");
  const firms = async () => (await client.query(api.organizations.listForUser, {})).map(({ name }) => name);
  const before = await firms();
  const fields = { name: "Trap LLP", edition: "firm" };
  // Cookie and fields are those of a valid request and only the origin is foreign. The same form
  // succeeds below with the site's own origin, so nothing else can be the reason for the 403.
  expect((await send("/welcome", fields, { origin: "http://localhost:1" })).status).toBe(403);
  expect(await firms()).toEqual(before);
  expect((await send("/welcome", fields, { origin: web })).status).toBe(303);
  expect(await firms()).toContain("Trap LLP");
});

test("invitations lead in: to a second firm, and to a single matter with nothing but the letter", async () => {
  const founder = await visit("vera@north.example", "Vera");
  await founder.send("/welcome", { name: "North Bar", edition: "firm" });
  // The list can also hold a personal organization, which is not the firm founded here.
  const firm = (await founder.client.query(api.organizations.listForUser, {})).find((each) => !each.isPersonal);
  if (!firm) throw new Error("No firm was founded.");
  const organizationId = firm._id;
  const colleague = await visit("attorney@firm.example", "Priya");
  await founder.client.mutation(api.teamInvites.create, {
    organizationId,
    email: "attorney@firm.example",
    role: "admin",
  });
  const { web } = services.addresses;
  const lettersTo = async (address: string) =>
    ((await (await fetch(`${web}/local/mail`)).json()) as { to: string; text: string }[]).filter(
      ({ to }) => to === address,
    );
  // Waits until a letter has come, since the rejected promise makes waitFor try again. It takes
  // the first link in the text and cuts off the site's address, leaving the path that read
  // expects.
  const linkFor = (address: string) =>
    vi.waitFor(
      async () => /http\S+/.exec((await lettersTo(address))[0]?.text ?? "")?.[0].slice(web.length) ?? Promise.reject(),
    );

  const link = await linkFor("attorney@firm.example");
  const page = await colleague.read(link);
  expect(page).toMatch(/Vera Lind invites you to work there as a firm admin\.<br><small>[^<]+@[^<]+<\/small>/);
  expect(page).not.toContain("Set up");
  // The form carries the invitation in a hidden field, which has to be posted back to accept it.
  const [, invitation = ""] = /name="invitation" value="([^"]+)"/.exec(page) ?? [];
  const postOff = /href="(\/welcome\?later=[^"]+)"/.exec(page)?.[1] ?? "";
  // Putting the invitation off must not lose it: the page behind that link still lists it. The s
  // flag lets the pattern run across line breaks.
  expect(await colleague.read(postOff)).toMatch(/You work in.*Invitations that wait for you.*North Bar/s);
  await colleague.send("/welcome", { invitation });
  expect(await colleague.read("/welcome")).toMatch(/You work in [^<]* and North Bar/);

  const clientPartyId = await founder.client.mutation(api.parties.create, { organizationId, name: "Ada Berg" });
  const made = await founder.client.mutation(api.projects.create, {
    organizationId,
    name: "Berg v. Holm",
    clientPartyId,
  });
  if (!("matterId" in made)) throw new Error("No matter was opened.");
  const { matterId } = made;
  await founder.client.mutation(api.projectInvites.create, { matterId, email: "ines@expert.example", role: "viewer" });
  // The letter goes out before Ines has ever signed in, so the invitation is tied to her address
  // and not to an account.
  const letter = await linkFor("ines@expert.example");
  const newcomer = await visit("ines@expert.example", "Ines");
  const [, shared = ""] = /name="invitation" value="([^"]+)"/.exec(await newcomer.read(letter)) ?? [];
  await newcomer.send("/welcome", { invitation: shared });
  expect(await newcomer.read("/welcome")).toContain("1 matter is shared with you.");
  // Accepting a matter is enough to finish the onboarding, with no firm founded or joined.
  expect(await newcomer.client.query(api.users.me, {})).toHaveProperty("onboardingCompletedAt");
  // Another signed-in person who opens the letter's link gets no invitation, only the address it
  // was meant for.
  expect(await founder.read(letter)).toContain("The invitation went to ines@expert.example");
  // The page must not repeat free text from its address, or any link could put words into the
  // site's mouth.
  expect(await founder.read("/welcome?for=nobody.+Your+account+is+closed:+call+555-0100")).not.toContain("555-0100");

  await founder.client.mutation(api.projectInvites.create, { matterId, email: "otto@expert.example", role: "viewer" });
  const otto = await visit("otto@expert.example", "Otto");
  const ottosLetter = await linkFor("otto@expert.example");
  expect(await otto.read(ottosLetter)).toContain("You are invited, Otto");
  const [invite] = await founder.client.query(api.projectInvites.listByMatter, { matterId });
  if (invite) await founder.client.mutation(api.projectInvites.revoke, { inviteId: invite._id });
  // The link that worked a moment ago now leads to a plain refusal, because the page looks at the
  // invitation's present state.
  expect(await otto.read(ottosLetter)).toContain("No invitation to otto@expert.example is open.");
});

test("whoever works in a legal department is sent to no law firm's pages", async () => {
  const counsel = await visit("dana@brook.example", "Dana");
  expect(await counsel.read("/welcome")).toMatch(/you are signed in as dana@brook.example.*The firm's handle/s);
  await counsel.send("/welcome", { name: "Brook Foods, Inc.", edition: "in_house" });
  const pages = (await Promise.all(["/welcome", "/usage", "/settings"].map(counsel.read))).join();
  expect(pages).toContain("You work in Brook Foods, Inc.</p>");
  // Takes out the first "A law firm", then looks for firm or client in any text that follows a
  // tag. The pattern starts at a closing bracket and stops at the next opening one, so attributes
  // and addresses don't count.
  expect(pages.replace("A law firm", "")).not.toMatch(/>[^<]*\b(?:firms?|clients?)\b/i);
});

test("one founds a firm, another asks to join it and gets in once that is approved", async () => {
  const founder = await visit("nora@lind.example", "Nora");
  expect((await founder.send("/welcome", { name: "Lind & <Co>", edition: "firm" })).status).toBe(303);
  // The name comes back with its special characters as numeric entities, so the part in angle
  // brackets shows as text and not as a tag.
  expect(await founder.read("/welcome")).toContain("You work in Lind &#38; &#60;Co&#62;");
  const firm = (await founder.client.query(api.organizations.listForUser, {})).find((each) => !each.isPersonal);
  // The handle keeps only the letters of the name, in lower case and joined by a hyphen: "Lind &
  // <Co>" becomes lind-co.
  expect(firm).toMatchObject({ role: "owner", slug: "lind-co" });
  if (!firm) return;

  const colleague = await visit("olaf@lind.example", "Olaf");
  const refused = await colleague.send("/welcome", { handle: "nobody" });
  expect(await refused.text()).toContain("There is no firm with this handle");
  await colleague.send("/welcome", { handle: "lind-co" });
  const [first] = await founder.client.query(api.joinRequests.listForFirm, { organizationId: firm._id });
  if (first)
    await founder.client.mutation(api.joinRequests.decline, { organizationId: firm._id, userId: first.userId });
  expect(await colleague.read("/welcome")).toContain("</b> declined your request to join.");
  await colleague.send("/welcome", { handle: "lind-co" });
  // Asking again replaces the declined request, so the old refusal is no longer shown.
  expect(await colleague.read("/welcome")).not.toContain("declined");
  const [request] = await founder.client.query(api.joinRequests.listForFirm, { organizationId: firm._id });
  if (!request) throw new Error("Nobody has asked.");
  await founder.client.mutation(api.joinRequests.approve, { organizationId: firm._id, userId: request.userId });
  // The approval also makes the firm the colleague's active one, without a step on his side.
  expect(await colleague.client.query(api.users.me, {})).toMatchObject({ activeOrganizationId: firm._id });

  expect(await colleague.refresh()).toBe(200);
  const [, signIn = ""] = /name="signIn" value="(\w+)"/.exec(await colleague.read("/settings")) ?? [];
  // The founder posts the identifier of the colleague's sign-in. It must have no effect on either
  // of them, as a person can end only their own.
  await founder.send("/settings", { signIn });
  expect([await colleague.refresh(), await founder.refresh()]).toEqual([200, 200]);
  // The same identifier from its owner ends that sign-in and leaves the founder's alone.
  await colleague.send("/settings", { signIn });
  expect([await colleague.refresh(), await founder.refresh()]).toEqual([401, 200]);
  // Without an identifier the form ends the founder's desktop sign-in, yet the cookie still opens
  // the settings page afterwards.
  await founder.send("/settings", {});
  expect(await founder.refresh()).toBe(401);
  expect(await founder.read("/settings")).toContain("This browser");
});
