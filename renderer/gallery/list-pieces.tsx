/** The gallery's lists on paper: columns, folders, rows to tick, and what can be done with them. */
import { Copy, Mail, Pencil, TriangleAlert } from "lucide-react";
import { useState } from "react";
import {
  ActionGroup,
  CountTabs,
  Door,
  GroupLabel,
  ListBand,
  ListFolder,
  ListHead,
  ListPage,
  ListRow,
  LoadMore,
  LongList,
  Paper,
  PlainButton,
  RowActions,
  RowName,
  Rows,
  SortHeader,
  Stamp,
  TickBox,
  useColumnSort,
  useTicks,
  Waits,
} from "../kit";
import { PersonRow } from "../platform/person-row";
import { Specimen, Wide } from "./specimen";

/**
 * Shows the kit's list pieces with working ticks, folders, tabs, jumps and loading. All state
 * lives in ListPieces and is passed down: one ticks object serves the head and the rows, and one
 * sorting object serves the column heads. Long lists are shown in two ways, LongList with a fixed
 * count and a target to go to, and LoadMore with a count that grows by timer. Where a piece wants
 * a handler but the gallery has nothing to do, it gets this empty function.
 */
const nothing = () => {};

const COLUMNS = "grid grid-cols-[24px_minmax(0,1fr)_80px] @2xl:grid-cols-[24px_minmax(0,1fr)_140px_80px]";
/**
 * Each name is the row's React key and its id in ticks, so names must be unique. The last one is
 * far longer than the others, to show how a row copes with it. The folder's "4 docs" and the test
 * for place 3, which marks the last row as current, are written by hand and depend on this length.
 */
const EVIDENCE = [
  "Body camera 26-031187.mp4",
  "Dispatch log of van 41, March 6",
  "Statement of Joanne Pike",
  "Police report of the crash at 14th and U Streets Northwest, with all of its attachments, photographs and diagrams",
];
/**
 * "as const" keeps "asc", "desc" and "name" as exact types; without it they would widen to string.
 * The keys of firstDir are the two columns that the heads name.
 */
const SORT = {
  storageKey: "tolvo.kit.files",
  firstDir: { name: "asc", pages: "desc" },
  fallback: { key: "name", dir: "asc" },
} as const;

export function ListPieces() {
  // The ids given here are the same names that TickBox and ticks.has use below. A row whose name
  // is not in EVIDENCE would not be among the ids that the hook knows.
  const ticks = useTicks(EVIDENCE);
  // The type argument names the columns, which must match the column of each SortHeader. The
  // result is spread into both heads, so they share one sort; the rows themselves stay in the
  // order of EVIDENCE.
  const sorting = useColumnSort<"name" | "pages">(SORT);
  // Opens and closes the Evidence folder only. Its rows are removed while it is closed, but the
  // ticks are kept in this component and are still there when it opens again.
  const [isOpen, setIsOpen] = useState(true);
  // Has to be the id of one of the tabs below.
  const [tab, setTab] = useState("review");
  // The key of the LongList row to go to. keyOf is String, so row 7000 has the key "7000", and the
  // target must be text too. It starts undefined, so there is no target before the first press;
  // that press gives "7000", the next "40", and so on in turn. The row heights follow the index: a
  // multiple of 3 has two lines and 61 px, the others one line and 45 px. rowHeight, lines and
  // facts make the same test and must go on agreeing, or the heights given would not fit the rows
  // drawn.
  const [target, setTarget] = useState<string>();
  // Grows from 4 in steps of 4. At 24, after five loads, LoadMore is no longer rendered, and that
  // is the end of the list.
  const [count, setCount] = useState(4);
  const [isLoading, setIsLoading] = useState(false);
  // Raises the loading flag at once, so that LoadMore can show it, and adds the rows 800 ms later.
  const loadMore = () => {
    setIsLoading(true);
    setTimeout(() => {
      // count is the value from the render in which loadMore was called, so a call made at 4 sets
      // 8.
      setCount(count + 4);
      // Lowered together with the new count and not before, so the loading state lasts until the
      // rows are there.
      setIsLoading(false);
    }, 800);
  };
  return (
    <>
      <Specimen
        name="Paper, ListHead, Rows, ListRow"
        use="A list. Tick rows: what can be done with them stands at the foot of the list."
      >
        <Wide>
          <Paper className="flex flex-col">
            <ListHead
              className={COLUMNS}
              ticks={ticks}
              actions={
                <>
                  <ActionGroup>
                    {["Move to folder", "Archive", "Download"].map((label) => (
                      <PlainButton key={label} size="sm">
                        {label}
                      </PlainButton>
                    ))}
                  </ActionGroup>
                  <ActionGroup>
                    {["Evidence", "Not usable", "Clear designation"].map((label) => (
                      <PlainButton key={label} size="sm">
                        {label}
                      </PlainButton>
                    ))}
                  </ActionGroup>
                </>
              }
            >
              <SortHeader label="Name" column="name" {...sorting} />
              <span className="hidden @2xl:block" />
              <SortHeader label="Pages" column="pages" align="right" {...sorting} />
            </ListHead>
            <ListFolder name="Discovery" count="9 docs" isOpen={false} onToggle={nothing} />
            <ListFolder name="Evidence" count="4 docs" isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)} />
            {isOpen && (
              <Rows label="Evidence">
                {EVIDENCE.map((name, place) => (
                  <ListRow
                    key={name}
                    lines={2}
                    className={COLUMNS}
                    ticked={ticks.has(name)}
                    edge={place === 3 ? "current" : "none"}
                  >
                    <TickBox ticks={ticks} id={name} name={name} />
                    <RowName name={name} onOpen={nothing} facts="Dec 18 · pike-statement-signed.pdf" />
                    <span className="hidden @2xl:block">
                      <Stamp tone="teal">Exhibit</Stamp>
                    </span>
                    <span className="text-right text-muted">{place + 2}</span>
                  </ListRow>
                ))}
              </Rows>
            )}
          </Paper>
        </Wide>
      </Specimen>
      <Specimen name="RowName, RowActions, ListBand" use="Point at a row, or reach it with Tab or an arrow key.">
        <Wide>
          <Paper>
            <ListBand label="Late" />
            <Rows label="Late">
              <ListRow lines={2} edge="late">
                <RowName
                  name="Send the September invoices to the insurer"
                  onOpen={nothing}
                  facts={<span className="text-danger">Due Jan 8, 2027</span>}
                />
                <RowActions>
                  <PlainButton size="sm">Dismiss</PlainButton>
                </RowActions>
              </ListRow>
            </Rows>
            <ListBand label="This week">
              <PlainButton size="xs">+ New task</PlainButton>
            </ListBand>
            <Rows label="This week">
              <ListRow lines={2} edge="soon">
                <RowName
                  name="Outline the deposition"
                  onOpen={nothing}
                  marks={<Stamp tone="plain">In progress</Stamp>}
                  facts="Due Jan 13, 2027"
                />
                <RowActions>
                  <PlainButton size="sm">Dismiss</PlainButton>
                </RowActions>
                <span className="text-small text-muted">in 1 day</span>
              </ListRow>
              <ListRow>
                <RowName name="Find out who else saw the van" />
              </ListRow>
            </Rows>
          </Paper>
        </Wide>
      </Specimen>
      <Specimen name="PersonRow" use="Somebody in a list; from renderer/platform, which knows their picture.">
        <Wide>
          <Paper>
            <Rows label="People">
              <PersonRow name="Elena Reyes" isMain onOpen={nothing}>
                <Stamp tone="gold">Client</Stamp>
              </PersonRow>
              <PersonRow name="Joanne Pike" about="Eyewitness" onOpen={nothing}>
                <RowActions>
                  <PlainButton size="xs">Remove</PlainButton>
                </RowActions>
                <Stamp>Witness</Stamp>
              </PersonRow>
              <PersonRow name="Howard Street Medical Center" isOrganization facts="records@howardstreet.example">
                <Stamp tone="plain">Organization</Stamp>
              </PersonRow>
            </Rows>
          </Paper>
        </Wide>
      </Specimen>
      <Specimen name="LongList" use="Rows of any height, drawn only near the part in view; it goes to its target.">
        <PlainButton size="sm" look="soft" onClick={() => setTarget(target === "7000" ? "40" : "7000")}>
          Show another
        </PlainButton>
        <div className="h-56 w-full overflow-y-auto rounded-card border border-line bg-surface">
          <LongList count={10_000} rowHeight={(index) => (index % 3 ? 45 : 61)} keyOf={String} target={target}>
            {(index) => (
              <ListRow lines={index % 3 ? 1 : 2}>
                <RowName name={`Exhibit ${index}`} onOpen={nothing} facts={index % 3 ? undefined : "Two lines"} />
              </ListRow>
            )}
          </LongList>
        </div>
      </Specimen>
      <Specimen name="LoadMore" use="Fetches the next page when the end comes near.">
        <div className="h-40 w-full overflow-y-auto rounded-card border border-line bg-surface">
          <Rows>
            {Array.from({ length: count }, (_, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change places
              <ListRow key={place}>
                <RowName name={`Event ${place + 1}`} onOpen={nothing} />
              </ListRow>
            ))}
          </Rows>
          {count < 24 && <LoadMore isLoading={isLoading} onMore={loadMore} />}
        </div>
      </Specimen>
      <Specimen name="CountTabs" use="Counts that filter the list below.">
        <Wide>
          <CountTabs
            activeId={tab}
            onSelect={setTab}
            tabs={[
              { id: "review", label: "To review", count: 4 },
              { id: "files", label: "In Files", count: 5 },
              { id: "rejected", label: "Rejected", count: 8 },
              { id: "failed", label: "Couldn’t capture", count: 1, tone: "bad" },
              { id: "all", label: "All pages", count: 17 },
            ]}
          />
        </Wide>
      </Specimen>
      <Specimen name="Door" use="A few rows of a group, and the way to all of them.">
        <div className="grid w-full items-stretch gap-6 @4xl:grid-cols-2">
          <Door
            label="Chats"
            count={8}
            fills
            foot={
              <>
                8 chats · 2 favorites
                <PlainButton size="sm">All chats →</PlainButton>
              </>
            }
            actions={
              <PlainButton size="xs" look="soft">
                All chats →
              </PlainButton>
            }
          >
            <ListBand label="Favorites" />
            <Rows>
              <ListRow>
                <RowName name="Was the notice of default any good?" onOpen={nothing} />
                <span className="text-small text-muted">12m ago</span>
              </ListRow>
            </Rows>
          </Door>
          <Door label="Needs your review" count={<Waits>3</Waits>}>
            <GroupLabel label="Today" count={2} />
            <Rows>
              {[Copy, Mail, Pencil].map((Glyph, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change places
                <ListRow key={place}>
                  <Glyph aria-hidden="true" className="icon text-muted" />
                  <RowName name="2 possible duplicates" onOpen={nothing} />
                </ListRow>
              ))}
            </Rows>
          </Door>
        </div>
      </Specimen>
      <Specimen name="ListPage" use="A page that is one list.">
        <div className="-mx-6 w-[calc(100%+3rem)]">
          <ListPage
            glyph={<TriangleAlert aria-hidden="true" className="icon text-muted" />}
            title="Deadlines"
            count="0 — past 30 days to next 90"
            empty={{ title: "No deadlines", sub: "Dates that you confirm in a matter’s calendar stand here." }}
          />
        </div>
      </Specimen>
    </>
  );
}
