/** The web sites of the companies on a matter, which the assistant reads to learn who they are. */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { CAPS, ConfirmModal, KnowledgeSection, PlainButton, PrimaryButton, QuietBoundary } from "../../kit";
import { useSay } from "../../platform/firm";
import { type CompanySite, roleOf, type SiteParty } from "./site-address";
import { displayHost, statusOf, wordsLostWith } from "./site-reading";
import { WebsiteModal } from "./website-modal";

/**
 * One value for all dialogs, so no two can be open together. Commenting and removing need the
 * party as well as the site, because both are saved for that pair; adding starts with neither. The
 * party and site are those of the moment of the click and don't follow later query results.
 */
type Asked = { what: "add" } | { what: "comment" | "remove"; party: SiteParty; site: CompanySite };

/**
 * The card is a component of its own because a React boundary covers only what renders beneath it,
 * not hooks that run in the component returning it.
 */
export const MatterKnowledgeWebsites = (props: { matterId: Id<"projects">; canEdit: boolean }) => (
  <QuietBoundary section="matter-websites">
    <WebsitesCard {...props} />
  </QuietBoundary>
);

/**
 * Two different selections come from the same query. The card lists parties that have at least one
 * site, while the dialog offers those that can have web sites and aren't edited elsewhere,
 * including parties with no site yet.
 */
export function WebsitesCard({ matterId, canEdit }: { matterId: Id<"projects">; canEdit: boolean }) {
  const say = useSay();
  // Undefined while the query loads, null when there is nothing to show for this matter. The two
  // must stay apart: null removes the card, whereas undefined keeps its frame but holds back the
  // count, the add button and the empty note.
  const view = useQuery(backend.companySites.forMatter, { matterId });
  // The confirm dialog receives the promise of this call. The list isn't changed by hand
  // afterwards, since the live query brings the new state.
  const removeSite = useMutation(backend.companySites.removeSiteForMatter);
  const [asked, setAsked] = useState<Asked>();
  // Unmounts the open dialog. That matters for the form, which reads the site's address and
  // comment only as initial state: the next dialog has to mount afresh to show the right ones.
  const close = () => setAsked(undefined);
  // Stands below the hooks, since React needs the same hooks to run on every render.
  if (view === null) return null;
  const shown = view?.parties.filter(({ sites }) => sites.length > 0) ?? [];
  // With sites of 2, 0 and 1 for parties A, B and C, B is left out, the count is 3 and the summary
  // reads "A (2) · C (1)".
  const count = shown.reduce((sum, { sites }) => sum + sites.length, 0);
  // Rows are keyed by party and role together, so one party may stand here under two roles; the
  // form folds such entries into one choice. `editedElsewhere` takes the buttons from a party's
  // lines and also keeps it out of the dialog's choices, so change both places together.
  return (
    <>
      <KnowledgeSection
        id="websites"
        title="Websites"
        count={view && counted(count, "website")}
        summary={shown.map(({ name, sites }) => `${name} (${sites.length})`).join(" · ") || "No websites yet"}
        actions={
          canEdit &&
          view && (
            <PrimaryButton size="sm" plus onClick={() => setAsked({ what: "add" })}>
              Add website
            </PrimaryButton>
          )
        }
      >
        {view && shown.length === 0 && (
          <p className="my-4 mr-4 ml-10.5 rounded-control border border-dashed border-line-strong px-4 py-3 text-pretty text-muted">
            No websites yet.
            {canEdit &&
              say(
                " Add your client's website or the other side's, and Tolvo reads it and learns who they are and what they do.",
              )}
          </p>
        )}
        {shown.map((party) => (
          <section
            key={`${party.partyId} ${party.role}`}
            className="border-b border-line py-3 pr-4 pl-10.5 last:border-b-0"
          >
            <header className="flex items-baseline justify-between gap-4">
              <h3 dir="auto" className="min-w-0 truncate font-semibold" title={party.name}>
                {party.name}
              </h3>
              <span className={`flex-none ${CAPS}`}>{roleOf(party, say)}</span>
            </header>
            <ul>
              {party.sites.map((site) => (
                <SiteLine
                  key={site.url}
                  site={site}
                  onAsk={canEdit && !party.editedElsewhere ? (what) => setAsked({ what, party, site }) : undefined}
                />
              ))}
            </ul>
          </section>
        ))}
      </KnowledgeSection>
      {(asked?.what === "add" || asked?.what === "comment") && (
        <WebsiteModal
          matterId={matterId}
          organizationId={view?.organizationId}
          parties={view?.parties.filter((party) => party.canHaveWebsites && !party.editedElsewhere) ?? []}
          commented={asked.what === "comment" ? asked : undefined}
          onClose={close}
        />
      )}
      {asked?.what === "remove" && (
        <ConfirmModal
          open
          title="Remove this website?"
          body={`Tolvo stops using ${asked.site.host} for ${asked.party.name}, on this matter and every other matter they are on. You can add it again later.${wordsLostWith(asked.site)}`}
          confirmLabel="Remove"
          tone="danger"
          onConfirm={() => removeSite({ matterId, partyId: asked.party.partyId, url: asked.site.url })}
          onClose={close}
        />
      )}
    </>
  );
}

/**
 * Without `onAsk` the line is read-only. The card has already bound the party and the site into
 * the callback, so the line only says which action was pressed.
 */
function SiteLine({ site, onAsk }: { site: CompanySite; onAsk?: (what: "comment" | "remove") => void }) {
  // Only the "error" tone has a colour of its own; any other tone is shown muted.
  const status = statusOf(site);
  return (
    <li className="flex flex-wrap items-start gap-x-4 py-1">
      <div className="min-w-0 flex-[1_1_16rem]">
        <p className="wrap-anywhere">{displayHost(site.url)}</p>
        {site.comment && <p className="max-w-thread text-ui text-soft wrap-anywhere">{site.comment}</p>}
        <p className={`text-small ${status.tone === "error" ? "text-danger" : "text-muted"}`}>{status.text}</p>
      </div>
      {onAsk && (
        <span className="-mr-2.5 flex flex-none gap-1">
          <PlainButton size="sm" onClick={() => onAsk("comment")}>
            {site.comment ? "Edit comment" : "Add comment"}
          </PlainButton>
          <PlainButton size="sm" onClick={() => onAsk("remove")}>
            Remove
          </PlainButton>
        </span>
      )}
    </li>
  );
}
