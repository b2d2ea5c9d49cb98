/*
 * Collects a short text about a court's rule and submits it together with the id of the open
 * document. The text lives in local state, while useRun carries the call and supplies its progress
 * and its error. Once the call succeeds, the thanks take the place of the text box and button, and
 * they stay until the component is mounted anew.
 */
import { useMutation } from "convex/react";
import { useId, useState } from "react";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { INPUT, ModalError, SecondaryButton } from "../../kit";
import { useRun } from "./use-run";

/**
 * Enforced by the text box itself, which stops taking characters at this length.
 */
const MAX_TIP_CHARS = 1500;
/**
 * Measured on the trimmed text, so two letters between spaces don't enable the button.
 */
const MIN_TIP_CHARS = 3;

/** Sends Tolvo's team what a lawyer knows of a court's rule for filings that Tolvo doesn't have yet. */
export function CourtRuleTip({ documentId }: { documentId: string }) {
  const submit = useMutation(api.liveDrafts.submitCourtRuleTip);
  const { run, running, error } = useRun(documentId);
  const [text, setText] = useState("");
  const [isSent, setIsSent] = useState(false);
  const fieldId = useId();
  const send = async () => {
    // The text goes out as typed; trimming serves only the test of the minimum.
    const args = { documentId: documentId as Id<"documents">, text };
    // When run doesn't answer with success, the form and its text stay, so the user can send
    // again.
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
          className={`mt-2 block py-2 ${INPUT}`}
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
