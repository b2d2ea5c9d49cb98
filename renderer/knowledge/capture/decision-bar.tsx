/*
 * Shows the origin of a captured page and the buttons that fit its state. Each decision goes
 * through decide, which blocks the buttons and collects the error. Success changes nothing here
 * directly: the new state arrives with the result prop, and the other buttons appear. Until there
 * is a capture, only the source's kind and host are shown.
 */
import { useAction, useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { FieldNote, guardAction, PrimaryButton, SecondaryButton, Stamp, SteadyLabel } from "../../kit";
import { type CapturedResult, fmtWhen, tierLabel } from "./capture-words";

/**
 * onOpenDocument is called only when the filed result has a documentId.
 */
type DecisionBarProps = { result: CapturedResult; onOpenDocument: (documentId: Id<"documents">) => void };

/** Where a captured web page comes from, and whether it goes into the matter's files. */
export function DecisionBar({ result, onOpenDocument }: DecisionBarProps) {
  // capture is absent until the page has been copied, and documentId may be missing even for an
  // accepted result, so both are checked before use.
  const { id: resultId, state, capture, documentId, tier } = result;
  const accept = useAction(backend.investigationsNode.accept);
  const reject = useMutation(backend.investigations.reject);
  const restore = useMutation(backend.investigations.restore);
  const [isBusy, setIsBusy] = useState(false);
  const [problem, setProblem] = useState<string>();
  // Runs one decision at a time, as isBusy disables each button of the bar. The area names the
  // decision for error reports.
  const decide = async (area: string, request: () => Promise<unknown>) => {
    setIsBusy(true);
    await guardAction(request, {
      area,
      ids: { resultId },
      // Clears the message of the last attempt, so that an old error does not stand beside a new
      // try.
      onStart: () => setProblem(undefined),
      onError: setProblem,
    });
    // Reached only when guardAction resolves, so failures have to end in onError; one thrown past
    // it would leave the buttons disabled.
    setIsBusy(false);
  };
  // Kept as a value because two branches below use it: a page not yet decided on, and one that was
  // filed and then removed from Files. Both send the same accept request.
  const add = (
    <PrimaryButton
      size="sm"
      plus
      disabled={isBusy}
      data-tip="Files this exact copy in Files → Web, where Tolvo can read and cite it"
      onClick={() => void decide("web-search-accept", () => accept({ resultId }))}
    >
      <SteadyLabel show={isBusy ? "Filing…" : "Add to Files"} labels={["Add to Files", "Filing…"]} />
    </PrimaryButton>
  );
  // The host is what can be read, and the full address is its title: the one the capture ended at,
  // or the result's own before there is a capture. The visible time is in the reader's time zone,
  // its title in UTC. A version appears from the second on, as " v2". Of the buttons, "accepted"
  // leads to opening the document or filing it again, "rejected" to restoring, and any other state
  // to rejecting or adding.
  return (
    <div className="flex-none border-b border-line bg-surface px-5 py-2">
      <div className="flex min-h-7 flex-wrap items-center gap-x-3 gap-y-2">
        <p className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2 font-mono text-stamp text-muted">
          <Stamp tone={tier === "official" ? "navy" : "plain"}>{tierLabel(tier)}</Stamp>
          <bdi title={capture?.finalUrl ?? result.url} className="max-w-full truncate">
            {result.host}
          </bdi>
          {capture && (
            <>
              <span aria-hidden="true">·</span>
              <time
                dateTime={new Date(capture.capturedAt).toISOString()}
                title={`Captured ${new Date(capture.capturedAt).toISOString()} (UTC)`}
              >
                {fmtWhen(capture.capturedAt)}
              </time>
              <span aria-hidden="true">·</span>
              <span>
                {capture.itemId}
                {capture.version > 1 && ` v${capture.version}`}
              </span>
            </>
          )}
        </p>
        {capture && (
          <span className="flex flex-none items-center gap-2">
            {state === "accepted" ? (
              result.removedFromFiles ? (
                <>
                  <span className="text-small text-muted">Filed, then removed from Files.</span>
                  {add}
                </>
              ) : (
                <>
                  <Stamp tone="green">In Files</Stamp>
                  {documentId && (
                    <SecondaryButton size="sm" disabled={isBusy} onClick={() => onOpenDocument(documentId)}>
                      Open in Files
                    </SecondaryButton>
                  )}
                </>
              )
            ) : state === "rejected" ? (
              <>
                <Stamp tone="bad">Rejected</Stamp>
                <SecondaryButton
                  size="sm"
                  disabled={isBusy}
                  onClick={() => void decide("web-search-restore", () => restore({ resultId }))}
                >
                  Restore
                </SecondaryButton>
              </>
            ) : (
              <>
                <SecondaryButton
                  size="sm"
                  disabled={isBusy}
                  onClick={() => void decide("web-search-reject", () => reject({ resultId }))}
                >
                  Reject
                </SecondaryButton>
                {add}
              </>
            )}
          </span>
        )}
      </div>
      {problem && <FieldNote error={problem} />}
    </div>
  );
}
