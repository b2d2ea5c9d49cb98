/** The head of a court paper: the court, the parties, and the lines of the case. */
import { NodeViewWrapper, type ReactNodeViewProps } from "@tiptap/react";
import { Columns2, Heading1, Rows3 } from "lucide-react";
import { type CSSProperties, type FocusEvent, Fragment, type ReactNode, useRef, useState } from "react";
import type { CourtPageStyle } from "../../../shared/editor/court-page";
import { type CaptionLine, type CaptionRecord, captionGrid } from "../../../shared/editor/records";
import { type BlockEdit, useBlockEdit } from "./block-edit";
import {
  type CaptionRow,
  CELL_PAD_IN,
  captionFieldProps,
  captionLeadRows,
  captionRowFields,
  DEFAULT_TERMINATOR,
  isCaption,
  PAREN_LEFT_IN,
  PAREN_MID_IN,
  parenthesesFor,
  parenthesisCaseStart,
  RIGHT_INSET_IN,
  TERMINATION_LEFT_IN,
  wrapCaseLine,
  wrapRow,
} from "./caption-layout";
import { Field } from "./field";
import { BlockTools, Line, line, pageOf, type Tool } from "./lines";
import { keyOf, setIn } from "./paths";
import { UnknownBlock } from "./unknown-block";

/**
 * The padding of a cell and `left` add up: 0.25 gives 0.325in on the left, while the right keeps
 * 0.075in. `more` is spread last, so it can override either.
 */
const inset = (left = 0, more: CSSProperties = {}): CSSProperties => ({
  paddingLeft: `${CELL_PAD_IN + left}in`,
  paddingRight: `${CELL_PAD_IN}in`,
  ...more,
});

/**
 * The record picks one of three bodies. Rows of its own win over the layout; without them,
 * "parenthesis" sets parties and case lines level around a column of parentheses, and any other
 * layout draws them as two separate stacks. The terminator line is left out for the parenthesis
 * layout.
 */
export function CourtCaptionView(props: ReactNodeViewProps) {
  const edit = useBlockEdit(props);
  const { data, suggestion } = props.node.attrs;
  const record = edit.read() as CaptionRecord;
  const isParenthesis = record.layout === "parenthesis";
  // A node without data is drawn as an empty wrapper; data that can't be laid out ends here,
  // before anything maps over its lists. The check stands after the hook, since React needs its
  // hooks called in the same order on each render.
  if (data && !isCaption(record)) return <UnknownBlock name="tde-court-caption" suggestion={suggestion} />;
  return (
    <NodeViewWrapper
      className="tde-court-caption"
      data-tde-block=""
      data-suggestion={suggestion}
      style={line("caption")}
    >
      {data && (
        <>
          <BlockTools edit={edit} tools={captionTools(edit, record)} />
          {record.court.map((_, index) => (
            <Field
              // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
              key={index}
              edit={edit}
              path={["court", index]}
              list={{ path: ["court"], index, min: 1 }}
              as="line"
              style={{ textAlign: "center", fontWeight: "bold", minHeight: "1lh" }}
            />
          ))}
          <Line />
          {record.rows ? (
            <CaptionRows edit={edit} record={record} />
          ) : isParenthesis ? (
            <ParenthesisCaption edit={edit} record={record} page={pageOf(props.editor)} />
          ) : (
            <TerminationCaption edit={edit} record={record} />
          )}
          {isParenthesis ? (
            <Line />
          ) : (
            <Field
              edit={edit}
              path={["terminator"]}
              fallback={DEFAULT_TERMINATOR}
              as="line"
              style={{ marginBottom: "12pt", minHeight: "1lh" }}
            />
          )}
        </>
      )}
    </NodeViewWrapper>
  );
}

type Props = { edit: BlockEdit; record: CaptionRecord };

/**
 * Children fill the cells in order, so a row must bring one child more than there are widths:
 * [3.4, 0.35] becomes "3.4in 0.35in minmax(0, 1fr)". The zero minimum keeps a long word from
 * stretching the last column.
 */
const Grid = ({ columns, children }: { columns: number[]; children: ReactNode }) => (
  <div
    style={{ display: "grid", gridTemplateColumns: `${columns.map((width) => `${width}in`).join(" ")} minmax(0, 1fr)` }}
  >
    {children}
  </div>
);

/**
 * Only a caller that passes `page` gets the text broken to the width of the paper.
 */
const CaseLine = ({ edit, index, page }: { edit: BlockEdit; index: number; page?: CourtPageStyle | null }) => (
  <Field
    edit={edit}
    path={["caseLines", index]}
    list={{ path: ["caseLines"], index, min: 1 }}
    layOut={page ? (text) => wrapCaseLine(text, page) : undefined}
    as="line"
    style={{ minHeight: "1lh" }}
  />
);

/** A long name is shown in pieces, one a line; whoever puts the caret into one edits the whole name. */
function ParenthesisCaption({ edit, record, page }: Props & { page: CourtPageStyle | null }) {
  // The key of the one value that is shown unbroken for editing; undefined while all are in
  // pieces.
  const [wholeKey, setWholeKey] = useState<string>();
  // Event handlers can run before the next render, when `wholeKey` in their closure is out of
  // date, so they compare with this ref. `edited` sets both together.
  const latest = useRef(wholeKey);
  const edited = (key: string | undefined) => {
    latest.current = key;
    setWholeKey(key);
  };
  // React's blur bubbles, so this hears of each field in the group. The value stays whole if the
  // focus that is still pending, or the element that takes the focus now, has the same key.
  // Otherwise it falls back into pieces.
  const leave = ({ relatedTarget }: FocusEvent) => {
    const next = (relatedTarget as HTMLElement | null)?.dataset?.tdeField;
    if (edit.pending.current?.key !== latest.current && next !== latest.current) edited(undefined);
  };
  // One row of the record can become several rows of the grid. The name joins the key, or the
  // row's place for blank rows, with the number of the piece, so a name broken in two ends in /0
  // and /1 and React can tell them apart.
  const rows = captionRowFields(record).flatMap((row, place) => {
    const key = row.field && keyOf(captionFieldProps(row.field).path);
    // Blank rows have no key, and `wholeKey` is undefined at rest; without the first test the two
    // would count as equal.
    const isWhole = key !== undefined && key === wholeKey;
    const whole = { indent: row.indent, range: undefined, suffix: row.suffix };
    const pieces = isWhole ? [whole] : wrapRow(row, page?.sizePt ?? 12);
    return pieces.map((piece, part) => ({ row, piece, key, name: `${key ?? place}/${part}` }));
  });
  const cases = record.caseLines ?? [];
  // With 7 party rows and 3 case lines the case starts at row 2 and the grid has 7 rows. With 3
  // party rows and 6 case lines it starts at 0 and the grid grows to 6.
  const start = parenthesisCaseStart(rows.length, cases.length);
  const count = Math.max(rows.length, start + cases.length);
  return (
    // biome-ignore lint/a11y/useSemanticElements: it groups lines of a paper, not controls of a form
    <div role="group" aria-label="Parties" onBlur={leave}>
      <Grid columns={[PAREN_LEFT_IN, PAREN_MID_IN]}>
        {Array.from({ length: count }, (_, number) => {
          // Below the last party row there is nothing to read, so the empty object leaves all but
          // the name undefined and the left cell stays blank.
          const { row, piece, key, name = `more/${number}` } = rows[number] ?? {};
          // Above `start` the index is negative, which reads as undefined and draws an empty line.
          const caseLine = cases[number - start];
          // A piece whose range is empty behind the value holds nothing but the suffix: in a value
          // of 10 letters, [10, 10] with ",". It is drawn as plain text. An empty value has [0, 0]
          // and stays a field, so that it can be filled.
          const isText = !row?.field || (piece?.range && piece.range[0] === piece.range[1] && piece.range[0] > 0);
          return (
            <Fragment key={name}>
              <Line style={inset(piece?.indent)}>
                {row?.field && !isText ? (
                  <Field
                    edit={edit}
                    {...captionFieldProps(row.field)}
                    range={piece?.range}
                    handoff={
                      piece?.range &&
                      ((offset) => {
                        // The offset counts from the start of the whole value. The caret is asked
                        // for first, then the value is made whole, so that the field that replaces
                        // the pieces can take it.
                        if (key === latest.current || !row.field) return;
                        edit.focusLater(captionFieldProps(row.field).path, offset);
                        edited(key);
                      })
                    }
                  />
                ) : null}
                {piece?.suffix}
              </Line>
              <Line style={inset()}>{page && caseLine ? parenthesesFor(wrapCaseLine(caseLine, page)) : ")"}</Line>
              <div style={inset(RIGHT_INSET_IN)}>
                {caseLine !== undefined ? <CaseLine edit={edit} index={number - start} page={page} /> : <Line />}
              </div>
            </Fragment>
          );
        })}
      </Grid>
    </div>
  );
}

/**
 * Each column is a single cell with its own stack of lines, so the two sides share no rows. Blank
 * lines push the parties down when they belong below the case: three case lines give three of
 * them.
 */
function TerminationCaption({ edit, record }: Props) {
  const lead = captionLeadRows(record);
  return (
    <Grid columns={[TERMINATION_LEFT_IN]}>
      <div style={inset()}>
        {Array.from({ length: lead }, (_, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: blank lines are all alike
          <Line key={index} />
        ))}
        {captionRowFields(record).map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
          <PartyLine key={index} edit={edit} row={row} />
        ))}
      </div>
      <div style={inset()}>
        {(record.caseLines ?? []).map((_, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
          <CaseLine key={index} edit={edit} index={index} />
        ))}
      </div>
    </Grid>
  );
}

/**
 * Eight spaces stand for an inch: a connector at 0.5 gets four, a label at 1 gets eight. The
 * suffix is drawn beside the field because it is no part of the stored value.
 */
const PartyLine = ({ edit, row }: { edit: BlockEdit; row: CaptionRow }) => (
  <Line>
    {" ".repeat(Math.floor(row.indent * 8))}
    {row.field ? <Field edit={edit} {...captionFieldProps(row.field)} /> : row.text}
    {row.field && row.suffix}
  </Line>
);

/** The caption as the firm has filed it: every cell is a text of its own. */
function CaptionRows({ edit, record }: Props) {
  const isParenthesis = record.layout === "parenthesis";
  const grid = captionGrid(record.rows ?? { left: [], right: [] });
  const columns = isParenthesis ? [PAREN_LEFT_IN, PAREN_MID_IN] : [TERMINATION_LEFT_IN];
  // The grid pairs the sides row by row, but the record keeps a list for each side, so the path
  // names the side before the row.
  const cell = (side: "left" | "right", row: number) => {
    const { indentIn = 0, bold } = grid[row]?.[side] ?? {};
    return (
      <Field
        edit={edit}
        path={["rows", side, row, "text"]}
        as="line"
        style={inset(indentIn + (isParenthesis && side === "right" ? RIGHT_INSET_IN : 0), {
          minHeight: "1lh",
          ...(bold && { fontWeight: "bold" }),
        })}
        onEnter={() => {
          insertRow(edit, row + 1, side);
          return true;
        }}
        onBackspaceEmpty={() => removeRow(edit, row, side)}
      />
    );
  };
  return (
    <Grid columns={columns}>
      {grid.map((_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row is known by its place
        <Fragment key={row}>
          {cell("left", row)}
          {isParenthesis && <Line style={inset()}>)</Line>}
          {cell("right", row)}
        </Fragment>
      ))}
    </Grid>
  );
}

type Side = "left" | "right";
/**
 * Reads the record at the moment of the call, so a handler doesn't work from the rows of an older
 * render.
 */
const gridOf = (edit: BlockEdit) => captionGrid((edit.read() as CaptionRecord).rows ?? { left: [], right: [] });

/**
 * Both lists are taken from one grid and so have the same length, which keeps left and right
 * level.
 */
function writeRows(edit: BlockEdit, grid: Record<Side, CaptionLine>[]): void {
  const rows = { left: grid.map(({ left }) => left), right: grid.map(({ right }) => right) };
  edit.update((record) => ({ ...record, rows }));
}

/**
 * `row` is the place in the new grid, and the grid's length appends. The caret goes to the side it
 * came from.
 */
function insertRow(edit: BlockEdit, row: number, side: Side): void {
  edit.focusLater(["rows", side, row, "text"], 0);
  writeRows(edit, gridOf(edit).toSpliced(row, 0, { left: { text: "" }, right: { text: "" } }));
}

function removeRow(edit: BlockEdit, row: number, side: Side): boolean {
  const grid = gridOf(edit);
  const cells = grid[row];
  // A row goes only when both of its sides are empty, and the last one stays.
  if (!cells || cells.left.text || cells.right.text || grid.length === 1) return false;
  const above = Math.max(0, row - 1);
  // The caret lands behind the text above: after "Smith" at offset 5. When the first row goes, the
  // next one moves up into its place and the caret stands at its start.
  edit.focusLater(["rows", side, above, "text"], row === 0 ? 0 : (grid[above]?.[side].text.length ?? 0));
  writeRows(edit, grid.toSpliced(row, 1));
  return true;
}

function captionTools(edit: BlockEdit, { layout, rows, heading }: CaptionRecord): Tool[] {
  const isParenthesis = layout === "parenthesis";
  const change: Tool = {
    label: "Parenthesis caption",
    icon: <Columns2 />,
    pressed: isParenthesis,
    run: () => edit.update((record) => ({ ...record, layout: isParenthesis ? "termination-line" : "parenthesis" })),
  };
  // A caption with rows of its own draws no heading field, so it gets a tool for rows in place of
  // the heading's.
  if (rows)
    return [change, { label: "Add a row", icon: <Rows3 />, run: () => insertRow(edit, gridOf(edit).length, "left") }];
  const hasHeading = heading !== undefined;
  return [
    change,
    {
      label: "Caption heading",
      icon: <Heading1 />,
      pressed: hasHeading,
      // An empty string counts as a heading and shows an empty field; undefined takes the field
      // away with its text. The caret is only asked for when there will be a field.
      run: () => {
        if (!hasHeading) edit.focusLater(["heading"], 0);
        edit.update((record) => setIn(record, ["heading"], hasHeading ? undefined : ""));
      },
    },
  ];
}
