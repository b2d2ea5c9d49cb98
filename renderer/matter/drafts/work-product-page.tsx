/*
 * Reads the matter's drafts once and derives two views from them: the filtered lists make up the
 * table and the count, while the unfiltered ones decide which tools the head offers. Search, type
 * and sort are held here, so they outlast the swap of the head for the drop band. A dropped file
 * goes from the page's outer element through useFileDrop to copies.take, and what comes of it
 * returns as copies.note above the head. Until the lists arrive, the page shows placeholder bars
 * and no tools.
 */
import { useQuery } from "convex/react";
import { Upload } from "lucide-react";
import { type ReactNode, useMemo, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";
import {
  Bones,
  type ColumnSort,
  EmptyState,
  Notice,
  PageHead,
  Paper,
  ToolSearch,
  ToolSegment,
  useFileDrop,
} from "../../kit";
import { useSay } from "../../platform/firm";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { useSharedWith } from "../../platform/matter/shared-with";
import { useMayWrite } from "../../platform/matter/use-may-write";
import { MatterPage } from "../matter-page";
import { SyncFailureStrip } from "../sync/papers-not-sent";
import { DraftList } from "./draft-list";
import { type DraftLists, filterLists, groupsIn, TYPE_LABEL, type TypeFilter } from "./draft-rules";
import { type DraftColumn, FIRST_DIR } from "./sort-drafts";
import { useDraftLists } from "./use-drafts";
import { useDroppedCopies } from "./use-dropped-copies";
import { useSendTarget } from "./use-send-target";

/**
 * Stands in until the lists arrive, so the sums below need no branch of their own: the count is 0
 * and there are no tools. Whether the page is loading is still asked of lists itself.
 */
const NO_LISTS: DraftLists = { drafts: [], generated: [], own: [] };

/** Everything the matter holds as work product. An edited copy dropped on the page becomes its paper's next version. */
export function WorkProductPage({ matterId, onOpenDocument }: Pick<SectionPageProps, "matterId" | "onOpenDocument">) {
  const say = useSay();
  // The hook gives undefined at first, and the empty object lets it be taken apart all the same.
  // An undefined lists therefore means "still loading", which is not the same as three empty
  // lists.
  const { lists, made = [] } = useDraftLists(matterId) ?? {};
  const opened = useQuery(backend.documents.viewState, { matterId });
  const may = useMayWrite(matterId);
  const sendTarget = useSendTarget(matterId);
  const sharedWith = useSharedWith(matterId);
  const [search, setSearch] = useState("");
  const [type, setType] = useState<TypeFilter>("all");
  const [sort, setSort] = useState<ColumnSort<DraftColumn>>({ key: "name", dir: "asc" });
  const copies = useDroppedCopies(made);
  // The second argument is true for whoever may not add to the matter, and also while that right
  // is not yet given.
  const drop = useFileDrop(copies.take, !may.mayAdd);

  const found = useMemo(() => filterLists(lists ?? NO_LISTS, search, type), [lists, search, type]);
  // Counts what the filters let through: 2 drafts, 1 generated and no own make 3, and a search
  // that fits one of them turns the eyebrow to 1.
  const count = Object.values(found).reduce((sum, rows) => sum + rows.length, 0);
  // Asked of the unfiltered lists. If it went by count, a search without a match would take away
  // the very field in which it could be cleared.
  const hasAny = Object.values(lists ?? NO_LISTS).some((rows) => rows.length > 0);
  // Also from the unfiltered lists, so that choosing one type does not remove the others from the
  // switch. The switch stays while a type is chosen, even if one group or none is left, or there
  // would be no way back to "All".
  const types = useMemo(() => groupsIn(lists ?? NO_LISTS), [lists]);
  // A second press on the same column turns it round: name starts ascending, goes to descending,
  // then back. Another column starts in its own first direction, whatever the last one had.
  const onSort = (key: DraftColumn) =>
    setSort({ key, dir: key !== sort.key ? FIRST_DIR[key] : sort.dir === "asc" ? "desc" : "asc" });

  const head = drop.isOver ? (
    <DropBand />
  ) : (
    <PageHead
      eyebrow={lists ? `Work product · ${counted(count, "draft")}` : "Work product"}
      title="Draft Documents"
      facts={
        lists ? (
          <>
            {/* Beside an open document there is room for the part that matters. */}
            <span className="group-data-beside/page:hidden">
              {say("Memos, letters and documents — the firm's and Tolvo's")},{" "}
            </span>
            <span className="group-data-beside/page:block group-data-beside/page:truncate group-data-beside/page:first-letter:uppercase">
              {sharedWith}.
            </span>
          </>
        ) : (
          "Loading…"
        )
      }
      actions={
        hasAny && (
          <>
            {(types.length > 1 || type !== "all") && (
              <ToolSegment
                label="Type"
                value={type}
                onChange={setType}
                options={[{ id: "all", label: "All" }, ...types.map((id) => ({ id, label: TYPE_LABEL[id] }))]}
              />
            )}
            <ToolSearch ariaLabel="Filter by name" placeholder="Filter by name…" value={search} onChange={setSearch} />
          </>
        )
      }
    />
  );
  // The handlers sit on the outermost element, so the whole page takes a file and not just the
  // band, which appears only once a file is over it.
  return (
    <div {...drop.handlers} className="min-h-full">
      <MatterPage
        head={
          <div className="grid grid-cols-[minmax(0,1fr)] gap-4">
            {copies.note && !drop.isOver && <Notice>{copies.note}</Notice>}
            {head}
          </div>
        }
      >
        <SyncFailureStrip matterId={matterId} />
        <Paper>
          {!lists ? (
            <Bones widths={[52, 38, 60]} className="gap-8! px-4 py-6" />
          ) : count === 0 ? (
            <EmptyState sub={emptyText(search, type)} />
          ) : (
            <DraftList
              lists={found}
              sort={sort}
              onSort={onSort}
              opened={opened}
              sendTarget={sendTarget}
              {...may}
              onOpen={onOpenDocument}
            />
          )}
        </Paper>
      </MatterPage>
    </div>
  );
}

/**
 * The search is named before the type: "lease" typed with a type chosen gives: Nothing matches
 * "lease". Blanks alone do not count as a search here, but a real one is quoted just as it was
 * typed.
 */
function emptyText(search: string, type: TypeFilter): ReactNode {
  if (search.trim()) return `Nothing matches "${search}".`;
  if (type !== "all") return `No ${TYPE_LABEL[type].toLowerCase()} yet on this matter.`;
  return (
    <>
      Nothing yet. Ask Tolvo to draft a memo, letter, analysis, or table — e.g. "
      <em>write me an analysis of the deposition timeline.</em>"
    </>
  );
}

const DropBand = () => (
  <p className="flex min-h-17 items-center justify-center gap-3 rounded-card border border-dashed border-action bg-action-soft px-6 py-3 font-medium text-action">
    <Upload aria-hidden="true" className="icon flex-none" />
    Drop your edited copy — it becomes a new version of the matching document, and Tolvo learns from the changes.
  </p>
);
