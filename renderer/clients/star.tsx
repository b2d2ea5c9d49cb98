/*
 * Draws a toggle that keeps no state of its own: the star fills only when the caller answers
 * `onToggle` by passing a new `isOn`.
 */
import { Star } from "lucide-react";

/** The star that keeps a client or matter among the user's favorites. */
export function StarButton(props: { name: string; isOn: boolean; onToggle: () => void }) {
  // Names what a click will do, while `aria-pressed` tells how things stand now.
  const label = props.isOn ? "Remove from favorites" : "Add to favorites";
  return (
    <button
      type="button"
      aria-label={`${label}: ${props.name}`}
      aria-pressed={props.isOn}
      data-tip={label}
      onClick={props.onToggle}
      className="relative z-1 grid size-6 place-items-center rounded-control"
    >
      <Star
        aria-hidden="true"
        className={`icon size-4! ${props.isOn ? "fill-accent! text-accent" : "text-faint hover:text-muted"}`}
      />
    </button>
  );
}
