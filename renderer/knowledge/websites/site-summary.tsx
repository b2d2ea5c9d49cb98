/** What was learnt from a web site: the summary in use, and a newer one that waits for somebody's word. */
import { type ReactNode, useState } from "react";
import { counted } from "../../../shared/text/counted";
import { CAPS, INPUT, Paper, PlainButton, PrimaryButton, SafeMarkdown, SecondaryButton, SteadyLabel } from "../../kit";
import { LeaveGuard } from "../../platform/leave-guard";
import { NewerText } from "../../platform/newer-text";
import { displayHost, isBeingRead, type ReadSite, when } from "./site-reading";
import type { SiteActions } from "./use-site-actions";

type SiteSummaryProps = {
  /** The listed address; without one no site is open. */
  url?: string;
  site?: ReadSite;
  /**
   * Governs only the waiting version here. Editing is governed by the page, which offers its
   * button to those who may decide.
   */
  canDecide: boolean;
  actions: SiteActions;
  /** What the summary said when somebody began to change it; nothing while nobody does. */
  edited?: string;
  /**
   * Runs after a successful save and on Cancel; the page then forgets the edit, and the stored
   * summary shows again.
   */
  onEditEnd: () => void;
};

/**
 * A waiting version gets a card of its own, with the two buttons that settle it, above the summary
 * in use. Below it the editor comes first, then the stored summary, then a line on why there is
 * none. Because `edited` wins over `brief`, a summary that arrives during writing does not replace
 * the editor.
 */
export function SiteSummary({ url, site, canDecide, actions, edited, onEditEnd }: SiteSummaryProps) {
  // Without a site both are undefined, which leaves the waiting card out and leads to the empty
  // line.
  const { brief, held } = site ?? {};
  // Keeping, using and saving all change the summary, so one of them blocks the buttons of the
  // others. An update or a change to "Keep updated" does not block them.
  const isBusy = ["hold", "use", "save"].includes(actions.running ?? "");
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-4">
      {url && held && canDecide && (
        <section className="overflow-clip rounded-card border border-accent-line bg-surface">
          <header className="bg-accent-soft px-6 py-3 text-ui text-pretty text-soft">
            <h2 className="text-body font-semibold text-ink">A new version is waiting</h2>
            {[
              `${held.heldReason || "It needs a look before Tolvo uses it"}.`,
              held.changeNote,
              "Tolvo keeps using the current version until you choose.",
            ]
              .filter(Boolean)
              .join(" ")}
          </header>
          <div className="max-h-[50vh] overflow-y-auto px-6 py-4">
            <Prose>{held.text}</Prose>
          </div>
          <footer className="flex flex-wrap justify-end gap-2 border-t border-line px-6 py-2.5">
            <SecondaryButton size="sm" disabled={isBusy} onClick={() => void actions.decide(url, false)}>
              <SteadyLabel
                show={actions.running === "hold" ? "Keeping…" : "Keep the current one"}
                labels={["Keep the current one", "Keeping…"]}
              />
            </SecondaryButton>
            <PrimaryButton size="sm" disabled={isBusy} onClick={() => void actions.decide(url, true)}>
              <SteadyLabel
                show={actions.running === "use" ? "Using…" : "Use the new version"}
                labels={["Use the new version", "Using…"]}
              />
            </PrimaryButton>
          </footer>
        </section>
      )}
      <Paper>
        <div className="px-6 py-4">
          {brief && (
            <header className="mb-3">
              <h2 className="font-semibold">What Tolvo learned</h2>
              <p className="text-ui text-pretty text-muted">{sourceLine(brief)}</p>
            </header>
          )}
          {edited !== undefined ? (
            <SummaryEditor
              start={edited}
              stored={brief?.text ?? edited}
              isGone={!url}
              isBusy={isBusy}
              isSaving={actions.running === "save"}
              onSave={async (text) => {
                // Sends the summary as it is stored now, not as it was when editing began, since
                // `NewerText` has put a changed one before the writer. The editor closes only when
                // the save succeeded; after a failure the typed text stays.
                if (url && (await actions.save(url, text, brief?.text ?? ""))) onEditEnd();
              }}
              onCancel={onEditEnd}
            />
          ) : brief ? (
            <Prose>{brief.text}</Prose>
          ) : (
            <p className="text-muted italic">{emptyLine(url, site)}</p>
          )}
        </div>
      </Paper>
    </div>
  );
}

function sourceLine({ shared, sites, pageCount, createdAt, edited }: NonNullable<ReadSite["brief"]>): string {
  // A shared summary belongs to several sites, so its page count and date are left out and the
  // sites are named instead.
  if (shared) {
    return `Written from all the websites together (${sites.map(displayHost).join(", ")}). Update this website to give it a summary of its own.`;
  }
  // For a single page edited by hand this gives "From this website's 1 page, updated …, edited by
  // hand."
  return `From this website's ${counted(pageCount, "page")}, updated ${when(createdAt)}${edited ? ", edited by hand" : ""}.`;
}

function emptyLine(url: string | undefined, site: ReadSite | undefined): string {
  // Comes first because with no site open `site` is missing too, and the last sentence would
  // advise an update of nothing.
  if (!url) return "Open a website from Knowledge to see what Tolvo learned from it.";
  return isBeingRead(site)
    ? "Tolvo is reading this website. Its summary appears here when it's done."
    : "This website has no summary yet. Update now writes one.";
}

/**
 * Three texts are at play: `start`, which editing began with, `stored`, which may change from
 * outside, and the typed `text`. Saving is measured against `stored`, and the warning on leaving
 * against `start`.
 */
function SummaryEditor(props: {
  start: string;
  /** What the text will replace: somebody else may have changed it since. */
  stored: string;
  /** The website was removed meanwhile; what is typed can still be copied. */
  isGone: boolean;
  /**
   * True for a choice about the waiting version as well, whereas `isSaving` means this save alone
   * and only changes the label.
   */
  isBusy: boolean;
  isSaving: boolean;
  onSave: (text: string) => Promise<void>;
  onCancel: () => void;
}) {
  const { start, stored, isGone } = props;
  // `useState` reads `start` on the first render only, so later renders leave the typing alone.
  const [text, setText] = useState(start);
  // If editing began with "A" and somebody stored "B", an untouched "A" counts as changed, since
  // saving it would replace "B". Typing "B" makes it unchanged and turns Save off.
  const isChanged = text.trim() !== stored.trim();
  // The newer text appears only when the stored one has moved and differs from what is typed. Once
  // the site is gone Save is off, but the field stays open for copying. The leave warning looks at
  // the writer's own changes, so somebody else's edit does not set it off.
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-3">
      <p className="text-ui text-pretty text-soft">
        Tolvo opens this when a matter turns on what this website says. Your edits stay when it next updates, unless the
        website now says otherwise.
      </p>
      {isGone && (
        <p role="status" className="text-ui text-warning">
          This website was removed while you were writing. Your text is still here to copy.
        </p>
      )}
      <NewerText text={isChanged && stored !== start ? stored : undefined} />
      <textarea
        aria-label="Summary of the website"
        rows={28}
        value={text}
        onChange={({ target }) => setText(target.value)}
        className={`resize-y py-2 font-mono text-ui ${INPUT}`}
      />
      <div className="flex justify-end gap-2">
        <PlainButton size="sm" onClick={props.onCancel}>
          Cancel
        </PlainButton>
        <PrimaryButton
          size="sm"
          disabled={props.isBusy || isGone || !isChanged}
          onClick={() => void props.onSave(text)}
        >
          <SteadyLabel show={props.isSaving ? "Saving…" : "Save changes"} labels={["Save changes", "Saving…"]} />
        </PrimaryButton>
      </div>
      <LeaveGuard on={text.trim() !== start.trim()}>
        What you changed in this summary is not saved and would be lost.
      </LeaveGuard>
    </div>
  );
}

const Section = ({ children }: { children?: ReactNode }) => <h3 className={`mt-5 first:mt-0 ${CAPS}`}>{children}</h3>;
const Part = ({ children }: { children?: ReactNode }) => <h4 className="mt-3 font-semibold">{children}</h4>;

/**
 * The summary sits under the page's own `h2`, so its headings move down: levels one and two become
 * `h3`, three and four become `h4`.
 */
const PROSE = { h1: Section, h2: Section, h3: Part, h4: Part };

/**
 * Takes one string, because the Markdown is parsed here and ready-made elements could not be.
 */
const Prose = ({ children }: { children: string }) => (
  <div className="grid max-w-thread grid-cols-[minmax(0,1fr)] gap-3 text-read wrap-anywhere [&_li]:pl-1 [&_ol]:list-decimal [&_ol]:pl-5 [&_strong]:font-semibold [&_ul]:list-disc [&_ul]:pl-5">
    <SafeMarkdown components={PROSE}>{children}</SafeMarkdown>
  </div>
);
