/*
 * Runs withBackend and the file transfers against local services started for this run, with a
 * temporary data folder. The tests share those services and their clock, which the first test
 * moves a day ahead and nothing sets back.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { api } from "../../backend/_generated/api";
import { startServices } from "../../local/services";
import { seededPeople } from "../../local/services/seed/people";
import { DAY_MS } from "../../shared/day-ms";
import { presign, type StorageKeys } from "../../shared/presign";
import { createTestAccount } from "./testing";

const services = await startServices({ data: mkdtempSync(join(tmpdir(), "tolvo-backend-")) });
vi.stubEnv("TOLVO_BACKEND_URL", services.addresses.backend);
vi.stubEnv("TOLVO_STORAGE_URL", services.addresses.storage);
/**
 * The module of addresses reads the environment once, as it loads. A static import would run
 * before the stubs above and miss them.
 */
const { withBackend } = await import("./backend");
const { fetchAllowedBytes, uploadBytes } = await import("../files/allowed-transfers");
afterAll(() => services.stop());

test("a job runs as the signed-in person, also when the backend finds their token too old", async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  const [person] = seededPeople;
  const account = createTestAccount(services.addresses.web, person.email);
  const askWhoIAm = () =>
    withBackend(async (client) => {
      await client.action(api.usersNode.syncFromWorkos);
      return (await client.query(api.users.me))?.email;
    }, account.getFreshAccessToken);

  // With no token, withBackend returns before it calls the job.
  expect(await askWhoIAm()).toBeUndefined();
  await account.signIn();
  expect(await askWhoIAm()).toBe(person.email);
  // The servers' clock alone moves on: here the token still looks good.
  services.clock.move(DAY_MS);
  // The old token is refused at the job's first call, so withBackend forces a renewal and runs the
  // whole job again.
  expect(await askWhoIAm()).toBe(person.email);
  account.stop();
});

test("a file goes to the bucket by the address signed for it, and comes back", async () => {
  const { storage } = services.addresses;
  const { storageKeys } = (globalThis as unknown as { tolvoServices: { storageKeys: StorageKeys } }).tolvoServices;
  // Signed by the services' clock, since this machine's may be a day behind it by now.
  const sign = (method: "GET" | "PUT") =>
    presign({ origin: storage, keys: storageKeys }, { method, key: "firm/a b.pdf", now: services.clock.now() });
  expect(await uploadBytes(await sign("PUT"), {}, Buffer.from("a memo"))).toEqual({ ok: true, status: 200 });
  expect((await fetchAllowedBytes(await sign("GET"))).toString()).toBe("a memo");
});
