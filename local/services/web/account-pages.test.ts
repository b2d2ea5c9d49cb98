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
  const send = (path: string, fields: Record<string, string>, cookie = "") =>
    fetch(web + path, { method: "POST", body: new URLSearchParams(fields), headers: { cookie }, redirect: "manual" });
  const signedIn = await send("/sign-in", { email, firstName: name, lastName: "Lind" });
  const cookie = signedIn.headers.get("set-cookie")?.split(";")[0] ?? "";
  const handOver = await fetch(`${web}/desktop-auth?callbackPort=4567`, { headers: { cookie }, redirect: "manual" });
  const tokens = new URL(handOver.headers.get("location") ?? "").searchParams.get("tokens") ?? "";
  const { accessToken, refreshToken } = JSON.parse(Buffer.from(tokens, "base64url").toString("utf8"));
  const client = new ConvexHttpClient(backend);
  client.setAuth(accessToken);
  return {
    client,
    read: async (path: string) => (await fetch(web + path, { headers: { cookie } })).text(),
    send: (path: string, fields: Record<string, string>) => send(path, fields, cookie),
    refresh: async () =>
      (await fetch(`${web}/api/desktop/refresh`, { method: "POST", body: JSON.stringify({ refreshToken }) })).status,
  };
}

test("one founds a firm, another asks to join it and gets in once that is approved", async () => {
  const founder = await visit("nora@lind.example", "Nora");
  expect((await founder.send("/welcome", { name: "Lind & <Co>", edition: "firm" })).status).toBe(303);
  expect(await founder.read("/welcome")).toContain("You work in Lind &#38; &#60;Co&#62;");
  const firm = (await founder.client.query(api.organizations.listForUser, {})).find((each) => !each.isPersonal);
  expect(firm).toMatchObject({ role: "owner", slug: "lind-co" });
  if (!firm) return;

  const colleague = await visit("olaf@lind.example", "Olaf");
  const refused = await colleague.send("/welcome", { handle: "nobody" });
  expect(await refused.text()).toContain("There is no firm with this handle");
  await colleague.send("/welcome", { handle: "lind-co" });
  const [request] = await founder.client.query(api.joinRequests.listForFirm, { organizationId: firm._id });
  if (!request) throw new Error("Nobody has asked.");
  await founder.client.mutation(api.joinRequests.approve, { organizationId: firm._id, userId: request.userId });
  expect(await colleague.client.query(api.users.me, {})).toMatchObject({ activeOrganizationId: firm._id });

  expect(await colleague.refresh()).toBe(200);
  const [, signIn = ""] = /name="signIn" value="(\w+)"/.exec(await colleague.read("/settings")) ?? [];
  await founder.send("/settings", { signIn });
  expect([await colleague.refresh(), await founder.refresh()]).toEqual([200, 200]);
  await colleague.send("/settings", { signIn });
  expect([await colleague.refresh(), await founder.refresh()]).toEqual([401, 200]);
  await founder.send("/settings", {});
  expect(await founder.refresh()).toBe(401);
  expect(await founder.read("/settings")).toContain("This browser");
});
