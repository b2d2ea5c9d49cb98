import { useEffect, useState } from "react";
import type { StallNotice } from "../../../bridge/records";
import { reportError } from "../../kit";
import { useClientPolicy } from "./required-version";

/** What the desktop process has told about new versions of the application. */
export function useUpdateState() {
  const [readyVersion, setReadyVersion] = useState<string>();
  // Kept when the version is withdrawn, so that the card still names it while it closes.
  const [bannerVersion, setBannerVersion] = useState<string>();
  const [isInstalling, setIsInstalling] = useState(false);
  const [stalledVersion, setStalledVersion] = useState<string>();
  const [failedVersion, setFailedVersion] = useState<string>();
  const [stall, setStall] = useState<StallNotice | null>(null);
  const policy = useClientPolicy();

  useEffect(() => {
    const stops = [
      api.updater.onDownloaded(({ version }) => {
        setReadyVersion(version);
        setBannerVersion(version);
      }),
      api.updater.onWithdrawn(({ version }) => setReadyVersion((ready) => (ready === version ? undefined : ready))),
      api.updater.onAutoInstalling(() => setIsInstalling(true)),
      api.updater.onInstallStalled(({ version }) => {
        setIsInstalling(false);
        setStalledVersion(version);
      }),
      api.updater.onStalled((notice) => setStall(notice ?? null)),
    ];
    api.updater.installStatus().then(
      (status) => setFailedVersion(status.failedVersion ?? undefined),
      (error) => reportError("auto-update-status", error),
    );
    return () => {
      for (const stop of stops) stop();
    };
  }, []);

  const install = async () => {
    setIsInstalling(true);
    try {
      await api.updater.quitAndInstall({ version: readyVersion });
    } catch (error) {
      // The overlay covers the whole window: it must not outlive an install that never began.
      setIsInstalling(false);
      reportError("auto-update-install", error, undefined, { message: true });
    }
  };
  return { readyVersion, bannerVersion, isInstalling, stalledVersion, failedVersion, stall, policy, install };
}

export type UpdateState = ReturnType<typeof useUpdateState>;
