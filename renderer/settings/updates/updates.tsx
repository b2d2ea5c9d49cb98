/** Which version runs on this computer, and the switch that lets it get beta builds. */
import { useState } from "react";
import { BaseModal, FieldNote, PlainButton, PrimaryButton, Stamp, Switch, useModalExit } from "../../kit";
import { BrandMark } from "../../platform/brand";
import { OneSetting } from "../one-setting";
import { useUpdateChannel } from "./use-update-channel";

/**
 * The version comes from the running build and the switch from the beta setting, and the two can
 * differ: after opting out, the beta stamp stays for as long as the beta build runs.
 */
export function Updates() {
  const { running, beta, isSaving, error, change } = useUpdateChannel();
  // Set only when someone turns the switch off while a beta build runs. Turning it on, or off on a
  // regular build, calls change directly without asking.
  const [isAsking, setIsAsking] = useState(false);
  // A hyphen marks a prerelease in a version: 1.4.0-beta.2 counts as beta and 1.4.0 does not.
  // While the version is still unknown this is false.
  const isBetaBuild = running?.version.includes("-") ?? false;
  // An unknown beta setting shows the switch as off but disabled, so nobody can change a value
  // that has not been read yet. The switch also locks while a change is being saved.
  return (
    <>
      <OneSetting title="This version">
        <p className="flex flex-wrap items-center gap-x-2 text-ink">
          {running ? (
            <span>
              <b className="font-semibold">Tolvo Law {running.version}</b>
              {running.builtOn && ` · built ${running.builtOn}`}
            </span>
          ) : (
            "Checking…"
          )}
          {isBetaBuild && <Stamp tone="gold">Beta build</Stamp>}
        </p>
        <p className="text-ui text-muted">
          Tolvo updates itself in the background and asks you to relaunch when a new version is ready. You can also
          check any time from the Tolvo menu › Check for Updates.
        </p>
      </OneSetting>
      <OneSetting
        title="Get beta builds"
        action={
          <>
            <span id="beta-builds" className="sr-only">
              Get beta builds
            </span>
            <Switch
              on={beta === true}
              disabled={beta === undefined || isSaving}
              labelledBy="beta-builds"
              onChange={(on) => (!on && isBetaBuild ? setIsAsking(true) : change(on))}
            />
          </>
        }
      >
        <p className="text-ui">
          Get new versions and new features a few days early, before they go out to everyone. Beta builds get less
          testing. This follows you to every computer you sign in on. Turn it off any time: the beta features go away
          and Tolvo goes back to the regular version, asking you to relaunch when it's ready.
        </p>
        <FieldNote error={error} className="mt-2" />
      </OneSetting>
      {isAsking && running && (
        <LeaveBeta version={running.version} onLeave={() => change(false)} onClose={() => setIsAsking(false)} />
      )}
    </>
  );
}

/**
 * Asks before a beta build is given up. Staying only closes the modal: the setting has not been
 * touched by then, so the switch still shows on.
 */
function LeaveBeta(props: { version: string; onLeave: () => void; onClose: () => void }) {
  const { isExiting, beginExit } = useModalExit(props.onClose);
  // The exit starts without waiting for the change to be saved. If saving fails, the error appears
  // under the switch, because that state belongs to Updates and outlives this modal.
  const leave = () => {
    beginExit();
    props.onLeave();
  };
  return (
    <BaseModal
      ariaLabel="Go back to the regular version?"
      isExiting={isExiting}
      onRequestClose={beginExit}
      bodyClassName="grid justify-items-center gap-3 px-6 pt-7 pb-6 text-center"
      footer={
        <>
          <PlainButton onClick={beginExit}>Stay on beta</PlainButton>
          <PrimaryButton data-first-focus="" onClick={leave}>
            Go back
          </PrimaryButton>
        </>
      }
    >
      <BrandMark theme="light" className="size-10" />
      <h2 className="text-head font-semibold text-balance">Go back to the regular version?</h2>
      <p className="text-balance text-soft">
        You’re on beta {props.version}. Tolvo downloads the regular version and asks you to relaunch. What’s new in the
        beta comes back when it reaches everyone.
      </p>
    </BaseModal>
  );
}
