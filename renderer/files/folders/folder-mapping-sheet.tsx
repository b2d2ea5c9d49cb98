/*
 * Shows a modal in which the user picks an action for each folder of an upload and sends the
 * choices in one mutation. A row starts from what prefill suggests for the folder's label, is
 * edited in FolderChoice, which hands partial changes back up, and is cut down by toMapping to the
 * fields that its action needs. The rows live in the sheet's own state until Apply is pressed.
 * Success calls onApplied and then starts the exit; failure leaves the sheet open with the choices
 * as they were.
 */
import { useMutation, useQuery } from "convex/react";
import { Folder } from "lucide-react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import {
  BaseModal,
  errName,
  INPUT,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  reportCaught,
  Select,
  useModalExit,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { type FolderAction, type FolderSummary, prefill, type SetKind } from "./folder-mapping-rules";

type SetId = Id<"documentSets">;
/**
 * Holds the fields of the different actions side by side, so a name or set already entered is
 * still there when the user switches to another action and back. What the final action doesn't use
 * is left out in toMapping. existingSetId stays undefined until a set is picked.
 */
type MappingRow = FolderSummary & {
  action: FolderAction;
  setName: string;
  setKind: SetKind;
  existingSetId?: SetId;
};

/**
 * The order here is the order in the menu. FolderChoice passes these labels through say before
 * showing them, and leaves out "existing_set" while there are no sets.
 */
const ACTIONS: { value: FolderAction; label: string }[] = [
  { value: "create_set", label: "Create set" },
  { value: "existing_set", label: "Add to existing set" },
  { value: "firm_work_product", label: "Mark as firm work product" },
  { value: "ignore", label: "Leave as-is" },
];
const KINDS: { value: SetKind; label: string }[] = [
  { value: "exhibits", label: "Exhibits" },
  { value: "evidence", label: "Evidence" },
  { value: "custom", label: "Custom" },
];

/** Lets the user say what each folder of an upload is; nothing happens before all is confirmed together. */
export function FolderMappingSheet(props: {
  matterId: Id<"projects">;
  folders: readonly FolderSummary[];
  onClose: () => void;
  onApplied: () => void;
}) {
  const say = useSay();
  const { matterId } = props;
  // While the query is loading it gives undefined, which is treated like a matter without sets:
  // the choice "Add to existing set" appears once there is at least one.
  const sets = useQuery(backend.documentSets.listForMatter, { matterId }) ?? [];
  const apply = useMutation(backend.documentSets.applyFolderMapping);
  const { isExiting, beginExit } = useModalExit(props.onClose);
  // The initializer runs on the first render alone, so a later change of props.folders doesn't
  // reach the rows or overwrite what the user chose. For the label "Draft exhibits", prefill gives
  // "firm_work_product" and "custom", and the set name starts as "Draft exhibits" in case the user
  // switches to creating a set.
  const [rows, setRows] = useState<MappingRow[]>(() =>
    props.folders.map((summary) => ({ ...summary, ...prefill(summary.label), setName: summary.label })),
  );
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  // The folder path identifies a row, here and as the list key, so two summaries must not share
  // one. A change is merged over the row, and fields that it doesn't mention keep their values.
  const change = (folder: string, next: Partial<MappingRow>) =>
    setRows(rows.map((row) => (row.folder === folder ? { ...row, ...next } : row)));
  // With "ignore" on each row there is nothing to apply, so the button stays disabled.
  const isReady = !isBusy && rows.some(({ action }) => action !== "ignore");

  const submit = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // Checked here as well as on the button, so that a submit event arriving during a running call
    // sends nothing a second time.
    if (!isReady) return;
    setIsBusy(true);
    setError(undefined);
    try {
      // Ignored folders are sent too, so the backend receives one mapping for each row.
      await apply({ matterId, mappings: rows.map(toMapping) });
      props.onApplied();
      beginExit();
    } catch (failure) {
      // The report carries the error's name and the matter; the user sees a fixed sentence instead
      // of the error's own text.
      reportCaught("linked-folder-map", errName(failure), { matterId });
      setError("Couldn't apply the mapping — try again.");
      // Buttons are freed after a failure alone. After success isBusy stays true, so Apply can't
      // be pressed again while the sheet is leaving.
      setIsBusy(false);
    }
  };
  return (
    <BaseModal
      eyebrow="Files"
      title="Organize from folders"
      description={say(
        "Your upload arrived with folder structure. Turn each folder into a document set (or mark it as your firm's work product). Nothing is applied until you confirm.",
      )}
      maxWidth="max-w-xl"
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={submit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isBusy} />
          <ModalSubmitButton disabled={!isReady} isBusy={isBusy} busyLabel="Applying…">
            Apply
          </ModalSubmitButton>
        </>
      }
    >
      <ul className="grid divide-y divide-line">
        {rows.map((row) => (
          <li key={row.folder} className="py-3 first:pt-0 last:pb-0">
            <FolderChoice row={row} sets={sets} onChange={(next) => change(row.folder, next)} />
          </li>
        ))}
      </ul>
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

/**
 * One row of the sheet, without state of its own: values come from the row and edits go out
 * through onChange. The chosen action decides what stands below it: name and kind for a new set, a
 * menu of sets for an existing one, a sentence for work product, nothing for "ignore". A picked
 * value is looked up among the sets, so one that matches no set puts existingSetId back to
 * undefined.
 */
function FolderChoice(props: {
  row: MappingRow;
  sets: readonly { id: SetId; name: string; count: number }[];
  onChange: (next: Partial<MappingRow>) => void;
}) {
  const say = useSay();
  const { row, sets, onChange } = props;
  const { label, count, action } = row;
  return (
    <div className="grid grid-cols-[minmax(0,1fr)_minmax(0,13.5rem)] items-center gap-2">
      <p className="flex min-w-0 items-center gap-2.5">
        <Folder aria-hidden="true" className="icon text-muted" />
        <bdi title={row.folder} className="min-w-0 truncate font-semibold">
          {label}
        </bdi>
        <span className="flex-none text-ui text-muted">{counted(count, "doc")}</span>
      </p>
      <Select
        aria-label={`What to do with ${label}`}
        value={action}
        onChange={(next) => onChange({ action: next as FolderAction })}
        options={ACTIONS.filter(({ value }) => value !== "existing_set" || sets.length > 0).map(({ value, label }) => ({
          value,
          label: say(label),
        }))}
      />
      {action === "create_set" && (
        <>
          <input
            type="text"
            aria-label={`Name of the set for ${label}`}
            value={row.setName}
            onChange={(event) => onChange({ setName: event.target.value })}
            className={`ml-7 h-9 w-auto! ${INPUT}`}
          />
          <Select
            aria-label={`Kind of the set for ${label}`}
            value={row.setKind}
            onChange={(next) => onChange({ setKind: next as SetKind })}
            options={KINDS}
          />
        </>
      )}
      {action === "existing_set" && (
        <Select
          aria-label={`Set for ${label}`}
          className="col-span-2 ml-7"
          value={row.existingSetId ?? ""}
          onChange={(next) => onChange({ existingSetId: sets.find(({ id }) => id === next)?.id })}
          options={[
            { value: "", label: "Pick a set…" },
            ...sets.map(({ id, name, count: members }) => ({ value: id as string, label: `${name} (${members})` })),
          ]}
        />
      )}
      {action === "firm_work_product" && (
        <p className="col-span-2 ml-7 text-small text-muted">
          Moves these to Drafts — Tolvo will never cite them as evidence (they're your argument, not the record).
        </p>
      )}
    </div>
  );
}

/**
 * Reduces a row to what its action needs. A name of mere spaces is trimmed to nothing and replaced
 * by the folder's label. "existing_set" without a picked set has no id to send and goes out as
 * "ignore", leaving the folder as it is.
 */
function toMapping({ folder, label, action, setName, setKind, existingSetId }: MappingRow) {
  if (action === "create_set") return { folder, action, setName: setName.trim() || label, setKind };
  if (action === "existing_set") return existingSetId ? { folder, action, existingSetId } : { folder, action: IGNORE };
  return { folder, action };
}
/**
 * The const assertion keeps the literal type, which a mapping's action needs. Standing below
 * toMapping does no harm, since it is read when that function runs, after the module has loaded.
 */
const IGNORE = "ignore" as const;
