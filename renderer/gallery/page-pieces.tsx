/** The gallery's parts of pages: settings, cards, bands and tabs. */
import { CircleHelp, Copy, Inbox, Volume2 } from "lucide-react";
import { useState } from "react";
import {
  BandCard,
  Fact,
  Facts,
  FilterChip,
  GroupLabel,
  KeyCaps,
  KnowledgeSection,
  ListRow,
  OneLine,
  PaneBand,
  Paper,
  PlainButton,
  PrimaryButton,
  QuietButton,
  RowActions,
  RowName,
  Rows,
  SecondaryButton,
  Section,
  SectionTabBar,
  SettingRow,
  Spinner,
  Strip,
  Subject,
  Switch,
  TabbedPage,
  WaitingBand,
  Waits,
} from "../kit";
import { Specimen, Wide } from "./specimen";

/**
 * Fills a handler that a specimen has to pass but has no use for. Here it is the onOpen of the one
 * row in "BandCard, GroupLabel": that row is drawn as one that can be opened, and opening it
 * changes nothing. The row in WaitingBands passes no onOpen at all, so the page shows a RowName
 * both with and without a handler.
 */
const nothing = () => {};

/**
 * Feeds three specimens: the chips of OneLine, the tabs of TabbedPage and, cut to the first three,
 * the SectionTabBar inside it. The order counts: slice(0, 3) takes General, Billing and Playbook
 * and leaves out the entry marked soon, so a new tab put in front would push Playbook out of the
 * bar. The chips take just id and label, so soon reaches TabbedPage alone.
 */
const TABS = [
  { id: "general", label: "General" },
  { id: "billing", label: "Billing" },
  { id: "playbook", label: "Playbook" },
  { id: "audit", label: "Audit log", soon: true },
];

/**
 * Most buttons here have no handler and are there to be looked at; what can be worked is the
 * switch, the chips and the tabs. The switch is named by its row: labelledBy and the id of the
 * SettingRow are both "kit-aloud" and have to be changed together. Ids share one document with the
 * rest of the gallery, so a new row needs one that no other specimen uses.
 */
export function PagePieces() {
  // One id for three specimens, so they move together. Pressing the Billing chip sets "billing";
  // on the next render that chip is the active one, and TabbedPage and SectionTabBar both get
  // "billing" as their activeId. The first value has to be an id from TABS, or nothing would be
  // marked at the start.
  const [tab, setTab] = useState("general");
  // Belongs to the "Read replies aloud" switch alone. The switch is controlled: it shows what it
  // is given and hands the new value to setIsOn, so without this state it could not be moved.
  const [isOn, setIsOn] = useState(true);
  return (
    <>
      <Specimen name="Subject, SettingRow" use="What a page of settings is made of.">
        <div className="@container w-full">
          <Subject
            title={<Section>Letterhead</Section>}
            about="Outgoing letters are generated on your firm’s letterhead. Court filings never are."
            actions={<SecondaryButton size="sm">Replace letterhead</SecondaryButton>}
          >
            <Paper>
              <SettingRow
                id="kit-aloud"
                icon={<Volume2 aria-hidden="true" className="icon" />}
                title="Read replies aloud"
                about="Tolvo speaks its answers, and reads chat replies while Talk to Tolvo is on. Off, replies show as text only."
                control={<Switch on={isOn} onChange={setIsOn} labelledBy="kit-aloud" />}
              />
              <SettingRow
                id="kit-shortcut"
                title="Talk to Tolvo shortcut"
                about="Hold it and speak."
                control={
                  <>
                    <KeyCaps keys={["Ctrl", "Shift", "V"]} />
                    <SecondaryButton size="sm">Change</SecondaryButton>
                  </>
                }
              />
            </Paper>
          </Subject>
          <Subject isLabel title="Microphone">
            <Paper>
              <SettingRow
                id="kit-device"
                title="Input device"
                control={<SecondaryButton size="sm">Refresh list</SecondaryButton>}
              />
            </Paper>
          </Subject>
        </div>
      </Specimen>
      <Specimen name="BandCard, GroupLabel" use="Paper with a name, a caption and a way on.">
        <Wide>
          <BandCard title="Tasks" caption="7 open" foot={<PlainButton size="sm">All tasks →</PlainButton>}>
            <GroupLabel label="Today" count={1} />
            <Rows label="Today">
              <ListRow lines={2} edge="late">
                <RowName name="Draft the answer to the notice to quit" onOpen={nothing} facts="Hartwell Bakehouse" />
                <span className="text-ui font-medium text-danger">Today</span>
              </ListRow>
            </Rows>
          </BandCard>
        </Wide>
      </Specimen>
      <Specimen name="KnowledgeSection" use="Folded it tells its content in a line.">
        <Wide>
          <KnowledgeSection
            title="What Tolvo knows"
            count="1 standing note · 7 notes"
            actions={<PrimaryButton size="sm">+ New note</PrimaryButton>}
          >
            <p className="px-11 py-4 text-read">Tenant’s side. The client wants to stay.</p>
          </KnowledgeSection>
          <KnowledgeSection
            title="Websites"
            count="2 websites"
            summary="Hartwell Bakehouse LLC (1) · Lamont Street Holdings LLC (1)"
            startsFolded
            actions={<SecondaryButton size="sm">+ Add website</SecondaryButton>}
          >
            <Facts className="px-11 py-4">
              <Fact label="Client">hartwellbakehouse.example</Fact>
            </Facts>
          </KnowledgeSection>
        </Wide>
      </Specimen>
      <Specimen name="Strip, WaitingBand" use="What runs or waits, on one paper.">
        <Wide>
          <Paper>
            <Strip
              glyph={<Spinner />}
              facts="2 skipped (identical content)"
              actions={<PlainButton size="sm">Show 12 ›</PlainButton>}
              progress={{ label: "Uploading", value: 0.23 }}
            >
              <strong className="font-medium">Uploading 6 of 12 · 318 MB of 1.4 GB</strong> · about 6 min left
            </Strip>
            <Strip
              glyph={<CircleHelp aria-hidden="true" className="icon text-accent" />}
              facts="Skipped documents stay in the matter and can be read later."
              actions={
                <>
                  <PlainButton size="sm">Skip</PlainButton>
                  <QuietButton>Read them</QuietButton>
                </>
              }
            >
              126 documents (about 3,480 pages) are waiting to be read.
            </Strip>
            <WaitingBands />
          </Paper>
        </Wide>
      </Specimen>
      <Specimen name="PaneBand" use="A message across a pane.">
        <div className="w-full border border-line bg-surface">
          <PaneBand tone="red" title="Not saved — this version would break the court’s rules:">
            <ul className="list-disc pl-5">
              <li>The motion has no certificate of conferral under Local Rule 7.1(a)(3).</li>
            </ul>
          </PaneBand>
          <PaneBand
            title="Tolvo suggested 2 changes"
            actions={
              <>
                <SecondaryButton size="sm">Accept all</SecondaryButton>
                <PlainButton size="sm">Reject all</PlainButton>
              </>
            }
          >
            — accept to ink them in, reject to strike them.
          </PaneBand>
        </div>
      </Specimen>
      <Specimen name="OneLine" use="Tabs or filters that keep to a line; the rest is scrolled to.">
        <OneLine current={tab} className="-m-1 w-60 gap-1 p-1">
          {TABS.map(({ id, label }) => (
            <FilterChip key={id} label={label} active={id === tab} onClick={() => setTab(id)} />
          ))}
        </OneLine>
      </Specimen>
      <Specimen name="TabbedPage" use="A page whose sections are tabs.">
        <div className="-mx-6 w-[calc(100%+3rem)]">
          <TabbedPage title="Firm admin" facts="Whitcombe Hale LLP" tabs={TABS} activeId={tab} onSelect={setTab}>
            <SectionTabBar
              label="Parts of the section"
              look="line"
              tabs={TABS.slice(0, 3)}
              activeId={tab}
              onSelect={setTab}
            />
          </TabbedPage>
        </div>
      </Specimen>
    </>
  );
}

/**
 * Shows a WaitingBand at both ends: one with something waiting, which has a marked count, an
 * action and rows, and one with a plain 0 and no content. It returns a fragment, so both bands
 * stand directly in the same Paper as the strips above them. Being a const below PagePieces does
 * no harm, since it is first read when PagePieces renders, after the whole module has run.
 */
const WaitingBands = () => (
  <>
    <WaitingBand
      glyph={<Copy aria-hidden="true" className="icon" />}
      label="Possible duplicates"
      count={<Waits>1</Waits>}
      actions={<PlainButton size="sm">Keep all</PlainButton>}
    >
      <Rows>
        <ListRow>
          <RowName name="scan_20261218_2 (1).pdf" marks={<span className="text-small text-muted">100% match</span>} />
          <PlainButton size="xs" look="soft">
            Skip duplicate
          </PlainButton>
          <RowActions>
            <PlainButton size="xs">Dismiss</PlainButton>
          </RowActions>
        </ListRow>
      </Rows>
    </WaitingBand>
    <WaitingBand glyph={<Inbox aria-hidden="true" className="icon" />} label="Awaiting review" count={0} />
  </>
);
