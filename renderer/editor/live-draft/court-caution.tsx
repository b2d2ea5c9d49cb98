/**
 * What a lawyer has to check by hand before filing, where the rules of a court are not complete. Said once for all papers
 * of the court, and again when the list changes.
 */
import { BaseModal, errName, ModalSubmitButton, reportCaught, useModalExit } from "../../kit";
import { CourtRuleTip } from "./court-rule-tip";

const ackKey = (court: string) => `tolvo-law.court-caution.${court}`;
/** Any change of the list makes the caution due again. */
export const fingerprint = (items: readonly string[]) => items.join("\n");

export function courtCautionAcknowledged(court: string, items: readonly string[]): boolean {
  try {
    return localStorage.getItem(ackKey(court)) === fingerprint(items);
  } catch (error) {
    reportCaught("court-caution-ack-read", errName(error));
    return false;
  }
}

function acknowledge(court: string, items: readonly string[]): void {
  try {
    localStorage.setItem(ackKey(court), fingerprint(items));
  } catch (error) {
    reportCaught("court-caution-ack-write", errName(error));
  }
}

type Props = { documentId: string; court: string; items: string[]; onClose: () => void };

export function CourtCautionModal({ documentId, court, items, onClose }: Props) {
  const { isExiting, beginExit } = useModalExit(onClose);
  const confirm = () => {
    acknowledge(court, items);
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
      <CourtRuleTip documentId={documentId} />
    </BaseModal>
  );
}
