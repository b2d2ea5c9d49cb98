/**
 * Connects the check of the required version with the window, the updater and the assistant, which starts no turn in a
 * blocked version.
 */
import { app } from "electron";
import { api } from "../../backend/_generated/api";
import { channels } from "../../bridge/channels";
import { effectiveAppVersion } from "../account/app-version";
import { newBackendClient } from "../account/backend";
import { handle } from "../shell/channels";
import { reportError } from "../shell/report";
import { sendWhenLoaded } from "../shell/send-when-loaded";
import { liveWindow } from "../shell/window";
import { checkForUpdatesNow, getUpdaterSnapshot, onUpdaterChange, setDowngradeMinimum } from "../updater";
import { createClientPolicy } from "./required-version";
import type { ClientVersionPolicy } from "./verdict";

const policy = createClientPolicy({
  version: effectiveAppVersion(),
  fetchPolicy,
  updater: { snapshot: getUpdaterSnapshot, setDowngradeMinimum, checkNow: checkForUpdatesNow },
  send: (status) => sendWhenLoaded(liveWindow(), channels.updater.onPolicy, status),
  reportError: (area, error, ids) => reportError(area, error, ids, { message: true }),
  log: { info: (line) => console.log(line), warn: (line) => console.warn(line) },
  now: Date.now,
});

export function initClientPolicy(): void {
  handle(channels.updater.policy, policy.status);
  handle(channels.app.quit, () => app.quit());
  onUpdaterChange(policy.publish);
  policy.start();
}

/** Why no assistant turn may start in this copy; null while it may be used. */
export const clientPolicyBlock = policy.block;

/** The gateway has refused this build as too old. */
export const noteGatewayUpdateRequired = policy.noteGatewayUpdateRequired;

/** Read whether or not anybody is signed in, so without a token. */
async function fetchPolicy(): Promise<ClientVersionPolicy | null> {
  const stub = stubPolicy();
  return stub === undefined ? newBackendClient().query(api.clientPolicy.get, {}) : stub;
}

/** A development run may play a policy. */
function stubPolicy(): ClientVersionPolicy | null | undefined {
  const text = app.isPackaged ? undefined : process.env.TOLVO_POLICY_STUB_JSON;
  if (!text) return undefined;
  try {
    const policy = JSON.parse(text);
    return typeof policy?.minVersion === "string" ? policy : null;
  } catch {
    console.warn("[client-policy] TOLVO_POLICY_STUB_JSON is not valid JSON — ignoring");
    return undefined;
  }
}
