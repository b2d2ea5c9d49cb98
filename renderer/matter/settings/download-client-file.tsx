/** Downloads everything in a matter as one zip, ready to hand to the client. */
import { useConvex, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";
import { type MissingInFile, useFindUnsavedEdits } from "../../editor";
import { dayKey, errName, GroupHead, Paper, reportCaught, SteadyLabel, startOfTodayUtc } from "../../kit";
import { useSay } from "../../platform/firm";
import { fetchAllLiteDocs } from "../../platform/matter/lite-docs";
import type { MatterRecord } from "../../platform/matter/matter-record";
import { usePlatform } from "../../platform/platform";
import { ActionButton, SettingsAction } from "./settings-action";

/** What the archive with the client's file is called. */
export function useArchiveName({ clientPartyId, name }: MatterRecord): string {
  const client = useQuery(backend.parties.get, clientPartyId ? { partyId: clientPartyId } : "skip");
  // Empty parts drop out with their separator: a matter “Lease” without a client, or with the
  // client still loading, gives “Lease - ” and the day.
  return [client?.name, name, dayKey(startOfTodayUtc())].filter(Boolean).join(" - ");
}

/**
 * missing is undefined when the saved file already has everything.
 */
type Draft = { filename: string; missing: MissingInFile | undefined };

/** The archive holds drafts as they were last saved, and nothing that was put aside. */
export function whatArchiveLacks(drafts: readonly Draft[], archived = 0): string | undefined {
  // Quoted names of the drafts that have something missing and pass the test, joined by commas.
  // Without any, the text is empty and its whole sentence drops out below.
  const namesOf = (isWanted: (missing: MissingInFile) => boolean) =>
    drafts.flatMap(({ filename, missing }) => (missing && isWanted(missing) ? [`“${filename}”`] : [])).join(", ");
  // A save alone would leave out what is suggested: those drafts are named once, with all that they need.
  const undecided = namesOf(({ isUndecided }) => isUndecided);
  // The exact opposite of the test above, so a draft with something missing lands in one list and
  // never in both.
  const unsaved = namesOf(({ isUndecided }) => !isUndecided);
  const sentences = [
    unsaved && `The archive lacks the latest edits of ${unsaved}. Save them with “Save Doc”, then download again.`,
    undecided &&
      `Nobody has accepted or rejected the changes suggested in ${undecided}. Decide on them, press “Save Doc”, then download again.`,
    archived > 0 &&
      `${counted(archived, "archived document is", "archived documents are")} not in it. What belongs in it can be restored under Files.`,
  ];
  // With nothing to say the joined text is empty and becomes undefined, so no error is shown.
  return sentences.filter(Boolean).join(" ") || undefined;
}

/** Zips everything of the matter into a file that the user chooses. */
export function useClientFile(matter: MatterRecord, fallback: string) {
  // Used by ClientFileSection and by the purge dialog, each with its own fallback and its own
  // state.
  const { exportMatterArchive } = usePlatform();
  const name = useArchiveName(matter);
  const convex = useConvex();
  const findUnsavedEdits = useFindUnsavedEdits();
  // Each setState replaces the whole object: starting clears the last result, and each ending
  // drops isBusy.
  const [state, setState] = useState<{ isBusy?: boolean; saved?: string; error?: string }>({});
  const download = async () => {
    setState({ isBusy: true });
    try {
      // Asked before the archive is made: what is saved meanwhile may not be in it.
      const drafts: Draft[] = [];
      // One draft is checked after another, and a failure here ends the download before any
      // archive is made.
      for (const { documentId, filename } of await convex.query(backend.liveDrafts.listByMatter, {
        matterId: matter._id,
      }))
        drafts.push({ filename, missing: await findUnsavedEdits(documentId) });
      // Fetched only to count the archived documents for the warning.
      const rows = await fetchAllLiteDocs(convex, matter._id);
      const answer = await exportMatterArchive(matter._id, name);
      // Without ok, an answer with an error field shows that text or the fallback; one without it
      // goes back to the idle state and says nothing.
      if (answer.ok) {
        const files = answer.fileCount === 1 ? "1 file" : `${answer.fileCount} files`;
        const lacks = whatArchiveLacks(drafts, rows.filter(({ archivedAt }) => archivedAt).length);
        // A success can carry an error too: both are set when the archive was saved but lacks
        // something.
        setState({ saved: `Saved ${files} — ${answer.path}`, error: lacks });
      } else setState("error" in answer ? { error: answer.error || fallback } : {});
    } catch (error) {
      // A thrown error is reported by its name, while the user sees just the fallback text.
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
