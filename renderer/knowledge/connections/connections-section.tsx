/** The pools and links that join a matter to others, and what of the same client stands apart. */
import { FolderOpen } from "lucide-react";
import { useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  FieldNote,
  KnowledgeSection,
  LinkButton,
  SecondaryButton,
  Stamp,
  type StampTone,
  SteadyLabel,
} from "../../kit";
import type { MatterRecord } from "../../platform/matter/matter-record";
import { goSection } from "../../platform/matter/matter-view";
import { MattersLedger } from "../../platform/matter/matters-ledger";
import { lazyPart } from "../../platform/pages";
import { usePlatform } from "../../platform/platform";
import { Line, PoolLine, RowActions } from "./connection-lines";
import { LinkForm } from "./link-form";
import { AddToPoolModal } from "./pool-modal";
import { connectionCount, connectionSummary, isApart, type RelatedRow } from "./related-rows";
import { useConnections } from "./use-connections";

/**
 * The import sits inside a function, so loading this section does not in itself pull in the module
 * for creating matters.
 */
const NewMatterModal = lazyPart(() => import("../../people/new-matter/new-matter-modal"), "NewMatterModal");

/**
 * Matters live in the backend table called projects, so a matter's id is typed as an id of that
 * table.
 */
type MatterId = Id<"projects">;
/** What stands over the page, or in the section's place for writing. */
type Opened =
  | { what: "link" | "watch" }
  | { what: "join"; mode: "new" | "existing"; preselect: MatterId[] }
  | { what: "edit"; poolId: Id<"matterPools"> };

/**
 * Two tones of a row share one look: accent and warning both come out gold, so the words in the
 * stamp have to tell them apart. Typing the map as a Record over the row's tones makes the
 * compiler ask for an entry when a new tone is added.
 */
const TONE: Record<RelatedRow["tone"], StampTone> = { accent: "gold", warning: "gold", plain: "plain" };

/**
 * Takes its data from useConnections and keeps just the interface state here. A button stores an
 * Opened value through open. The link variant puts LinkForm inside the section, while the other
 * three are passed to OpenedDialog, which stands beside the section. Both wait for the matter
 * record, because they need its organization.
 */
export function ConnectionsSection({ matterId }: { matterId: MatterId }) {
  const platform = usePlatform();
  // These values can arrive at different times, so the markup below tests them one by one. While
  // links is undefined the list shows a loading line, and the summary also waits for pools,
  // sameClient and library. The library is compared with undefined there, not tested for truth, so
  // a loaded but absent library does not hold the summary back.
  const { matter, edition, isOfFirm, mayConnect, links, pools, sameClient, library, rows } = useConnections(matterId);
  const { inHouse, profile, say } = edition;
  // One value holds whatever is open, so the form and a dialog cannot be open together; opening
  // one replaces the other. Undefined means nothing is open.
  const [opened, setOpened] = useState<Opened>();
  // Counts how often the link form was asked for and goes to the section as openSignal. A counter
  // changes on a second request too, for instance from 1 to 2, where a flag that is already true
  // would stay the same.
  const [openings, setOpenings] = useState(0);
  // Filled by the RowActions of any row and shown once above the ledger, so a row's failure does
  // not need a place of its own in the table.
  const [problem, setProblem] = useState<string>();
  const open = (next: Opened) => {
    setOpened(next);
    // The link form is drawn among the section's children, unlike the dialogs, so it is the one
    // variant that has to signal the section.
    if (next.what === "link") setOpenings(openings + 1);
  };
  // Serves for cancelling as well as for success: LinkForm calls it after linking, and the new
  // matter modal gets it as both onClose and onCreated.
  const close = () => setOpened(undefined);
  // Rows that are listed but not connected. With five rows of which two are apart, the section's
  // count is given 3, the summary is given 2, and the button reads "Pool the 2 not connected" and
  // opens the pool dialog with those two ids preselected.
  const apart = rows.filter(isApart).map((row) => row.matterId);
  // The links must have arrived and be empty: while they are undefined, the comparison with 0 is
  // false, so "No related matters yet." does not flash up during loading.
  const isEmpty = links?.length === 0 && !pools?.length && !sameClient?.length;
  // False while the link form is open, which takes away the header buttons and the text for an
  // empty section until the form closes. It is also falsy for whoever may not connect matters.
  const hasActions = mayConnect && opened?.what !== "link";

  // A row's matterId reaches the ledger only where row.mayOpen holds, while its key and its
  // RowActions use the id in either case. The form's leaveOut list names this matter and the ones
  // already linked, so neither can be picked again.
  return (
    <>
      <KnowledgeSection
        id="connections"
        title="Connections"
        count={links && connectionCount(pools?.length ?? 0, rows.length - apart.length)}
        summary={
          links && pools && sameClient && library !== undefined
            ? connectionSummary(pools, library, apart.length, say)
            : "Loading…"
        }
        openSignal={openings}
        actions={
          hasActions && (
            <>
              <SecondaryButton size="sm" onClick={() => open({ what: "join", mode: "new", preselect: [] })}>
                + New pool
              </SecondaryButton>
              <SecondaryButton size="sm" onClick={() => open({ what: "link" })}>
                + Link a matter
              </SecondaryButton>
              {profile.surfaces.observedMatters && (
                <SecondaryButton
                  size="sm"
                  data-tip="Create an observed matter — a case the firm monitors but doesn't litigate — linked to this one"
                  onClick={() => open({ what: "watch" })}
                >
                  + Watch a related case
                </SecondaryButton>
              )}
            </>
          )
        }
      >
        {opened?.what === "link" && matter && (
          <LinkForm
            matterId={matterId}
            organizationId={matter.organizationId}
            leaveOut={[matterId, ...(links ?? []).map(({ otherMatter }) => otherMatter._id)]}
            onClose={close}
          />
        )}
        {library && (
          <Line
            lead={
              <>
                <FolderOpen aria-hidden="true" className="icon icon-sm mr-2 inline text-muted" />
                <strong className="font-semibold text-ink">{say("Client documents")}</strong> ·{" "}
                {library.enabled
                  ? `${library.fileCount} from ${library.clientName} · read here${inHouse ? "" : " as Client Files"}`
                  : `${library.clientName} · off for this matter`}
              </>
            }
          >
            {isOfFirm && (
              <LinkButton
                onClick={() =>
                  library.enabled
                    ? platform.navigate(`/clients/${library.clientPartyId}`)
                    : goSection(platform, "settings")
                }
              >
                <SteadyLabel
                  align="start"
                  show={library.enabled ? say("Manage on client page") : "Turn on in Settings"}
                  labels={[say("Manage on client page"), "Turn on in Settings"]}
                />
              </LinkButton>
            )}
          </Line>
        )}
        {pools?.map((pool) => (
          <PoolLine key={pool.poolId} pool={pool}>
            {mayConnect && (
              <SecondaryButton size="sm" onClick={() => open({ what: "edit", poolId: pool.poolId })}>
                Edit pool
              </SecondaryButton>
            )}
          </PoolLine>
        ))}
        {links === undefined ? (
          <p role="status" className="py-4 pr-4 pl-10.5 text-muted">
            Loading…
          </p>
        ) : rows.length > 0 ? (
          <>
            <Line
              lead={
                <>
                  <strong className="font-semibold text-ink">Related matters</strong> · {rows.length}
                  {rows.every(({ isReached }) => isReached) && " · what Tolvo can reach from here"}
                </>
              }
            >
              {mayConnect && apart.length > 0 && (
                <LinkButton onClick={() => open({ what: "join", mode: "existing", preselect: apart })}>
                  Pool the {apart.length} not connected
                </LinkButton>
              )}
            </Line>
            {problem && <FieldNote error={problem} className="py-2 pr-4 pl-10.5" />}
            <MattersLedger
              navigate={platform.navigate}
              look={mayConnect ? "managed" : "connected"}
              rows={rows.map((row) => ({
                key: row.matterId,
                matterId: row.mayOpen ? row.matterId : undefined,
                matterName: row.name,
                matterType: row.matterType,
                matterStatus: row.status,
                observed: row.observed,
                updatedAt: row.updatedAt,
                subline: row.subline,
                connection: <Stamp tone={TONE[row.tone]}>{row.stamp}</Stamp>,
                trailing: mayConnect && (
                  <RowActions
                    matterId={row.matterId}
                    connection={row.connection}
                    onPool={() => open({ what: "join", mode: "existing", preselect: [row.matterId] })}
                    onProblem={setProblem}
                  />
                ),
              }))}
            />
            <p className="border-t border-line py-3 pr-4 pl-10.5 text-small text-pretty text-muted">
              A pool shares files both ways among all its members. A link shares one pair. Not connected means Tolvo
              answers from this matter alone.
            </p>
          </>
        ) : (
          isEmpty &&
          hasActions && (
            <div className="py-4 pr-4 pl-10.5">
              <p className="font-semibold">No related matters yet.</p>
              <p className="max-w-thread text-pretty text-muted">
                Link matters that share an incident, are related litigation, an appeal, or are consolidated — Tolvo can
                consult their corpus when it’s relevant.
              </p>
            </div>
          )
        )}
      </KnowledgeSection>
      {matter && <OpenedDialog matter={matter} opened={opened} onClose={close} />}
    </>
  );
}

/**
 * Draws the variants that stand over the page. Nothing open, and the link form, both yield null
 * here.
 */
function OpenedDialog(props: { matter: MatterRecord; opened?: Opened; onClose: () => void }) {
  const { matter, opened, onClose } = props;
  // A watched case is created as a new matter in the same organization, with this matter's client
  // filled in, the firm as observer, and this matter's id as the one to link to.
  if (opened?.what === "watch") {
    return (
      <NewMatterModal
        organizationId={matter.organizationId}
        initialClientId={matter.clientPartyId}
        initialFirmRole="observer"
        linkToMatterId={matter._id}
        onClose={onClose}
        onCreated={onClose}
      />
    );
  }
  // Besides ending the cases without a dialog, this narrows the type: below it, opened is either
  // join or edit, so each conditional can read preselect, mode or poolId without a cast.
  if (opened?.what !== "join" && opened?.what !== "edit") return null;
  // One modal serves both variants. Joining passes its preselected matters and its mode and leaves
  // editPoolId undefined; editing passes the pool's id, with no preselection and the mode
  // "existing".
  return (
    <AddToPoolModal
      matterId={matter._id}
      organizationId={matter.organizationId}
      viewedClientPartyId={matter.clientPartyId}
      preselect={opened.what === "join" ? opened.preselect : []}
      initialMode={opened.what === "join" ? opened.mode : "existing"}
      editPoolId={opened.what === "edit" ? opened.poolId : undefined}
      onClose={onClose}
    />
  );
}
