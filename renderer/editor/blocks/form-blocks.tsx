/** The parts of printed forms: lines to fill in, choices to tick, and lists of authorities. */
import { NodeViewWrapper, type ReactNodeViewProps } from "@tiptap/react";
import { X } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import type { AuthorityItem, FieldItem } from "../../../shared/editor/records";
import { changeAttribute } from "./block-edit";
import { checkboxColumns, fieldGridPairs, rowStarts } from "./form-layout";

/**
 * Draws the items as label and value inputs on a shared grid. The component holds no state: the
 * inputs show what node.attrs.items has, and typing, adding a field or dropping the last one hands
 * changeAttribute a whole new array. Rows are known by their index, so an index is valid just for
 * the array of this render.
 */
export function FieldGridView(props: ReactNodeViewProps) {
  const { node, editor } = props;
  const items: FieldItem[] = node.attrs.items ?? [];
  const labels = items.map(({ label }) => label);
  // Two pairs need both a column setting of 2 and a longest label of at most 25 characters; a
  // single label of 26 puts the whole grid back to one pair per row.
  const pairs = fieldGridPairs(node.attrs.columns, labels);
  // A full line's value spans according to its place. With two pairs, a full item that begins a
  // row spans 3 tracks, past the second label and value; one that comes second ends at the last
  // grid line and fills just its own value track. Items plain, full, plain give true, false, true.
  const starts = rowStarts(items, pairs);
  // The longest label sets the width of every label track, so the values line up. A label of 20
  // characters gives 11em, one of 10 would give 5.5em and is raised to 8em, and an empty list
  // gives 8em too. The grid template then caps the track at 60% of the width for one pair or 30%
  // for two.
  const labelEm = Math.max(8, 0.55 * Math.max(0, ...labels.map((label) => label.length)));
  const change = (index: number, key: "label" | "value", text: string) => {
    // Both the array and the item are copied, so the array held by the node stays as it was and
    // the item keeps its other keys, such as full.
    const changed = items.with(index, { ...(items[index] as FieldItem), [key]: text });
    // Labels get even numbers and values odd ones, in the order the inputs stand in: item 1 has 2
    // for its label and 3 for its value.
    changeAttribute(props, "items", changed, { field: 2 * index + Number(key === "value"), text });
  };
  const readOnly = !editor.isEditable;
  return (
    <NodeViewWrapper
      className="tde-block tde-field-grid"
      data-columns={pairs}
      data-suggestion={node.attrs.suggestion}
      style={{ gridTemplateColumns: `repeat(${pairs}, minmax(0, min(${labelEm}em, ${60 / pairs}%)) minmax(0, 1fr))` }}
    >
      {items.map(({ label, value = "", full }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
        <div key={index} className="contents">
          <WrappedInput
            className="tde-field-label"
            aria-label={`Label ${index + 1}`}
            readOnly={readOnly}
            value={label}
            onText={(text) => change(index, "label", text)}
          />
          <WrappedInput
            className="tde-field-line"
            aria-label={label || `Line ${index + 1}`}
            readOnly={readOnly}
            value={value}
            style={full && pairs > 1 ? { gridColumn: starts[index] ? "span 3" : "auto / -1" } : {}}
            onText={(text) => change(index, "value", text)}
          />
        </div>
      ))}
      {!readOnly && (
        <FormTools>
          <FormTool onClick={() => changeAttribute(props, "items", [...items, { label: "New field" }])}>
            + field
          </FormTool>
          {items.length > 0 && (
            <FormTool onClick={() => changeAttribute(props, "items", items.slice(0, -1))}>− last field</FormTool>
          )}
        </FormTools>
      )}
    </NodeViewWrapper>
  );
}

/**
 * Draws an optional group label above a grid of options that can be renamed, removed or added to.
 * An emptied label is stored as null, not as an empty string. Without a label the input still
 * shows while the editor is editable, so that one can be typed, and is left out when it is
 * read-only.
 */
export function CheckboxGroupView(props: ReactNodeViewProps) {
  const { node, editor } = props;
  // The cast checks nothing at run time, and the default list stands in for undefined alone, not
  // for null.
  const {
    label,
    options = [],
    columns,
    suggestion,
  } = node.attrs as {
    label: string | null;
    /**
     * An option's input grows with its text at 0.6em a character, held between 4em and 40em: 20
     * characters give 12em, 3 give 4em.
     */
    options: string[];
    /**
     * With null or 0 the count follows the options, from 1 to 4: six options make 4 columns, and
     * none still makes 1, which keeps the CSS repeat() valid.
     */
    columns: number | null;
    suggestion: string | null;
  };
  const readOnly = !editor.isEditable;
  return (
    <NodeViewWrapper className="tde-block tde-checkbox-group" data-suggestion={suggestion}>
      {(label || !readOnly) && (
        <input
          className={label ? "tde-check-label" : "tde-check-label tde-check-label-wanted"}
          aria-label="Group label"
          readOnly={readOnly}
          placeholder={readOnly ? undefined : "Group label (optional)"}
          value={label ?? ""}
          onChange={({ target: { value: text } }) => changeAttribute(props, "label", text || null, { field: 0, text })}
        />
      )}
      <div
        className="tde-checks"
        style={{ gridTemplateColumns: `repeat(${checkboxColumns(columns, options.length)}, 1fr)` }}
      >
        {options.map((option, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: an option is known by its place
          <span key={index} className="tde-check">
            <span aria-hidden="true" className="tde-check-box" />
            <input
              aria-label={`Option ${index + 1}`}
              readOnly={readOnly}
              value={option}
              style={{ width: `${Math.min(40, Math.max(4, option.length * 0.6))}em` }}
              onChange={({ target: { value: text } }) =>
                changeAttribute(props, "options", options.with(index, text), { field: index, text })
              }
            />
            {!readOnly && (
              <button
                type="button"
                title="Remove option"
                aria-label="Remove option"
                className="tde-remove"
                onClick={() => changeAttribute(props, "options", options.toSpliced(index, 1))}
              >
                <X className="icon" />
              </button>
            )}
          </span>
        ))}
      </div>
      {!readOnly && (
        <FormTools>
          <FormTool onClick={() => changeAttribute(props, "options", [...options, "New option"])}>+ option</FormTool>
        </FormTools>
      )}
    </NodeViewWrapper>
  );
}

/**
 * Lists the cited authorities as fixed text; the one change offered here is removal, which goes by
 * index and so takes out a single entry. The note about an empty list appears just while the
 * editor is editable, so a read-only paper shows nothing in its place.
 */
export function AuthoritiesView(props: ReactNodeViewProps) {
  const { node, editor } = props;
  const items: AuthorityItem[] = node.attrs.items ?? [];
  return (
    <NodeViewWrapper className="tde-authorities" data-suggestion={node.attrs.suggestion}>
      {items.length === 0 && editor.isEditable && <em>No authorities cited for this section.</em>}
      {items.map(({ cite, quote }, index) => (
        <div key={cite + quote} className="tde-authority">
          <span className="tde-authority-cite">{cite}</span>
          {` — “${quote}”`}
          {editor.isEditable && (
            <button
              type="button"
              aria-label="Remove this authority"
              title="Remove this authority"
              className="tde-remove"
              onClick={() => changeAttribute(props, "items", items.toSpliced(index, 1))}
            >
              <X className="icon" />
            </button>
          )}
        </div>
      ))}
    </NodeViewWrapper>
  );
}

/**
 * Callers get the text with its line breaks folded, through onText, and can't pass onChange. Enter
 * is blocked, but pasted text may still hold breaks; each run of them becomes one space together
 * with the blanks around it. In WrappedInput, rows and onKeyDown come after the spread props, so
 * values passed for those two are overridden.
 */
type WrappedProps = Omit<ComponentProps<"textarea">, "onChange"> & { onText: (text: string) => void };

/** One line of text that shows all of its words, as the filed paper does. */
const WrappedInput = ({ onText, ...props }: WrappedProps) => (
  <textarea
    {...props}
    rows={1}
    onKeyDown={(event) => event.key === "Enter" && event.preventDefault()}
    onChange={(event) => onText(event.target.value.replace(/\s*[\r\n]+\s*/g, " "))}
  />
);

const FormTools = ({ children }: { children: ReactNode }) => <div className="tde-form-tools">{children}</div>;
/**
 * Preventing the default of mousedown keeps the focus in the input being edited; the click still
 * arrives.
 */
const FormTool = ({ onClick, children }: { onClick: () => void; children: ReactNode }) => (
  <button type="button" onMouseDown={(event) => event.preventDefault()} onClick={onClick}>
    {children}
  </button>
);
