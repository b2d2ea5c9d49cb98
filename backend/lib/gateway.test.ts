/*
 * Runs the shared citation verifier through the backend's own transport against a gateway started
 * for the test.
 */
import { expect, test } from "vitest";
import { startGateway } from "../../local/services/gateway";
import { verifyCitationsInText } from "../../shared/legal/verifier/verify";
import { citationTransport } from "./gateway";

test("the backend checks citations with the verifier of the assistant", async () => {
  const gateway = await startGateway({ verifyToken: async () => "invalid", serviceKey: "test" });
  // The key must equal `serviceKey` above: requests carry it as their bearer token, and
  // `verifyToken` answers "invalid" to any.
  Object.assign(globalThis, { tolvoServices: { gateway: gateway.url, gatewayKey: "test" } });
  const text = "Lujan v. Defenders of Wildlife, 504 U.S. 555 (1992); 28 U.S.C. § 1331; Acme v. Zezi, 483 U.S. 203";
  const verdicts = await verifyCitationsInText(text, { transport: citationTransport() });
  // Comes before the expectation, which throws on a mismatch and would leave the gateway running.
  await gateway.stop();
  expect(verdicts.map(({ verdict }) => verdict)).toEqual(["verified", "verified", "ambiguous"]);
});
