/*
 * Puts the matters page together and holds its state: view, search, practice, scope, grouping and
 * sorting. Active rows come from useMatterBook, pass through shownMatters and go to MatterList;
 * closed and deleted ones come from a second hook and have their own component. Scope and grouping
 * are kept as stored choices, while search and practice start afresh with each mount. The dialog
 * for a new matter belongs to both views and opens by its button or by the address.
 */
import { useDeferredValue, useEffect, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { matterTypesFor } from "../../../shared/editions";
import { Page, PrimaryButton, ToolSearch, ToolSegment, ToolSelect, useColumnSort, useLatest } from "../../kit";
import { useStoredChoice } from "../../kit/stored-choice";
import { NewMatterModal } from "../../people/new-matter/new-matter-modal";
import { useSay } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import { useHasWholeFirm } from "../../platform/whole-firm";
import { canImportCases, ImportCasesButton } from "../import-cases";
import { ClosedAndDeletedMatters } from "./closed-and-deleted-matters";
import { MatterInvitations } from "./matter-invitations";
import { MatterList, MatterListLoading } from "./matter-list";
import {
  countBadge,
  emptyReason,
  footerLine,
  MATTER_SORT_DEFAULT,
  MATTER_SORT_FIRST_DIR,
  shownMatters,
} from "./matter-rows";
import { type ShelfView, useClosedAndDeletedMatters } from "./use-closed-and-deleted-matters";
import { useMatterBook } from "./use-matter-book";

type View = "active" | ShelfView;

const SORT = {
  storageKey: "tolvo.matters.sort",
  firstDir: MATTER_SORT_FIRST_DIR,
  fallback: MATTER_SORT_DEFAULT,
  legacy: { activity: MATTER_SORT_DEFAULT, name: { key: "name", dir: "asc" } },
} as const;

/** The page “Matters”: the firm's matters by practice, name or client, and the closed and deleted ones. */
export function MattersDirectory({ organizationId }: { organizationId: Id<"organizations"> }) {
  const say = useSay();
  const { navigate } = usePlatform();
  // The button and the address share this one flag, so there is never more than one dialog.
  const [isOpeningMatter, setIsOpeningMatter] = useNewMatter();
  const { edition, rows, goesOn, canRestore, seesAll, toggleFavorite } = useMatterBook(organizationId);
  const [view, setView] = useState<View>("active");
  const [search, setSearch] = useState("");
  const [practice, setPractice] = useState("all");
  // Anything stored other than “firm”, and nothing stored, reads as “mine”.
  const [scope, setScope] = useStoredChoice("matters.scope", (stored) => (stored === "firm" ? "firm" : "mine"));
  // Here every stored value except “none” counts as grouping by practice; with nothing stored the
  // list is not grouped.
  const [group, setGroup] = useStoredChoice("matters.group", (stored) =>
    stored && stored !== "none" ? "practice" : "none",
  );
  const sorting = useColumnSort(SORT);
  // Undefined in the active view makes the hook skip both of its queries.
  const shelf = useClosedAndDeletedMatters(organizationId, view === "active" ? undefined : view);
  const mayOpenMatters = useHasWholeFirm();
  const canImport = canImportCases && mayOpenMatters;
  // The row actions below are made once and would otherwise keep the functions of the first
  // drawing. They read this holder at the moment of the click and so call the current ones.
  const latest = useLatest({ navigate, toggleFavorite });
  // The same functions at every drawing, so that unchanged rows need not be drawn.
  const [actions] = useState(() => ({
    onOpen: (matterId: string) => latest.current.navigate(`/matters/${matterId}`),
    onToggleFavorite: (matterId: string, isNow: boolean) => latest.current.toggleFavorite(matterId, isNow),
  }));

  // Support staff are assigned to no matter: they see those that they were let into.
  const filter = { scope: mayOpenMatters ? scope : ("firm" as const), practice, search: useDeferredValue(search) };
  // Stays undefined while the rows load, which is how the page below chooses between the list and
  // the loading bars. The search in the filter is the deferred one: the field shows a typed key at
  // once and the list may follow a little later.
  const shown = rows && shownMatters(rows, filter, sorting.sort);
  // Counted before filtering, so that emptyReason can tell “nothing assigned to you” from “nothing
  // matches”.
  const mine = rows?.filter((row) => row.mine).length ?? 0;

  const toggleView = <ViewToggle view={view} onChange={setView} canRestore={canRestore} />;
  // False for users without the whole firm, and React draws nothing for false.
  const newMatter = mayOpenMatters && (
    <>
      <PrimaryButton size="ask" plus onClick={() => setIsOpeningMatter(true)}>
        New matter
      </PrimaryButton>
      {isOpeningMatter && (
        <NewMatterModal
          organizationId={organizationId}
          onClose={() => setIsOpeningMatter(false)}
          onCreated={(matterId) => {
            // The dialog is drawn as long as the flag is true, so it has to be cleared as well as
            // navigating.
            setIsOpeningMatter(false);
            navigate(`/matters/${matterId}?section=documents`);
          }}
        />
      )}
    </>
  );
  // This early return must stay below the hooks: React needs the same hooks in the same order
  // whichever view is open.
  if (view !== "active") {
    // Undefined while the shelf loads, so that no mark claims zero; then for example “3 deleted”.
    const count = shelf.matters && `${shelf.matters.length} ${view}`;
    // The key on the view builds the component anew on a change between closed and deleted, so no
    // state of one shelf is carried into the other.
    return (
      <Page
        title="Matters"
        mark={count}
        actions={
          <>
            {toggleView}
            {newMatter}
          </>
        }
      >
        <ClosedAndDeletedMatters key={view} view={view} {...shelf} onOpen={actions.onOpen} />
      </Page>
    );
  }
  const empty = emptyReason(rows?.length ?? 0, mine, filter, { canImport, seesAll });
  // The badge counts the rows that are shown, while the footer sets them against all rows loaded.
  // The import button needs a firm list with no rows at all; a filter that leaves nothing does not
  // bring it up.
  return (
    <Page
      title="Matters"
      mark={shown && countBadge(shown)}
      actions={
        <>
          {mayOpenMatters && (
            <ToolSegment
              value={scope}
              onChange={setScope}
              options={SCOPES.map(({ id, label }) => ({ id, label: say(label) }))}
            />
          )}
          {toggleView}
          {newMatter}
        </>
      }
    >
      <div className="flex flex-wrap items-center gap-2">
        <ToolSearch
          ariaLabel="Filter matters"
          placeholder={say("Filter by matter or client…")}
          value={search}
          onChange={setSearch}
        />
        <ToolSelect
          label={say("Practice")}
          value={practice}
          onChange={setPractice}
          options={[
            { value: "all", label: "All" },
            ...matterTypesFor(edition).map(({ label }) => ({ value: label, label })),
          ]}
        />
        <div className="ml-auto">
          <ToolSelect
            label="Group"
            value={group}
            onChange={setGroup}
            options={GROUPS.map(({ value, label }) => ({ value, label: say(label) }))}
          />
        </div>
      </div>
      {shown ? (
        <MatterList
          rows={shown}
          isGrouped={group !== "none"}
          empty={{
            ...empty,
            sub: say(empty.sub),
            ...(rows.length === 0 && canImport && { children: <ImportCasesButton /> }),
          }}
          {...sorting}
          {...actions}
        />
      ) : (
        <MatterListLoading {...sorting} />
      )}
      {shown && shown.length > 0 && (
        <p className="text-small text-muted">{footerLine(shown.length, rows.length, goesOn)}</p>
      )}
      <MatterInvitations />
    </Page>
  );
}

/** `?new=1` in the address opens the dialog, once. */
function useNewMatter() {
  const { searchParams, setSearchParam } = usePlatform();
  const [isOpen, setIsOpen] = useState(false);
  const isAsked = searchParams.get("new") === "1";
  // biome-ignore lint/correctness/useExhaustiveDependencies: once each time that the address asks
  useEffect(() => {
    // Removing the parameter runs the effect a second time, now with isAsked false, and that run
    // must do nothing.
    if (!isAsked) return;
    setIsOpen(true);
    // Taking the parameter out lets a later `?new=1` count as a change and open the dialog again.
    // Replacing the entry keeps the Back button from returning to an address that would open it
    // once more.
    setSearchParam("new", null, { replace: true });
  }, [isAsked]);
  return [isOpen, setIsOpen] as const;
}

/**
 * The labels are plain text here because say comes from a hook; the page passes them through it
 * when drawing.
 */
const SCOPES = [
  { id: "mine", label: "My matters" },
  { id: "firm", label: "Firm matters" },
] as const;

const GROUPS = [
  { value: "none", label: "None" },
  { value: "practice", label: "Practice" },
];

function ViewToggle(props: { view: View; onChange: (view: View) => void; canRestore: boolean }) {
  // Built afresh at each drawing, so the push below never adds “Deleted” twice.
  const views: { id: View; label: string }[] = [
    { id: "active", label: "Active" },
    { id: "archived", label: "Closed" },
  ];
  if (props.canRestore) views.push({ id: "deleted", label: "Deleted" });
  return <ToolSegment value={props.view} onChange={props.onChange} options={views} />;
}
