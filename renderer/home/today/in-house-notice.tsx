/*
 * Shows an in-house department the notice on privilege until it is dismissed. A dismissal is kept
 * twice: in state, which hides the notice at once, and in storage, which hides it on later visits.
 * Both go by organization, so dismissing it for one leaves it open for another.
 */
import { useState } from "react";
import { Collapse, PrimaryButton, readStored, writeStored } from "../../kit";
import { useEdition } from "../../platform/firm";

const keyOf = (organizationId: string) => `tolvo:in-house-privilege-notice:${organizationId}`;

/** Tells a legal department once how privilege is marked on what Tolvo writes. */
export function InHousePrivilegeNotice({ organizationId }: { organizationId?: Parameters<typeof useEdition>[0] }) {
  const { inHouse, companyName } = useEdition(organizationId);
  // Kept even when it cannot be stored, until the screen is left.
  const [dismissed, setDismissed] = useState<readonly string[]>([]);
  // Without an organization the notice counts as dismissed, so it does not appear before the id is
  // known. That check comes first because the other two need the id.
  const isDismissed =
    !organizationId || dismissed.includes(organizationId) || readStored(keyOf(organizationId)) === "1";
  const dismiss = () => {
    if (!organizationId) return;
    setDismissed([...dismissed, organizationId]);
    writeStored(keyOf(organizationId), "1");
  };
  // `Collapse` stays mounted and is only told to close, so the section isn't simply dropped from
  // the tree when dismissed.
  return (
    <Collapse open={inHouse && !isDismissed} appear>
      <section className="flex flex-wrap items-center justify-center gap-x-16 gap-y-3 rounded-card border border-t-2 border-line border-t-accent bg-surface px-4 py-3.5">
        <div className="flex-[1_1_28rem]">
          <h2 className="mb-1 font-semibold">How Tolvo marks privilege for in-house counsel</h2>
          <p className="max-w-thread text-soft">
            In-house counsel often give business advice as well as legal advice, and only the legal advice is
            privileged. So Tolvo marks each document by what it is for. Legal advice to {companyName ?? "the company"}{" "}
            carries the attorney-client legend. Work prepared because of a dispute carries the work-product legend.
            Business or financial analysis is marked Confidential only. Keep legal advice in its own memo, and share
            privileged work only with the people who need it.
          </p>
        </div>
        <PrimaryButton onClick={dismiss}>Got it</PrimaryButton>
      </section>
    </Collapse>
  );
}
