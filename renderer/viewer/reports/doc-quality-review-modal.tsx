/** Lets the user overrule the checks of a draft's layout or signature: it is good as it is, or Tolvo does it again. */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api } from "../../../backend/_generated/api";
import {
  BaseModal,
  errKind,
  ModalCancelButton,
  ModalError,
  PrimaryButton,
  reportCaught,
  SecondaryButton,
  SteadyLabel,
  useModalExit,
} from "../../kit";
import { setPendingAsk } from "../../platform/matter/pending-ask";
import type { DocumentId } from "../document-record";
import { buildAttributionAsk, buildReformatAsk, checkLabels, isSignatureOnly } from "./doc-quality";

/**
 * The wording comes in two sets, chosen by whether the signature is the sole thing in doubt.
 * `accept` and `reformat` are the resting labels of the two verdict buttons, and both sets need
 * the same keys because the modal reads them without knowing which set it has.
 */
const TEXTS = {
  signature: {
    title: "Who is this signed as?",
    description:
      "The signature or FROM line names a real person, and nobody asked Tolvo to sign as them. Your call stands.",
    accept: "That's right",
    reformat: "Use a placeholder",
  },
  formatting: {
    title: "Formatting review",
    description: "The automatic formatting checks flagged this document. Your call stands — the checks learn from it.",
    accept: "It's good",
    reformat: "Reformat",
  },
} as const;

type DocQualityReviewModalProps = {
  documentId: DocumentId;
  matterId: string;
  filename: string;
  /**
   * Ids of the failed checks, not their labels. They pick the wording, fill the list through
   * `checkLabels` and go into the reformat request, so translating them earlier would break the
   * signature test, which compares with the id "attribution".
   */
  failed: string[];
  findings?: string[];
  onClose: () => void;
};

export function DocQualityReviewModal(props: DocQualityReviewModalProps) {
  const { documentId, matterId, filename, failed, findings = [] } = props;
  const { isExiting, beginExit } = useModalExit(props.onClose);
  const setHumanVerdict = useMutation(api.docQuality.setHumanVerdict);
  // Holds which verdict is on its way, not just that one is. That lets the pressed button alone
  // change its label while all three footer buttons are disabled; undefined means idle.
  const [busy, setBusy] = useState<"accepted" | "reformat_requested">();
  const [hasFailed, setHasFailed] = useState(false);
  const isSignature = isSignatureOnly(failed);
  const texts = TEXTS[isSignature ? "signature" : "formatting"];

  // Stores the verdict first and queues the request to the assistant after that, so a failed save
  // leaves no request behind. On success `busy` stays set, which keeps the buttons disabled while
  // the modal leaves. On failure it is cleared, the modal stays open with the error, and the user
  // can press again.
  const record = async (status: "accepted" | "reformat_requested") => {
    setBusy(status);
    setHasFailed(false);
    try {
      await setHumanVerdict({ documentId, status });
      if (status === "reformat_requested") {
        // The signature request needs the filename alone, since its fix is fixed in advance. The
        // formatting request carries the failed checks and their findings, so that the assistant
        // knows what to mend.
        const ask = isSignature ? buildAttributionAsk(filename) : buildReformatAsk(filename, failed, findings);
        setPendingAsk(matterId, ask, { autoSend: true });
      }
      beginExit();
    } catch (error) {
      // The report gets the kind of error and the document's id; the filename and findings are
      // left out of it.
      reportCaught("doc-quality-verdict", errKind(error), { documentId });
      setHasFailed(true);
      setBusy(undefined);
    }
  };
  return (
    <BaseModal
      eyebrow="Review"
      title={texts.title}
      description={texts.description}
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={busy !== undefined} />
          <SecondaryButton disabled={busy !== undefined} onClick={() => void record("accepted")}>
            <SteadyLabel
              show={busy === "accepted" ? "Recording…" : texts.accept}
              labels={[texts.accept, "Recording…"]}
            />
          </SecondaryButton>
          <PrimaryButton disabled={busy !== undefined} onClick={() => void record("reformat_requested")}>
            <SteadyLabel
              show={busy === "reformat_requested" ? "Sending…" : texts.reformat}
              labels={[texts.reformat, "Sending…"]}
            />
          </PrimaryButton>
        </>
      }
    >
      {isSignature ? (
        <p>
          Tolvo signs documents as a named attorney only when you tell it to; otherwise it leaves an{" "}
          <code className="font-mono text-small">[ATTORNEY NAME]</code> placeholder for you to fill. This document
          carries a real name. <em>That’s right</em> keeps it. <em>Use a placeholder</em> has Tolvo swap the name out —
          nothing else changes.
        </p>
      ) : (
        <>
          <div>
            Flagged on the current version:
            <ul className="mt-1 list-disc pl-5 font-semibold">
              {checkLabels(failed).map((label) => (
                <li key={label}>{label}</li>
              ))}
            </ul>
          </div>
          {findings.length > 0 && <p className="text-ui text-soft">{findings.join(" · ")}</p>}
          <p className="border-t border-line pt-4 text-small text-muted">
            <em>Reformat</em> has Tolvo re-render the document with these fixed — the content stays identical.{" "}
            <em>It’s good</em> clears the flag; if the checks were wrong (they sometimes are), that also teaches them.
          </p>
        </>
      )}
      {hasFailed && <ModalError>Couldn't record your verdict — please try again.</ModalError>}
    </BaseModal>
  );
}
