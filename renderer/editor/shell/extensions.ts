/** The editor on the screen: the paper's vocabulary with a view for each block, and what only this window shows. */
import { Extension, type Extensions } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { NodeSelection, Plugin, PluginKey } from "@tiptap/pm/state";
import { CellSelection } from "@tiptap/pm/tables";
import { type ReactNodeViewProps, ReactNodeViewRenderer } from "@tiptap/react";
import type { ComponentType } from "react";
import { documentExtensions } from "../../../shared/editor/schema";
import { CourtCaptionView } from "../blocks/caption";
import { CourtCertificateView } from "../blocks/certificate";
import { enterBlock } from "../blocks/field-steps";
import { AuthoritiesView, CheckboxGroupView, FieldGridView } from "../blocks/form-blocks";
import { CourtSignatureView } from "../blocks/signature";
import { CourtWhereforeView } from "../blocks/wherefore";
import { PastedLists } from "../page/pasted-lists";
import { PastedTables } from "../page/pasted-tables";
import { TableColumns } from "../page/table-columns";
import { OwnWords, PinnedHighlight, SuggestionControls } from "../suggestions/extensions";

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

export type ExtensionOptions = Parameters<typeof documentExtensions>[0];

export function buildClientExtensions(options?: ExtensionOptions): Extensions {
  const withViews = documentExtensions(options).map((extension) => {
    const view = VIEWS[extension.name];
    if (!view || extension.type !== "node") return extension;
    const update = UPDATED_IN_PLACE.includes(extension.name)
      ? ({ updateProps }: { updateProps: () => void }) => {
          updateProps();
          return true;
        }
      : null;
    return extension.extend({ addNodeView: () => ReactNodeViewRenderer(view, { update }) });
  });
  return [
    ...withViews,
    PinnedHighlight,
    SuggestionControls,
    OwnWords,
    TableRemoval,
    TableColumns,
    PastedTables,
    PastedLists,
    BlockEntry,
    TabStays,
  ];
}

/** Whoever works without a mouse selects a court block with the arrows and opens it with Return. */
const BlockEntry = Extension.create({
  name: "blockEntry",
  priority: 200,
  addKeyboardShortcuts() {
    return {
      Enter: () => {
        const { selection } = this.editor.state;
        if (!(selection instanceof NodeSelection)) return false;
        const element = this.editor.view.nodeDOM(selection.from);
        return element instanceof Element && enterBlock(element);
      },
    };
  },
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey("blockEntry"),
      props: {
        /** A letter opens the block as well: it would otherwise take the place of the whole caption. */
        handleTextInput(view, from, _to, text) {
          const { selection } = view.state;
          if (!(selection instanceof NodeSelection) || !holdsWords(selection.node)) return false;
          const element = view.nodeDOM(from);
          if (element instanceof Element && enterBlock(element)) document.execCommand("insertText", false, text);
          return true;
        },
      },
    }),
  ],
});

/**
 * Whoever presses Tab to indent a paragraph writes on. By itself it would lead into the first field inside the paper, and
 * the next words into the court's name. Lists and tables have their own use for it; Shift+Tab and Escape lead out.
 */
const TabStays = Extension.create({
  name: "tabStays",
  priority: 10,
  addKeyboardShortcuts() {
    return {
      Tab: () => {
        const { selection } = this.editor.state;
        const element = selection instanceof NodeSelection && this.editor.view.nodeDOM(selection.from);
        if (element instanceof Element) enterBlock(element);
        return true;
      },
    };
  },
});

const holdsWords = ({ isAtom, attrs }: Node) => isAtom && Boolean(attrs.data ?? attrs.items ?? attrs.options);

/** A table whose cells are all chosen goes as a whole; the kit would only empty it. */
const TableRemoval = Extension.create({
  name: "tableRemoval",
  priority: 200,
  addKeyboardShortcuts() {
    const remove = () => {
      const { selection } = this.editor.state;
      const isWhole = selection instanceof CellSelection && selection.isColSelection() && selection.isRowSelection();
      return isWhole && this.editor.commands.deleteTable();
    };
    return { Backspace: remove, Delete: remove };
  },
});
