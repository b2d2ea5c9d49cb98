import { useEffect } from "react";
import { ConfirmModal } from "../../kit";
import { useQuietMoment } from "../../platform/typing-pause";
import { useEditingField } from "../dictation/target";
import { chatSpeaker } from "../reading/read-aloud";
import { clearConfirm, noteDrawn, type PendingConfirm, runConfirmed, useConfirmRunning, usePending } from "./pending";

/** Asks on the screen what the voice asks aloud: a click or a spoken word answers. */
export function VoiceConfirmHost() {
  const request = usePending();
  const isRunning = useConfirmRunning();
  // Whoever speaks must see what a yes would agree to; words that are dictated into a field agree to nothing.
  const [isTalking, isDictating] = [chatSpeaker.useUserTalking(), useEditingField()];
  const mayAskNow = useQuietMoment(request !== undefined, isTalking && !isDictating);
  if (!request || !mayAskNow) return null;
  return (
    <ConfirmModal
      key={request.id}
      open
      title={request.title}
      body={<ConfirmBody request={request} />}
      confirmLabel={request.confirmLabel}
      tone={request.tone ?? "danger"}
      isBusy={isRunning}
      onConfirm={() => runConfirmed(request)}
      onClose={() => clearConfirm(request)}
    />
  );
}

function ConfirmBody({ request }: { request: PendingConfirm }) {
  const { body } = request;
  useEffect(() => noteDrawn(request), [request]);
  const lines = (typeof body === "string" ? [body] : body).filter(Boolean);
  return (
    <>
      {lines.map((line) => (
        <p key={line} dir="auto">
          {line}
        </p>
      ))}
      <p className="mt-3 text-small text-muted">You can also say “yes” or “cancel”.</p>
    </>
  );
}
