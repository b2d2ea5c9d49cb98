/** The one way in which a screen says that something is being saved, is saved, or could not be. */
import { Check, CircleX } from "lucide-react";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { LinkButton, PlainButton, PrimaryButton } from "./buttons";
import { guardAction } from "./errors";
import type { ReportIds } from "./report";
import { SteadyLabel } from "./steady-label";

export type Saving = { state: "rest" | "saving" | "saved" } | { state: "failed"; problem: string };

const SAVED_MS = 2000;

/** Runs saves and keeps how the newest one went; `save` answers whether it went through. */
export function useSaving(area: string, ids?: ReportIds) {
  const [saving, setSaving] = useState<Saving>({ state: "rest" });
  const newest = useRef(0);
  const save = async (run: () => unknown): Promise<boolean> => {
    newest.current += 1;
    const own = newest.current;
    const show = (next: Saving) => own === newest.current && setSaving(next);
    show({ state: "saving" });
    const isSaved = await guardAction(run, {
      area,
      ids,
      fallback: "Not saved. Check your connection and try again.",
      onError: (problem) => show({ state: "failed", problem }),
    });
    if (isSaved) show({ state: "saved" });
    return isSaved;
  };
  useEffect(() => {
    if (saving.state !== "saved") return;
    const timer = setTimeout(() => setSaving({ state: "rest" }), SAVED_MS);
    return () => clearTimeout(timer);
  }, [saving]);
  const forget = () => setSaving({ state: "rest" });
  return { saving, save, forget };
}

/** Stands beside or under what is saved. It is always in the page, so that a change of it is read out. */
export function SaveNote(props: { saving: Saving; onRetry?: () => void; className?: string }) {
  const { saving, onRetry, className = "" } = props;
  return (
    <span role="status" className={`inline-flex items-start gap-1.5 text-small empty:hidden ${className}`}>
      {saving.state === "saving" && <span className="text-muted">Saving…</span>}
      {saving.state === "saved" && (
        <span className="inline-flex items-center gap-1 text-muted">
          <Check aria-hidden="true" className="icon size-3.5! text-success" />
          Saved
        </span>
      )}
      {saving.state === "failed" && (
        <>
          <CircleX aria-hidden="true" className="icon icon-sm text-danger" />
          <span className="text-danger">{saving.problem}</span>
          {onRetry && <LinkButton onClick={onRetry}>Try again</LinkButton>}
        </>
      )}
    </span>
  );
}

/** Stays at the foot of the pane under a long form: what the form is for or still needs, and the button that saves it. */
export function SaveBar(props: {
  saving: Saving;
  hasChanges: boolean;
  /** Without it the button submits the form that the bar stands in. */
  onSave?: () => void;
  onDiscard?: () => void;
  /** What keeps it from being saved. */
  missing?: ReactNode;
  /** What is good to know while nothing is wrong. */
  children?: ReactNode;
  label?: string;
}) {
  const { saving, hasChanges, missing, label = "Save changes" } = props;
  const isSaving = saving.state === "saving";
  return (
    <div className="sticky bottom-0 z-(--z-sticky) flex flex-wrap items-center gap-x-4 gap-y-2 rounded-b-card border-t border-line bg-surface py-2.5 pr-14 pl-4 text-ui text-muted">
      <div className="min-w-0 flex-[1_1_16rem]">
        {saving.state === "failed" || saving.state === "saved" ? (
          <SaveNote saving={saving} className="text-ui!" />
        ) : missing ? (
          <span className="text-warning">{missing}</span>
        ) : (
          props.children
        )}
      </div>
      {props.onDiscard && hasChanges && (
        <PlainButton onClick={props.onDiscard} disabled={isSaving}>
          Discard changes
        </PlainButton>
      )}
      <PrimaryButton
        type={props.onSave ? "button" : "submit"}
        onClick={props.onSave}
        disabled={!hasChanges || Boolean(missing) || isSaving}
      >
        <SteadyLabel show={isSaving ? "Saving…" : label} labels={[label, "Saving…"]} />
      </PrimaryButton>
    </div>
  );
}
