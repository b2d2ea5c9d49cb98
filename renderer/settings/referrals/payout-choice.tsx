/*
 * Lets a person choose whether future referral fees are paid to them or credited to their firm.
 * Picking a card changes nothing yet: it only records the wish in asked, which opens the
 * confirmation. Confirming sends that mode to the backend, while the selected card keeps following
 * the mode prop.
 */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { ChoiceCards, ConfirmModal, Section, Subject } from "../../kit";
import { useSay } from "../../platform/firm";
import type { MyReferrals } from "./referral-stages";

/**
 * Taken from what the query returns, so a mode added or renamed in the backend shows up here as a
 * type error.
 */
type Mode = MyReferrals["payout"]["mode"];

/** Who earns the fee for firms that are referred from now on. */
export function PayoutChoice(props: { mode: Mode; canChooseFirmCredit: boolean; firmName: string }) {
  const say = useSay();
  const { mode, canChooseFirmCredit } = props;
  // An empty name also falls back, because the name is built into sentences and button labels
  // below.
  const firmName = props.firmName || say("your firm");
  const setPayout = useMutation(backend.referrals.setPayout);
  // Undefined means that no question is open. Closing the dialog resets it, so a choice that was
  // not confirmed leaves no trace.
  const [asked, setAsked] = useState<Mode>();
  // Picks the wording of the whole dialog. Whatever is not firm credit, including no question at
  // all, gets the text about payment to the person.
  const isCredit = asked === "firm_credit";
  return (
    <Subject title={<Section>How you're paid</Section>}>
      <ChoiceCards
        label="How you're paid"
        value={mode}
        onChange={setAsked}
        options={[
          {
            value: "cash",
            label: "Paid to you",
            about: "By bank transfer each month. Tolvo needs your W-9 before the first payment.",
          },
          {
            value: "firm_credit",
            label: `Credit for ${firmName}`,
            disabled: !canChooseFirmCredit,
            about: say(
              canChooseFirmCredit
                ? "The firm earns the fee as credit, never paid out in cash. Credit not yet used carries forward."
                : "The firm would earn the fee as credit. You can't choose this for the firm.",
            ),
          },
        ]}
      />
      <ConfirmModal
        open={asked !== undefined}
        title={isCredit ? `Give referral fees to ${firmName}` : "Pay referral fees to you"}
        body={
          isCredit ? (
            <>
              Firms you refer from now on earn <b className="font-semibold">{firmName}</b> a credit.{" "}
              {say("The credit is the firm's, not yours, and is never paid out in cash.")} Firms you've already referred
              stay as they are.{" "}
              {say("By choosing this you agree to it for the firm under section 4.6 of the Referral Terms.")}
            </>
          ) : (
            "Firms you refer from now on earn fees paid to you by bank transfer. Firms you've already referred stay as they are."
          )
        }
        confirmLabel={isCredit ? `Agree for ${firmName}` : "Pay me"}
        busyLabel="Saving…"
        onConfirm={() => asked && setPayout({ mode: asked })}
        onClose={() => setAsked(undefined)}
      />
    </Subject>
  );
}
