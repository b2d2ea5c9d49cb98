/** The toolbar above the paper: undo, styles, bold and italic, alignment, lists, tables and fields to fill in. */
import type { Editor } from "@tiptap/core";
import { redoDepth, undoDepth } from "@tiptap/pm/history";
import { useEditorState } from "@tiptap/react";
import {
  AlignCenter,
  AlignLeft,
  AlignRight,
  ArrowDown,
  ArrowUp,
  BetweenHorizontalStart,
  BetweenVerticalStart,
  Bold,
  ChevronDown,
  Ellipsis,
  Italic,
  List,
  ListOrdered,
  PanelTop,
  Redo2,
  RemoveFormatting,
  SeparatorHorizontal,
  SquareCheck,
  Table,
  TableColumnsSplit,
  TableRowsSplit,
  TextCursorInput,
  Trash2,
  Underline,
  Undo2,
} from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { commandKey } from "../../platform/shortcuts";
import { enterHead } from "../page/blank-heads";
import { listOf } from "../page/word-lists";
import { addToTable, clearFormatting, insertTable, moveBlock } from "./commands";
import { Menu, MenuItem, MenuSeparator } from "./menu";

type Chain = ReturnType<Editor["chain"]>;

/**
 * The values are strings because a select compares strings: barState gives heading level 2 as "2",
 * and the change handler turns it back into a number.
 */
const STYLES = [
  ["body", "Body"],
  ["1", "Title"],
  ["2", "Section"],
  ["3", "Sub-heading"],
] as const;

/**
 * From a side as stored to the side as seen. Both tables are their own inverse, so the same one
 * serves to show the current alignment and to store a new one. In a right-to-left block a stored
 * "right" lights up Align left, and pressing Align left stores "right".
 */
const SIDES = { left: "left", center: "center", right: "right" } as const;
/** A text that runs from right to left begins at the right: its file has the sides the other way round. */
const TURNED_SIDES = { left: "right", center: "center", right: "left" } as const;

/**
 * Reads what the toolbar shows from the editor's state. Style and alignment come from the block in
 * which the selection starts, even when it reaches over several.
 */
function barState({ editor }: { editor: Editor }) {
  const block = editor.state.selection.$from.parent;
  const { textAlign, look } = block.attrs;
  const sides = look?.rtl ? TURNED_SIDES : SIDES;
  // Headings deeper than level 3 have no entry among the styles and show as body.
  const level = block.type.name === "heading" && block.attrs.level <= 3 ? String(block.attrs.level) : "body";
  // A missing or unknown alignment counts as a stored "left", which is seen as right in a
  // right-to-left block. Lists are recognised in two ways, as list nodes around the text or by
  // what listOf says of the block itself.
  return {
    style: block.type.name === "meta" ? "meta" : level,
    sides,
    align: sides[textAlign === "center" || textAlign === "right" ? (textAlign as "center" | "right") : "left"],
    bold: editor.isActive("bold"),
    italic: editor.isActive("italic"),
    underline: editor.isActive("underline"),
    bullets: editor.isActive("bulletList") || listOf(block) === "bulletList",
    numbers: editor.isActive("orderedList") || listOf(block) === "orderedList",
    table: editor.isActive("table"),
    canUndo: undoDepth(editor.state) > 0,
    canRedo: redoDepth(editor.state) > 0,
  };
}

/**
 * Whether the caret stands in a field of a block, such as the signature. The paper's own caret then waits elsewhere, and
 * would take what is pressed here.
 */
function useIsInField(editor: Editor): boolean {
  const [isInField, setIsInField] = useState(false);
  useEffect(() => {
    const { dom } = editor.view;
    // Focusin bubbles, so one listener on the editor's element hears the fields inside it as well;
    // the target is the element itself just when the text has the focus. Focus that goes elsewhere
    // in the window isn't heard, so the last answer holds while the toolbar is used.
    const look = ({ target }: FocusEvent) => setIsInField(target !== dom);
    dom.addEventListener("focusin", look);
    return () => dom.removeEventListener("focusin", look);
  }, [editor]);
  return isInField;
}

/**
 * The Versions button appears when onToggleVersions is given; versionsOpen just tells whether it
 * shows as pressed.
 */
type BarProps = { editor: Editor; versionsOpen?: boolean; onToggleVersions?: () => void };

/**
 * Undo, redo and Versions stand outside the fieldset, so they stay usable while a field has the
 * focus; the rest is switched off together. Handlers built by act change the document, and the
 * editor state that follows from it updates the buttons through barState.
 */
export function WordBar({ editor, versionsOpen, onToggleVersions }: BarProps) {
  const state = useEditorState({ editor, selector: barState });
  const isInField = useIsInField(editor);
  // Makes a handler out of editor commands. The chain is created when the handler runs, not while
  // rendering, so it starts from the editor's state at that moment. While a field has the focus,
  // focus() is left out, or an undo would pull the caret out of the field into the text.
  const act = (run: (chain: Chain) => Chain) => () =>
    void run(isInField ? editor.chain() : editor.chain().focus()).run();
  return (
    <div
      role="toolbar"
      aria-label="Formatting"
      className="flex min-w-0 flex-1 flex-wrap items-center gap-0.5 px-3 py-1"
      // A press leaves the caret and the selection in the paper, also one beside the buttons.
      onMouseDown={(event) => event.target instanceof HTMLSelectElement || event.preventDefault()}
    >
      <BarButton
        label={`Undo (${commandKey("Z")})`}
        disabled={!state.canUndo}
        run={act((chain) => chain.undo())}
        icon={<Undo2 />}
      />
      <BarButton
        label={`Redo (${commandKey("Z", true)})`}
        disabled={!state.canRedo}
        run={act((chain) => chain.redo())}
        icon={<Redo2 />}
      />
      <fieldset disabled={isInField} className="contents">
        <Rule />
        <span className="relative flex-none">
          <select
            title="Style"
            aria-label="Style"
            value={state.style}
            className="h-8 w-32 cursor-pointer appearance-none rounded-control bg-transparent pr-7 pl-2 text-ui font-medium text-ink not-disabled:hover:bg-sunken disabled:pointer-events-none disabled:text-faint"
            onChange={({ target: { value } }) => {
              // act returns a handler, hence the second pair of parentheses to run it at once.
              // "meta" changes nothing: that option is there so that the select can show the style
              // of a header line, and goes when the caret is elsewhere.
              if (value === "body") act((chain) => chain.setParagraph())();
              else if (value !== "meta") act((chain) => chain.setHeading({ level: Number(value) as 1 | 2 | 3 }))();
            }}
          >
            {STYLES.map(([value, label]) => (
              <option key={value} value={value}>
                {label}
              </option>
            ))}
            {state.style === "meta" && <option value="meta">Header line</option>}
          </select>
          <ChevronDown
            aria-hidden="true"
            className="icon pointer-events-none absolute top-2.5 right-2 size-3.5 text-muted"
          />
        </span>
        <Rule />
        <BarButton
          label={`Bold (${commandKey("B")})`}
          pressed={state.bold}
          run={act((chain) => chain.toggleBold())}
          icon={<Bold />}
        />
        <BarButton
          label={`Italic (${commandKey("I")})`}
          pressed={state.italic}
          run={act((chain) => chain.toggleItalic())}
          icon={<Italic />}
        />
        <BarButton
          label={`Underline (${commandKey("U")})`}
          pressed={state.underline}
          run={act((chain) => chain.toggleUnderline())}
          icon={<Underline />}
        />
        <Rule />
        {ALIGNMENTS.map(([align, label, icon]) => (
          <BarButton
            key={align}
            label={label}
            pressed={state.align === align}
            run={act((chain) => chain.setTextAlign(state.sides[align]))}
            icon={icon}
          />
        ))}
        <Rule />
        <BarButton
          label="Bulleted list"
          pressed={state.bullets}
          run={act((chain) => chain.toggleList("bulletList"))}
          icon={<List />}
        />
        <BarButton
          label="Numbered list"
          pressed={state.numbers}
          run={act((chain) => chain.toggleList("orderedList"))}
          icon={<ListOrdered />}
        />
        <BarButton label="Insert table" disabled={state.table} run={act(insertTable)} icon={<Table />} />
        <Rule />
        <MoreMenu editor={editor} act={act} isInTable={state.table} />
      </fieldset>
      {onToggleVersions && (
        <button
          type="button"
          title="Versions"
          aria-pressed={versionsOpen}
          className="tde-bar-button w-auto px-2 text-ui"
          onClick={onToggleVersions}
        >
          Versions
        </button>
      )}
    </div>
  );
}

/**
 * These are sides as seen; state.sides turns them into the stored ones when a button is pressed.
 */
const ALIGNMENTS = [
  ["left", "Align left", <AlignLeft key="left" />],
  ["center", "Center", <AlignCenter key="center" />],
  ["right", "Align right", <AlignRight key="right" />],
] as const;

/**
 * act comes from WordBar, so that the menu's commands treat the focus just as the buttons do.
 */
type MoreProps = { editor: Editor; act: (run: (chain: Chain) => Chain) => () => void; isInTable: boolean };

/**
 * Entries made with act run as one chain of commands. The others hand the editor to a helper that
 * does the work itself, and so get no focus() from here.
 */
function MoreMenu({ editor, act, isInTable }: MoreProps) {
  // Returns the handler and inserts nothing yet, so it can be called while rendering.
  const insert = (type: string, attrs: object) => act((chain) => chain.insertContent({ type, attrs }));
  // Spread over the entries that need a table, so that they are all off while the selection is
  // outside one.
  const ofTable = { disabled: !isInTable };
  return (
    <Menu trigger={<Ellipsis />} title="More">
      <MenuItem
        icon={<TextCursorInput />}
        label="Insert fill-in fields"
        onSelect={insert("fieldGrid", { columns: 1, items: [{ label: "Name" }, { label: "Date" }] })}
      />
      <MenuItem
        icon={<SquareCheck />}
        label="Insert checkboxes"
        onSelect={insert("checkboxGroup", { label: null, options: ["Yes", "No"], columns: 2 })}
      />
      <MenuItem icon={<SeparatorHorizontal />} label="Page break" onSelect={act((chain) => chain.insertPageBreak())} />
      <MenuSeparator />
      <MenuItem {...ofTable} icon={<PanelTop />} label="Table: edit headings" onSelect={() => enterHead(editor)} />
      <MenuItem
        {...ofTable}
        icon={<BetweenHorizontalStart />}
        label="Table: add row below"
        onSelect={() => addToTable(editor, "row")}
      />
      <MenuItem
        {...ofTable}
        icon={<BetweenVerticalStart />}
        label="Table: add column after"
        onSelect={() => addToTable(editor, "column")}
      />
      <MenuItem
        {...ofTable}
        icon={<TableRowsSplit />}
        label="Table: delete row"
        onSelect={act((chain) => chain.deleteRow())}
      />
      <MenuItem
        {...ofTable}
        icon={<TableColumnsSplit />}
        label="Table: delete column"
        onSelect={act((chain) => chain.deleteColumn())}
      />
      <MenuItem
        {...ofTable}
        icon={<Trash2 />}
        label="Table: delete table"
        onSelect={act((chain) => chain.deleteTable())}
      />
      <MenuSeparator />
      <MenuItem icon={<ArrowUp />} label="Move block up" onSelect={() => moveBlock(editor, -1)} />
      <MenuItem icon={<ArrowDown />} label="Move block down" onSelect={() => moveBlock(editor, 1)} />
      <MenuItem icon={<RemoveFormatting />} label="Clear formatting" onSelect={() => clearFormatting(editor)} />
    </Menu>
  );
}

/**
 * Without pressed, React leaves aria-pressed out, so that Undo or Insert table isn't announced as
 * a switch.
 */
type ButtonProps = { label: string; icon: ReactNode; pressed?: boolean; disabled?: boolean; run: () => void };

/**
 * Acts on mousedown and keydown and has no click handler, so the click that follows a press
 * doesn't run the command a second time. The main mouse button alone counts.
 */
const BarButton = ({ label, icon, pressed, disabled, run }: ButtonProps) => (
  <button
    type="button"
    aria-label={label}
    data-tip={label}
    aria-pressed={pressed}
    disabled={disabled}
    className="tde-bar-button"
    // Acts at once.
    onMouseDown={(event) => event.button === 0 && run()}
    onKeyDown={(event) => {
      // Other keys, such as Tab, keep their usual effect. For these two the browser's own is
      // prevented, so that no click follows from the key and the space bar doesn't scroll.
      if (event.key !== "Enter" && event.key !== " ") return;
      event.preventDefault();
      run();
    }}
  >
    {icon}
  </button>
);

/**
 * A thin line between groups of buttons, hidden from screen readers.
 */
const Rule = () => <span aria-hidden="true" className="mx-1.5 h-5 w-px flex-none bg-line" />;
