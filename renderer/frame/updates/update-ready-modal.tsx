/*
 * Draws whichever phase `useReadyPrompt` is in and hands the user's answer back to it. The hook
 * decides when something shows; the code here holds no state and only chooses card, words and
 * buttons. A change of channel has its own card while it downloads, then shares the ready card
 * with ordinary updates.
 */
import { ModalCancelButton, PrimaryButton } from "../../kit";
import type { Channel } from "../../platform/update-channel-switch";
import { InstallingText, TravellingBar, UpdateBody, UpdateCard } from "./update-dialog-parts";
import { type ReadyPhase, useReadyPrompt } from "./use-ready-prompt";

/** Offers a relaunch into a downloaded update, at a moment when it interrupts nothing. */
export function UpdateReadyModal() {
  const { phase, skip, keepWorking, relaunch } = useReadyPrompt();
  // Testing `name` also narrows the type, so each case can read just the fields that its phase
  // has.
  switch (phase.name) {
    case "closed":
      return null;
    case "installing":
      // Gets no `onClose`, so a request to close it does nothing while the install runs.
      return (
        <UpdateCard label="Update ready" title={`Installing Tolvo ${phase.version}`}>
          <InstallingText />
        </UpdateCard>
      );
    case "switching":
      return <SwitchingCard phase={phase} onClose={keepWorking} />;
    case "ready": {
      const { title, body } = readyTexts(phase.version, phase.to);
      // Closing the card by other means counts as the same answer as the button: this version is
      // skipped.
      const skipVersion = () => skip(phase.version);
      return (
        <UpdateCard
          label="Update ready"
          title={title}
          onClose={skipVersion}
          actions={
            <>
              <ModalCancelButton onClick={skipVersion}>Skip for a day</ModalCancelButton>
              <PrimaryButton onClick={() => relaunch(phase.version)}>Relaunch now</PrimaryButton>
            </>
          }
        >
          <UpdateBody>{body}</UpdateBody>
        </UpdateCard>
      );
    }
  }
}

/**
 * Closing means `keepWorking`, not `skip`: the texts promise that the download goes on and that a
 * relaunch is offered later. A failed download only removes the bar and changes the text.
 */
function SwitchingCard({ phase, onClose }: { phase: Extract<ReadyPhase, { name: "switching" }>; onClose: () => void }) {
  // Also serves as the label, so a screen reader hears which channel is being fetched.
  const title =
    phase.to === "beta" ? `Getting beta ${phase.version}` : `Going back to the regular version (${phase.version})`;
  return (
    <UpdateCard
      label={title}
      title={title}
      onClose={onClose}
      actions={<ModalCancelButton onClick={onClose}>Keep working</ModalCancelButton>}
    >
      {!phase.failed && <TravellingBar />}
      <UpdateBody>
        {phase.failed
          ? "The download didn’t finish. Tolvo keeps trying in the background and asks you to relaunch when it’s here."
          : "Downloading it now; this usually takes a minute. Tolvo asks you to relaunch when it’s ready."}
      </UpdateBody>
    </UpdateCard>
  );
}

/**
 * `to` is undefined for an ordinary update. Version 2.0.0 gives “Tolvo 2.0.0 is ready”, or with
 * “regular” “The regular version (2.0.0) is ready”, where the body speaks of leaving the beta.
 */
function readyTexts(version: string, to: Channel | undefined): { title: string; body: string } {
  const time = "It takes about ten seconds; your work is saved.";
  if (to === "regular") {
    return { title: `The regular version (${version}) is ready`, body: `Relaunch to leave the beta. ${time}` };
  }
  if (to === "beta") return { title: `Beta ${version} is ready`, body: `Relaunch to start the beta. ${time}` };
  return {
    title: `Tolvo ${version} is ready`,
    body: "The update downloaded in the background. Relaunching takes about ten seconds; your work is saved.",
  };
}
