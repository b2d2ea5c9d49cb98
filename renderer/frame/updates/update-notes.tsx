/*
 * Picks from the update state the warnings that apply and words them. `UpdateNotes` tests each
 * condition on its own, `policySentence` builds the one sentence with variable parts, and the
 * notes that need a manual download share `openDownloads`.
 */
import type { ReactNode } from "react";
import { LinkButton } from "../../kit";
import { openWeb, siteName } from "../../platform/web";
import type { UpdateState } from "./use-update-state";

/** What the sidebar says about updates that failed, can't be fetched, or will soon be required. */
export function UpdateNotes({ updates }: { updates: UpdateState }) {
  // `readyVersion` hides the notes on a failed attempt and a stall, which it has overtaken. It
  // doesn't hide the policy note, but changes its ending from downloading to relaunching.
  const { readyVersion, failedVersion, stalledVersion, stall, policy } = updates;
  return (
    <>
      {failedVersion && !readyVersion && (
        <Note>The update to v{failedVersion} didn’t finish — Tolvo reopened too soon. Preparing to retry…</Note>
      )}
      {stalledVersion && (
        <Note>
          Tolvo couldn’t install v{stalledVersion} on this Mac, and nothing was changed.{" "}
          <LinkButton onClick={openDownloads}>Get it from {siteName()}</LinkButton>
        </Note>
      )}
      {policy.state === "soft" && <Note>{policySentence(policy, readyVersion !== undefined)}</Note>}
      {stall && !readyVersion && (
        <Note>
          {stall.reason === "download"
            ? "Tolvo couldn’t finish downloading the latest update"
            : "Tolvo can’t reach the update server"}
          , so this copy (v{stall.currentVersion}) may be behind.{" "}
          <LinkButton onClick={openDownloads}>Get the latest from {siteName()}</LinkButton>
        </Note>
      )}
    </>
  );
}

const openDownloads = () => openWeb("/download");

/**
 * A polite live region: it is read out when it changes, without interrupting.
 */
const Note = ({ children }: { children: ReactNode }) => (
  <p
    role="status"
    className="rounded-control border border-warning-line bg-warning-soft px-2.5 py-2 text-small text-soft"
  >
    {children}
  </p>
);

/**
 * Without `blockAt` and `minVersion`, and with nothing ready, this gives “An update to Tolvo is
 * required soon — it's downloading in the background.” Each known value makes one part more exact.
 */
function policySentence(policy: { blockAt?: number; minVersion?: string }, isReady: boolean): string {
  const due = policy.blockAt
    ? `Update Tolvo by ${formatDeadline(policy.blockAt)}`
    : "An update to Tolvo is required soon";
  const version = policy.minVersion ? ` (v${policy.minVersion} or newer)` : "";
  return `${due}${version}${isReady ? " — relaunch below to install it." : " — it's downloading in the background."}`;
}

/**
 * Expects milliseconds; the day is that of the local time zone, so it can differ from the day in
 * UTC.
 */
export const formatDeadline = (time: number): string =>
  new Date(time).toLocaleDateString(undefined, { month: "long", day: "numeric" });
