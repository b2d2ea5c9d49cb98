/*
 * Shows the firm's main address and lets those who run the firm change it. Two queries bring the
 * role and the address; the address is turned into lines, which the form edits as one text and
 * parses back into a record on saving. The form follows newer stored addresses only while it holds
 * no unsaved edit. Others read the address, or a sentence that says why there is none.
 */
import { useMutation, useQuery } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../backend/_generated/api";
import { runsFirm } from "../../shared/matters/roles";
import { addressText } from "../../shared/text/address-text";
import { AddressFields } from "../chat/questions/address-fields";
import { OldAddress } from "../firm/letterhead/old-address";
import { Paper, PrimaryButton, reportError, SteadyLabel, Subject } from "../kit";
import { useOwnEdition } from "../platform/firm";
import { LeaveGuard } from "../platform/leave-guard";
import { usePlatform } from "../platform/platform";
import { type UserOrganization, useUser } from "../platform/session/user";
import { linesOf, parseAddress } from "./edited-address";

/**
 * The keys are also the states that the form can be in.
 */
const LABEL = {
  rest: "Save main office",
  saving: "Saving…",
  saved: "Saved ✓",
  failed: "Not saved — retry",
} as const;

/** The address that letters are signed from by everybody without an office of their own. */
export function FirmAddress() {
  const { activeOrg } = useUser();
  const { navigate } = usePlatform();
  const { inHouse, say } = useOwnEdition();
  const organizationId = activeOrg?._id;
  // Both queries are skipped until a firm is active, and their results then stay undefined.
  const role = useQuery(backend.organizationMembers.myRole, organizationId ? { organizationId } : "skip");
  const address = useQuery(backend.organizations.firmAddress, organizationId ? { organizationId } : "skip");
  // A missing address and one that is still loading both give "" here, so the form below waits
  // until `address` is no longer undefined. Otherwise it would begin empty.
  const stored = linesOf(address);
  const mayEdit = runsFirm(role);
  return (
    <Subject title="Main office address" about="Letterhead">
      <Paper>
        <div className="grid gap-3 p-4">
          {organizationId && (
            <OldAddress
              organizationId={organizationId}
              onReplace={mayEdit ? () => navigate("/firm-admin?section=letterhead") : undefined}
            />
          )}
          <p className="max-w-[40rem] text-ui text-pretty text-muted">
            {activeOrg?.isPersonal
              ? "Letters and filings from your own workspace are signed from here."
              : inHouse
                ? "Letters and filings are signed from here. While it is empty, they are signed from the main address on the Company page."
                : "The firm's primary office in Firm admin → Offices. Letters and filings are signed from each person's own office there, and from this one for anyone without one."}
          </p>
          {!mayEdit && role !== undefined && address !== undefined && (
            <p className="whitespace-pre-line">
              {(address && addressText(address)) ||
                (activeOrg?.onlySomeMatters && say("Your support access doesn’t cover the firm’s offices.")) ||
                say(
                  "Your firm hasn't set an office address yet — a firm admin can add it here or in Firm admin → Offices.",
                )}
            </p>
          )}
        </div>
        {mayEdit && organizationId && address !== undefined && (
          <AddressForm key={organizationId} organizationId={organizationId} stored={stored} />
        )}
      </Paper>
    </Subject>
  );
}

/**
 * The caller keys this by firm, so changing firms starts it anew and no text typed for one firm is
 * saved to another.
 */
function AddressForm({ organizationId, stored }: { organizationId: UserOrganization["_id"]; stored: string }) {
  const store = useMutation(backend.organizations.setFirmAddress);
  const [text, setText] = useState(stored);
  /** What the fields began with; they begin anew when it changes. */
  const [base, setBase] = useState(stored);
  const [state, setState] = useState<keyof typeof LABEL>("rest");
  // Undefined until there is a street and a last line such as "Albany, NY 12207"; until then the
  // button stays disabled.
  const parsed = parseAddress(text);
  /** Nothing was typed, or nothing but the stored address in other letters. */
  const isStored = text === base || (parsed !== undefined && linesOf(parsed) === stored);
  // A newer address of the firm's shows at once, but never in the place of one that is being typed.
  if (stored !== base && isStored) {
    // Setting state while rendering makes React render again at once; with `base` equal to
    // `stored` the condition is then false, which ends the loop. `base` is also the key of the
    // fields, so they are mounted anew with the new value.
    setBase(stored);
    setText(stored);
  }
  // Submitting again while a save is under way does nothing.
  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (!parsed || state === "saving") return;
    setState("saving");
    try {
      await store({ organizationId, ...parsed });
      // Typing during the save has set the state back to "rest"; it must stay so, because "Saved
      // ✓" would then stand beside words that were not sent.
      setState((now) => (now === "saving" ? "saved" : now));
    } catch (error) {
      // The typed text stays in place, so the same button can try again.
      reportError("firm-settings-address", error, { organizationId });
      setState("failed");
    }
  };
  return (
    <form onSubmit={save}>
      <div className="max-w-[40rem] px-4 pb-4">
        <AddressFields
          key={base}
          value={base}
          focusesFirst={false}
          onChange={(next) => {
            // Each edit takes back "Saved ✓" or the failure label, which spoke of the earlier
            // text.
            setText(next);
            setState("rest");
          }}
        />
      </div>
      <LeaveGuard on={!isStored}>The address you wrote is not saved and would be lost.</LeaveGuard>
      <div className="flex justify-end border-t border-line px-4 py-2.5">
        <PrimaryButton type="submit" disabled={!parsed || state === "saving"}>
          <SteadyLabel show={LABEL[state]} labels={Object.values(LABEL)} />
        </PrimaryButton>
      </div>
    </form>
  );
}
