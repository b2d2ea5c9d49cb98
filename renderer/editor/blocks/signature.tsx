/** Who signs a court paper, with the lines around the signature. */
import { NodeViewWrapper, type ReactNodeViewProps } from "@tiptap/react";
import {
  ArrowUpDown,
  CalendarDays,
  IndentDecrease,
  ListStart,
  Mail,
  MessageSquareQuote,
  PenLine,
  ScrollText,
  Stamp,
} from "lucide-react";
import { type CSSProperties, Fragment } from "react";
import type { SignatureRecord } from "../../../shared/editor/records";
import { type BlockEdit, useBlockEdit } from "./block-edit";
import { Field } from "./field";
import { Inline } from "./inline-text";
import { atomGaps, BlockTools, GapHost, Line, line, lineMark, type Tool } from "./lines";
import { getIn, type Path, setIn } from "./paths";
import {
  isSignature,
  SIGNATURE_INDENT_IN,
  type SignaturePart,
  signatureFieldProps,
  signatureParts,
} from "./signature-parts";
import { UnknownBlock } from "./unknown-block";

/**
 * Shows the signature as a block of its own. The empty base path means that fields and tools write
 * at the root of the block's record. SignatureLines and esignTool take a base, so they also work
 * for a signature held deeper inside another record.
 */
export function CourtSignatureView(props: ReactNodeViewProps) {
  const edit = useBlockEdit(props);
  const { data, suggestion } = props.node.attrs;
  // The cast checks nothing; isSignature on the next line does. A block without data skips that
  // check and renders an empty wrapper, so the unknown-block text appears only for data that is
  // there but has the wrong shape.
  const record = edit.read() as SignatureRecord;
  if (data && !isSignature(record)) return <UnknownBlock name="tde-court-signature" suggestion={suggestion} />;
  return (
    <NodeViewWrapper className="tde-court-signature" data-tde-block="" data-suggestion={suggestion}>
      {data && (
        <>
          <BlockTools edit={edit} tools={signatureTools(record, edit, [])} />
          <SignatureLines record={record} edit={edit} base={[]} gaps={atomGaps(props.decorations as never)} />
        </>
      )}
    </NodeViewWrapper>
  );
}

type LinesProps = { record: SignatureRecord; edit: BlockEdit; base: Path; gaps?: ReturnType<typeof atomGaps> };

/**
 * Turns the record into a flat list of parts and draws one line for each. The position in that
 * list is both the React key and the gap number: gap 1 lies between the first and second part, and
 * nothing is asked for above the first. Without gaps the hosts get undefined.
 */
export function SignatureLines({ record, edit, base, gaps }: LinesProps) {
  // A stored 0 has to survive as "at the margin", hence ?? and not ||. Only a missing value takes
  // the default indent.
  const indent = record.indentIn ?? SIGNATURE_INDENT_IN;
  return (
    <div style={line("signature")}>
      {signatureParts(record).map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
        <Fragment key={index}>
          {index > 0 && <GapHost render={gaps?.get(index)} />}
          <SignaturePartLine part={part} indent={indent} edit={edit} base={base} />
        </Fragment>
      ))}
    </div>
  );
}

type PartProps = { part: SignaturePart; indent: number; edit: BlockEdit; base: Path };

/**
 * Draws a part in one of four ways: a head row with its fields side by side, fixed text, a single
 * editable line, or a prefix followed by a field.
 */
function SignaturePartLine({ part, indent, edit, base }: PartProps) {
  const { role, fields, text, prefix, fallback, beforeSizes, chain, indentIn, atMargin } = part;
  // Later entries win over what line() gives. The left padding takes the part's own indentIn
  // first, then 0 for a part at the margin, then the indent of the whole signature. With an indent
  // of 3, a plain part gets 3in and an atMargin part 0in.
  const style: CSSProperties = {
    ...line(part.spacing),
    ...(beforeSizes > 0 && { marginTop: `calc(${beforeSizes} * var(--tde-size, 12pt))` }),
    ...(part.courtAlign && { textAlign: "var(--tde-align, left)" as "left" }),
    ...(part.firstLine && { textIndent: "var(--tde-first-indent, 0.5in)" }),
    paddingLeft: `${indentIn ?? (atMargin ? 0 : indent)}in`,
  };
  // The second field is read only to tell one field from several.
  const [first, second] = fields;
  if (role === "head") {
    // The closing is taken out of the flow and put at the signature's indent, so the length of the
    // text before it can't move it. The Line is positioned relative to be the origin of that
    // offset. At indent 0 the closing stays in the flow, where it can't cover the other fields.
    const place = (key: string): CSSProperties =>
      key === "closing" && indent > 0 ? { position: "absolute", left: `${indent}in` } : {};
    return (
      <Line chain={chain} style={{ ...style, position: "relative" }}>
        {fields.map((field) => {
          // The path serves as key, since it names the place in the record that the field edits.
          // Fields without a key of their own get no placing.
          const props = signatureFieldProps(base, field);
          return (
            <Field key={props.path.join()} edit={edit} {...props} style={"key" in field ? place(field.key) : {}} />
          );
        })}
      </Line>
    );
  }
  // With no field, or with more than one outside the head, there is no single place to write to,
  // so the text is drawn through Inline and not as a Field.
  if (!first || second) {
    return (
      // A rule is one line, also where the typeface makes it longer than its column.
      <Line chain={chain} style={role === "rule" ? { ...style, whiteSpace: "nowrap", overflow: "hidden" } : style}>
        <Inline text={text ?? ""} />
      </Line>
    );
  }
  const props = signatureFieldProps(base, first);
  // Compared with undefined, so an empty prefix still takes the last form. Here the field is the
  // line itself and has to carry the line mark that Line gives elsewhere. The minimum height keeps
  // an empty line visible and clickable, and pre-wrap keeps typed spaces.
  if (prefix === undefined) {
    return (
      <Field
        edit={edit}
        {...props}
        as="line"
        attrs={lineMark(chain)}
        style={{ minHeight: "1lh", whiteSpace: "pre-wrap", ...style }}
      />
    );
  }
  return (
    <Line chain={chain} style={style}>
      {prefix}
      <Field edit={edit} {...props} fallback={fallback} />
    </Line>
  );
}

/**
 * The first three tools are offered for each kind; the rest depend on the kind of signer.
 */
function signatureTools(record: SignatureRecord, edit: BlockEdit, base: Path): Tool[] {
  const { kind, indentIn, dateLine, dateLinePosition } = record;
  // Returns a function to run on a press. The change is applied to the record that update hands
  // over at that moment, not to the one this render saw.
  const set = (key: string, value: unknown) => () => edit.update((whole) => setIn(whole, [...base, key], value));
  /** Takes the part away when it is there; else adds it empty, with the caret in it. */
  const part = (
    label: string,
    icon: Tool["icon"],
    key: keyof SignatureRecord,
    empty: unknown,
    caret: Path = [],
  ): Tool => {
    // Only undefined counts as absent. A part just added as "" or [""] is there, so its tool shows
    // pressed and the next press removes it.
    const isThere = getIn(record, [key]) !== undefined;
    return {
      label,
      icon,
      pressed: isThere,
      run: () => {
        // Asked for before the update, because the field to focus doesn't exist until the record
        // has the part. For a jurat at base [] the path is jurat, text, 0, with the caret at
        // offset 0.
        if (!isThere) edit.focusLater([...base, key, ...caret], 0);
        set(key, isThere ? undefined : empty)();
      },
    };
  };
  // The position is either "below" or not set. Its tool is listed only while a date line exists,
  // even an empty one.
  const isBelow = dateLinePosition === "below";
  return [
    esignTool(record, edit, base),
    {
      label: "Signature at the margin",
      icon: <IndentDecrease />,
      pressed: indentIn === 0,
      run: set("indentIn", indentIn === 0 ? undefined : 0),
    },
    part("Lines above the signature", <ListStart />, "linesAbove", [""], [0]),
    ...(kind === "filer"
      ? [
          part("Closing", <MessageSquareQuote />, "closing", ""),
          part("Date line", <CalendarDays />, "dateLine", ""),
          ...(dateLine === undefined
            ? []
            : [
                {
                  label: "Date line below the signature",
                  icon: <ArrowUpDown />,
                  pressed: isBelow,
                  run: set("dateLinePosition", isBelow ? undefined : "below"),
                },
              ]),
        ]
      : []),
    ...(kind === "declarant"
      ? [
          part("Attestation", <ScrollText />, "attestation", [""], [0]),
          part("Jurat", <Stamp />, "jurat", { text: [""] }, ["text", 0]),
        ]
      : []),
    ...(kind === "judge" ? [part("Copies furnished", <Mail />, "copiesTo", [""], [0])] : []),
  ];
}

/**
 * Reads nothing but esign from the record and is exported, so it can be offered without the other
 * signature tools.
 */
export const esignTool = ({ esign }: SignatureRecord, edit: BlockEdit, base: Path): Tool => ({
  label: "Electronic signature",
  icon: <PenLine />,
  pressed: esign === true,
  // Switching off writes undefined and not false, so the record has one form for "not electronic".
  run: () => edit.update((whole) => setIn(whole, [...base, "esign"], esign ? undefined : true)),
});
