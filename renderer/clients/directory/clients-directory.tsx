/*
 * Draws the clients page and holds the choices of view, scope, search and sort. View, search and
 * the prospects switch go into useClientBook, which asks the backend; scope and sort are applied
 * afterwards to the rows that came back, and toGroups splits the result into sections. The deleted
 * and attention views fetch for themselves, so the book's query rests while they are open. Row
 * actions are built once and look up the current navigation and book when clicked.
 */
import { useQuery } from "convex/react";
import { useMemo, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import {
  Bones,
  EmptyState,
  LinkButton,
  ListBand,
  Page,
  Paper,
  PrimaryButton,
  SecondaryButton,
  ToolSearch,
  ToolSegment,
  useColumnSort,
  useLatest,
} from "../../kit";
import { useStoredChoice } from "../../kit/stored-choice";
import { usePlatform } from "../../platform/platform";
import { ImportCasesButton } from "../import-cases";
import { NewClientModal } from "../new-client";
import { ClientList, ClientListHead } from "./client-list";
import {
  bandNote,
  CLIENT_SORT_DEFAULT,
  CLIENT_SORT_FIRST_DIR,
  type ClientRow,
  type ClientView,
  shownClients,
  toGroups,
  viewsFor,
} from "./client-rows";
import { DeletedClients } from "./deleted-clients";
import { NeedsAttention } from "./needs-attention";
import { useClientBook } from "./use-client-book";

type PartyId = Id<"parties">;
type FirmProps = { organizationId: Id<"organizations"> };

/**
 * Built once outside the component, so useColumnSort gets the same object at every drawing.
 */
const SORT = { storageKey: "tolvo.clients.sort", firstDir: CLIENT_SORT_FIRST_DIR, fallback: CLIENT_SORT_DEFAULT };

/** The page “Clients”: the firm's clients with their search, and the views for closed and deleted ones. */
export function ClientsDirectory({ organizationId }: FirmProps) {
  const { navigate } = usePlatform();
  const role = useQuery(backend.organizationMembers.myRole, { organizationId });
  const [view, setView] = useState<ClientView>("active");
  const [search, setSearch] = useState("");
  const [onlyProspects, setOnlyProspects] = useState(false);
  // Anything stored other than “firm”, or nothing at all, reads as “mine”.
  const [scope, setScope] = useStoredChoice("clients.scope", (stored) => (stored === "firm" ? "firm" : "mine"));
  const [isAdding, setIsAdding] = useState(false);
  const { sort, onSort } = useColumnSort(SORT);
  const book = useClientBook(organizationId, { view, search, onlyProspects });
  const { unfolded, unfold } = useUnfolded();
  // The actions below are built at the first drawing only, while navigate and book may be new at
  // each one; handlers that closed over them directly would go on using the first ones.
  const latest = useLatest({ navigate, book });
  // The same functions at every drawing, so that unchanged rows need not be drawn.
  const [actions] = useState(() => ({
    onOpen: (partyId: PartyId) => latest.current.navigate(`/clients/${partyId}`),
    onOpenMatter: (matterId: string) => latest.current.navigate(`/matters/${matterId}`),
    onUnfold: unfold,
    // isNow is the state before the click: toggleFavorite marks the opposite, and goes back to
    // this value if the mutation fails.
    onToggleFavorite: (partyId: PartyId, isNow: boolean) => latest.current.book.toggleFavorite(partyId, isNow),
    onReopen: (partyId: PartyId) => latest.current.book.reopenClient(partyId),
  }));

  const { rows } = book;
  // Stays undefined while rows is, which the list below reads as still loading; an empty array
  // means an answer without matches.
  const shown = useMemo(() => rows && shownClients(rows, { view, scope }, sort), [rows, view, scope, sort]);
  // With nothing to show this is still one group with no rows, hence the check on shown.length
  // before groups are drawn.
  const groups = useMemo(() => toGroups(shown ?? [], view), [shown, view]);
  const isList = view === "active" || view === "archived";

  return (
    <Page title="Clients" facts="Every client and their matters, in one place.">
      <div className="flex flex-wrap items-center gap-2">
        <ToolSegment value={scope} onChange={setScope} options={SCOPES} />
        <ToolSegment value={view} onChange={setView} options={viewsFor(role)} />
        <ToolSearch wide ariaLabel="Search clients" placeholder="Search clients…" value={search} onChange={setSearch} />
        <PrimaryButton size="ask" plus onClick={() => setIsAdding(true)}>
          New client
        </PrimaryButton>
      </div>
      <Paper>
        <header className="flex min-h-11 items-center justify-between gap-3 px-4">
          <h2 className="font-semibold">Clients</h2>
          {view === "active" && shown ? (
            <ProspectsToggle rows={shown} isOn={onlyProspects} onToggle={() => setOnlyProspects(!onlyProspects)} />
          ) : (
            <span className="text-ui text-muted">{bandNote(view, shown?.length)}</span>
          )}
        </header>
        {view === "deleted" && <DeletedClients organizationId={organizationId} />}
        {view === "attention" && (
          <NeedsAttention
            organizationId={organizationId}
            onOpenClient={(partyId) => navigate(`/clients/${partyId}`)}
            onOpenMatter={actions.onOpenMatter}
          />
        )}
        {isList && (
          <>
            <ClientListHead isClosed={view === "archived"} sort={sort} onSort={onSort} />
            {!shown && <Bones widths={[52, 38, 60, 44]} className="gap-8! border-t border-line px-4 py-6" />}
            {shown &&
              shown.length > 0 &&
              groups.map((group) => (
                <section key={group.label ?? "all"} aria-label={group.label}>
                  {group.label && <ListBand label={group.label} />}
                  <ClientList rows={group.rows} isClosed={view === "archived"} unfolded={unfolded} {...actions} />
                </section>
              ))}
            {rows && shown?.length === 0 && (
              <NoClients
                view={view}
                isOnlyMineEmpty={view === "active" && scope === "mine" && rows.length > 0}
                isFirmEmpty={view === "active" && rows.length === 0 && !search.trim() && !onlyProspects}
                onShowFirm={() => setScope("firm")}
                onAdd={() => setIsAdding(true)}
              />
            )}
          </>
        )}
      </Paper>
      <NewClientModal organizationId={organizationId} isOpen={isAdding} onClose={() => setIsAdding(false)} />
    </Page>
  );
}

const SCOPES = [
  { id: "mine", label: "My clients" },
  { id: "firm", label: "Firm clients" },
] as const;

/**
 * Counts what is on the list now, after search and scope, so the figures follow both. Clients of
 * another status, such as inactive, are in neither figure.
 */
function ProspectsToggle(props: { rows: readonly ClientRow[]; isOn: boolean; onToggle: () => void }) {
  const count = (status: string) => props.rows.filter((row) => row.status === status).length;
  return (
    <button
      type="button"
      aria-pressed={props.isOn}
      data-tip={props.isOn ? "Showing prospects — click to show all" : "Show only prospective clients"}
      onClick={props.onToggle}
      className={`-mr-2 inline-flex h-7 items-center rounded-control px-2 text-ui ${
        props.isOn ? "bg-accent-soft font-medium text-accent-ink" : "text-muted hover:bg-sunken hover:text-ink"
      }`}
    >
      {count("active")} active · {counted(count("prospect"), "prospect")}
    </button>
  );
}

/**
 * Words for an empty list, by what emptied it. If the backend sent 4 clients and none is the
 * user's, rows.length is 4 and shown.length 0: isOnlyMineEmpty holds, and the way out is the
 * firm's scope. The offers to add or import come only when the backend sent nothing and neither a
 * search nor the prospects switch can be the reason.
 */
function NoClients(props: {
  view: ClientView;
  isOnlyMineEmpty: boolean;
  isFirmEmpty: boolean;
  onShowFirm: () => void;
  onAdd: () => void;
}) {
  if (props.isOnlyMineEmpty) {
    return (
      <EmptyState sub="No clients assigned to you yet.">
        <LinkButton onClick={props.onShowFirm}>Show firm clients</LinkButton>
      </EmptyState>
    );
  }
  if (props.view === "archived") return <EmptyState sub="No closed clients." />;
  return (
    <EmptyState sub="No clients match. Add one with “New client”.">
      {props.isFirmEmpty && (
        <span className="flex flex-wrap justify-center gap-2">
          <SecondaryButton onClick={props.onAdd}>Add your first client</SecondaryButton>
          <ImportCasesButton />
        </span>
      )}
    </EmptyState>
  );
}

/**
 * Holds the ids of the clients whose matters are unfolded. unfold works as a switch: from {A}, A
 * gives {} and B gives {A, B}.
 */
function useUnfolded() {
  const [unfolded, setUnfolded] = useState<ReadonlySet<string>>(new Set());
  // Kept in state so that it is one function for the component's whole life; actions takes it as
  // it is, without latest.
  const [unfold] = useState(() => (partyId: string) => {
    setUnfolded((before) => {
      // React compares state by identity, so changing the old set in place would draw nothing new.
      const next = new Set(before);
      // delete answers whether the id was there; if it wasn't, it is added.
      if (!next.delete(partyId)) next.add(partyId);
      return next;
    });
  });
  return { unfolded, unfold };
}
