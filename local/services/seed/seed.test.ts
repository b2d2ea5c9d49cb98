import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import { afterAll, beforeAll, expect, test } from "vitest";
import { api } from "../../../backend/_generated/api";
import { type LocalServices, startServices } from "../index";

const data = mkdtempSync(join(tmpdir(), "tolvo-seed-"));
let services: LocalServices;
beforeAll(async () => {
  services = await startServices({ data });
});
afterAll(async () => {
  await services.stop();
  rmSync(data, { recursive: true });
});

/** The backend as one of the seeded people sees it. */
async function clientOf(email: string): Promise<ConvexHttpClient> {
  const { web, backend } = services.addresses;
  const returnTo = encodeURIComponent("/desktop-auth?callbackPort=4567&state=s");
  const page = await fetch(`${web}/sign-in?returnTo=${returnTo}&as=${email}`, { redirect: "manual" });
  const handOver = await fetch(web + page.headers.get("location"), { redirect: "manual" });
  const tokens = new URL(handOver.headers.get("location") ?? "").searchParams.get("tokens") ?? "";
  const client = new ConvexHttpClient(backend);
  client.setAuth(JSON.parse(Buffer.from(tokens, "base64url").toString("utf8")).accessToken);
  return client;
}

test("the seeded people are known to the backend and belong to the firm", async () => {
  const client = await clientOf("attorney@firm.example");
  expect(await client.query(api.users.me, {})).toMatchObject({ name: "Daniel Okafor" });
  expect(await client.query(api.organizations.listForUser, {})).toMatchObject([{ name: "Whitcombe Hale LLP" }]);
});
