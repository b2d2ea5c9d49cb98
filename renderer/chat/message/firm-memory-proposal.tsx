/** A note for the whole firm that the assistant proposes, under the step that proposed it. */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { Collapse, describeMutationError, PrimaryButton, SecondaryButton } from "../../kit";
import { useSay } from "../../platform/firm";

/**
 * The card follows the stored proposal through a live query: accept sends the decision, and the
 * new state comes back in card, not through state kept here. Until the query answers, card is
 * undefined and the Collapse stays shut.
 */
export function FirmMemoryProposalCard({ memoryId }: { memoryId: string }) {
  const say = useSay();
  const card = useQuery(backend.memories.proposalCard, { memoryId });
  const resolve = useMutation(backend.memories.resolveProposal);
  const [isBusy, setIsBusy] = useState(false);
  // A local choice that sends nothing: the proposal stays waiting, and the buttons are back when
  // the card is mounted again.
  const [isLater, setIsLater] = useState(false);
  const [error, setError] = useState<string>();
  const accept = async () => {
    if (!card) return;
    setIsBusy(true);
    setError(undefined);
    try {
      const { organizationId } = card;
      const answer = await resolve({ organizationId, memoryId: memoryId as Id<"memories">, accept: true });
      // The mutation can report an error in its answer as well as by throwing, and both end in the
      // same alert.
      setError(answer.error);
    } catch (failure) {
      const ids = { memoryId, accept: "true" };
      setError(describeMutationError("firm-memory", failure, ids, "Couldn't save that. Try again."));
    } finally {
      // Runs on both ways out, so the buttons work again after a failure. While busy both are
      // disabled, which keeps a second click from sending the decision twice.
      setIsBusy(false);
    }
  };
  const status = card ? statusLine(card, isLater) : "";
  return (
    <Collapse open={Boolean(card)} appear>
      {card && (
        <section
          aria-label={say("Proposed firm-wide note")}
          className="rounded-card border border-line bg-surface px-4 py-3"
        >
          <h3 className="text-ui font-semibold">{say("Proposed firm-wide note")}</h3>
          <p className="mt-1 break-words whitespace-pre-line">{card.content}</p>
          {card.state === "waiting" && card.canDecide && !isLater && (
            <>
              <p className="mt-2 text-small text-muted">
                Not in force yet. Once accepted, Tolvo reads it in every teammate’s conversations.
              </p>
              <div className="mt-2.5 flex gap-2">
                <PrimaryButton size="sm" disabled={isBusy} onClick={accept}>
                  Accept
                </PrimaryButton>
                <SecondaryButton size="sm" disabled={isBusy} onClick={() => setIsLater(true)}>
                  Not now
                </SecondaryButton>
              </div>
            </>
          )}
          {status && <p className="mt-2 text-small text-muted">{say(status)}</p>}
          {error && (
            <p role="alert" className="mt-2 text-small text-danger">
              {error}
            </p>
          )}
        </section>
      )}
    </Collapse>
  );
}

/**
 * Settled states are tested first, so the outcome shows even after "Not now" or to someone who
 * can't decide. While the note waits, whoever can decide gets an empty line and the buttons, then
 * the last line once isLater is true.
 */
function statusLine({ state, canDecide }: { state: string; canDecide: boolean }, isLater: boolean): string {
  if (state === "accepted") return "Accepted. Tolvo reads it in every teammate's conversations.";
  if (state === "dismissed") return "Not accepted. Tolvo does not use it.";
  if (!canDecide) return "Sent to your firm's owners and admins. It takes effect when one of them accepts it.";
  return isLater ? "Waiting for you in Firm admin, under Playbook." : "";
}
