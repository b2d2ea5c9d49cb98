/*
 * Turns one `UpdateState`, handed down by the parent, into warnings and a button that installs.
 * The notes and the card read the same object and complement each other: once `readyVersion` is
 * set, the notes on a failed or unreachable download go away and the card opens. The overlay takes
 * no state, so whoever renders it decides when it shows.
 */
import type { ReactNode } from "react";
import { Collapse, LinkButton, SteadyLabel } from "../../kit";
import { BrandMark } from "../../platform/brand";
import { openWeb, siteName } from "../../platform/web";
import { BlockingSurface, TravellingBar, UpdateBody } from "../updates/surfaces";
import type { UpdateState } from "./update-state";

/** What is wrong with updates, or soon will be. */
export function UpdateNotes({ updates }: { updates: UpdateState }) {
  // The conditions are independent, so several notes can stand together. A `readyVersion` silences
  // the failure and the stall, since the card then offers the way on, but not the note on
  // `stalledVersion` or the one on the policy.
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

/**
 * Declared below the component that uses it, which works because it is first read at render, when
 * the module has already run.
 */
const openDownloads = () => openWeb("/download");

/**
 * The `status` role lets a screen reader announce a note that appears later without moving the
 * focus.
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
 * Joins deadline, version and next step. With a `blockAt` on March 1, a `minVersion` of 1.2.0 and
 * a ready update, an English reader gets “Update Tolvo by March 1 (v1.2.0 or newer) — relaunch
 * below to install it.” A missing or zero `blockAt` gives the sentence without a date.
 */
export function policySentence(policy: { blockAt?: number; minVersion?: string }, isReady: boolean): string {
  const due = policy.blockAt
    ? `Update Tolvo by ${formatDeadline(policy.blockAt)}`
    : "An update to Tolvo is required soon";
  const version = policy.minVersion ? ` (v${policy.minVersion} or newer)` : "";
  return `${due}${version}${isReady ? " — relaunch below to install it." : " — it's downloading in the background."}`;
}

/**
 * Takes milliseconds since the epoch and uses the machine's language and time zone, so the same
 * deadline can name different days on two machines. The year is left out.
 */
export const formatDeadline = (time: number): string =>
  new Date(time).toLocaleDateString(undefined, { month: "long", day: "numeric" });

/**
 * Has to hold both texts that `show` can take in the card, so a new wording must be changed in
 * both places.
 */
const CARD_TITLES = ["Relaunch to update", "Retry update"];

/**
 * Stays rendered without a `readyVersion` and only tells `Collapse` to be shut; a failed version
 * alone therefore brings a note and no open card.
 */
export function RelaunchCard({ updates, isNarrow }: { updates: UpdateState; isNarrow: boolean }) {
  const { readyVersion, bannerVersion, failedVersion, isInstalling, install } = updates;
  // A failed attempt changes the advice, while the version named is `bannerVersion` in both cases.
  // In the narrow form the button has no text left, so this also becomes its accessible name.
  const tip = failedVersion
    ? `Retry the update to v${bannerVersion} — after Tolvo closes, leave it closed (~30s); it reopens itself`
    : `Update to v${bannerVersion} — relaunch to install`;
  return (
    <Collapse open={readyVersion !== undefined}>
      <button
        type="button"
        onClick={install}
        disabled={isInstalling}
        data-tip={tip}
        aria-label={isNarrow ? tip : undefined}
        className="flex h-12 w-full items-center gap-2.5 overflow-hidden rounded-control border border-accent-line bg-accent-soft px-2.5 text-left transition-colors duration-(--fast) not-disabled:hover:border-accent"
      >
        <BrandMark theme="light" />
        {!isNarrow && (
          <>
            <span className="min-w-0 flex-1 leading-4 whitespace-nowrap">
              <span className="text-ui font-semibold">
                <SteadyLabel
                  show={failedVersion ? "Retry update" : "Relaunch to update"}
                  labels={CARD_TITLES}
                  align="start"
                />
              </span>
              <span className="block text-small text-muted">v{bannerVersion}</span>
            </span>
            <span aria-hidden="true">→</span>
          </>
        )}
      </button>
    </Collapse>
  );
}

export const InstallingOverlay = () => (
  <BlockingSurface label="Updating Tolvo" title="Updating Tolvo">
    <TravellingBar />
    <UpdateBody>
      The app will close and reopen itself. On Windows the installer window shows progress and takes a minute or
      {"\u00a0"}two.
    </UpdateBody>
    <p className="font-semibold">Leave it closed — reopening it manually cancels the{"\u00a0"}update.</p>
  </BlockingSurface>
);
