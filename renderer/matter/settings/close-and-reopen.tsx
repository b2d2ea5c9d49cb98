import { useMutation } from "convex/react";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/counted";
import { errName, extractError, notify, Paper, reportCaught, useShown } from "../../kit";
import { type MatterRecord, statusWord } from "../../platform/matter-record";
import { usePlatform } from "../../platform/platform";
import { ActionButton, SettingsAction } from "./settings-action";

/** Closes a matter's file, or reopens one that was closed. */
export function StatusSection({ matter, footer }: { matter: MatterRecord; footer: ReactNode }) {
  const { navigate } = usePlatform();
  const reopen = useMutation(backend.projects.reopen);
  const unarchive = useMutation(backend.projects.unarchive);
  const archive = useMutation(backend.projects.archive);
  const isShown = useShown();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const matterId = matter._id;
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
        const { openDeadlines: open } = await archive({ matterId });
        if (isShown.current) navigate("/matters");
        const undo = () => unarchive({ matterId });
        if (open === 0) return notify(`“${matter.name}” moved to Closed.`, { undo });
        const deadlines = `${counted(open, "deadline")} ${open === 1 ? "is" : "are"} still open`;
        // Nothing else tells of them from now on, so this stays until somebody has read it.
        notify(`“${matter.name}” moved to Closed. ${deadlines}, and no longer on Today.`, { undo, tone: "bad" });
      },
    },
  };
  const { status } = matter;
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
    </Paper>
  );
}
