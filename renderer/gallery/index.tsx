/** Every piece of the kit in every state, with plain data. Only development builds have this page: `#/kit`. */
import { GroupHead, Page } from "../kit";
import { Lists, Messages, Texts, Values } from "./content";
import { Buttons, Fields } from "./controls";
import { FramePieces } from "./frame";
import { EditingPieces, FloatingPieces } from "./layer-pieces";
import { ListPieces } from "./list-pieces";
import { Overlays } from "./overlays";
import { PagePieces } from "./page-pieces";
import { SmallControls, SmallFacts } from "./small-pieces";
import { useWholeWindow } from "./whole-window";

/**
 * Builds the gallery page from one table. The same entries make the buttons at the side and the
 * sections of the page, so a new entry appears in both, in the same order. Each id is a React key
 * and, with "kit-" before it, the id of the section's element, so it has to be unique. When
 * useWholeWindow returns something, that takes the place of the whole page.
 */
const SECTIONS = [
  { id: "buttons", label: "Buttons", Section: Buttons },
  { id: "fields", label: "Fields", Section: Fields },
  { id: "choices", label: "Choices and small controls", Section: SmallControls },
  { id: "facts", label: "Facts and progress", Section: SmallFacts },
  { id: "overlays", label: "Dialogs, drawers and menus", Section: Overlays },
  { id: "floating", label: "Pickers, popovers and notices", Section: FloatingPieces },
  { id: "editing", label: "Editing, saving and files", Section: EditingPieces },
  { id: "lists", label: "Lists", Section: Lists },
  { id: "rows", label: "Rows, bands and doors", Section: ListPieces },
  { id: "pages", label: "Pages, cards and settings", Section: PagePieces },
  { id: "messages", label: "Empty, loading, failed", Section: Messages },
  { id: "texts", label: "Texts, people and glyphs", Section: Texts },
  { id: "frame", label: "The window itself", Section: FramePieces },
  { id: "values", label: "Type and colours", Section: Values },
];

export default function KitGallery() {
  // Called before the early return, because React needs the same hooks in the same order at each
  // render.
  const wholeWindow = useWholeWindow();
  // Scrolls by script, since a link to a fragment would replace the `#/kit` that leads to this
  // page. For "buttons" it looks for "kit-buttons"; if there is no such element, nothing happens.
  const show = (id: string) => document.getElementById(`kit-${id}`)?.scrollIntoView();
  // The sections are not rendered meanwhile, so what was typed or opened in them starts afresh
  // afterwards.
  if (wholeWindow) return wholeWindow;
  return (
    <div className="flex h-dvh overflow-hidden">
      <nav aria-label="Kit" className="flex w-56 flex-none flex-col gap-0.5 border-r border-line bg-sunken p-3">
        {SECTIONS.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            onClick={() => show(id)}
            className="rounded-control px-2.5 py-2 text-left font-medium text-soft hover:bg-ink/5 hover:text-ink"
          >
            {label}
          </button>
        ))}
      </nav>
      <main className="page-scroll min-w-0 flex-1">
        <div className="h-4" />
        <Page
          title="The kit"
          facts={
            <>
              What every screen is made of. Point at a piece or reach it with Tab to see its other states, and take it
              from <code className="font-mono text-small">renderer/kit</code>.
            </>
          }
        >
          {SECTIONS.map(({ id, label, Section }) => (
            <section key={id} id={`kit-${id}`} className="@container scroll-mt-6 pt-4">
              <GroupHead label={label} />
              <div>
                <Section />
              </div>
            </section>
          ))}
        </Page>
      </main>
    </div>
  );
}
