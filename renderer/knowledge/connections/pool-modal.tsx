/*
 * Draws the dialog in which matters are put into a pool or an existing pool is changed. The state
 * and the save action come from usePoolDialog, and its whole result is handed down to the parts,
 * which hold no state of their own. In edit mode the top part is a name field, otherwise a choice
 * between the existing pools and a new one; below it stands the list of matters to tick. The plan
 * in that result supplies the button's label and says whether a conflict review has to be
 * confirmed.
 */
import { useId } from "react";
import { matterTypeLabel } from "../../../shared/editions";
import { counted } from "../../../shared/text/counted";
import {
  BaseModal,
  CAPS,
  CheckBox,
  INPUT,
  ModalCancelButton,
  ModalError,
  PrimaryButton,
  RADIO,
  Stamp,
  SteadyLabel,
  ToolSegment,
  useModalExit,
} from "../../kit";
import { useOwnEdition } from "../../platform/firm";
import { statusWord } from "../../platform/matter/matter-record";
import { MATTER_STATUS_TONE, ObservedStamp } from "../../platform/matter/matters-ledger";
import type { FirmMatter } from "./related-rows";
import { type PoolDialogProps, usePoolDialog } from "./use-pool-dialog";

const COLUMNS =
  "grid grid-cols-[minmax(0,1fr)_90px] items-center gap-x-2.5 @md:grid-cols-[minmax(0,1fr)_140px_90px] px-3";
/**
 * Derived from the hook, so the parts below follow its result without a second declaration to keep
 * up to date.
 */
type PoolDialog = ReturnType<typeof usePoolDialog>;

/** Puts matters into a pool, or changes one: every matter in it sees all the others. */
export function AddToPoolModal(props: PoolDialogProps) {
  const { profile, say } = useOwnEdition();
  // Cancelling, a close request from the modal and the dialog hook all go through beginExit
  // instead of calling props.onClose directly, and isExiting tells BaseModal that the exit has
  // begun.
  const { isExiting, beginExit } = useModalExit(props.onClose);
  const dialog = usePoolDialog(props, beginExit);
  // blockedBy is the reason why saving is not possible, or undefined. It both disables the button
  // and serves as the tip, which sits on a span around the button. While isBusy the button is
  // disabled too, without adding a reason.
  const { isEdit, isBusy, plan, blockedBy } = dialog;
  // The test for dissolving comes before the one for crossClient, because planPoolEdit sets
  // crossClient to false for a pool that dissolves. In the other order such a pool would get the
  // note that all matters have the same client, whether or not that holds.
  return (
    <BaseModal
      eyebrow="Connections"
      title={isEdit ? "Edit pool" : "Add to a pool"}
      description={
        isEdit
          ? "Every matter in the pool sees all the others, and its guests read in its chats what Tolvo takes from them. Uncheck a matter to take it out — uncheck this one to leave the pool."
          : "Every matter in a pool sees all the others, and its guests read in its chats what Tolvo takes from them. This matter joins whichever pool you pick."
      }
      maxWidth="max-w-2xl"
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isBusy} />
          <span data-tip={blockedBy} className="inline-flex min-w-0">
            <PrimaryButton
              plus={!isEdit && dialog.isExisting}
              disabled={blockedBy !== undefined || isBusy}
              onClick={dialog.save}
            >
              <SteadyLabel show={isBusy ? "Saving…" : plan.label} labels={[plan.label, "Saving…"]} />
            </PrimaryButton>
          </span>
        </>
      }
    >
      {isEdit ? <PoolName dialog={dialog} /> : <WhichPool dialog={dialog} />}
      <Matters dialog={dialog} matterId={props.matterId} />
      {dialog.dissolves ? (
        <p className="text-ui text-warning">Fewer than two matters left — saving dissolves the pool.</p>
      ) : (
        profile.surfaces.clients &&
        !plan.crossClient && (
          <p className="text-ui text-muted">{say("Same client throughout — no conflict review needed.")}</p>
        )
      )}
      {dialog.problem && <ModalError>{dialog.problem}</ModalError>}
    </BaseModal>
  );
}

/**
 * Stands in for the choice of pool when editing, since the pool is then already settled. It writes
 * to the same dialog.name as the field for a new pool's name.
 */
const PoolName = ({ dialog }: { dialog: PoolDialog }) => (
  <label className="grid gap-1.5 text-ui font-semibold">
    Pool name
    <input
      data-first-focus=""
      placeholder="Pool name"
      value={dialog.name}
      onChange={({ target }) => dialog.setName(target.value)}
      className={`h-9 text-body font-normal ${INPUT}`}
    />
  </label>
);

/**
 * Offers every loaded pool as a radio button and, after them, the start of a new pool. The last
 * choice does not depend on the query, so it can be picked while the pools are still loading.
 */
function WhichPool({ dialog }: { dialog: PoolDialog }) {
  // One generated id does two jobs: it ties the heading to the radio group, and it is the shared
  // name that makes the radio buttons exclude one another without mixing with a group elsewhere on
  // the page.
  const id = useId();
  // chosen is compared both with pool ids and with the word "new", so it holds one or the other.
  // choose changes it.
  const { pools, chosen, choose } = dialog;
  // The marker for first focus follows the chosen radio button. Focusing the name field also
  // chooses the new pool, so that a typed name does not stand beside a different selected pool.
  return (
    <div>
      <h3 id={id} className="mb-2 text-ui font-semibold">
        Which pool
      </h3>
      <div
        role="radiogroup"
        aria-labelledby={id}
        className="divide-y divide-line overflow-clip rounded-control border border-line-strong"
      >
        {pools === undefined && (
          <p role="status" className="px-3 py-2.5 text-muted">
            Loading pools…
          </p>
        )}
        {pools?.map((pool) => (
          <label key={pool.poolId} className="flex cursor-pointer gap-2.5 px-3 py-2.5 has-checked:bg-action-soft">
            <input
              type="radio"
              name={id}
              data-first-focus={chosen === pool.poolId ? "" : undefined}
              checked={chosen === pool.poolId}
              onChange={() => choose(pool.poolId)}
              className={RADIO}
            />
            <span className="min-w-0 flex-1">
              <span className="flex flex-wrap items-center gap-2">
                <span dir="auto" className="min-w-0 font-semibold wrap-anywhere">
                  {pool.name}
                </span>
                <Stamp>pool</Stamp>
                {pool.crossClient && <Stamp tone="gold">cross-client</Stamp>}
                <span className="ml-auto text-small text-muted">{counted(pool.members.length, "matter")}</span>
              </span>
              <span className="mt-1.5 flex flex-wrap gap-1.5">
                {pool.members.map((member) => (
                  <span
                    key={member._id}
                    dir="auto"
                    title={member.name}
                    className="max-w-full truncate rounded-mark border border-line-strong bg-surface px-2 py-0.5 text-small text-soft"
                  >
                    {member.name}
                  </span>
                ))}
              </span>
            </span>
          </label>
        ))}
        <div className="flex flex-wrap items-center gap-2.5 px-3 py-2 has-[[type=radio]:checked]:bg-action-soft">
          <label className="flex cursor-pointer items-center gap-2.5">
            <input
              type="radio"
              name={id}
              data-first-focus={chosen === "new" ? "" : undefined}
              checked={chosen === "new"}
              onChange={() => choose("new")}
              className={RADIO}
            />
            Start a new pool
          </label>
          <input
            aria-label="Name of the new pool"
            placeholder="Pool name — e.g. the litigation family these matters belong to"
            value={dialog.name}
            onFocus={() => choose("new")}
            onChange={({ target }) => dialog.setName(target.value)}
            className={`h-8 min-w-40 flex-1 ${INPUT}`}
          />
        </div>
      </div>
    </div>
  );
}

/**
 * Lists the matters under a header that stays in place while the rows scroll. The heading counts
 * the ticked ones as a live status. Below the rows, the box for confirming the conflict review
 * appears as long as the plan spans clients.
 */
function Matters({ dialog, matterId }: { dialog: PoolDialog; matterId: string }) {
  const { profile, say } = useOwnEdition();
  // A legal department's matters all have the same one.
  const { clients: hasClients } = profile.surfaces;
  // viewed, where present, is drawn first, ticked and without onTick, so it cannot be unticked.
  // The candidates can be ticked freely. One of them may be this matter too, which is why each is
  // compared with matterId and marked "This matter".
  const { candidates, viewed, scope } = dialog;
  // The text for an empty list waits for isLoaded, so it does not show during loading. It first
  // covers the client scope, where switching to All may bring more rows, and after that tells a
  // pool that already has everyone from a firm without other matters.
  return (
    <div>
      <div className="mb-2 flex flex-wrap items-center justify-between gap-2 text-ui">
        <h3>
          <span className="font-semibold">{dialog.isEdit ? "Matters in the pool" : "Matters to add"}</span>
          <span role="status" className="text-muted">
            {" "}
            · {dialog.tickedCount} of {dialog.rowTotal} checked
          </span>
        </h3>
        {hasClients && (
          <ToolSegment
            value={scope}
            onChange={dialog.setScope}
            options={[
              { id: "client", label: "Client" },
              { id: "all", label: "All" },
            ]}
          />
        )}
      </div>
      <div className="@container overflow-clip rounded-control border border-line-strong">
        <div className="max-h-72 overflow-y-auto">
          <div className={`sticky top-0 z-1 min-h-8 border-b border-line bg-canvas ${COLUMNS} ${CAPS}`}>
            <span className="pl-6.5">Matter</span>
            <span className="hidden @md:block">{say("Practice")}</span>
            <span>Status</span>
          </div>
          {viewed && <MatterTick matter={viewed} isViewed isTicked />}
          {candidates.map((matter) => (
            <MatterTick
              key={matter._id}
              matter={matter}
              isViewed={matter._id === matterId}
              isTicked={dialog.isTicked(matter._id)}
              onTick={(isOn) => dialog.tick(matter._id, isOn)}
            />
          ))}
          {dialog.isLoaded && candidates.length === 0 && (
            <p className="px-3 py-2.5 text-muted">
              {hasClients && scope === "client"
                ? "No other matters for this client — switch to All."
                : dialog.isExisting
                  ? say("Every other matter in the firm is already in this pool.")
                  : say("No other matters in the firm.")}
            </p>
          )}
        </div>
        {dialog.plan.crossClient && (
          <div className="border-t border-warning-line bg-warning-soft px-3 py-2.5 text-ui">
            <CheckBox checked={dialog.isReviewed} onChange={dialog.setIsReviewed}>
              <span>
                <strong className="font-semibold">Required before adding:</strong>
                {say(
                  " this pool spans clients. Check to confirm the firm has reviewed it for conflicts — recorded in the audit trail.",
                )}
              </span>
            </CheckBox>
          </div>
        )}
      </div>
    </div>
  );
}

/**
 * One row of the list: tick box and name, practice, status. It keeps no state; whether it is
 * ticked comes from the dialog, and a change goes back through onTick.
 */
function MatterTick(props: {
  matter: FirmMatter;
  isViewed: boolean;
  isTicked: boolean;
  /** Without it the matter joins whatever else is ticked. */
  onTick?: (isOn: boolean) => void;
}) {
  // A missing onTick locks the row: the box is disabled and a change does nothing. The stamp for
  // an observed matter is left out there as well.
  const { matter, onTick } = props;
  const { name, matterType, status } = matter;
  // The edition is needed for the wording of the matter type; a matter without a type shows a
  // dash.
  const { edition } = useOwnEdition();
  // Uses the same COLUMNS as the header. Long names are cut off, with the full name in the title.
  return (
    <div className={`min-h-10.5 border-b border-line py-1.5 last:border-b-0 hover:bg-hover ${COLUMNS}`}>
      <span className="flex min-w-0 [&>label]:min-w-0 [&>label]:flex-1">
        <CheckBox checked={props.isTicked} disabled={!onTick} onChange={(isOn) => onTick?.(isOn)}>
          <span className="min-w-0">
            <span dir="auto" title={name} className="block truncate">
              {name}
            </span>
            {props.isViewed && <span className="block text-small text-muted">This matter</span>}
          </span>
        </CheckBox>
      </span>
      <span className="hidden truncate text-ui text-soft @md:block">
        {matterType ? matterTypeLabel(edition, matterType) : "—"}
      </span>
      <span className="grid justify-items-start gap-1">
        <Stamp tone={MATTER_STATUS_TONE[status]}>{statusWord(status)}</Stamp>
        {onTick && matter.firmRole === "observer" && <ObservedStamp />}
      </span>
    </div>
  );
}
