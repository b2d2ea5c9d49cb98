/** How a draft is opened for editing, in the header of the viewer. */
import { useAction } from "convex/react";
import { useEffect, useState } from "react";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { describeMutationError, SecondaryButton } from "../../kit";
import { obstacleWords, UNAVAILABLE_REASON } from "./not-editable-words";
import type { LiveDraftState } from "./state";
import { useRun } from "./use-run";

/**
 * The wording handed to `onRefused`. That callback takes null instead when an earlier refusal no
 * longer applies and its notice has to go.
 */
export type ImportRefusal = { message: string; reasons?: string[] };

type ControlsProps = {
  documentId: string;
  state: LiveDraftState | null | undefined;
  onImportRefused: (refusal: ImportRefusal | null) => void;
};

/**
 * Chooses the header control by state. Nothing is shown while the state is missing or once the
 * draft is live. An unavailable draft gets a disabled button with its reason, an importable one
 * needs two steps, and what remains is opened directly.
 */
export function LiveDraftControls({ documentId, state, onImportRefused }: ControlsProps) {
  if (!state || state.state === "live") return null;
  if (state.state === "unavailable") {
    // Obstacles take precedence over the general reason, even when their list is empty. A reason
    // that the table doesn't know gives undefined, and then no button is shown at all.
    const reason = state.obstacles ? obstacleWords(state.obstacles) : UNAVAILABLE_REASON[state.reason];
    return reason ? <DisabledEdit reason={reason} /> : null;
  }
  // Comes after the unavailable case, so a reader without edit rights still learns why a draft
  // can't be edited.
  if (!state.canEdit) return null;
  // The key remounts the control for another document, so a refusal or a running call isn't
  // carried over.
  return state.state === "importable" ? (
    <MakeEditable key={documentId} documentId={documentId} onRefused={onImportRefused} />
  ) : (
    <OpenForEditing key={documentId} documentId={documentId} onRefused={onImportRefused} />
  );
}

const DisabledEdit = ({ reason }: { reason: string }) => (
  <span data-tip={reason}>
    <SecondaryButton size="sm" disabled aria-label={`Edit — ${reason}`}>
      Edit
    </SecondaryButton>
  </span>
);

type OpenProps = { documentId: string; onRefused: (refusal: ImportRefusal | null) => void };

/** Opens the draft by itself, once; the button is for another try. */
function OpenForEditing({ documentId, onRefused }: OpenProps) {
  const open = useAction(api.liveDraftsNode.openForEditing);
  const [refusal, setRefusal] = useState<string>();
  const { run, running, error } = useRun(documentId);
  const args = { documentId: documentId as Id<"documents">, acceptsCaution: true as const };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each document
  useEffect(() => {
    // A refusal of this automatic try stays in the button's own tooltip, while one after a press
    // goes to `onRefused`. A call that throws sets `error` instead and leaves the button usable
    // for another try.
    void run("live-draft-open", async () => {
      const answer = await open(args);
      // The tooltip is a single string, so "A." with the reasons "B." and "C." becomes "A. B. C.".
      if (!answer.ok) setRefusal([answer.message, ...(answer.reasons ?? [])].join(" "));
    });
  }, [documentId]);
  // Nothing here clears the refusal again: the disabled button stays until the component is
  // mounted anew.
  if (refusal) return <DisabledEdit reason={refusal} />;
  const press = () =>
    run("live-draft-open", async () => {
      const answer = await open(args);
      // A success passes null, which takes down the notice of an earlier refusal.
      onRefused(answer.ok ? null : answer);
    });
  return (
    <span className="flex items-center gap-2">
      {error && (
        <span role="alert" className="truncate text-small text-danger">
          {error}
        </span>
      )}
      <SecondaryButton
        size="sm"
        disabled={running !== undefined}
        data-tip={error ?? "Edit this draft here — everyone on the matter sees the same document"}
        onClick={press}
      >
        {running ? "Opening…" : "Edit"}
      </SecondaryButton>
    </span>
  );
}

/**
 * Imports the stored file and then opens the result, in that order. Refusals and thrown errors of
 * either step all end in `onRefused`, since this button has no place for an error of its own.
 */
export function MakeEditable({ documentId, onRefused }: OpenProps) {
  const bringIn = useAction(api.liveDraftsNode.importForEditing);
  const open = useAction(api.liveDraftsNode.openForEditing);
  const [isRunning, setIsRunning] = useState(false);
  const press = async () => {
    setIsRunning(true);
    onRefused(null);
    const id = documentId as Id<"documents">;
    try {
      const brought = await bringIn({ documentId: id });
      // A refused import becomes the answer itself, so the open call is skipped and one check
      // below covers both steps.
      const answer = brought.ok ? await open({ documentId: id, acceptsCaution: true }) : brought;
      if (!answer.ok) onRefused(answer);
    } catch (error) {
      // Catching here also lets the line after the block run, without which the button would stay
      // disabled.
      onRefused({ message: describeMutationError("live-draft-import", error, { documentId }) });
    }
    setIsRunning(false);
  };
  return (
    <SecondaryButton size="sm" disabled={isRunning} data-tip="Open this Word draft in the editor" onClick={press}>
      {isRunning ? "Opening…" : "Make editable"}
    </SecondaryButton>
  );
}

export const ImportRefusalNotice = ({ refusal: { message, reasons = [] } }: { refusal: ImportRefusal }) => (
  <DangerBand title={message} items={reasons} />
);

/** Why something was not done, above the paper. */
export const DangerBand = (props: { title: string; items: string[]; note?: string }) => (
  <div role="alert" className="flex-none border-b border-danger-line bg-danger-soft px-5 py-2.5 text-ui">
    <p className="font-semibold text-danger">{props.title}</p>
    {props.items.length > 0 && (
      <ul className="mt-1 list-disc pl-5 text-soft">
        {props.items.map((item) => (
          <li key={item}>{item}</li>
        ))}
      </ul>
    )}
    {props.note && <p className="mt-1 text-small text-muted">{props.note}</p>}
  </div>
);
