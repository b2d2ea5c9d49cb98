/** What a lawyer has to check by hand, where the rules of a court are not complete. */
import { useMutation } from "convex/react";
import { useId, useState } from "react";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  BaseModal,
  errName,
  ModalError,
  ModalSubmitButton,
  reportCaught,
  SecondaryButton,
  useModalExit,
} from "../../kit";
import { useRun } from "./use-run";

const MAX_TIP_CHARS = 1500;
const MIN_TIP_CHARS = 3;

const ackKey = (documentId: string) => `tolvo-law.court-caution.${documentId}`;
/** Any change of the list makes the caution due again. */
export const fingerprint = (items: readonly string[]) => items.join("\n");

export function courtCautionAcknowledged(documentId: string, items: readonly string[]): boolean {
  try {
    return localStorage.getItem(ackKey(documentId)) === fingerprint(items);
  } catch (error) {
    reportCaught("court-caution-ack-read", errName(error), { documentId });
    return false;
  }
}

function acknowledge(documentId: string, items: readonly string[]): void {
  try {
    localStorage.setItem(ackKey(documentId), fingerprint(items));
  } catch (error) {
    reportCaught("court-caution-ack-write", errName(error), { documentId });
  }
}

type Props = { documentId: string; court: string; items: string[]; onClose: () => void };

export function CourtCautionModal({ documentId, court, items, onClose }: Props) {
  const { isExiting, beginExit } = useModalExit(onClose);
  const confirm = () => {
    acknowledge(documentId, items);
    beginExit();
  };
  return (
    <BaseModal
      eyebrow="Court filing"
      title="Confirm this court's format before filing"
      description={`Tolvo's rules for the ${court.replace(/^the\s+/i, "")} aren't complete yet.`}
      maxWidth="max-w-lg"
      closeOnBackdrop
      isExiting={isExiting}
      onRequestClose={confirm}
      footer={<ModalSubmitButton onClick={confirm}>I'll confirm before filing</ModalSubmitButton>}
    >
      <p>
        You can edit and save this filing here. Each save is checked against every rule Tolvo has for this court. Check
        these against the court's own rules before you file:
      </p>
      <ul className="list-disc space-y-1 pl-5 text-soft">
        {items.map((item) => (
          <li key={item}>{item}</li>
        ))}
      </ul>
      <RuleTip documentId={documentId} />
    </BaseModal>
  );
}

function RuleTip({ documentId }: { documentId: string }) {
  const submit = useMutation(api.liveDrafts.submitCourtRuleTip);
  const { run, running, error } = useRun(documentId);
  const [text, setText] = useState("");
  const [isSent, setIsSent] = useState(false);
  const fieldId = useId();
  const send = async () => {
    const args = { documentId: documentId as Id<"documents">, text };
    if (await run("court-rule-tip", () => submit(args))) setIsSent(true);
  };
  return (
    <section className="border-t border-line pt-4">
      <label htmlFor={fieldId} className="text-ui font-semibold">
        Know this court's rule?
      </label>
      {!isSent && (
        <textarea
          id={fieldId}
          rows={2}
          maxLength={MAX_TIP_CHARS}
          value={text}
          placeholder="e.g. Local Rule 5.1(a): 12-point Times New Roman, double-spaced — or a link"
          className="mt-2 block w-full rounded-control border border-line-field bg-surface px-3 py-2"
          onChange={(event) => setText(event.target.value)}
        />
      )}
      <p className="mt-1 text-small text-muted">
        Tell us the rule or paste a link to it, and we'll add it to Tolvo for every filing in this court.
      </p>
      {isSent ? (
        <p role="status" className="mt-2 text-ui">
          Thank you — sent to the Tolvo team.
        </p>
      ) : (
        <SecondaryButton
          size="sm"
          className="mt-2"
          disabled={running !== undefined || text.trim().length < MIN_TIP_CHARS}
          onClick={send}
        >
          {running ? "Sending…" : "Send to Tolvo"}
        </SecondaryButton>
      )}
      {error && <ModalError>{error}</ModalError>}
    </section>
  );
}
