/** Says why a matter leaves the screen or doesn't open, unless the person has just deleted it. */
import { notify } from "../kit";

/** A matter leaves the screen before its deletion has ended. */
export const deletedHere = new Set<string>();

export function tellMatterGone(matterId: string): void {
  if (deletedHere.delete(matterId)) return;
  notify("This matter was deleted or isn’t open to you. Its team can let you in.", { tone: "bad" });
}
