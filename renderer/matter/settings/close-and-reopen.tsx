/*
 * Shows a matter's status with one button that fits it, and runs that button's mutation. Reopening
 * runs at once. Closing first asks four queries what is still open: with nothing left it archives
 * right away, otherwise it keeps the list in state and a modal asks before the same close function
 * runs. Failures of the button show beside it, while those of the modal's confirm go to
 * ConfirmModal.
 */
import { useConvex, useMutation } from "convex/react";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { ConfirmModal, errName, extractError, notify, Paper, reportCaught, useShown } from "../../kit";
import { type MatterRecord, statusWord } from "../../platform/matter/matter-record";
import { usePlatform } from "../../platform/platform";
import { ActionButton, SettingsAction } from "./settings-action";
import { type StillOpen, stillOpen } from "./still-open";

/**
 * A longer list is cut: 7 names show the first 5 and “and 2 more”, while 5 show no extra line.
 */
const NAMED = 5;

/** Closes a matter's file, or reopens one that was closed. */
export function StatusSection({ matter, footer }: { matter: MatterRecord; footer: ReactNode }) {
  const { navigate } = usePlatform();
  const convex = useConvex();
  const reopen = useMutation(backend.projects.reopen);
  const unarchive = useMutation(backend.projects.unarchive);
  const archive = useMutation(backend.projects.archive);
  const isShown = useShown();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const [left, setLeft] = useState<StillOpen[]>();
  const matterId = matter._id;
  // Has two callers, the open step and the modal, and catches nothing, so a rejected archive
  // reaches whichever called it, and neither navigation nor notice follows.
  const close = async () => {
    await archive({ matterId });
    // Read after the await: somebody who has left this page meanwhile is not pulled to the list,
    // but still gets the notice with its undo.
    if (isShown.current) navigate("/matters");
    notify(`“${matter.name}” moved to Closed.`, { undo: () => unarchive({ matterId }) });
  };
  // Wraps each step of the button: disables it while act runs, and clears the old error first.
  const change = async (act: () => Promise<unknown>) => {
    setIsBusy(true);
    setError(undefined);
    try {
      await act();
    } catch (failure) {
      reportCaught("matter-settings", errName(failure), { matterId });
      setError(extractError(failure) ?? "That didn’t work");
    } finally {
      setIsBusy(false);
    }
  };
  const steps = {
    closed: {
      label: "Reopen file",
      tip: "Move this closed matter back to active.",
      // A closed matter goes back through reopen and an archived one through unarchive, though
      // both show the same label.
      act: () => reopen({ matterId }),
    },
    archived: {
      label: "Reopen file",
      tip: "Bring this closed file back to the active list.",
      act: () => unarchive({ matterId }),
    },
    open: {
      label: "Close file",
      tip: "Close the file — it moves to the Closed shelf in Matters, kept and fully reversible.",
      act: async () => {
        // The answers are spread into stillOpen by position, so the queries must keep this order.
        // If one rejects, Promise.all does too, and the file is not closed.
        const open = stillOpen(
          ...(await Promise.all([
            convex.query(backend.matterCalendarEvents.list, { matterId }),
            convex.query(backend.tasks.listByMatter, { matterId }),
            convex.query(backend.liveDrafts.unsavedNames, { matterId }),
            convex.query(backend.fileRequests.listByMatter, { matterId }),
          ])),
        );
        if (open.length === 0) await close();
        else setLeft(open);
      },
    },
  };
  const { status } = matter;
  // Any status other than closed or archived gets the step that closes.
  const step = steps[status === "closed" || status === "archived" ? status : "open"];
  return (
    <Paper className="divide-y divide-line">
      <SettingsAction
        about={
          <p>
            Currently <strong className="font-medium text-ink">{statusWord(status)}</strong>. These are reversible.
          </p>
        }
        action={
          <ActionButton data-tip={step.tip} disabled={isBusy} onClick={() => change(step.act)}>
            {step.label}
          </ActionButton>
        }
        error={error}
      />
      {footer}
      {left && (
        <ConfirmModal
          open
          title={`Close “${matter.name}”?`}
          body={<WhatIsLeft left={left} />}
          confirmLabel="Close anyway"
          busyLabel="Closing…"
          fallback="The file couldn’t be closed."
          onConfirm={close}
          onClose={() => setLeft(undefined)}
        />
      )}
    </Paper>
  );
}

const WhatIsLeft = ({ left }: { left: readonly StillOpen[] }) => (
  <div className="grid gap-3">
    <p>This is still open. Once the file is closed, Today no longer reminds anybody of it.</p>
    {left.map(({ label, names }) => (
      <section key={label}>
        <h3 className="text-ui font-semibold">{label}</h3>
        <ul className="list-disc pl-5 text-ui text-soft">
          {names.slice(0, NAMED).map((name, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two tasks can have one name, and the list never changes
            <li key={place}>{name}</li>
          ))}
          {names.length > NAMED && <li>and {names.length - NAMED} more</li>}
        </ul>
      </section>
    ))}
  </div>
);
