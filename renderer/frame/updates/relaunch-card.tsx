/** The card “Relaunch to update” in the sidebar, and what covers the window while the update is installed. */
import { Collapse, SteadyLabel } from "../../kit";
import { BrandMark } from "../../platform/brand";
import { BlockingSurface, TravellingBar, UpdateBody } from "./update-dialog-parts";
import type { UpdateState } from "./use-update-state";

/**
 * The two values that `show` picks from below; `SteadyLabel` gets the full list along with the
 * current one, so they must stay in step.
 */
const CARD_TITLES = ["Relaunch to update", "Retry update"];

/**
 * Opens on `readyVersion` alone. A `failedVersion` beside it only changes the wording to a retry;
 * the click runs the same `install`, and `isInstalling` blocks a second click.
 */
export function RelaunchCard({ updates, isNarrow }: { updates: UpdateState; isNarrow: boolean }) {
  const { readyVersion, bannerVersion, failedVersion, isInstalling, install } = updates;
  // Serves as the hover tip in both widths, and as the accessible name when `isNarrow` leaves
  // nothing but the mark in the button.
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

/**
 * `BlockingSurface` traps the focus and gets no `actions` here, so the user can only wait. It
 * takes no props: mounting and unmounting it is the caller's part. The non-breaking spaces hold
 * “or two” and “the update” together at a line's end.
 */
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
