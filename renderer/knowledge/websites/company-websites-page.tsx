/*
 * Shows one website of a client, named by the `site` search parameter, or a line about all of them
 * when there is none. The party record says which addresses are listed, the sites query says how
 * far they are read, and the two are matched by address. A single set of site actions serves the
 * side panel and the summary, so both see the same running action and the page shows its problem.
 * The page also remembers which summary is being edited and hands its starting text down.
 */
import { useQuery } from "convex/react";
import { useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  Bones,
  CheckBox,
  Collapse,
  ConfirmModal,
  FieldNote,
  Page,
  Paper,
  PlainButton,
  ProgressBar,
  SecondaryButton,
  SteadyLabel,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import {
  displayHost,
  findSite,
  isBeingRead,
  overviewLine,
  type ReadSite,
  readingLine,
  readingProgress,
  wordsLostWith,
} from "./site-reading";
import { SiteSummary } from "./site-summary";
import { type SiteActions, useSiteActions } from "./use-site-actions";

type CompanyWebsitesPageProps = { partyId: Id<"parties">; backTo?: string };

/** One web site of a client: how far it is read, and what was learnt from it. */
export function CompanyWebsitesPage({ partyId, backTo = "/company?tab=knowledge" }: CompanyWebsitesPageProps) {
  const { searchParams, navigate } = usePlatform();
  // Takes its place in the query and in the comparison with `opened`, so one spelling in lower
  // case keeps `?site=A.example` and `?site=a.example` the same site.
  const place = searchParams.get("site")?.toLowerCase();
  // Spreading a missing `place` adds nothing, so the overview asks without a `site` key at all.
  const answer = useQuery(backend.companySites.forCompany, { partyId, ...(place && { site: place }) });
  const party = useQuery(backend.parties.get, { partyId });
  const top = useRef<HTMLDivElement>(null);
  // The effect hangs on whether there is an answer, not on the answer itself. Convex pushes a new
  // answer while pages are being read, and scrolling at each of those would pull the reader back
  // to the top.
  const isThere = answer !== undefined;
  useEffect(() => {
    if (isThere) top.current?.scrollIntoView({ block: "start" });
  }, [isThere]);
  const actions = useSiteActions(partyId);
  // The place is kept with the text, so that the edit belongs to the site it was opened for.
  const [opened, setOpened] = useState<{ place?: string; text: string }>();
  // Worked out while rendering: after a move from `a.example` to `b.example` the places differ,
  // and the text of the first cannot open in the editor of the second.
  const edited = opened?.place === place ? opened : undefined;

  // `null` is an answer and `undefined` means still loading. This line has to come first, because
  // `!answer` below is also true for `null` and would show the loading bones for good.
  if (answer === null) return <p className="px-(--page-edge) text-muted">Not found.</p>;
  if (!answer || party === undefined) return <Bones className="m-6" />;
  // A party that came back as `null` passes the check above and counts as having no websites.
  const websites = party?.websites ?? [];
  // The party's list decides whether a site still exists; `listed` also carries the address that
  // the actions need.
  const listed = place ? findSite(websites, place) : undefined;
  // Looked up only for a listed address, so reading data for a site taken off the list is not
  // shown.
  const site = listed && place ? findSite(answer.sites, place) : undefined;
  const { canDecide } = answer;
  // Stays undefined, and hides "Edit summary", for somebody who may not decide, for a site without
  // a summary and for one written from several websites together.
  const text = canDecide && !site?.brief?.shared ? site?.brief?.text : undefined;
  const back = () => navigate(backTo);
  // With a `place` that is no longer listed the panel goes, but the summary stays and `edited` is
  // still passed. The missing `url` then tells the editor that the site is gone, while what was
  // typed remains.
  return (
    <div ref={top} className="@container">
      <Page
        title={listed ? displayHost(listed.url) : place ? "This website is no longer listed" : "Websites"}
        facts={
          <span className="font-mono text-small">
            {listed ? readingLine(site) : !place && overviewLine(answer.sites)}
          </span>
        }
        actions={
          <>
            <SecondaryButton size="sm" onClick={back}>
              Back to Knowledge
            </SecondaryButton>
            {text !== undefined && !edited && (
              <SecondaryButton size="sm" onClick={() => setOpened({ place, text })}>
                Edit summary
              </SecondaryButton>
            )}
          </>
        }
      >
        {actions.problem && <FieldNote error={actions.problem} />}
        <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-x-7 gap-y-4 @4xl:grid-cols-[minmax(0,1fr)_320px]">
          {listed && (
            <div className="@4xl:order-last">
              <SitePanel
                key={listed.url}
                url={listed.url}
                isKept={listed.keepUpdated !== false}
                site={site}
                canDecide={canDecide}
                actions={actions}
                onDeleted={back}
              />
            </div>
          )}
          <SiteSummary
            url={listed?.url}
            site={site}
            canDecide={canDecide}
            actions={actions}
            edited={edited?.text}
            onEditEnd={() => setOpened(undefined)}
          />
        </div>
      </Page>
    </div>
  );
}

type SitePanelProps = {
  url: string;
  /**
   * The page passes true unless the stored value is exactly `false`, so an entry without the field
   * counts as kept.
   */
  isKept: boolean;
  /**
   * Missing when a listed address has no entry yet among the sites that are read.
   */
  site?: ReadSite;
  canDecide: boolean;
  actions: SiteActions;
  onDeleted: () => void;
};

function SitePanel({ url, isKept, site, canDecide, actions, onDeleted }: SitePanelProps) {
  const say = useSay();
  const [isDeleting, setIsDeleting] = useState(false);
  // The server's state covers a reading under way, and `running` covers the time between the click
  // and the server's reply. Either one disables the button, so a second click cannot start another
  // update.
  const isUpdating = isBeingRead(site) || actions.running === "update";
  // Before the state turns to `reading` this gives "Starting the update" and no value, which suits
  // the moment after the click.
  const { heading, value } = readingProgress(site);
  return (
    <Paper>
      <div className="p-4">
        <CheckBox
          checked={isKept}
          disabled={!canDecide || actions.running === "keep"}
          onChange={(isOn) => void actions.keepUpdated(url, isOn)}
        >
          <span>
            Keep updated
            <span className="block text-ui text-pretty text-muted">
              Tolvo checks this website again each week and reads what changed.
            </span>
          </span>
        </CheckBox>
      </div>
      <Collapse open={isUpdating}>
        <div aria-live="polite" className="grid gap-2 border-t border-line bg-canvas p-4 text-small text-muted">
          <p className="flex justify-between gap-3">
            <strong className="text-ui font-semibold text-ink">{heading}</strong>
            {site && value !== undefined && <span>{site.runChanged} changed so far</span>}
          </p>
          <ProgressBar label={heading} value={value} />
          <p className="text-pretty">
            Tolvo reads each page again and keeps only what changed. You can leave this page; the update carries on.
          </p>
        </div>
      </Collapse>
      {canDecide && (
        <div className="flex items-center justify-between gap-2 border-t border-line px-4 py-2.5">
          <SecondaryButton size="sm" disabled={isUpdating} onClick={() => void actions.updateNow(url)}>
            <SteadyLabel show={isUpdating ? "Updating…" : "Update now"} labels={["Update now", "Updating…"]} />
          </SecondaryButton>
          <PlainButton size="sm" className="-mr-2.5" onClick={() => setIsDeleting(true)}>
            Delete website
          </PlainButton>
        </div>
      )}
      <ConfirmModal
        open={isDeleting}
        title="Delete this website"
        body={
          <>
            Tolvo stops reading <strong className="font-semibold">{displayHost(url)}</strong>
            {say(" and its pages leave what Tolvo searches on this client's matters. You can add it again later.")}
            {wordsLostWith(site)}
          </>
        }
        confirmLabel="Delete website"
        busyLabel="Deleting…"
        tone="danger"
        onConfirm={async () => {
          // Unlike the other actions, `remove` lets its error through. A failed removal therefore
          // never reaches `onDeleted`, and the reader stays on the page with the dialog.
          await actions.remove(url);
          onDeleted();
        }}
        onClose={() => setIsDeleting(false)}
      />
    </Paper>
  );
}
