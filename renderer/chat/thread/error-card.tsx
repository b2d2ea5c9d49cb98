/*
 * Turns the error of a failed turn into a card with a plain title and explanation, both taken from
 * `friendlyError`. A retry is offered only when the caller passes a handler and the error counts
 * as retryable. The raw message stays folded away below, and that part is left out when there is
 * none.
 */
import { RotateCcw } from "lucide-react";
import { SecondaryButton } from "../../kit";
import { friendlyError } from "./stop-reasons";

/** Stands where the reply of a failed turn would. */
export function ErrorTurnCard({ errorMessage, onRetry }: { errorMessage?: string; onRetry?: () => void }) {
  const { title, body, retryable } = friendlyError(errorMessage);
  return (
    <div className="max-w-[80%] self-start rounded-card border border-warning-line bg-warning-soft px-4 py-3 text-ui">
      <p className="text-body font-semibold">{title}</p>
      <p className="mt-1 text-soft">{body}</p>
      {onRetry && retryable && (
        <SecondaryButton size="sm" onClick={onRetry} className="mt-3">
          <RotateCcw aria-hidden="true" size={13} />
          Try again
        </SecondaryButton>
      )}
      {errorMessage && (
        <details className="mt-3 text-small text-muted">
          <summary className="min-h-6 w-fit leading-6">Technical details</summary>
          <pre className="mt-1 font-mono break-words whitespace-pre-wrap">{errorMessage}</pre>
        </details>
      )}
    </div>
  );
}
