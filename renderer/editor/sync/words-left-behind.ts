/** Sends what was typed into drafts before a window ended, also where nobody opens the draft again. */
import { useConvex } from "convex/react";
import { useEffect } from "react";
import { reportOnly } from "../../kit";
import { textsOnDisk } from "../../platform/kept-on-disk";

/** Each editor's steps: behind this stand the draft, the person and the editor, parted by dots. */
export const DRAFT_STEPS = "tolvo-law.draft-steps.";

export function useWordsLeftBehind(userId: string | undefined): void {
  const client = useConvex();
  useEffect(() => {
    if (!userId) return;
    const send = async () => {
      const places = [...(await textsOnDisk.read(DRAFT_STEPS)).keys()].map((key) => key.slice(DRAFT_STEPS.length));
      const syncIds = new Set(places.flatMap((place) => place.split(`.${userId}.`).slice(0, -1)));
      if (syncIds.size === 0) return;
      // Only now: the paper's own code is large.
      const [{ sendForgottenSteps }, { transportFor }] = await Promise.all([
        import("./unsent-steps"),
        import("./draft-transport"),
      ]);
      // What doesn't fit its draft any more stays, and is shown when the draft is opened.
      for (const syncId of syncIds) await sendForgottenSteps(syncId, userId, transportFor(client, syncId));
    };
    send().catch(reportOnly("live-draft-unsent"));
  }, [client, userId]);
}
