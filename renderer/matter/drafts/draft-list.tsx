/**
 * The list of work product: what the assistant has written, then what the firm has, under the names of their columns.
 */
import { useMemo } from "react";
import { CAPS, type ColumnSort, ListHead, LongList, SortHeader } from "../../kit";
import { useSay } from "../../platform/firm";
import type { OpenDocument } from "../../platform/matter/open-document";
import type { DocumentRecord } from "../../viewer/document-record";
import { COLUMNS, FIGURE } from "./draft-columns";
import { DraftRow } from "./draft-row";
import type { DraftLists, WorkProductItem } from "./draft-rules";
import { PaperRow } from "./paper-row";
import { type DraftColumn, sortDrafts } from "./sort-drafts";
import type { SendTarget } from "./use-send-target";

/**
 * One line of the list: a draft, a paper, or the bare string "own", which stands for the band
 * above the firm's papers. Test for the string first, since `in` throws on a string.
 */
type Row = { draft: WorkProductItem } | { paper: DocumentRecord; isOwn: boolean } | "own";

/**
 * The list is told this height for every row, the band included.
 */
const ROW_PX = 44;

type DraftListProps = {
  lists: DraftLists;
  sort: ColumnSort<DraftColumn>;
  onSort: (column: DraftColumn) => void;
  /** When the user last opened each document. */
  opened?: Readonly<Record<string, number>>;
  sendTarget?: SendTarget;
  mayWrite: boolean;
  mayAdd: boolean;
  mayErase: boolean;
  onOpen: OpenDocument;
};

export function DraftList({ lists, sort, onSort, opened, ...row }: DraftListProps) {
  const { mayWrite, mayErase, onOpen } = row;
  // Sorted again when either object changes identity, so a caller that builds `lists` or `sort`
  // anew on each render loses the saving.
  const rows = useMemo(() => layOut(lists, sort), [lists, sort]);
  return (
    <>
      <Columns sort={sort} onSort={onSort} />
      <LongList keepsPressed count={rows.length} rowHeight={() => ROW_PX} keyOf={(index) => keyOf(rows[index])}>
        {(index) => {
          const shown = rows[index];
          // An index without a row draws nothing.
          if (!shown) return null;
          if (shown === "own") return <OwnBand />;
          if ("draft" in shown) {
            return <DraftRow draft={shown.draft} mayWrite={mayWrite} mayErase={mayErase} onOpen={onOpen} />;
          }
          const { paper, isOwn } = shown;
          // The firm's own papers go without their version details; generated ones keep them.
          const versionMeta = isOwn ? undefined : paper.versionMeta;
          return <PaperRow {...row} doc={paper} versionMeta={versionMeta} openedAt={opened?.[paper._id]} />;
        }}
      </LongList>
    </>
  );
}

/**
 * Sorts each group by itself, so no sort order mixes them. Two drafts, one generated paper and two
 * own ones give six rows, with the band at index 3; without own papers there is no band.
 */
function layOut({ drafts, generated, own }: DraftLists, sort: ColumnSort<DraftColumn>): Row[] {
  // The sorter reads `name`, which papers keep as `filename` and drafts as `title`; the mapping is
  // for comparing, and the rows hold the original records.
  const papers = (docs: readonly DocumentRecord[], isOwn: boolean) =>
    sortDrafts(docs, sort, (doc) => ({ ...doc, name: doc.filename })).map((paper) => ({ paper, isOwn }));
  return [
    ...sortDrafts(drafts, sort, (draft) => ({ ...draft, name: draft.title })).map((draft) => ({ draft })),
    ...papers(generated, false),
    ...(own.length > 0 ? (["own"] as const) : []),
    ...papers(own, true),
  ];
}

/**
 * Keys follow the record and not the position, so a row keeps its identity when the sort changes.
 */
function keyOf(row: Row | undefined): string {
  if (!row || row === "own") return "own";
  return "draft" in row ? row.draft._id : row.paper._id;
}

const OwnBand = () => {
  const say = useSay();
  return (
    <div className="flex min-h-9 flex-wrap items-center gap-x-2.5 border-t border-line bg-canvas px-4 py-1.5">
      <h2 className="text-ui font-semibold">{say("Firm work product")}</h2>
      <p className="text-small text-muted">
        {say("The firm's own memos, drafts & letters — kept out of fact citations.")}
      </p>
    </div>
  );
};

/**
 * Header cells must appear at the same widths as the cells below, 641px for the figures and 821px
 * for the creation date, or they slip out of the grid's tracks.
 */
function Columns(props: Pick<DraftListProps, "sort" | "onSort">) {
  const right = { ...props, align: "right" } as const;
  return (
    <ListHead className={COLUMNS}>
      <span className={CAPS}>Type</span>
      <SortHeader {...props} label="Name" column="name" />
      <span className={`${FIGURE} ${CAPS}`}>Pages</span>
      <SortHeader {...right} label="Size" column="size" className="hidden @min-[641px]:inline-flex" />
      <SortHeader {...right} label="Created" column="created" className="hidden @min-[821px]:inline-flex" />
      <SortHeader {...right} label="Updated" column="date" className="hidden @min-[641px]:inline-flex" />
      <span className="sr-only">Status</span>
    </ListHead>
  );
}
