/*
 * Lets the user confirm the client of a matter, or sends them to the matter's settings when
 * something speaks against it. A query supplies the cautions and the proposed team, the matter
 * itself supplies the party, and `confirm` writes that party together with the proposed lead
 * attorney. A caution takes the confirm button away and puts the way to the settings in its place.
 */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { isUserFacingBackendError, PrimaryButton, SecondaryButton, tellFailure } from "../../kit";
import { useSay } from "../../platform/firm";
import type { MatterRecord } from "../../platform/matter/matter-record";
import { usePlatform } from "../../platform/platform";

/** Whom the firm represents: every draft warns until somebody has confirmed it. */
export function ClientCheck({ matter, clientName }: { matter: MatterRecord; clientName: string | undefined }) {
  const say = useSay();
  const { navigate } = usePlatform();
  const matterId = matter._id;
  const proposal = useQuery(backend.matterSetup.propose, { matterId });
  const confirmSetup = useMutation(backend.matterSetup.confirm);
  const [isBusy, setIsBusy] = useState(false);
  // Not cleared anywhere here: after a refusal the confirm button stays away for as long as this
  // component is mounted.
  const [refusal, setRefusal] = useState<string>();
  const { clientPartyId } = matter;
  // Only the first caution is shown, and it goes before a refusal by the backend.
  const caution = proposal?.client.cautions[0] ?? refusal;
  const confirm = async () => {
    if (!clientPartyId) return;
    // Undefined while the proposal is loading or when nobody on the team has this role; the client
    // is then confirmed without a lead.
    const leadUserId = proposal?.team.find(({ role }) => role === "lead_attorney")?.userId;
    setIsBusy(true);
    try {
      await confirmSetup({ matterId, clientPartyId, leadUserId });
    } catch (error) {
      // A message meant for users appears in the row; other errors go to `tellFailure`, which
      // returns the handler that takes the error.
      if (isUserFacingBackendError(error)) setRefusal(error.data.message);
      else tellFailure("review-setup-confirm", { matterId })(error);
    } finally {
      setIsBusy(false);
    }
  };
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-3 px-4 py-3.5">
      <div className="min-w-0 flex-[1_1_20rem] text-soft">
        <p>
          Tolvo treats{" "}
          <strong className="font-semibold text-ink">{clientName ?? say("the client on this matter")}</strong>{" "}
          {say("as the party this firm represents. Until you confirm it, every draft carries a reminder to check.")}
        </p>
        {caution && <p className="text-ui text-danger">{caution}</p>}
      </div>
      {caution ? (
        <SecondaryButton onClick={() => navigate(`/matters/${matterId}?section=settings`)}>
          {say("Choose the client")}
        </SecondaryButton>
      ) : (
        <PrimaryButton disabled={isBusy || !clientPartyId} onClick={confirm}>
          {isBusy ? "Confirming" : say("Confirm client")}
        </PrimaryButton>
      )}
    </div>
  );
}
