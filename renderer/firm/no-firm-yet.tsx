import { EmptyState, PrimaryButton } from "../kit";
import { usePlatform } from "../platform/platform";

/** Where a firm's people or settings would stand, for somebody who works alone so far. */
export function NoFirmYet() {
  const { openWeb } = usePlatform();
  return (
    <section className="rounded-card border border-line bg-surface py-10">
      <EmptyState title="You have no firm yet" sub="You can set one up, or ask to join one, on Tolvo’s web site.">
        <PrimaryButton onClick={() => openWeb("/welcome")}>Set up a firm</PrimaryButton>
      </EmptyState>
    </section>
  );
}
