/** The tools that work without a matter: the cite check and the import of cases. */
import { Wrench } from "lucide-react";
import { BandCard, GroupLabel, ListRow, Page, Rows } from "../../kit";
import { useSay } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import { useCrumbs } from "../../platform/top-bar-slots";

/**
 * The screen draws its rows and counts its caption from this list, so a new entry needs no change
 * there. The order here is the order on screen, id is the row's key and to is the path that its
 * button opens. As const keeps ids and paths as exact strings for whoever imports the list.
 */
export const TOOLS = [
  {
    id: "citecheck",
    to: "/tools/citecheck",
    label: "Cite-Check",
    about:
      "Verify every citation in any document against the primary source — record cites against your matter documents, legal cites against the law.",
  },
  {
    id: "import",
    to: "/import",
    label: "Import cases",
    about:
      "Bring your caseload in from the office drive — Tolvo maps folders to matters and clients, you review everything before it's created, and a later import adds only what's new.",
  },
] as const;

/**
 * The label is the button that navigates. The "Open →" at the end of a row has no handler of its
 * own and is hidden from screen readers, which would otherwise read a second, empty offer. The
 * about text goes through say before it is shown; the label doesn't.
 */
export function ToolsScreen() {
  useCrumbs([{ label: "Tools" }]);
  const { navigate } = usePlatform();
  const say = useSay();
  return (
    <Page title="Tools" facts="Standalone utilities — each works on its own, no matter required.">
      <BandCard title="Tools" caption={`${TOOLS.length} tools`}>
        <GroupLabel label="Standalone" />
        <Rows label="Standalone">
          {TOOLS.map(({ id, to, label, about }) => (
            <ListRow key={id} lines={2} className="flex py-3!">
              <span className="grid size-9 flex-none place-items-center rounded-control bg-action-soft text-action">
                <Wrench aria-hidden="true" className="icon" />
              </span>
              <p className="max-w-thread min-w-0 flex-1 text-soft">
                <button type="button" onClick={() => navigate(to)} className="opens font-semibold text-ink">
                  {label}
                </button>{" "}
                · {say(about)}
              </p>
              <span aria-hidden="true" className="ml-auto flex-none text-ui font-medium text-action">
                Open →
              </span>
            </ListRow>
          ))}
        </Rows>
      </BandCard>
    </Page>
  );
}
