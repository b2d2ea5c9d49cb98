/** The editor on the screen: the paper's vocabulary with a view for each block, and what only this window shows. */
import { Extension, type Extensions } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { CellSelection } from "@tiptap/pm/tables";
import { type ReactNodeViewProps, ReactNodeViewRenderer } from "@tiptap/react";
import type { ComponentType } from "react";
import { CourtPage } from "../../../shared/editor/block-attributes";
import type { CourtPageStyle } from "../../../shared/editor/court-page";
import { documentExtensions } from "../../../shared/editor/schema";
import { COURT_BLOCKS, wordsAsText } from "../blocks/block-words";
import { CourtCaptionView } from "../blocks/caption";
import { CourtCertificateView } from "../blocks/certificate";
import { AuthoritiesView, CheckboxGroupView, FieldGridView } from "../blocks/form-blocks";
import { CourtSignatureView } from "../blocks/signature";
import { CourtWhereforeView } from "../blocks/wherefore";
import { BlankHeads } from "../page/blank-heads";
import { CountedLists } from "../page/counted-lists";
import { PastedLists } from "../page/pasted-lists";
import { PastedNumbers } from "../page/pasted-numbers";
import { PastedTables } from "../page/pasted-tables";
import { ShortQuotes } from "../page/short-quotes";
import { TableColumns } from "../page/table-columns";
import { TablesInLists } from "../page/tables-in-lists";
import { WordLists } from "../page/word-lists";
import { LooksOfNewText } from "../page/word-looks";
import { WordNumbers } from "../page/word-numbers";
import { SuggestionControls } from "../suggestions/accept-and-reject-buttons";
import { OwnWords } from "../suggestions/own-words";
import { PinnedHighlight } from "../suggestions/pinned-highlight";
import { BlockEntry } from "./block-entry";
import { CaretReturns } from "./caret-returns";
import { CopyWholeBlocks } from "./copy-whole-blocks";
import { EraseSparesBlocks } from "./erase-spares-blocks";
import { FirstCaret } from "./first-caret";
import { TabStays } from "./tab-key";

/**
 * Turns the shared document vocabulary into the extensions of the on-screen editor. The shared
 * list is walked once: the court page gets its style, nodes named here get a React view, and the
 * rest pass through untouched. The window's own extensions are then added behind it. The page
 * style runs through all of this, and null stands for a paper without a court's page. Table
 * removal is defined at the end and competes for the same keys as the sparing of blocks.
 */
const VIEWS: Partial<Record<string, ComponentType<ReactNodeViewProps>>> = {
  fieldGrid: FieldGridView,
  checkboxGroup: CheckboxGroupView,
  authorities: AuthoritiesView,
  courtCaption: CourtCaptionView,
  courtSignature: CourtSignatureView,
  courtCertificate: CourtCertificateView,
  courtWherefore: CourtWhereforeView,
};

/** The pagination draws page ends inside them, so that their views follow every plan. */
const UPDATED_IN_PLACE = ["courtSignature", "courtWherefore"];

/**
 * Taken from documentExtensions itself, so that a change to its options reaches callers here too.
 */
export type ExtensionOptions = Parameters<typeof documentExtensions>[0];

/**
 * Without a page, quoteWords falls back to 0 and isCourt is false; the other users of the page
 * receive the null itself.
 */
export function buildClientExtensions(options?: ExtensionOptions, page: CourtPageStyle | null = null): Extensions {
  const withViews = documentExtensions(options).map((extension) => {
    // A caption breaks its names by the page's letters as soon as it is drawn.
    if (extension.name === CourtPage.name) return CourtPage.configure({ page });
    // The type is checked as well as the name, because only a node can have a node view.
    const view = VIEWS[extension.name];
    if (!view || extension.type !== "node") return extension;
    // With a function here the view decides about updates itself and renders again on each one.
    // Null leaves the decision to tiptap, which skips an update whose node and decorations are the
    // same.
    const update = UPDATED_IN_PLACE.includes(extension.name)
      ? ({ updateProps }: { updateProps: () => void }) => {
          updateProps();
          // True tells the editor that the view has taken the update; false would have it torn
          // down and built anew.
          return true;
        }
      : null;
    // Extending gives a new extension and leaves the shared one as it was, with its schema carried
    // over.
    return extension.extend({
      addNodeView: () => ReactNodeViewRenderer(view, { update }),
      ...(COURT_BLOCKS.includes(extension.name) && {
        // Becomes the node's text serializer in the schema, which plainWords looks up to write
        // these blocks as text. It needs the page, so it is made here, where the page is known.
        renderText: ({ node }: { node: Node }) => wordsAsText(node, page),
      }),
    });
  });
  // Tiptap sorts by priority before it asks for keys: TableRemoval at 200 sees Backspace and
  // Delete before EraseSparesBlocks at 120, whatever their places in this list.
  return [
    ...withViews,
    PinnedHighlight,
    SuggestionControls,
    OwnWords,
    TableRemoval,
    TableColumns.configure({ page }),
    BlankHeads,
    ShortQuotes.configure({ quoteWords: page?.quoteWords ?? 0 }),
    PastedTables,
    TablesInLists,
    PastedLists,
    PastedNumbers,
    LooksOfNewText,
    WordNumbers,
    WordLists,
    CountedLists.configure({ isCourt: page !== null }),
    BlockEntry,
    CopyWholeBlocks,
    EraseSparesBlocks,
    FirstCaret,
    CaretReturns,
    TabStays,
  ];
}

/** A table whose cells are all chosen goes as a whole; the kit would only empty it. */
const TableRemoval = Extension.create({
  name: "tableRemoval",
  priority: 200,
  // A column selection reaches from top to bottom and a row selection from side to side, so only
  // both together mean the whole table. One column chosen out of two gives false, and the key
  // passes to the next handler.
  addKeyboardShortcuts() {
    const remove = () => {
      const { selection } = this.editor.state;
      const isWhole = selection instanceof CellSelection && selection.isColSelection() && selection.isRowSelection();
      return isWhole && this.editor.commands.deleteTable();
    };
    return { Backspace: remove, Delete: remove };
  },
});
