/** Who was served with a paper, and how. */
import { NodeViewWrapper, type ReactNodeViewProps } from "@tiptap/react";
import { List, ListOrdered, UserPlus } from "lucide-react";
import type { CSSProperties } from "react";
import { type CertificateRecord, type ServiceRecipient, withRecipients } from "../../../shared/editor/records";
import { type BlockEdit, useBlockEdit } from "./block-edit";
import { Field } from "./field";
import { BlockTools, line, type Tool } from "./lines";
import { isTexts, setIn } from "./paths";
import { esignTool, SignatureLines } from "./signature";
import { isSignature } from "./signature-parts";
import { UnknownBlock } from "./unknown-block";

export const CERTIFICATE_HEADING = "CERTIFICATE OF SERVICE";

export function CourtCertificateView(props: ReactNodeViewProps) {
  // The wrapped edit is handed to all parts below, so that their paths count into the same lists
  // that this view reads.
  const edit = withLists(useBlockEdit(props));
  const { data, suggestion } = props.node.attrs;
  const record = edit.read() as CertificateRecord;
  // Checked before drawing, because the lists are mapped over and a value of another shape would
  // throw.
  if (data && !isCertificate(record)) return <UnknownBlock name="tde-court-certificate" suggestion={suggestion} />;
  const { served = [], serviceList = [], serviceListStyle, signature } = record;
  return (
    <NodeViewWrapper className="tde-court-certificate" data-tde-block="" data-suggestion={suggestion}>
      {data && (
        <>
          <BlockTools edit={edit} tools={certificateTools(edit, record)} />
          <div style={line("certificateOfService")}>
            <Field edit={edit} path={["heading"]} fallback={CERTIFICATE_HEADING} as="line" style={HEADING} />
            <Field edit={edit} path={["text"]} as="line" style={TEXT} />
            {served.map((_, index) => (
              <LabelledLine
                // biome-ignore lint/suspicious/noArrayIndexKey: a document is known by its place
                key={index}
                label={`${index + 1}.`}
                labelIn={0.5}
                insetIn={1}
                style={index === served.length - 1 ? { marginBottom: "6pt" } : {}}
              >
                <Field
                  edit={edit}
                  path={["served", index]}
                  list={{ path: ["served"], index, min: 1, dropWhenEmpty: true }}
                />
              </LabelledLine>
            ))}
          </div>
          <div style={line("serviceList")}>
            {serviceList.map((_, index) => (
              <Recipient
                // biome-ignore lint/suspicious/noArrayIndexKey: a recipient is known by their place
                key={index}
                edit={edit}
                list={serviceList}
                index={index}
                isBulleted={serviceListStyle === "bullets"}
              />
            ))}
          </div>
          {signature && <SignatureLines record={{ ...signature, kind: "filer" }} edit={edit} base={["signature"]} />}
        </>
      )}
    </NodeViewWrapper>
  );
}

/** Drafts that were opened in earlier versions hold their recipients as they were drafted. */
const withLists = (edit: BlockEdit): BlockEdit => ({
  ...edit,
  // Reading and updating must both convert. A path such as ["serviceList", 1, "lines"] is taken
  // from what was read, and has to fit the record that the change receives. The converted lists
  // are stored with the first update.
  read: () => withRecipients(edit.read()),
  update: (change, burst) => edit.update((record) => change(withRecipients(record)), burst),
});

/**
 * The space above follows the size of the page's letters: at 12pt, also used when the variable is
 * unset, it is 24pt.
 */
const HEADING: CSSProperties = {
  minHeight: "1lh",
  textAlign: "center",
  fontWeight: "bold",
  marginTop: "calc(2 * var(--tde-size, 12pt))",
  marginBottom: "12pt",
};
/**
 * The page sets indent and alignment through variables, with 0.5in and left where it sets none.
 * The cast is there because the type of `textAlign` knows no var().
 */
export const TEXT: CSSProperties = {
  minHeight: "1lh",
  textIndent: "var(--tde-first-indent, 0.5in)",
  textAlign: "var(--tde-align, left)" as "left",
};

/**
 * `insetIn` is where the text stands and `labelIn` how far the label reaches back from it: 1 and
 * 0.5 put the label at 0.5in and the text at 1in. The label's box is as wide as that step, so the
 * first line starts level with the others.
 */
type LabelledProps = {
  label: string;
  labelIn: number;
  insetIn: number;
  style?: CSSProperties;
  children: React.ReactNode;
};

/** The label hangs before the first line. */
export const LabelledLine = ({ label, labelIn, insetIn, style, children, ...marks }: LabelledProps) => (
  <div {...marks} style={{ minHeight: "1lh", paddingLeft: `${insetIn}in`, textIndent: `-${labelIn}in`, ...style }}>
    <span style={{ display: "inline-block", width: `${labelIn}in`, textIndent: 0 }}>{label}</span>
    {children}
  </div>
);

type RecipientProps = { edit: BlockEdit; list: ServiceRecipient[]; index: number; isBulleted: boolean };

function Recipient({ edit, list, index, isBulleted }: RecipientProps) {
  const path = ["serviceList", index, "lines"];
  const lines = list[index]?.lines ?? [];
  // Both styles below draw their lines through this, so keys behave alike in them. Only the first
  // line of a bulleted recipient is inline, since it shares its line with the bullet.
  const field = (row: number) => (
    <Field
      key={row}
      edit={edit}
      path={[...path, row]}
      list={{ path, index: row, min: 1 }}
      as={isBulleted && row === 0 ? "inline" : "line"}
      style={isBulleted && row === 0 ? {} : { minHeight: "1lh" }}
      onEnter={(isEmpty) => {
        // A line with text, and the first line even when empty, are not handled here. An empty
        // line further down ends the recipient, and the caret moves to a new one behind it.
        if (!isEmpty || row === 0) return false;
        writeRecipients(edit, index + 1, (recipients) =>
          recipients.toSpliced(index, 1, { lines: lines.slice(0, -1) }, { lines: [""] }),
        );
        return true;
      }}
      onBackspaceEmpty={() => {
        // The recipient goes only if this is its single line and others remain. The caret then
        // moves to the first line of the one before; for the first recipient it stays at place 0,
        // where the next one moves up.
        if (lines.length > 1 || list.length === 1) return false;
        writeRecipients(edit, Math.max(0, index - 1), (recipients) => recipients.toSpliced(index, 1));
        return true;
      }}
    />
  );
  if (!isBulleted)
    return <div style={{ paddingLeft: "1in", marginBottom: "8pt" }}>{lines.map((_, row) => field(row))}</div>;
  // The first line stands beside the bullet and the rest follow below. As `slice(1)` counts from 0
  // again, `row + 1` restores the place in `lines`; without it the second line would edit the
  // first.
  return (
    <div style={{ paddingLeft: "0.5in" }}>
      <LabelledLine label="•" labelIn={0.25} insetIn={0}>
        {field(0)}
      </LabelledLine>
      {lines.slice(1).map((_, row) => field(row + 1))}
    </div>
  );
}

/**
 * `caretIn` counts in the list as it will be after the change, and the caret goes to the start of
 * that recipient's first line. A record without a list hands `change` an empty one, so the first
 * recipient can be added the same way.
 */
function writeRecipients(edit: BlockEdit, caretIn: number, change: (list: ServiceRecipient[]) => ServiceRecipient[]) {
  edit.focusLater(["serviceList", caretIn, "lines", 0], 0);
  edit.update((record) => ({ ...record, serviceList: change((record as CertificateRecord).serviceList ?? []) }));
}

function certificateTools(
  edit: BlockEdit,
  { served, serviceList = [], serviceListStyle, signature }: CertificateRecord,
): Tool[] {
  const isBulleted = serviceListStyle === "bullets";
  return [
    {
      label: "Documents served",
      icon: <ListOrdered />,
      pressed: served !== undefined,
      // Turning it on starts the list with one empty document and puts the caret there. Turning it
      // off drops the list with what was written in it.
      run: () => {
        if (!served) edit.focusLater(["served", 0], 0);
        edit.update((record) => setIn(record, ["served"], served ? undefined : [""]));
      },
    },
    {
      label: "Service list as bullets",
      icon: <List />,
      pressed: isBulleted,
      // Plain is the absence of a style, so switching bullets off clears the value.
      run: () => edit.update((record) => setIn(record, ["serviceListStyle"], isBulleted ? undefined : "bullets")),
    },
    {
      label: "Add a recipient",
      icon: <UserPlus />,
      // The present length is the place of the new recipient: with two in the list, the caret goes
      // to index 2.
      run: () => writeRecipients(edit, serviceList.length, (list) => [...list, { lines: [""] }]),
    },
    ...(signature ? [esignTool(signature, edit, ["signature"])] : []),
  ];
}

/**
 * A part may be absent, but one that is there must have the right shape. An empty service list
 * passes, and a null entry in it fails the test without throwing.
 */
export function isCertificate({ served, serviceList, signature }: CertificateRecord): boolean {
  const hasList =
    serviceList === undefined || (Array.isArray(serviceList) && serviceList.every((each) => isTexts(each?.lines)));
  return hasList && (served === undefined || isTexts(served)) && (signature === undefined || isSignature(signature));
}
