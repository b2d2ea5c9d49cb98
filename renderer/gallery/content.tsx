/** The gallery's lists, messages, texts, icons and colours. */
import { Calendar } from "lucide-react";
import { useState } from "react";
import {
  Bones,
  ChevronDownGlyph,
  ClearIcon,
  ClockGlyph,
  CrumbChevron,
  DownloadGlyph,
  EmptyState,
  fullStamp,
  GroupHead,
  Icon,
  InertImage,
  LinkButton,
  LongList,
  Notice,
  PATHS,
  PlainButton,
  Prose,
  relativeTime,
  SafeMarkdown,
  SearchGlyph,
  SecondaryButton,
  SectionErrorBoundary,
  SectionTabBar,
  SendGlyph,
  SortHeader,
  Spinner,
  SpinnerIcon,
  Stamp,
  type StampTone,
  ToolSearch,
  ToolSegment,
  ToolSelect,
  UndoIcon,
  useColumnSort,
  WandIcon,
} from "../kit";
import { Avatar } from "../platform/avatar";
import { Specimen, Wide } from "./specimen";

/**
 * Stands in for handlers that a specimen must pass but has no use for.
 */
const nothing = () => {};

/**
 * The repeated phrase ends in a space, so the copies and the closing words stay apart. Four copies
 * of 56 characters and the last 12 make 236, enough to force a name in the sample table to be cut.
 */
const LONG_NAME = `${"The Estate of Maximilian Featherstonehaugh-Cholmondeley ".repeat(4)}v. Everybody`;
/**
 * Runs from right to left, to show beside the other long name that `dir="auto"` cuts a name at its
 * own end while the column stays aligned to the left.
 */
const RTL_NAME = "شركة النور للتجارة ضد هارتويل ".repeat(6);

/**
 * `as const` keeps "asc" and "desc" as literal types; without it they would widen to plain
 * strings. It stands outside the component, so each render hands the hook the same object.
 */
const SORT = {
  storageKey: "tolvo.kit.sort",
  firstDir: { name: "asc", activity: "desc" },
  fallback: { key: "name", dir: "asc" },
} as const;

/**
 * The controls here are live, but the rows beneath them are fixed samples: typing a filter or
 * choosing a practice changes the control's own state and leaves the three matters as they are.
 * Each control keeps its value in separate state, so one specimen can't disturb another.
 */
export function Lists() {
  const [search, setSearch] = useState("");
  // Must equal the `value` of an option below, as "all" does; the options of this select are keyed
  // by `value`, those of the segment by `id`.
  const [practice, setPractice] = useState("all");
  const [scope, setScope] = useState("mine");
  // The tab ids are made from their labels in lower case, so "Profile" becomes "profile" and
  // matches this start. Renaming that label means changing this value too.
  const [tab, setTab] = useState("profile");
  // The result is spread into both headers, which therefore share one sort. The type argument
  // lists the column keys, and they have to agree with the keys in `SORT` and with the `column` of
  // each header.
  const sorting = useColumnSort<"name" | "activity">(SORT);
  return (
    <>
      <Specimen name="Page" use="The frame of a page, with its title; this one stands in it.">
        <p className="text-muted">Also what it belongs to, a count or status, and what can be done with all of it.</p>
      </Specimen>
      <Specimen name="GroupHead" use="Names a group on a page.">
        <Wide>
          <GroupHead label="Chats" count={7}>
            <PlainButton size="xs">+ New chat</PlainButton>
            <PlainButton size="xs" look="soft">
              All chats →
            </PlainButton>
          </GroupHead>
        </Wide>
      </Specimen>
      <Specimen name="ToolSearch, ToolSelect, ToolSegment" use="The toolbar of a list.">
        <ToolSearch ariaLabel="Filter" placeholder="Filter by matter…" value={search} onChange={setSearch} />
        <ToolSelect
          label="Practice"
          value={practice}
          onChange={setPractice}
          options={[
            { value: "all", label: "All" },
            { value: "family", label: "Family" },
          ]}
        />
        <ToolSegment
          value={scope}
          onChange={setScope}
          options={[
            { id: "mine", label: "Mine" },
            { id: "team", label: "Team" },
            { id: "all", label: "All" },
          ]}
        />
      </Specimen>
      <Specimen
        name="SortHeader, useColumnSort"
        use="A name’s button with the class “opens” lets its whole row open it."
      >
        <div className="w-full overflow-hidden rounded-card border border-line bg-surface">
          <div className="flex h-9 items-center justify-between bg-sunken/60 pr-6 pl-3.5">
            <SortHeader label="Matter" column="name" {...sorting} />
            <SortHeader label="Activity" column="activity" align="right" {...sorting} />
          </div>
          {["Hartwell v. Lindqvist", LONG_NAME, RTL_NAME].map((name) => (
            <div
              key={name}
              className="relative flex h-11 items-center gap-4 border-t border-line px-3.5 hover:bg-hover"
            >
              {/* `dir` cuts a name at its end, whatever way it runs; `text-left` keeps it in its column. */}
              <button
                type="button"
                dir="auto"
                className="opens min-w-0 flex-1 truncate text-left font-medium"
                title={name}
              >
                {name}
              </button>
              <Stamp>Real estate</Stamp>
              <span className="text-small text-muted">12m ago</span>
            </div>
          ))}
        </div>
      </Specimen>
      <Specimen name="LongList" use="Draws only the rows in view: here 10,000.">
        <div className="h-40 w-full overflow-y-auto rounded-card border border-line bg-surface">
          <LongList count={10_000} rowHeight={44} keyOf={String}>
            {(index) => (
              <button
                type="button"
                className="flex h-11 w-full items-center border-b border-line px-3.5 -outline-offset-2 hover:bg-hover"
              >
                Exhibit {index + 1}
              </button>
            )}
          </LongList>
        </div>
      </Specimen>
      <Specimen name="SectionTabBar" use="The sections of a page.">
        <SectionTabBar
          label="Settings"
          tabs={["Profile", "Voice", "Updates"].map((label) => ({ id: label.toLowerCase(), label }))}
          activeId={tab}
          onSelect={setTab}
        />
      </Specimen>
    </>
  );
}

/**
 * Most of these specimens are static. The one for the error boundary needs a child that really
 * throws while rendering, because React's boundaries don't catch errors from event handlers;
 * `Failing` must stay inside that boundary, or its error would travel up to whatever encloses the
 * gallery.
 */
export function Messages() {
  return (
    <>
      <Specimen name="Notice" use="Stands where it happened and offers the way on.">
        <Wide>
          <Notice tone="good" title="Saved to Drafts:">
            Did the lease renew?
          </Notice>
          <Notice>Your firm’s letterhead is used for letters from now on.</Notice>
          <Notice
            tone="warn"
            glyph={<Spinner />}
            action={<LinkButton onClick={nothing}>Start with what’s ready</LinkButton>}
          >
            Reading 3 new documents before answering.
          </Notice>
          <Notice tone="warn" title="Couldn’t reach the model.">
            Looks like a connection hiccup. Check your network and try again.
          </Notice>
        </Wide>
      </Specimen>
      <Specimen name="SectionErrorBoundary" use="Keeps a failure inside one part of the page.">
        <Wide>
          <SectionErrorBoundary section="kit-gallery">
            <Failing />
          </SectionErrorBoundary>
        </Wide>
      </Specimen>
      <Specimen name="EmptyState" use="Says what will stand here, and the way to start it.">
        <Wide>
          <div className="rounded-card border border-line bg-surface">
            <EmptyState
              icon={<Calendar aria-hidden="true" className="icon" />}
              title="No deadlines yet"
              sub="Add one here, or ask Tolvo to find the dates in your documents."
            >
              <SecondaryButton size="sm">Add a deadline</SecondaryButton>
            </EmptyState>
          </div>
          <div className="rounded-card border border-line bg-surface">
            <EmptyState variant="inline">No tasks for today.</EmptyState>
          </div>
        </Wide>
      </Specimen>
      <Specimen name="Bones, Spinner" use="Grey bars for what loads; a ring beside words that say what runs.">
        <Wide>
          <Bones />
        </Wide>
        <Spinner size="xs" />
        <Spinner />
        <Spinner size="lg" />
        <span className="inline-flex rounded-control bg-action p-2">
          <Spinner tone="onDark" />
        </span>
      </Specimen>
    </>
  );
}

/**
 * Throws on each render, so trying again brings the same failure. The return type `never` fits
 * wherever a component's result is expected, which lets it be used as an element without returning
 * one.
 */
function Failing(): never {
  throw new Error("This part of the gallery always fails.");
}

/**
 * Where the list is drawn, each tone is annotated as `StampTone`, so a name the kit no longer
 * knows fails the type check. The reverse is not caught: a tone added to the kit has to be added
 * here by hand. The names also serve as keys and must not repeat.
 */
const TONES = [
  "slate",
  "navy",
  "green",
  "gold",
  "bronze",
  "violet",
  "teal",
  "sage",
  "clay",
  "red",
  "plain",
  "bad",
] as const;
/**
 * Paired with `SIZES` by position: the first name is drawn at "xs", the fourth at "lg". A fifth
 * name would get an undefined size, so the two lists grow together. The samples differ on purpose
 * in kind: two plain names, an email address and a name in another script.
 */
const PEOPLE = ["Priya Nair", "Marcus Bell", "dana@mercerwhitfield.com", "山田 太郎"];
const SIZES = ["xs", "sm", "md", "lg"] as const;

/**
 * Shorthand properties make each key the very name of its component, and that key is printed
 * beside the glyph. The order here is the order on the page.
 */
const GLYPHS = {
  SendGlyph,
  WandIcon,
  ClearIcon,
  UndoIcon,
  SpinnerIcon,
  SearchGlyph,
  ClockGlyph,
  DownloadGlyph,
  ChevronDownGlyph,
  CrumbChevron,
};

/**
 * Holds what the renderer must show and what it must hold back: emphasis and an ordinary link,
 * then raw HTML, a link with a script for its address, and a remote picture. The labels say what a
 * reader should find, so "Not a button" must not appear as a button. Blank lines keep the three
 * parts separate blocks in Markdown.
 */
const OUTSIDE_TEXT = `**No.** The notice came *eleven days* late, see [the court's page](https://court.example/rules).

<script>alert(1)</script> <button>Not a button</button>

[Not a link](javascript:alert(1)) ![A tracking pixel](https://elsewhere.example/p.gif)`;

/**
 * Draws each list above by mapping over it, so a new tone, glyph or person needs no change here.
 * The icons come from the keys of the kit's own `PATHS` and follow it without a list in the
 * gallery.
 */
export function Texts() {
  // The initializer runs once, when the component mounts, so later renders keep the same moment.
  // The relative time is given a moment 12 × 60,000 = 720,000 ms earlier, twelve minutes before
  // the opening.
  const [openedAt] = useState(() => Date.now());
  return (
    <>
      <Specimen name="Stamp" use="With a ground for what a thing is, without one for what happens to it.">
        {TONES.map((tone: StampTone) => (
          <Stamp key={tone} tone={tone}>
            {tone}
          </Stamp>
        ))}
      </Specimen>
      <Specimen name="Avatar" use="A picture, or initials.">
        {PEOPLE.map((name, place) => (
          <Avatar key={name} name={name} size={SIZES[place]} />
        ))}
      </Specimen>
      <Specimen name="Icon" use="By name, for tables. Elsewhere take a glyph of lucide-react with the class “icon”.">
        {Object.keys(PATHS).map((name) => (
          <span key={name} className="grid w-20 justify-items-center gap-1 text-small text-muted">
            <Icon name={name} className="text-ink" />
            {name}
          </span>
        ))}
      </Specimen>
      <Specimen name="SendGlyph and its like" use="In the size of the controls they belong to.">
        {Object.entries(GLYPHS).map(([name, Glyph]) => (
          <span key={name} className="inline-flex items-center gap-1.5 text-small text-muted">
            <Glyph />
            {name}
          </span>
        ))}
      </Specimen>
      <Specimen name="relativeTime, fullStamp">
        <span title={fullStamp(openedAt)}>{relativeTime(openedAt - 12 * 60_000)}</span>
      </Specimen>
      <Specimen name="SafeMarkdown" use="The one way to show text that nobody in the firm wrote.">
        <div className="w-full space-y-3 text-read">
          <SafeMarkdown>{OUTSIDE_TEXT}</SafeMarkdown>
        </div>
      </Specimen>
      <Specimen name="InertImage" use="A picture from outside is named, never loaded.">
        <InertImage src="https://elsewhere.example/p.gif" alt="Loading dock" />
      </Specimen>
      <Specimen name="Prose" use="Reading prose: terms, notes, descriptions.">
        <Prose>{TERMS}</Prose>
      </Specimen>
    </>
  );
}

/**
 * Declared below `Texts`, which works because it is read when that component renders, after the
 * module has been evaluated. The row of dashes is what makes the lines around it a table, and the
 * blank lines end the paragraph and the list before the next block.
 */
const TERMS = `## Notice

Notice is effective **on receipt**.

- By courier
- By certified mail

| 2026 | What happened |
| --- | --- |
| March 5 | Last day for notice |`;

/**
 * Each pair is a set of classes and a sample text. The classes serve as key, as the specimen's
 * name and as its styling, so no two rows may have the same ones.
 */
const SIZES_OF_TYPE = [
  ["text-figure font-medium", "18 matters"],
  ["text-title font-semibold", "Hartwell v. Lindqvist"],
  ["text-head font-semibold", "The notice came late"],
  ["text-read", "The lease renews for five years."],
  ["text-body", "Deposition outline, Okafor"],
  ["text-ui", "Overview Chats Drafts"],
  ["text-small", "12 min ago"],
  ["font-serif text-head", "Serif is the record: quotations, opinions, court papers."],
  ["font-mono text-stamp", "STAMPS AND PATHS"],
] as const;

/**
 * The rows group related colours for the reader of the code; `flat` joins them in order into one
 * list of 25. The names are written out in full because Tailwind finds classes by scanning the
 * source text, and one pieced together from "bg-" and a variable would not be found.
 */
const COLOURS = [
  ["bg-canvas", "bg-surface", "bg-sunken", "bg-hover", "bg-line", "bg-line-strong", "bg-line-field"],
  ["bg-ink", "bg-soft", "bg-muted", "bg-faint", "bg-focus", "bg-action", "bg-action-soft", "bg-action-line"],
  ["bg-accent", "bg-accent-ink", "bg-accent-soft", "bg-danger", "bg-danger-soft", "bg-warning", "bg-warning-soft"],
  ["bg-success", "bg-success-soft", "bg-surround"],
].flat();

/**
 * Prints the class that it applies, so the label can't drift from the look. A colour added to the
 * list gets its swatch without a change here.
 */
export const Values = () => (
  <>
    {SIZES_OF_TYPE.map(([look, text]) => (
      <Specimen key={look} name={look}>
        <span className={look}>{text}</span>
      </Specimen>
    ))}
    <Specimen name="Colours" use="Navy acts. Gold points. Everything else is ink and hairlines.">
      {COLOURS.map((colour) => (
        <span key={colour} className="flex w-40 items-center gap-2 font-mono text-small">
          <span className={`size-5 rounded-mark border border-line-strong ${colour}`} />
          {colour}
        </span>
      ))}
    </Specimen>
  </>
);
