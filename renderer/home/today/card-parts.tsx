/** What the cards of Today share: the way to the whole list, and the note in an empty card. */
import type { ReactNode } from "react";
import { PlainButton } from "../../kit";
import { usePlatform } from "../../platform/platform";

/** At the foot of a card: the way to the whole list. */
export function CardLink({ to, children }: { to: string; children: string }) {
  const { navigate } = usePlatform();
  return (
    <PlainButton size="sm" className="text-action!" onClick={() => navigate(to)}>
      {children} →
    </PlainButton>
  );
}

/** In the place of a card's rows. */
export const CardNote = ({ children }: { children: ReactNode }) => (
  <p className="border-t border-line px-4 py-6 text-center text-muted">{children}</p>
);
