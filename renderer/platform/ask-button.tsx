/** The button “Ask Tolvo”, and the event by which any screen opens the ask palette. */
import { SecondaryButton } from "../kit/buttons";
import { commandKey } from "./shortcuts";

/** Opens the ask palette wherever the user is; `voice: true` in its detail says that a voice asked for it. */
export const OPEN_ASK_EVENT = "tolvo:open-ask";
/** What was being said to the palette is over. */
export const ASK_CLOSED_EVENT = "tolvo:ask-closed";

export function AskTolvoButton() {
  return (
    <SecondaryButton size="sm" onClick={() => window.dispatchEvent(new CustomEvent(OPEN_ASK_EVENT))} className="group">
      Ask Tolvo
      <kbd className="font-sans font-normal text-muted group-hover:text-inherit">{commandKey("K")}</kbd>
    </SecondaryButton>
  );
}
