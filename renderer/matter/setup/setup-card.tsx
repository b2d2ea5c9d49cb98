/*
 * Draws the setup checklist with its progress bar and opens the dialogs for the fee and the
 * limitation date. Data and actions come from one hook, while the edition of the matter's
 * organization decides whether the client, fee and letter rows appear. Each row gets its state as
 * plain props, and its buttons either open a dialog or call an action of the hook. Nothing is
 * written back here after a change: the rows follow the hook's next values.
 */
import { Check } from "lucide-react";
import { type ReactNode, useState } from "react";
import { LINK, Paper, PlainButton } from "../../kit";
import { useEdition } from "../../platform/firm";
import { closedWord } from "../../platform/matter/calendar-events";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import type { OpenDocument } from "../../platform/matter/open-document";
import { EngagementPill } from "./engagement-pill";
import { SetFeeArrangementModal } from "./fee-modal";
import { type FeeArrangement, feeText } from "./fee-rules";
import { SeedSolModal } from "./limitation-modal";
import { SolPill } from "./limitation-pill";
import { useSetup } from "./use-setup";

/**
 * The checklist of a new matter: its client, fee, engagement letter and limitation date. In-house teams have only the
 * last.
 */
export function SetupCard({ matterId, onOpenDoc }: Pick<SectionPageProps, "matterId"> & { onOpenDoc: OpenDocument }) {
  // What remains in `act` are the three limitation actions: waive, markMet and unsettle.
  const { matter, fee, letter, limitation, progress, ...act } = useSetup(matterId);
  // The organization is undefined until the matter has loaded, so the hook has to be called with
  // that as well.
  const { inHouse, say } = useEdition(matter?.organizationId);
  // One value for both dialogs, so they can't be open together.
  const [open, setOpen] = useState<"fee" | "sol">();
  const close = () => setOpen(undefined);
  const { solDone } = progress;
  // Renamed because `open` already names the dialog here. `due` and `settled` exclude each other:
  // a date that is still open leaves nothing settled.
  const { open: due, isPassed, settled } = limitation;
  // In-house the limitation date is the whole list, so the count is 0 or 1. With client and fee
  // done but no date, a law firm sees 2 / 4 and a bar at 50%, an in-house team 0 / 1 and an empty
  // bar.
  const done = inHouse ? Number(solDone) : progress.done;
  const total = inHouse ? 1 : progress.total;
  return (
    <Paper>
      <div className="px-5 pt-4 pb-3">
        <div className="flex justify-between">
          <h3 className="font-semibold">Matter setup</h3>
          <span className="text-ui text-muted">
            {done} / {total}
          </span>
        </div>
        <span aria-hidden="true" className="mt-2.5 block h-1 overflow-hidden rounded-full bg-line">
          <span
            className="block h-full rounded-full bg-success transition-[width] duration-300 forced-colors:bg-[Highlight]"
            style={{ width: `${(done / total) * 100}%` }}
          />
        </span>
      </div>
      <ul>
        {!inHouse && (
          <>
            <SetupRow done={progress.clientDone} label={say("Client added")} />
            <SetupRow
              done={progress.feeDone}
              label="Set fee"
              value={fee && <FeeChip fee={fee} onEdit={() => setOpen("fee")} />}
              action={fee ? undefined : { label: "Set", run: () => setOpen("fee") }}
            />
            <SetupRow
              done={progress.engagementDone}
              label="Engagement letter"
              note={letter || fee ? undefined : "set the fee first"}
              value={letter && <EngagementPill key={letter._id} letter={letter} onOpenDoc={onOpenDoc} />}
            />
          </>
        )}
        <SetupRow
          done={solDone}
          label="Seed statute of limitations"
          note={settled && closedWord(settled)}
          value={due && <SolPill key={due._id} event={due} />}
          secondary={
            settled
              ? { label: "Undo", run: act.unsettle }
              : solDone
                ? undefined
                : { label: "Not needed", run: act.waive }
          }
          action={
            solDone
              ? undefined
              : isPassed
                ? { label: "Mark done", run: act.markMet }
                : { label: "Seed", run: () => setOpen("sol") }
          }
        />
      </ul>
      {open === "fee" && <SetFeeArrangementModal matterId={matterId} onClose={close} />}
      {open === "sol" && matter && <SeedSolModal matter={matter} onClose={close} />}
    </Paper>
  );
}

/**
 * A button of a row: its text and what a press does.
 */
type Action = { label: string; run: () => void };

/**
 * One line of the list. It holds no state and leaves out whatever part isn't passed, so the caller
 * decides which buttons fit. A limitation date that has passed, for example, comes with its pill,
 * "Not needed" and "Mark done", while a settled one has a note and "Undo".
 */
const SetupRow = (props: {
  done: boolean;
  label: string;
  /**
   * Follows the label after a dot, as in "Engagement letter · set the fee first".
   */
  note?: string;
  value?: ReactNode;
  /**
   * Drawn before the main action and without its soft look.
   */
  secondary?: Action;
  action?: Action;
}) => (
  <li className="flex min-h-11 flex-wrap items-center gap-x-3 gap-y-1 border-t border-line px-5 py-1.5">
    <span
      className={`grid size-[18px] flex-none place-items-center rounded-full border ${
        props.done ? "border-success bg-success text-on-action" : "border-line-field"
      }`}
    >
      {props.done && <Check role="img" aria-label="Done" strokeWidth={3} className="size-3" />}
    </span>
    <span className={`mr-auto ${props.done ? "text-muted" : ""}`}>
      {props.label}
      {props.note && <span className="text-muted"> · {props.note}</span>}
    </span>
    {props.value}
    {props.secondary && (
      <PlainButton size="sm" onClick={props.secondary.run}>
        {props.secondary.label}
      </PlainButton>
    )}
    {props.action && (
      <PlainButton size="sm" look="soft" onClick={props.action.run}>
        {props.action.label}
      </PlainButton>
    )}
  </li>
);

/**
 * The fee as a link that opens the fee dialog again. An empty note falls back to the hint too,
 * since `||` treats it like a missing one.
 */
const FeeChip = ({ fee, onEdit }: { fee: FeeArrangement; onEdit: () => void }) => (
  <button
    type="button"
    data-tip={fee.notes || "Click to revise fee arrangement"}
    onClick={onEdit}
    className={`text-ui ${LINK}`}
  >
    {feeText(fee)}
  </button>
);
