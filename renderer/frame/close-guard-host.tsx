/*
 * Shows the desktop process's question about closing or reloading the window and sends back the
 * user's answer under the question's id. Alongside that it keeps the process informed whether
 * unsent text or late saves exist, whether or not a question is open.
 */
import { useEffect, useRef, useState } from "react";
import type { CloseQuestion } from "../../bridge/records";
import { ConfirmModal, useHasUnsaved } from "../kit";
import { useHasLateSaves } from "../platform/session/late-saves";

/** Asks, for the desktop process, whether the window may close while something still runs. */
export function CloseGuardHost() {
  // Has to stay above the early return: hooks must run in the same order on each draw, and the
  // report is needed without a question too.
  useUnsavedReport();
  const [question, setQuestion] = useState<CloseQuestion>();
  // A ref, not state, so that an onClose following onConfirm in the same draw already sees the id
  // and does not answer false after true.
  const answeredId = useRef<number>(undefined);
  useEffect(
    () =>
      api.closeGuard.onAsk((asked) => {
        answeredId.current = undefined;
        setQuestion(asked);
        api.closeGuard.shown(asked.id);
      }),
    [],
  );
  if (!question) return null;
  return (
    <ConfirmModal
      key={question.id}
      open
      tone="danger"
      zIndex={210}
      title={question.title}
      body={question.lines}
      confirmLabel={question.reloads ? "Reload anyway" : "Close anyway"}
      busyLabel={question.reloads ? "Reloading…" : "Closing…"}
      cancelLabel={question.reloads ? "Don't reload" : "Keep Tolvo open"}
      onConfirm={() => {
        answeredId.current = question.id;
        api.closeGuard.answer(question.id, true);
      }}
      onClose={() => {
        if (answeredId.current !== question.id) api.closeGuard.answer(question.id, false);
        setQuestion(undefined);
      }}
    />
  );
}

function useUnsavedReport(): void {
  const hasText = useHasUnsaved();
  const hasLateSaves = useHasLateSaves();
  const isUnsaved = hasText || hasLateSaves;
  useEffect(() => api.closeGuard.setUnsaved(isUnsaved), [isUnsaved]);
  // Kept apart from the effect above so that its cleanup runs on unmount and not at each change of
  // isUnsaved.
  useEffect(() => () => api.closeGuard.setUnsaved(false), []);
}
