/** Whether the firm's attorneys may search the public web. Turning it off stops every running search. */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { errKind, GroupHead, reportCaught, Section, Subject, ToolSegment } from "../../kit";
import { useSay } from "../../platform/firm";

/**
 * Draws the firm's web search switch together with the month's counts of searches and pages. Both
 * come from one live query, and the switch shows the stored value, not the click, so it moves only
 * when the query delivers the change. A click runs the mutation, whose reply is used just for the
 * short note under the card.
 */
const SIDES = [
  { id: "on", label: "On" },
  { id: "off", label: "Off" },
] as const;

/**
 * The fixed locale groups digits the same way on any machine: 12000 reads "12,000".
 */
const inUs = (count: number) => count.toLocaleString("en-US");

type WebSearchSettingProps = {
  organizationId: Id<"organizations">;
  /** Its title stands above it, as on the pages of clients, and not beside it. */
  titleAbove?: boolean;
};

export function WebSearchSetting({ organizationId, titleAbove }: WebSearchSettingProps) {
  const say = useSay();
  const state = useQuery(backend.investigations.firmWebSearch, { organizationId });
  const setFirmWebSearch = useMutation(backend.investigations.setFirmWebSearch);
  const [isBusy, setIsBusy] = useState(false);
  const [note, setNote] = useState<string>();
  // Draws nothing until the query has answered. The hooks stand above this return because React
  // needs them called on every render.
  if (!state) return null;

  const choose = async (enabled: boolean) => {
    // Drops a click made while a change is under way, and a click on the side already chosen, so
    // neither sends a mutation.
    if (isBusy || enabled === state.enabled) return;
    setNote(undefined);
    setIsBusy(true);
    try {
      // The count of stopped searches is split off; the rest of the reply holds the setting as it
      // now stands.
      const { stopped, ...now } = await setFirmWebSearch({ organizationId, enabled });
      // Turning the switch off with one search running gives "Stopped 1 running search."; with
      // three it says "searches". With none stopped there is no note.
      if (!now.enabled && stopped > 0) setNote(`Stopped ${stopped} running ${stopped === 1 ? "search" : "searches"}.`);
    } catch (error) {
      // The switch needs no rollback here, since it was never moved ahead of the reply.
      reportCaught("firm-web-search", errKind(error), { organizationId });
      setNote("Couldn't change that — try again.");
    } finally {
      setIsBusy(false);
    }
  };
  const { queries, pages, ceiling } = state.month;
  const card = (
    <div className="rounded-card border border-line bg-surface">
      <div className="flex flex-wrap items-start justify-between gap-x-8 gap-y-3 px-4 py-3">
        <div className="grid max-w-[42rem] flex-[1_1_20rem] gap-2">
          <p>
            Let attorneys search the public web for a matter from its Search tab — news, public records and court
            dockets. They open each page to review it, and the pages they accept are filed in the matter’s Files under
            Web.
          </p>
          <p className="text-ui text-muted">
            {say(
              "Searches use only what the attorney types — never the matter’s files. A search naming your client or your firm asks before it is sent; case numbers are never sent. Any matter can opt out in its own settings, and turning this off stops every running search.",
            )}
          </p>
          {state.platformKilled && (
            <p className="text-ui font-medium text-warning">Paused for everyone by Tolvo right now.</p>
          )}
        </div>
        <ToolSegment value={state.enabled ? "on" : "off"} onChange={(side) => choose(side === "on")} options={SIDES} />
      </div>
      <div className="flex flex-wrap justify-between gap-x-4 border-t border-line px-4 py-2.5 text-ui text-muted">
        <p>
          This month: {inUs(queries)} of {inUs(ceiling.queries)} searches · {inUs(pages)} of {inUs(ceiling.pages)} pages
        </p>
        {note && <p role="status">{note}</p>}
      </div>
    </div>
  );
  // The same card in either of two frames; only the place of the heading differs.
  return titleAbove ? (
    <section className="grid grid-cols-[minmax(0,1fr)] gap-2">
      <GroupHead label="Web Search" />
      {card}
    </section>
  ) : (
    <Subject title={<Section>Web Search</Section>}>{card}</Subject>
  );
}
