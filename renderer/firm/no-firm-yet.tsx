import { EmptyState, PrimaryButton } from "../kit";
import { usePlatform } from "../platform/platform";

/** Where a firm's people or settings would stand, for somebody who works alone so far. */
export function NoFirmYet() {
  const { openWeb } = usePlatform();
  return (
    <section className="rounded-card border border-line bg-surface py-10">
      <EmptyState
        title="You work alone so far"
        sub="You can set up your firm or legal department, or ask to join a firm, on Tolvo’s web site."
      >
        <PrimaryButton onClick={() => openWeb("/welcome")}>Set it up</PrimaryButton>
      </EmptyState>
    </section>
  );
}
