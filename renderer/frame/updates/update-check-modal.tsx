/*
 * Runs a check for updates when the menu asks for one and shows its course in a dialog. `phase`
 * drives everything: it is closed, checking, or the result itself, and each of these draws its own
 * card or none. The buttons lead back to `check`, on to an install, or out through `beginExit`.
 */
import { useCallback, useEffect, useState } from "react";
import type { UpdateCheckResult } from "../../../bridge/records";
import { ModalCancelButton, PrimaryButton, SteadyLabel, useModalExit } from "../../kit";
import { TravellingBar, UpdateBody, UpdateCard } from "./update-dialog-parts";

/**
 * Keyed by the status of a result. One without an entry, such as “error” or “unknown”, falls back
 * to `CHECK_FAILED_TITLE`.
 */
const TITLES: Record<string, string> = {
  "up-to-date": "You're up to date",
  available: "Update available",
  downloaded: "Update ready",
  "download-failed": "Update couldn't be installed",
  dev: "Updates disabled",
};
const CHECK_FAILED_TITLE = "Couldn't check";
/**
 * Used when the call itself rejects, so the dialog doesn't hang in “checking”; its status also
 * brings up “Try again”.
 */
const FAILED: UpdateCheckResult = { status: "error", message: "Something went wrong checking for updates." };

/** Opens from the application's menu, checks for an update and says what it found. */
export function UpdateCheckModal() {
  const [phase, setPhase] = useState<"closed" | "checking" | UpdateCheckResult>("closed");
  const { isExiting, beginExit } = useModalExit(() => setPhase("closed"));
  // Keeps one identity through all renders, so the effect below subscribes once and not after each
  // change of phase.
  const check = useCallback(() => {
    setPhase("checking");
    api.updater.checkNow().then(setPhase, () => setPhase(FAILED));
  }, []);
  // What `onOpenCheck` returns becomes the cleanup of the effect.
  useEffect(() => api.updater.onOpenCheck(check), [check]);

  if (phase === "closed") return null;
  const shared = { label: "Check for updates", isExiting, onClose: beginExit, closeOnBackdrop: true };
  if (phase === "checking") {
    return (
      <UpdateCard {...shared} title="Checking for updates">
        <TravellingBar />
      </UpdateCard>
    );
  }
  // Both string phases have returned by now, so `phase` can only be a result.
  const { status, version, message } = phase;
  const isReady = status === "downloaded";
  // Leaves `version` out of the request when the result named none.
  const restart = () => {
    beginExit();
    api.updater.quitAndInstall(version === undefined ? {} : { version }).catch(() => {});
  };
  return (
    <UpdateCard
      {...shared}
      title={TITLES[status] ?? CHECK_FAILED_TITLE}
      actions={
        <>
          <ModalCancelButton onClick={beginExit}>
            <SteadyLabel show={isReady ? "Later" : "Close"} labels={["Later", "Close"]} />
          </ModalCancelButton>
          {isReady && <PrimaryButton onClick={restart}>Restart now</PrimaryButton>}
          {(status === "unknown" || status === "error") && <PrimaryButton onClick={check}>Try again</PrimaryButton>}
        </>
      }
    >
      <UpdateBody>{message}</UpdateBody>
    </UpdateCard>
  );
}
