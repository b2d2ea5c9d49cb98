/** Downloads everything in a matter as one zip, ready to hand to the client. */
import { useConvex, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { dayKey, errName, GroupHead, Paper, reportCaught, SteadyLabel, startOfTodayUtc } from "../../kit";
import { useSay } from "../../platform/firm";
import type { MatterRecord } from "../../platform/matter-record";
import { usePlatform } from "../../platform/platform";
import { ActionButton, SettingsAction } from "./settings-action";

/** What the archive with the client's file is called. */
export function useArchiveName({ clientPartyId, name }: MatterRecord): string {
  const client = useQuery(backend.parties.get, clientPartyId ? { partyId: clientPartyId } : "skip");
  return [client?.name, name, dayKey(startOfTodayUtc())].filter(Boolean).join(" - ");
}

/** The archive holds drafts as they were last saved. */
function lackingEdits(names: readonly string[]): string | undefined {
  if (names.length === 0) return undefined;
  const drafts = names.map((name) => `“${name}”`).join(", ");
  return `The archive lacks the latest edits of ${drafts}. Save them with “Save Doc”, then download again.`;
}

/** Zips everything of the matter into a file that the user chooses. */
export function useClientFile(matter: MatterRecord, fallback: string) {
  const { exportMatterArchive } = usePlatform();
  const name = useArchiveName(matter);
  const convex = useConvex();
  const [state, setState] = useState<{ isBusy?: boolean; saved?: string; error?: string }>({});
  const download = async () => {
    setState({ isBusy: true });
    try {
      // Asked before the archive is made: what is saved meanwhile may not be in it.
      const unsaved = await convex.query(backend.liveDrafts.unsavedNames, { matterId: matter._id });
      const answer = await exportMatterArchive(matter._id, name);
      if (answer.ok) {
        const files = answer.fileCount === 1 ? "1 file" : `${answer.fileCount} files`;
        setState({ saved: `Saved ${files} — ${answer.path}`, error: lackingEdits(unsaved) });
      } else setState("error" in answer ? { error: answer.error || fallback } : {});
    } catch (error) {
      reportCaught("matter-export", errName(error), { matterId: matter._id });
      setState({ error: fallback });
    }
  };
  return { ...state, download };
}

export function ClientFileSection({ matter }: { matter: MatterRecord }) {
  const say = useSay();
  const { isBusy, saved, error, download } = useClientFile(matter, "Could not create the archive");
  return (
    <section aria-label={say("Client file")} className="grid gap-2">
      <GroupHead label={say("Client file")} />
      <Paper>
        <SettingsAction
          about={say(
            "Download everything in this matter — source documents and generated work product — as a single zip, ready to hand to the client.",
          )}
          action={
            <ActionButton onClick={download} disabled={isBusy}>
              <SteadyLabel
                show={isBusy ? "Zipping…" : say("Download client file")}
                labels={["Zipping…", say("Download client file")]}
              />
            </ActionButton>
          }
          done={saved}
          error={error}
        />
      </Paper>
    </section>
  );
}
