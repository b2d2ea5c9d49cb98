/** Sends what was typed into drafts before a window ended, also where nobody opens the draft again. */
import { useConvex } from "convex/react";
import { useEffect } from "react";
import { reportOnly } from "../../kit";
import { textsOnDisk } from "../../platform/kept-on-disk";
import { DRAFT_STEPS, draftsWithUnsent } from "./unsent-keys";

export function useWordsLeftBehind(userId: string | undefined): void {
  const client = useConvex();
  useEffect(() => {
    if (!userId) return;
    const send = async () => {
      const syncIds = draftsWithUnsent((await textsOnDisk.read(DRAFT_STEPS)).keys(), userId);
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
