/** Saves the edits of a draft as a new version, or drops them. */
import { useAction } from "convex/react";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { Check } from "lucide-react";
import { useEffect, useEffectEvent, useState } from "react";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { guardAction, PrimaryButton, SteadyLabel } from "../../kit";
import { isOnline } from "../../platform/session/connection-health";
import { commandKey } from "../../platform/shortcuts";
import { sendOwnEdits } from "../sync/open-drafts";
import { DangerBand } from "./open-for-editing";
import type { SaveIssues } from "./state";

/**
 * Taken from the backend function's own types, so arguments and answer stay in step with it.
 * `runSave` is no hook, so its callers get the action from `useAction` and pass it in.
 */
export type Save = (
  args: FunctionArgs<typeof api.liveDraftsNode.saveVersion>,
) => Promise<FunctionReturnType<typeof api.liveDraftsNode.saveVersion>>;
/**
 * Null clears the issues of an earlier save.
 */
type OnSaveIssues = (issues: SaveIssues | null) => void;

/** True when a new version was saved. */
export async function runSave(
  save: Save,
  documentId: string,
  onSaveIssues: OnSaveIssues,
  setError: (message: string | undefined) => void,
): Promise<boolean> {
  setError(undefined);
  // Set only in the last branch below, so a throw, a rule failure and a superseded save all answer
  // false.
  let isSaved = false;
  await guardAction(
    async () => {
      // A call without a connection would wait for it, and the user with it.
      if (!isOnline()) throw new Error("There is no connection.");
      // The backend saves what it has: this window's last words go first.
      await sendOwnEdits(documentId);
      // `failures` may be absent from the answer; the empty default lets the length checks below
      // work either way.
      const { failures = [], checkedAgainst, superseded } = await save({ documentId: documentId as Id<"documents"> });
      // Runs on every answer, so a save that passes takes down the old issues. If the call throws,
      // this line isn't reached and they stay.
      onSaveIssues(failures.length > 0 ? { failures, ...(checkedAgainst && { checkedAgainst }) } : null);
      // Rule failures are tested first: an answer with both failures and `superseded` shows the
      // message about the rules.
      if (failures.length > 0) setError("Not saved — it would break the court's rules");
      else if (superseded) setError("Not saved: the draft changed while it was saving. Check it, then save again.");
      else isSaved = true;
    },
    { area: "live-draft-save", ids: { documentId }, onError: setError },
  );
  return isSaved;
}

/**
 * Shared with the dialog that asks before closing, which adds its own callbacks.
 */
export type SaveProps = { documentId: string; onSaveIssues: OnSaveIssues };

/**
 * The button and the keyboard shortcut both go through `press`, so they share one saving flag and
 * one error.
 */
export function LiveDraftSave({ documentId, onSaveIssues }: SaveProps) {
  const save = useAction(api.liveDraftsNode.saveVersion);
  const [error, setError] = useState<string>();
  const [isSaving, setIsSaving] = useState(false);
  const press = async () => {
    setIsSaving(true);
    await runSave(save, documentId, onSaveIssues, setError);
    setIsSaving(false);
  };
  // An effect event sees the current `isSaving` and `documentId`, although the listener below is
  // registered only once. A plain closure would keep the values of the first render.
  const pressKeys = useEffectEvent((event: KeyboardEvent) => {
    // Shift and Alt are excluded so that other shortcuts on the same key pass through. The key is
    // lowercased because Caps Lock reports "S".
    const isCommand = (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey;
    if (!isCommand || event.key.toLowerCase() !== "s") return;
    // Comes before the check of `isSaving`, so the browser's own save dialog stays away during a
    // running save too.
    event.preventDefault();
    if (!isSaving) void press();
  });
  // Listens on the window, so the shortcut works wherever the focus is, but only while this button
  // is mounted.
  useEffect(() => {
    const listen = (event: KeyboardEvent) => pressKeys(event);
    window.addEventListener("keydown", listen);
    return () => window.removeEventListener("keydown", listen);
  }, []);
  return (
    // An update waits for what is not saved.
    <span data-restart-blocker="unsaved-draft" className="flex min-w-0 items-center gap-2">
      {error && (
        // In lines, for the title beside it stays readable.
        <span
          role="alert"
          data-tip={error}
          className="line-clamp-3 max-w-[30cqw] min-w-0 text-small leading-4 text-danger"
        >
          {error}
        </span>
      )}
      <PrimaryButton
        size="sm"
        disabled={isSaving}
        data-tip={`Save the draft as a new version (${commandKey("S")}) — the Word file, preview and search follow`}
        onClick={press}
      >
        <Check aria-hidden="true" className="icon size-4" />
        <SteadyLabel show={isSaving ? "Saving…" : "Save Doc"} labels={["Saving…", "Save Doc"]} />
      </PrimaryButton>
    </span>
  );
}

/**
 * Without `checkedAgainst` the note is falsy and the band leaves that line out.
 */
export const SaveIssuesNotice = ({ issues: { failures, checkedAgainst } }: { issues: SaveIssues }) => (
  <DangerBand
    title="Not saved — this version would break the court's rules:"
    items={failures.map(({ message }) => message)}
    note={checkedAgainst && `Checked against ${checkedAgainst}. A judge's standing order may add requirements.`}
  />
);
