import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { guardAction, useLatest } from "../../kit";

export type SiteActions = ReturnType<typeof useSiteActions>;

/** Reads a client's web site anew, keeps it up to date or removes it, and decides which summary of it is used. */
export function useSiteActions(partyId: Id<"parties">) {
  const update = useMutation(backend.parties.update);
  const updateNow = useMutation(backend.companySites.updateNow);
  const decide = useMutation(backend.companySites.decideHeldBrief);
  const edit = useMutation(backend.companySites.editBrief);
  // Read when something is sent: somebody else may have changed the list since the page was opened.
  const party = useLatest(useQuery(backend.parties.get, { partyId }));
  const [running, setRunning] = useState<"update" | "keep" | "hold" | "use" | "save">();
  const [problem, setProblem] = useState<string>();
  const run = async (what: typeof running, area: string, fallback: string, request: () => Promise<unknown>) => {
    setRunning(what);
    const isDone = await guardAction(request, {
      area,
      ids: { partyId },
      fallback,
      onStart: () => setProblem(undefined),
      onError: setProblem,
    });
    setRunning(undefined);
    return isDone;
  };
  const listed = () =>
    (party.current?.websites ?? []).map(({ url, keepUpdated }) => ({ url, keepUpdated: keepUpdated !== false }));
  return {
    running,
    problem,
    updateNow: (url: string) =>
      run("update", "client-website-update", "Couldn't start the update. Try again.", () =>
        updateNow({ partyId, url }),
      ),
    keepUpdated: (url: string, keepUpdated: boolean) =>
      run("keep", "client-website-keep", "Couldn't save that. Try again.", () =>
        update({ partyId, websites: listed().map((site) => (site.url === url ? { url, keepUpdated } : site)) }),
      ),
    /** Its failure is the asking dialog's to show. */
    remove: (url: string) => update({ partyId, websites: listed().filter((site) => site.url !== url) }),
    decide: (url: string, use: boolean) =>
      run(use ? "use" : "hold", "company-brief-decide", "Couldn't save that — try again.", () =>
        decide({ partyId, url, use }),
      ),
    save: (url: string, text: string, seen: string) =>
      run("save", "company-brief-edit", "Couldn't save the summary — try again.", () =>
        edit({ partyId, url, text, seenTexts: { text: seen } }),
      ),
  };
}
