/*
 * Shows one document with up to two questions, privilege and authorship, and sends the answers
 * with a single press of Confirm. The menus start from the proposed values and change only local
 * state until that press. Which questions appear depends on the item as the query returned it, not
 * on what the menus hold, so a question doesn't vanish while somebody is choosing.
 */
import { useMutation } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { ofFirstPress, PlainButton, ToolSelect, tellFailure } from "../../kit";
import { useSay } from "../../platform/firm";
import type { OpenDocument } from "../../platform/matter/open-document";
import { DocName } from "./doc-name";
import { isAuthored, PRIVILEGE_OPTIONS, PROVENANCE_OPTIONS, type Provenance } from "./privilege-choices";
import { percent } from "./review-rules";

/**
 * One entry of the queue that the page loads, so fields added to the query are available here at
 * once.
 */
export type PrivilegeReviewItem = FunctionReturnType<typeof backend.intake.privilege.listNeedsReview>[number];

/**
 * Whether one document is privileged and who wrote it, as Tolvo proposes, until somebody confirms or changes it. Privilege
 * may have been accepted before, together with that of other documents.
 */
export function PrivilegeRow(props: { p: PrivilegeReviewItem; canConfirm: boolean; onOpenDocument: OpenDocument }) {
  const { p, canConfirm } = props;
  const confirmPrivilege = useMutation(backend.intake.privilege.confirmPrivilege);
  const confirmProvenance = useMutation(backend.intake.provenance.confirmProvenance);
  // Read from the item only when the row mounts; later changes to the item don't overwrite a
  // choice in progress.
  const [flag, setFlag] = useState(p.privilegeFlag);
  // The proposal wins over what is filed. With "court_filing" proposed and "received" filed, the
  // menu opens on "Court filing" while the line below says how it is still filed.
  const [provenance, setProvenance] = useState<Provenance>(p.proposedProvenance ?? p.provenance ?? "received");
  const say = useSay();
  const [isBusy, setIsBusy] = useState(false);
  // Privilege accepted earlier leaves only the authorship question, and Confirm then skips the
  // privilege call.
  const asksPrivilege = p.privilegeState !== "confirmed";
  // Asked when either the proposal or the present filing is a firm or court paper. A proposal of
  // "received" over "firm_work_product" is therefore asked too, but "received" with no proposal is
  // not.
  const asksAuthor = isAuthored(p.proposedProvenance) || isAuthored(p.provenance);
  const confirm = async () => {
    setIsBusy(true);
    try {
      // The calls run in turn, so a failure here leaves privilege unsent. If only the second call
      // fails, the authorship is already saved.
      if (asksAuthor) await confirmProvenance({ documentId: p.id, provenance });
      if (asksPrivilege) await confirmPrivilege({ documentId: p.id, flag });
    } catch (error) {
      tellFailure("privilege-confirm", { documentId: p.id })(error);
    } finally {
      // Runs after success and failure alike; otherwise a failed call would leave the menus and
      // the button disabled.
      setIsBusy(false);
    }
  };
  // Looks up the present filing, not the proposal or the menu's choice. A missing value counts as
  // "received", as it does for the menu's start.
  const filedAs = PROVENANCE_OPTIONS.find(({ value }) => value === (p.provenance ?? "received"));
  const filed = filedAs && say(filedAs.label).toLowerCase();
  return (
    <div className="grid grid-cols-[minmax(0,1fr)_auto] items-start gap-x-4 gap-y-2 px-4 py-2.5 @4xl:grid-cols-[minmax(0,3fr)_minmax(0,7fr)_auto]">
      <div className="flex min-h-8 min-w-0 items-center">
        <DocName id={p.id} name={p.filename} onOpenDocument={props.onOpenDocument} />
      </div>
      <div className="order-last col-span-2 grid gap-x-4 gap-y-2 items-start @2xl:grid-cols-[17rem_minmax(0,1fr)] @4xl:order-none @4xl:col-span-1">
        {asksPrivilege && (
          <Call sure={p.privilegeConfidence}>
            <fieldset disabled={isBusy || !canConfirm} className="contents">
              <ToolSelect
                label="Privilege"
                value={flag}
                options={PRIVILEGE_OPTIONS}
                onChange={(value) => setFlag(value as typeof flag)}
              />
            </fieldset>
          </Call>
        )}
        {asksAuthor && (
          <div className="grid gap-1">
            <Call sure={p.provenanceConfidence}>
              <fieldset disabled={isBusy || !canConfirm} className="contents">
                <ToolSelect
                  label="Authorship"
                  value={provenance}
                  options={PROVENANCE_OPTIONS.map(({ value, label }) => ({ value, label: say(label) }))}
                  onChange={(value) => setProvenance(value as Provenance)}
                />
              </fieldset>
            </Call>
            {p.proposedProvenance && (
              <p className="text-small text-muted">proposed at intake — still filed as {filed} until you confirm</p>
            )}
          </div>
        )}
      </div>
      {canConfirm && (
        <PlainButton size="sm" look="soft" disabled={isBusy} onClick={ofFirstPress(confirm)} className="mt-0.5">
          {isBusy ? "…" : "Confirm"}
        </PlainButton>
      )}
    </div>
  );
}

/**
 * Compares with undefined, so a confidence of 0 is still shown.
 */
const Call = ({ sure, children }: { sure?: number; children: ReactNode }) => (
  <span className="flex min-w-0 flex-wrap items-center gap-2.5">
    {children}
    {sure !== undefined && <span className="text-ui text-muted">{percent(sure)}</span>}
  </span>
);
