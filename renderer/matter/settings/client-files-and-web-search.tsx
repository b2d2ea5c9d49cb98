/** Two switches of a matter: whether it reads its client's shared files, and whether the web may be searched for it. */
import { useMutation, useQuery } from "convex/react";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { Choices, Field, ON_OFF, reportOnly } from "../../kit";
import { useEdition } from "../../platform/firm";
import type { MatterRecord } from "../../platform/matter/matter-record";

/** Whether the matter may read what its client shares with all matters. */
export function ClientLibraryField({ matter }: { matter: MatterRecord }) {
  const matterId = matter._id;
  // Skipped for a matter without a client, so library stays undefined and the guard below renders
  // nothing. The same guard hides the field while the query loads.
  const library = useQuery(backend.clientLibrary.forMatter, matter.clientPartyId ? { matterId } : "skip");
  const update = useMutation(backend.projects.update);
  const { inHouse, say } = useEdition(matter.organizationId);
  if (!library) return null;
  const { fileCount, clientName, enabled } = library;
  // Only 1 is singular: 0 gives “0 shared files”, 1 gives “1 shared file”.
  const plural = fileCount === 1 ? "" : "s";
  // Worked out even when the switch is off, but shown as the hint only while enabled is true.
  const read = inHouse
    ? `${fileCount} company document${plural} read on this matter.`
    : say`${fileCount} shared file${plural} from ${clientName} read as Client Files on this matter.`;
  return (
    <MatterSwitch
      label={inHouse ? "Uses company documents" : say("Uses client documents")}
      hint={enabled ? read : "Off for sealed matters — this matter then sees only its own files."}
      isOn={enabled}
      onChange={(isOn) => update({ matterId, clientLibrary: isOn ? "on" : "off" })}
      report={reportOnly("matter-client-library", { matterId })}
    />
  );
}

/**
 * Takes just the matter's id, as the rest comes from the availability query. The promise of the
 * mutation goes back to MatterSwitch, which waits for it and handles a failure.
 */
export function WebSearchField({ matterId }: { matterId: Id<"projects"> }) {
  const availability = useQuery(backend.investigations.availability, { matterId });
  const setWebSearch = useMutation(backend.investigations.setMatterWebSearch);
  // Renders nothing while loading or when firmEnabled is false, so a matter can't be switched here
  // unless its firm has web search.
  if (!availability?.firmEnabled) return null;
  return (
    <MatterSwitch
      label="Web Search"
      hint={
        availability.matterEnabled
          ? "Attorneys can search the public web for this matter from the Search tab. Searches use their monthly usage allowance."
          : "Off — no web searches run for this matter. Turning it off stops any that are running."
      }
      isOn={availability.matterEnabled}
      onChange={(enabled) => setWebSearch({ matterId, enabled })}
      report={reportOnly("matter-web-search", { matterId })}
    />
  );
}

/** Shows what the backend has, so it moves only when the change is stored. */
function MatterSwitch(props: {
  label: string;
  hint: ReactNode;
  isOn: boolean;
  /**
   * Must reject when the change fails: a promise that resolves counts as stored, and no error is
   * shown.
   */
  onChange: (isOn: boolean) => Promise<unknown>;
  report: (error: unknown) => void;
}) {
  const [isBusy, setIsBusy] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  // A failure leaves the switch where it was, since the value shown is props.isOn and not a local
  // copy.
  const change = async (isOn: boolean) => {
    // Drops a press while a change is running, and a press on the option already shown, which
    // would send a needless mutation.
    if (isBusy || isOn === props.isOn) return;
    setIsBusy(true);
    setHasFailed(false);
    try {
      await props.onChange(isOn);
    } catch (error) {
      props.report(error);
      setHasFailed(true);
    } finally {
      // Runs after success and failure alike; without it one change would block all later ones.
      setIsBusy(false);
    }
  };
  return (
    <Field label={props.label} hint={props.hint} error={hasFailed ? "Couldn't change that — try again." : undefined}>
      {(aria) => <Choices {...aria} value={props.isOn} options={ON_OFF} onChange={(isOn) => void change(isOn)} />}
    </Field>
  );
}
