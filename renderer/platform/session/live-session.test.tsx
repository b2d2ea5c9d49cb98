// @vitest-environment happy-dom
// @vitest-environment-options { "settings": { "fetch": { "disableSameOriginPolicy": true } } }
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { act, cleanup, render } from "@testing-library/react";
import { ConvexHttpClient } from "convex/browser";
import { afterAll, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { api as backend } from "../../../backend/_generated/api";
import type { Api } from "../../../bridge/channels";
import type { AuthSession } from "../../../bridge/records";
import { startServices } from "../../../local/services";
import { seededPeople } from "../../../local/services/seed/people";
import { createTestAccount } from "../../../main/account/testing";

// The whole road of a sign-in: this window, the desktop process's account, the web site and the backend.
const person = seededPeople[1];
/**
 * Real services on an empty folder of their own, so nothing from an earlier run is found.
 */
const services = await startServices({ data: mkdtempSync(join(tmpdir(), "tolvo-session-")) });
const listeners = new Set<(session: AuthSession) => void>();
/**
 * Stands in for the bridge: each new session of the account goes to whoever is subscribed through
 * onSession below.
 */
const account = createTestAccount(services.addresses.web, person.email, (session) => {
  for (const listener of listeners) listener(session);
});
/**
 * Wrapped only to count the calls; the real refresh still runs.
 */
const refresh = vi.fn(account.refreshOnce);
// The globals from here on must be set before the imports below. The addresses are read once when
// services.ts loads, and sync-client.ts picks up the WebSocket class when it builds its client,
// also on loading.
globalThis.tolvoServices = services.addresses;
globalThis.WebSocket = WebSocket as never;
globalThis.api = {
  app: { platform: "linux", osVersion: "6.1", arch: "x64", getVersion: async () => "1.0.0" },
  auth: {
    getSession: async () => account.describeSession(),
    signIn: account.signIn,
    signOut: account.signOut,
    refresh,
    onSession: (listener: (session: AuthSession) => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  },
} as unknown as Api;

/**
 * Imported here and not at the top, because static imports would run before the services have
 * started and the globals are set.
 */
const { AuthProvider, useAuth } = await import("./auth");
const { SyncClientProvider } = await import("./sync-auth");
const { syncClient } = await import("./sync-client");
const { UserProvider, useEndedSeat, useEnterFirm, useUser } = await import("./user");

// From the outside in: the screens, the connection they read from, the account, and last the
// services that these talk to.
afterAll(async () => {
  cleanup();
  await syncClient.close();
  account.stop();
  await services.stop();
});

/**
 * Draws just enough for the test to read and press: a button without a name while signed out, dots
 * until both the user and the firms are there, then the active firm and one button for each firm.
 */
function Shown() {
  const { session, signIn } = useAuth();
  const { user, orgs, activeOrg } = useUser();
  const enterFirm = useEnterFirm();
  const ended = useEndedSeat();
  if (session?.state === "signed-out") return <button type="button" onClick={signIn} />;
  return (
    <>
      <p>{user && orgs ? `${user.email} in ${activeOrg?.name}` : "…"}</p>
      {ended && <p>No longer in {ended.firmName}</p>}
      {orgs?.map(({ _id: organizationId, name }) => (
        <button type="button" key={organizationId} onClick={() => enterFirm({ organizationId })}>
          {name}
        </button>
      ))}
    </>
  );
}

const openWindow = () =>
  render(
    <AuthProvider>
      <SyncClientProvider>
        <UserProvider>
          <Shown />
        </UserProvider>
      </SyncClientProvider>
    </AuthProvider>,
  );

/**
 * Takes the person's seat away from outside, as the owner, through an HTTP client of its own. The
 * window under test can learn of it only from the backend.
 */
async function endSeat(firmName: string) {
  const owner = createTestAccount(services.addresses.web, seededPeople[0].email);
  await owner.signIn();
  const client = new ConvexHttpClient(services.addresses.backend);
  // Signing in may return before the session carries a token. waitUntil gives back the first value
  // that is not empty, so it serves as the token itself.
  client.setAuth(await vi.waitUntil(() => owner.describeSession().accessToken));
  owner.stop();
  const organizationId = (await client.query(backend.organizations.listForUser, {})).find(
    ({ name }) => name === firmName,
  )?._id;
  if (!organizationId) throw new Error("The owner has no such firm.");
  const members = await client.query(backend.organizationMembers.list, { organizationId });
  const memberId = members.find(({ email }) => email === person.email)?._id;
  if (!memberId) throw new Error("The person has no seat there.");
  await client.mutation(backend.organizationMembers.remove, { organizationId, memberId });
}

test("a first sign-in makes the person's account; the next window finds it, and keeps to its firm", async () => {
  // Asks for some text after "in", not for a certain firm, because the test does not fix which one
  // is active first.
  const isThere = [new RegExp(`^${person.email} in .`), undefined] as const;
  const first = openWindow();
  const button = await first.findByRole("button");
  act(() => button.click());
  await first.findByText(...isThere);
  // Only the React tree goes. The account and syncClient live on, so the second window begins
  // signed in and needs no button for it.
  first.unmount();

  const second = openWindow();
  await second.findByText(...isThere);
  // Waits for the heading to change too, so the next step does not start while the switch is still
  // under way.
  const enter = async (name: string) => {
    const button = await second.findByRole("button", { name });
    act(() => button.click());
    await second.findByText(`${person.email} in ${name}`);
  };
  await enter("Whitcombe Hale LLP");
  // In another window the same person goes on in another firm: what is half written here stays on the screen.
  await syncClient.mutation(backend.organizations.found, { name: "Brook & Lane", edition: "firm" });
  // The button proves that the new firm has arrived in this window. Only then does it mean
  // something that the heading still names the old one.
  await second.findByRole("button", { name: "Brook & Lane" });
  await second.findByText(`${person.email} in Whitcombe Hale LLP`);
  await endSeat("Whitcombe Hale LLP");
  await second.findByText("No longer in Whitcombe Hale LLP");
  await enter("Brook & Lane");
  // The notice must go once another firm is entered, so this waits for it to be missing.
  await vi.waitUntil(() => !second.queryByText(/^No longer/));
  // Counted over both windows, the founding of a firm and the lost seat: none of these may set off
  // a refresh each time.
  expect(refresh.mock.calls.length).toBeLessThanOrEqual(2);
  await act(() => account.signOut());
  await second.findByRole("button");
});
