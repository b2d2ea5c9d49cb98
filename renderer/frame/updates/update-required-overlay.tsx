/*
 * Blocks the window and the uploads while the policy says “blocked”. The policy flows in from
 * `useClientPolicy`, and its `action` selects what the user can do: relaunch, open the download
 * page, or wait. Each new policy redraws the overlay, so waiting can turn into a relaunch button
 * without a click.
 */
import { useEffect, useState } from "react";
import type { ClientPolicyStatus } from "../../../bridge/records";
import { setUploadGate } from "../../files/uploads/upload-gate";
import { PlainButton, PrimaryButton, reportError } from "../../kit";
import { openWeb, siteName } from "../../platform/web";
import { useClientPolicy } from "./required-version";
import { BlockingSurface, InstallingText, TravellingBar, UpdateBody } from "./update-dialog-parts";

/** Covers everything while this copy is too old to be used, and shows the way out. */
export function UpdateRequiredOverlay() {
  const policy = useClientPolicy();
  // Mounted just for the time of the block, so leaving that state runs the cleanups in `Overlay`
  // and lifts the upload gate with it.
  return policy.state === "blocked" ? <Overlay policy={policy} /> : null;
}

function Overlay({ policy }: { policy: ClientPolicyStatus }) {
  const [isInstalling, setIsInstalling] = useState(false);
  const refusal = policy.message ?? "Update Tolvo to continue — this version is no longer supported.";
  // An install that stalls brings the buttons back; otherwise the installing screen, which has
  // none, would stay.
  useEffect(() => api.updater.onInstallStalled(() => setIsInstalling(false)), []);
  // A changed message first clears the old gate and then sets one with the new text.
  useEffect(() => {
    setUploadGate(() => refusal);
    return () => setUploadGate(null);
  }, [refusal]);
  const version = policy.downloadedVersion;
  // Switches the screen before waiting for the call. Success doesn't switch it back, since the
  // application is about to close; a rejection does, and is reported.
  const relaunch = async () => {
    setIsInstalling(true);
    try {
      await api.updater.quitAndInstall(version ? { version } : {});
    } catch (error) {
      setIsInstalling(false);
      reportError("auto-update-install", error, undefined, { message: true });
    }
  };
  // `trim` removes the space that is left after “Tolvo” when no version is known.
  if (isInstalling) {
    return (
      <BlockingSurface label="Update required" title={`Installing Tolvo ${version ?? ""}`.trim()}>
        <InstallingText />
      </BlockingSurface>
    );
  }
  return (
    <BlockingSurface
      label="Update required"
      title="Update required"
      actions={
        <>
          <PlainButton onClick={() => void api.app.quit().catch(() => {})}>Quit Tolvo</PlainButton>
          {policy.action === "relaunch" && <PrimaryButton onClick={relaunch}>Relaunch to update</PrimaryButton>}
          {policy.action === "download-page" && (
            <PrimaryButton onClick={() => openWeb("/download")}>Download from {siteName()}</PrimaryButton>
          )}
        </>
      }
    >
      <UpdateBody>{requiredText(policy)}</UpdateBody>
      {policy.action === "downloading" && (
        <>
          <TravellingBar />
          <UpdateBody>Downloading the update… you’ll be able to relaunch as soon as it’s ready.</UpdateBody>
        </>
      )}
    </BlockingSurface>
  );
}

/**
 * With the message “Court forms changed.”, a minimum of 1.1.0 and a current 1.0.0 it reads “Court
 * forms changed. Tolvo 1.1.0 or newer is required — this copy is 1.0.0.” Without a minimum the
 * reason stands alone, and an unknown current version drops just the last part.
 */
function requiredText({ message, minVersion, currentVersion }: ClientPolicyStatus): string {
  const reason = message ?? "This version is no longer supported.";
  if (!minVersion) return reason;
  return `${reason} Tolvo ${minVersion} or newer is required${currentVersion ? ` — this copy is ${currentVersion}` : ""}.`;
}
