/*
 * Lets the user switch repeated searching on or off and choose how often it happens. What is shown
 * comes from the search itself, not from a local copy, so a change appears here once the updated
 * search comes back. Both controls go through one function, which sends the whole setting each
 * time.
 */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../../backend/_generated/api";
import { Choices, FieldNote, guardAction, ON_OFF, Select, Stamp, Waits } from "../../../kit";
import type { Investigation } from "../web-search-words";

/**
 * The literal values also form the type that change accepts, so a new rhythm added here widens
 * both the menu and that type.
 */
const CADENCES = [
  { value: "daily", label: "Daily" },
  { value: "weekly", label: "Weekly" },
  { value: "monthly", label: "Monthly" },
] as const;

/** Repeats a web search every day, week or month, and marks the pages that are new. */
export function MonitoringControl({ search, canRun }: { search: Investigation; canRun: boolean }) {
  const { id: investigationId, monitorPausedReason } = search;
  // A search without a setting yet counts as off and weekly, which gives the menu a value to show.
  const { on, cadence } = search.monitoring ?? { on: false, cadence: "weekly" as const };
  const setMonitoring = useMutation(backend.investigations.setMonitoring);
  const [isBusy, setIsBusy] = useState(false);
  const [problem, setProblem] = useState<string>();
  // A stopped search has nothing to repeat, unless monitoring was paused for a stated reason; then
  // the panel stays to show it.
  if (search.status === "stopped" && !monitorPausedReason) return null;
  // The changed field is laid over the current ones. Choosing daily while monitoring is off sends
  // on: false with cadence "daily", so the rhythm can be picked beforehand without starting
  // anything.
  const change = async (next: { on?: boolean; cadence?: (typeof CADENCES)[number]["value"] }) => {
    // The on/off choice isn't disabled while a change is being saved, so a second click is stopped
    // here.
    if (isBusy || !canRun) return;
    setIsBusy(true);
    await guardAction(() => setMonitoring({ investigationId, on, cadence, ...next }), {
      area: "web-search-monitoring",
      ids: { investigationId },
      // An earlier problem goes when a new attempt starts, so the message shown belongs to the
      // latest one.
      onStart: () => setProblem(undefined),
      onError: setProblem,
    });
    setIsBusy(false);
  };
  return (
    <section className="grid grid-cols-[minmax(0,1fr)] gap-2 border-t border-line px-4 py-3">
      <h3 className="flex items-center gap-2 text-ui font-semibold">
        <span>
          <span className="font-normal text-muted">§ </span>Monitoring
        </span>
        {on && <Stamp tone="navy">Watching</Stamp>}
      </h3>
      <p className="text-ui text-pretty text-soft">
        {on
          ? `Re-runs these searches ${cadence}; new pages arrive here marked New.`
          : "Re-run these searches on a schedule and bring back new pages, marked New."}
      </p>
      {!on && monitorPausedReason && (
        <p className="text-ui">
          <Waits>{monitorPausedReason}</Waits>
        </p>
      )}
      <div className="flex items-center gap-2">
        <Select
          aria-label="How often"
          className="min-w-0 flex-1"
          disabled={!canRun || isBusy}
          value={cadence}
          onChange={(value) =>
            void change({ cadence: CADENCES.find((each) => each.value === value)?.value ?? cadence })
          }
          options={CADENCES}
        />
        <Choices
          label="Monitoring"
          value={on}
          disabled={!canRun}
          onChange={(isOn) => isOn !== on && void change({ on: isOn })}
          options={ON_OFF}
        />
      </div>
      {problem && <FieldNote error={problem} />}
    </section>
  );
}
