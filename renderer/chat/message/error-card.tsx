/** What stands in place of a failed reply: what went wrong, “Try again” where that may help, and “Report”. */
import { RotateCcw } from "lucide-react";
import { useState } from "react";
import { SecondaryButton, SteadyLabel } from "../../kit";
import { useSay } from "../../platform/firm";
import { FeedbackModal, useReplyFeedbackHost } from "../feedback/feedback-modal";
import type { ChatMessage } from "./message-text";
import { friendlyError } from "./stop-reasons";

const [REPORT, REPORTED] = ["Report this issue", "Reported — thank you"];

/**
 * The errorMessage, which may be missing, goes through friendlyError for the heading and the
 * advice; its raw text stays folded under the details. Retry needs both a handler from the caller
 * and an error that friendlyError calls retryable.
 */
export function ErrorTurnCard({ message, onRetry }: { message: ChatMessage; onRetry?: () => void }) {
  const say = useSay();
  const { errorMessage } = message;
  const { title, body, retryable } = friendlyError(errorMessage);
  return (
    <div className="max-w-[80%] self-start rounded-card border border-warning-line bg-warning-soft px-4 py-3 text-ui">
      <h2 className="text-body font-semibold">{title}</h2>
      <p className="mt-1 text-soft">{say(body)}</p>
      <div className="mt-3 flex flex-wrap gap-2">
        {onRetry && retryable && (
          <SecondaryButton size="sm" onClick={onRetry}>
            <RotateCcw aria-hidden="true" size={13} />
            Try again
          </SecondaryButton>
        )}
        <ReportIssue message={message} />
      </div>
      {errorMessage && (
        <details className="mt-3 text-small text-soft">
          <summary className="min-h-6 w-fit leading-6">Technical details</summary>
          <pre className="mt-1 font-mono break-words whitespace-pre-wrap">{errorMessage}</pre>
        </details>
      )}
    </div>
  );
}

/**
 * The button opens the feedback form, and a submitted form turns the button off. Closing the form
 * without sending leaves it on, so the reader can come back to it.
 */
function ReportIssue({ message }: { message: ChatMessage }) {
  const host = useReplyFeedbackHost();
  // The form is mounted just while this is true, so each opening starts a new one. Sending doesn't
  // reset it here: the form closes through onClose.
  const [isOpen, setIsOpen] = useState(false);
  // Held in this component alone and set by onSubmitted, not by onClose; it is lost when the card
  // is mounted anew.
  const [isReported, setIsReported] = useState(false);
  return (
    <>
      <SecondaryButton
        size="sm"
        disabled={isReported}
        // A card that was drawn anew would offer to report the same again.
        data-kept={isReported ? "" : undefined}
        onClick={() => setIsOpen(true)}
      >
        <SteadyLabel show={isReported ? REPORTED : REPORT} labels={[REPORT, REPORTED]} />
      </SecondaryButton>
      {isOpen && (
        <FeedbackModal
          variant="bug"
          host={host}
          matterId={message.matterId}
          chatId={message.chatId}
          messageId={message._id}
          onSubmitted={() => setIsReported(true)}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  );
}
