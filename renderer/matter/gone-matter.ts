/** Says why a matter leaves the screen or doesn't open, unless the person has just deleted it. */
import { notify } from "../kit";

const deletedHere = new Set<string>();

export const noteOwnDeletion = (matterId: string): void => void deletedHere.add(matterId);

export function tellMatterGone(matterId: string): void {
  if (deletedHere.delete(matterId)) return;
  notify("This matter was deleted or isn’t open to you. Its team can let you in.", { tone: "bad" });
}
