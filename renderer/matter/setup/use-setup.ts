import { useMutation, useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { tellFailure } from "../../kit";
import { upcomingEvents } from "../details/record-rules";
import { setupProgress } from "./setup-rules";

/** Reads the client, fee, engagement letter and limitation date of a matter, and which of them are still missing. */
export function useSetup(matterId: Id<"projects">) {
  const matter = useQuery(backend.projects.get, { matterId });
  const fee = useQuery(backend.feeArrangements.current, { matterId });
  const letter = useQuery(backend.engagementLetters.current, { matterId });
  const events = useQuery(backend.matterCalendarEvents.list, { matterId });
  const update = useMutation(backend.projects.update);
  const limitation = upcomingEvents(events ?? []).find(({ eventType }) => eventType === "statute_of_limitations");
  return {
    matter,
    fee,
    letter,
    limitation,
    progress: setupProgress({ matter, fee, letter, limitation }),
    setWaived: (solWaived: boolean) =>
      void update({ matterId, solWaived }).catch(tellFailure("matter-setup", { action: "updateMatter" })),
  };
}
