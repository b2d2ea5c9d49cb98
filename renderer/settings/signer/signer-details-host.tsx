/** Offers what the assistant read in the signature block of a paper that the firm filed. */
import { useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { useActiveFirm } from "../../platform/firm";
import { useTypingPause } from "../../platform/typing-pause";
import { SignerDetailsModal } from "./signer-details-modal";
import type { SignerDetailsProposal } from "./signer-rows";

type Shown = { organizationId: Id<"organizations">; firmName: string; proposal: SignerDetailsProposal };

export function SignerDetailsHost() {
  const { firm } = useActiveFirm();
  // Until a firm is known the query is skipped, and pending stays undefined.
  const pending = useQuery(backend.signerDetails.pending, firm ? { organizationId: firm._id } : "skip");
  const [shown, setShown] = useState<Shown>();
  const [closedFor, setClosedFor] = useState<string>();

  const isNew = !shown && firm && pending && pending.proposalId !== closedFor;
  useTypingPause(isNew ? pending.proposalId : undefined, 0, () => {
    // Firm and proposal are kept as a copy in state, so a later query result or a switch of firm
    // does not change the open modal, and the answer goes to the firm the proposal came from.
    if (isNew) setShown({ organizationId: firm._id, firmName: firm.name, proposal: pending });
  });
  if (!shown) return null;
  const close = () => {
    // The query may still return this proposal after the modal closes. Remembering its id keeps
    // isNew false, so it does not open again at once.
    setClosedFor(shown.proposal.proposalId);
    setShown(undefined);
  };
  return <SignerDetailsModal {...shown} onClose={close} />;
}
