/**
 * The page of one client, or of a legal department's company, with its tabs. People of other firms see only the name.
 */
import { useMutation, useQuery } from "convex/react";
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { Navigate } from "react-router";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { RESTORE_WINDOW_MS } from "../../../shared/matters/restore-window";
import {
  Bones,
  EditButton,
  Notice,
  PrimaryButton,
  SecondaryButton,
  SectionErrorBoundary,
  SectionTabBar,
  Stamp,
  scrollerOf,
  tellFailure,
  WithViewer,
} from "../../kit";
import { isClient } from "../../people/directory";
import { NewMatterModal } from "../../people/new-matter/new-matter-modal";
import { ChangeRoleModal } from "../../people/party/change-role-modal";
import { MergeClientModal } from "../../people/party/merge-client-modal";
import { useEdition } from "../../platform/firm";
import type { OpenDocument } from "../../platform/matter/open-document";
import { usePlatform } from "../../platform/platform";
import { useUser } from "../../platform/session/user";
import { DocumentViewer } from "../../viewer/document-viewer";
import { KnowledgeTab } from "../knowledge/knowledge-tab";
import { ClientDocumentsTab } from "../library/documents-tab";
import { ClientSquare } from "../squares";
import { StatusStamp } from "../status-stamp";
import { ClientActivity } from "./client-activity";
import {
  type Client,
  clientSince,
  companyLine,
  documentsLabel,
  ENTITY_LABEL,
  type FirmMember,
  isOrganization,
} from "./client-facts";
import type { PartyMatter } from "./client-matters";
import { ClientSettings } from "./client-settings";
import { DeleteClientModal } from "./delete-client-modal";
import { ClientOverview } from "./overview";

type PartyId = Id<"parties">;
/**
 * "activity" has no entry in the tab bar. It is entered from the overview and replaces the bar
 * with a button that leads back there.
 */
type Tab = "overview" | "documents" | "knowledge" | "settings" | "activity";

/**
 * Asks for the first page only, up to 200 documents. OpenClient uses the result for nothing but
 * the label of the Documents tab; the tab itself is given the partyId and not this list.
 */
const FIRST_DOCUMENTS = { numItems: 200, cursor: null };

type ClientPageProps = {
  partyId: PartyId;
  /** Whether the page's own name is in view. */
  onNameInView: (isInView: boolean) => void;
};

/**
 * Decides who sees what once both the client and the user's organizations have loaded. An
 * undefined client is still loading and shows bones, while null means there is none. A member of
 * the client's organization gets OpenClient, anyone else just the name. The document viewer sits
 * beside all of these, so its state lives here and survives a change of tab.
 */
export function ClientPage({ partyId, onNameInView }: ClientPageProps) {
  const client = useQuery(backend.parties.get, { partyId });
  const { orgs } = useUser();
  // The document open in the viewer, with undefined meaning the viewer is closed. quoteAt is the
  // time of the request: asking for the same quote again gives the viewer a new value although
  // document, page and quote are unchanged.
  const [place, setPlace] = useState<{ documentId: string; page?: number; quote?: string; quoteAt: number }>();
  // Used for documents opened from the tabs, for the document in the address and for citations
  // followed inside the viewer. Each call replaces the whole place, so a page or quote of the
  // previous document never carries over.
  const openDocument: OpenDocument = (documentId, page, quote) =>
    setPlace({ documentId, page, quote, quoteAt: Date.now() });
  // Also for old links: whatever were written on a merged record, nobody would read.
  if (client?.mergedInto) return <Navigate to={`/clients/${client.mergedInto}`} replace />;
  return (
    <div className="flex h-full">
      <WithViewer
        viewer={place && <DocumentViewer {...place} onClose={() => setPlace(undefined)} onOpenCite={openDocument} />}
      >
        <div data-page-scroll className="@container page-scroll min-h-0 flex-1">
          <div className="page-frame grid grid-cols-[minmax(0,1fr)] content-start pt-1 pb-16">
            {(client === undefined || !orgs) && <Bones className="py-4" />}
            {client === null && <p className="text-muted">Client not found.</p>}
            {client &&
              orgs &&
              (orgs.some(({ _id }) => _id === client.organizationId) ? (
                <OpenClient client={client} onNameInView={onNameInView} onOpenDocument={openDocument} />
              ) : (
                <ClientOfOthers name={client.name} />
              ))}
          </div>
        </div>
      </WithViewer>
    </div>
  );
}

/** Guests of a matter know its client by name; the rest is the firm's. */
function ClientOfOthers({ name }: { name: string }) {
  const { navigate } = usePlatform();
  return (
    <div className="grid justify-items-start gap-3 pt-2">
      <h1 dir="auto" className="text-title font-semibold wrap-anywhere">
        {name}
      </h1>
      <p className="text-muted">
        Only the client’s firm sees this page. What it shares with you, you find under Matters.
      </p>
      <PrimaryButton onClick={() => navigate("/matters")}>Open Matters</PrimaryButton>
    </div>
  );
}

type OpenClientProps = Pick<ClientPageProps, "onNameInView"> & {
  client: Client;
  onOpenDocument: OpenDocument;
};

/**
 * Holds the state for the tabs and for the four modals, which are mounted only while open and so
 * start fresh each time. The tabs get callbacks and leave opening a modal or switching tabs to
 * this component. It expects a loaded client of one of the user's own organizations, which
 * ClientPage has checked.
 */
function OpenClient({ client, onNameInView, onOpenDocument }: OpenClientProps) {
  const { _id: partyId, organizationId, deletedAt } = client;
  const { navigate } = usePlatform();
  const { inHouse, companyPartyId } = useEdition(organizationId);
  // Both parts are needed: the edition must be in-house and this very party must be its company.
  // Other parties of a legal department are treated as ordinary clients, with status, roles,
  // merging and deleting.
  const isCompany = inHouse && companyPartyId === partyId;
  const members = useQuery(backend.organizationMembers.list, { organizationId });
  // Read only to decide whether the delete dialog offers erasing at once. Until it has loaded it
  // equals no role, so the offer is absent.
  const role = useQuery(backend.organizationMembers.myRole, { organizationId });
  const documents = useQuery(backend.documents.listForClient, { partyId, paginationOpts: FIRST_DOCUMENTS });
  const restore = useMutation(backend.parties.restore);
  const page = useRef<HTMLDivElement>(null);
  // The ref is passed so that the hook can find the scroller around this page, and onOpenDocument
  // so that a document named in the address can be opened.
  const [tab, setTab] = useTab(page, onOpenDocument);
  const [isOpeningMatter, setIsOpeningMatter] = useState(false);
  const [isDeleting, setIsDeleting] = useState(false);
  const [isMerging, setIsMerging] = useState(false);
  // The matter whose role is being changed. It also serves as the modal's open flag: clearing it
  // closes the modal.
  const [changing, setChanging] = useState<PartyMatter>();
  // Shared by the notice above the tabs and the Settings tab, so both restore the same way and
  // report a failure the same way. Nothing is set locally on success; the notice goes once the
  // live client query no longer carries deletedAt.
  const onRestore = () => {
    restore({ partyId }).catch(tellFailure("client-detail", { action: "restoreParty", partyId }));
  };
  const openMatter = () => setIsOpeningMatter(true);
  return (
    <div ref={page} className="grid grid-cols-[minmax(0,1fr)] gap-5">
      <ClientHead
        client={client}
        members={members}
        isCompany={isCompany}
        onNameInView={onNameInView}
        onNewMatter={openMatter}
      />
      {deletedAt && <DeletedNotice deletedAt={deletedAt} onRestore={onRestore} />}
      {tab === "activity" ? (
        <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
          <EditButton label={`Back to ${client.name}`} onClick={() => setTab("overview")} />
          <h2 className="font-semibold">Activity</h2>
        </div>
      ) : (
        <SectionTabBar
          look="line"
          label={isCompany ? "Company" : "Client"}
          activeId={tab}
          onSelect={(id) => setTab(id as Tab)}
          tabs={[
            { id: "overview", label: "Overview" },
            { id: "documents", label: documentsLabel(documents, isCompany) },
            { id: "knowledge", label: "Knowledge" },
            { id: "settings", label: "Settings" },
          ]}
        />
      )}
      {tab === "activity" && <ClientActivity partyId={partyId} shown={100} />}
      {tab === "overview" && (
        <ClientOverview
          client={client}
          members={members}
          isCompany={isCompany}
          onNewMatter={openMatter}
          onEdit={() => setTab("knowledge")}
          onAllActivity={() => setTab("activity")}
          onChangeRole={isCompany ? undefined : setChanging}
        />
      )}
      {tab === "documents" && (
        <ClientDocumentsTab
          key={partyId}
          partyId={partyId}
          clientName={client.name}
          isCompany={isCompany}
          onOpenDocument={onOpenDocument}
        />
      )}
      {tab === "knowledge" && (
        <SectionErrorBoundary section="client-knowledge" quiet>
          <KnowledgeTab client={client} canEdit={!deletedAt} isCompany={isCompany} />
        </SectionErrorBoundary>
      )}
      {tab === "settings" && (
        <ClientSettings
          key={partyId}
          client={client}
          isCompany={isCompany}
          members={members ?? []}
          onRestore={onRestore}
          onMerge={isCompany ? undefined : () => setIsMerging(true)}
          onDelete={isCompany ? undefined : () => setIsDeleting(true)}
        />
      )}
      {isOpeningMatter && (
        <NewMatterModal
          organizationId={organizationId}
          initialClientId={partyId}
          onClose={() => setIsOpeningMatter(false)}
          onCreated={(matterId) => {
            // The modal is closed before leaving, so it does not stay open should this page remain
            // mounted. The new matter opens at its documents.
            setIsOpeningMatter(false);
            navigate(`/matters/${matterId}?section=documents`);
          }}
        />
      )}
      {isMerging && (
        <MergeClientModal
          organizationId={organizationId}
          selfId={partyId}
          selfName={client.name}
          onClose={() => setIsMerging(false)}
        />
      )}
      {changing && (
        <ChangeRoleModal
          matterPartyId={changing.matterPartyId}
          partyName={client.name}
          matterName={changing.matterName}
          currentRole={changing.role}
          onClose={() => setChanging(undefined)}
        />
      )}
      {isDeleting && (
        <DeleteClientModal
          client={client}
          mayErase={role === "owner"}
          onClose={() => setIsDeleting(false)}
          onDeleted={() => navigate("/clients")}
        />
      )}
    </div>
  );
}

type ClientHeadProps = Pick<ClientPageProps, "onNameInView"> & {
  client: Client;
  members: readonly FirmMember[] | undefined;
  isCompany: boolean;
  onNewMatter: () => void;
};

/**
 * Draws the name, stamps and New matter button. A company has neither status nor entity type stamp
 * and shows companyLine in place of clientSince. Members may still be undefined here, and
 * clientSince is handed them as they are.
 */
function ClientHead({ client, members, isCompany, onNameInView, onNewMatter }: ClientHeadProps) {
  const { name, entityType } = client;
  // The ref goes on the heading, so what is reported upwards is whether the name itself is on
  // screen, not the whole header.
  const title = useInView(onNameInView);
  return (
    <header className="page-head flex flex-wrap items-center gap-x-4 gap-y-3">
      <ClientSquare name={name} isOrganization={isOrganization(client)} className="size-12 text-body" />
      <div className="min-w-0 flex-[1_1_16rem]">
        <div className="flex flex-wrap items-center gap-x-2.5 gap-y-1">
          <h1
            ref={title}
            dir="auto"
            title={name}
            className="line-clamp-2 min-w-0 text-left text-title font-semibold wrap-anywhere"
          >
            {name}
          </h1>
          {!isCompany && isClient(client) && <StatusStamp client={client} />}
          {!isCompany && entityType && <Stamp>{ENTITY_LABEL[entityType] ?? "Other"}</Stamp>}
        </div>
        <p className="text-ui text-muted wrap-anywhere">
          {isCompany ? companyLine(client) : clientSince(client, members)}
        </p>
      </div>
      <PrimaryButton plus onClick={onNewMatter}>
        New matter
      </PrimaryButton>
    </header>
  );
}

/**
 * An undefined locale means the runtime's own. The format has no year and is built once, as
 * creating a formatter costs more than using it.
 */
const DAY = new Intl.DateTimeFormat(undefined, { month: "short", day: "numeric" });

/**
 * Both dates come from deletedAt in milliseconds; the second adds the restore window. With a
 * window of 30 days, a client deleted on March 1 is shown as erased on March 31.
 */
const DeletedNotice = (props: { deletedAt: number; onRestore: () => void }): ReactNode => (
  <Notice
    tone="warn"
    title="This client is in Deleted"
    action={<SecondaryButton onClick={props.onRestore}>Restore client</SecondaryButton>}
  >
    <span className="block">
      Deleted {DAY.format(props.deletedAt)} · erased {DAY.format(props.deletedAt + RESTORE_WINDOW_MS)} unless restored.
      Their matters are deleted with them and come back on restore.
    </span>
  </Notice>
);

/**
 * Must list the same ids as the Tab type. It is typed as plain strings so that includes accepts
 * whatever the address holds; an id missing here could not be opened by a link.
 */
const TABS: readonly string[] = ["overview", "documents", "knowledge", "settings", "activity"];

/** The address chooses the first tab only; a document in it is opened over the documents and leaves it. */
function useTab(page: RefObject<HTMLElement | null>, onOpenDocument: OpenDocument) {
  const { searchParams, setSearchParam } = usePlatform();
  // The initializer runs on the first render only. "?tab=settings" opens Settings, while an
  // unknown value such as "?tab=billing", or no value, falls back to the overview. The check is
  // what makes the cast to Tab hold.
  const [tab, setTab] = useState<Tab>(() => {
    const asked = searchParams.get("tab") ?? "";
    return TABS.includes(asked) ? (asked as Tab) : "overview";
  });
  const linked = searchParams.get("doc");
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each document in the address
  useEffect(() => {
    // Removing the parameter below makes linked null and runs this effect once more; this line
    // ends that second run. As linked has then gone back to null, a later link to the same
    // document counts as a change and opens it again.
    if (!linked) return;
    onOpenDocument(linked);
    setTab("documents");
    // Replacing the history entry keeps Back from returning to an address that would open the
    // document again.
    setSearchParam("doc", null, { replace: true });
  }, [linked]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each tab begins at its top
  useLayoutEffect(() => {
    // Done in a layout effect, so the scroll happens before the browser paints and the new tab is
    // not seen at the old tab's position. It also runs on mount, and does nothing if no scroller
    // is found.
    scrollerOf(page.current)?.scrollTo({ top: 0 });
  }, [tab]);
  // Without "as const" the result would be typed as an array of either value, and callers could
  // not destructure a tab and a setter.
  return [tab, setTab] as const;
}

/**
 * Reports whether the heading is visible through onChange, without causing renders of its own. The
 * caller should pass a stable onChange: a new function on each render would tear down and rebuild
 * the observer each time.
 */
function useInView(onChange: (isInView: boolean) => void): RefObject<HTMLHeadingElement | null> {
  const element = useRef<HTMLHeadingElement>(null);
  useEffect(() => {
    if (!element.current) return;
    // An observer calls back once soon after observe and then at each crossing, so the starting
    // state is reported too. One element is watched, and any visible part of it counts, as no
    // threshold is set.
    const watcher = new IntersectionObserver(([entry]) => entry && onChange(entry.isIntersecting));
    watcher.observe(element.current);
    // Disconnecting stops the reports on unmount. It sends no last value, so the receiver keeps
    // the one it had.
    return () => watcher.disconnect();
  }, [onChange]);
  return element;
}
