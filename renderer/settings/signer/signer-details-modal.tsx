/**
 * Asks which details from a paper's signature block to save; those that would replace a value on file are not ticked.
 */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  BaseModal,
  CAPS,
  CheckBox,
  errKind,
  ModalCancelButton,
  ModalSubmitButton,
  reportCaught,
  SteadyLabel,
  useModalExit,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { isFigure, labelOf, type SignerDetailRow, type SignerDetailsProposal, saveLabel } from "./signer-rows";

/**
 * There are two ways out. The footer buttons send an answer and close on success, while a close
 * requested through BaseModal only begins the exit and sends nothing.
 */
export function SignerDetailsModal(props: {
  organizationId: Id<"organizations">;
  firmName: string;
  proposal: SignerDetailsProposal;
  onClose: () => void;
}) {
  const say = useSay();
  const { organizationId, firmName } = props;
  const { proposalId, source, rows } = props.proposal;
  const resolve = useMutation(backend.signerDetails.resolve);
  const { isExiting, beginExit } = useModalExit(props.onClose);
  // What would replace a value on file is the user's to choose.
  const [ticked, setTicked] = useState<readonly string[]>(() =>
    rows.filter(({ onFile }) => onFile === null).map(({ valueKey }) => valueKey),
  );
  // Stays true after a successful answer, so the buttons and boxes remain disabled while the modal
  // exits and no second answer can be sent from them.
  const [isSending, setIsSending] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);

  // Serves both footer buttons: "Not now" resolves the proposal with an empty list, and the save
  // button sends the ticked keys. The old error is cleared first, so a retry starts without it.
  const answer = async (save: readonly string[]) => {
    setIsSending(true);
    setHasFailed(false);
    try {
      // Awaited before the exit, so the modal closes only after the backend has accepted the
      // answer. The spread turns the readonly list into a plain array for the mutation.
      await resolve({ organizationId, proposalId, save: [...save] });
      beginExit();
    } catch (error) {
      // A failure keeps the modal open with its ticks intact and enables the buttons again, so the
      // same choice can be sent once more.
      reportCaught("signer-details-save", errKind(error));
      setHasFailed(true);
      setIsSending(false);
    }
  };
  // Splits the rows by who will share the value. Both halves keep the order of the proposal.
  const ofScope = (scope: SignerDetailRow["scope"]) => rows.filter((row) => row.scope === scope);
  const personal = ofScope("personal");
  // Both groups get the same list of ticks and the same setter, so the count on the save button
  // spans the two.
  const group = { ticked, disabled: isSending, onTick: setTicked };
  // The save button's labels cover each possible count: with three rows, the extra 0 makes four
  // entries, whose indexes 0 to 3 are the counts. The title speaks of the user's own details as
  // soon as one row is personal, even if others belong to the firm.
  return (
    <BaseModal
      eyebrow="Found in a filed paper"
      title={
        personal.length > 0 ? "Save your details from this paper?" : say("Save the firm's details from this paper?")
      }
      description={say(
        "Tolvo read these from the signature block of a paper your firm filed, and will use what you save on the papers it drafts.",
      )}
      maxWidth={source ? "max-w-3xl" : "max-w-lg"}
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          {hasFailed && (
            <p role="alert" className="mr-auto text-ui text-danger">
              That didn't save. Try again.
            </p>
          )}
          <ModalCancelButton onClick={() => answer([])} disabled={isSending}>
            Not now
          </ModalCancelButton>
          <ModalSubmitButton onClick={() => answer(ticked)} disabled={isSending || ticked.length === 0}>
            <SteadyLabel
              show={saveLabel(ticked.length)}
              labels={[0, ...rows.keys()].map((_, count) => saveLabel(count))}
            />
          </ModalSubmitButton>
        </>
      }
    >
      <div className={`grid gap-6 ${source ? "sm:grid-cols-[2fr_3fr]" : ""}`}>
        {source && (
          <section className="rounded-card bg-canvas px-4 py-3">
            <h3 className={`pb-2 ${CAPS}`}>As filed</h3>
            {/* Lines of a paper may repeat and never move. */}
            <p className="min-h-6 font-serif leading-6 wrap-anywhere whitespace-pre-wrap">{source.lines.join("\n")}</p>
          </section>
        )}
        <div className="grid content-start gap-5">
          <RowGroup title="Your profile" whom="only you" rows={personal} {...group} />
          <RowGroup title={say("Firm")} whom={`everyone at ${firmName}`} rows={ofScope("firm")} {...group} />
        </div>
      </div>
    </BaseModal>
  );
}

/**
 * Holds no state of its own. Ticking appends a key to the shared list and unticking filters out
 * just that key, so the ticks of the other group survive. This relies on valueKey being unique
 * across both groups, not just within one.
 */
function RowGroup(props: {
  title: string;
  whom: string;
  rows: readonly SignerDetailRow[];
  ticked: readonly string[];
  disabled: boolean;
  onTick: (ticked: readonly string[]) => void;
}) {
  const { rows, ticked } = props;
  // A proposal may have rows of one scope only, and then the other group leaves no empty heading
  // behind.
  if (rows.length === 0) return null;
  return (
    <section>
      <header className="flex items-baseline justify-between gap-4 pb-1.5">
        <h3 className="text-ui font-semibold">{props.title}</h3>
        <p className="truncate text-small text-muted">{props.whom}</p>
      </header>
      <ul>
        {rows.map((row) => (
          <li key={row.valueKey} className="flex items-end justify-between gap-4 border-t border-line py-2">
            <CheckBox
              checked={ticked.includes(row.valueKey)}
              disabled={props.disabled}
              onChange={(on) =>
                props.onTick(on ? [...ticked, row.valueKey] : ticked.filter((valueKey) => valueKey !== row.valueKey))
              }
            >
              <span className="min-w-0 wrap-anywhere whitespace-pre-line">
                <span className="block text-small text-muted">{labelOf(row)}</span>
                <span className={isFigure(row) ? "font-mono text-ui" : ""}>{row.value}</span>
              </span>
            </CheckBox>
            <span
              className={`max-w-1/2 text-right text-small wrap-anywhere ${row.onFile === null ? "text-muted" : "text-accent-ink"}`}
            >
              {row.onFile === null ? "Not on file" : `On file: ${row.onFile}`}
            </span>
          </li>
        ))}
      </ul>
    </section>
  );
}
