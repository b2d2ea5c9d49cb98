/** What a paper asks the court for. */
import { NodeViewWrapper, type ReactNodeViewProps } from "@tiptap/react";
import { ListOrdered } from "lucide-react";
import { Fragment } from "react";
import type { WhereforeRecord } from "../../../shared/editor/records";
import { useBlockEdit } from "./block-edit";
import { LabelledLine, TEXT } from "./certificate";
import { Field } from "./field";
import { atomGaps, BlockTools, GapHost, line, lineMark } from "./lines";
import { isTexts, setIn } from "./paths";
import { UnknownBlock } from "./unknown-block";

/**
 * Takes a position counted from 0. Numbered style gives "1." for 0. Otherwise 97 is the character
 * code of "a", so 0 gives (a) and 25 gives (z). Past the alphabet it falls back to numbers: 26
 * gives (27).
 */
export const whereforeLabel = (index: number, style: string | undefined): string => {
  if (style === "numbered") return `${index + 1}.`;
  return `(${index < 26 ? String.fromCharCode(97 + index) : index + 1})`;
};

/**
 * Draws the lead line and below it one labelled line for each item. Labels are worked out from the
 * position at each render and not stored, so adding or removing an item relabels those after it.
 */
export function CourtWhereforeView(props: ReactNodeViewProps) {
  const edit = useBlockEdit(props);
  const { data, suggestion } = props.node.attrs;
  // Items may be missing here, as the cast is no check. The isTexts test covers blocks with data,
  // and items are mapped only when there is data, so an empty block never reaches the map.
  const { items, style } = edit.read() as WhereforeRecord;
  if (data && !isTexts(items)) return <UnknownBlock name="tde-court-wherefore" suggestion={suggestion} />;
  // Gap 0 is above the lead and gap index + 1 above an item, so three items use gaps 0 to 3.
  const gaps = atomGaps(props.decorations as never);
  const isNumbered = style === "numbered";
  const numbered = {
    label: "Numbered relief",
    icon: <ListOrdered />,
    pressed: isNumbered,
    // Letters are the default and are stored as no style at all; only "numbered" is ever written.
    run: () => edit.update((record) => setIn(record, ["style"], isNumbered ? undefined : "numbered")),
  };
  return (
    <NodeViewWrapper
      className="tde-court-wherefore"
      data-tde-block=""
      data-suggestion={suggestion}
      style={line("body")}
    >
      {data && (
        <>
          <BlockTools edit={edit} tools={[numbered]} />
          <GapHost render={gaps.get(0)} />
          <Field edit={edit} path={["lead"]} as="line" attrs={lineMark()} style={TEXT} />
          {items.map((_, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: an item is known by its place
            <Fragment key={index}>
              <GapHost render={gaps.get(index + 1)} />
              <LabelledLine
                {...lineMark()}
                label={whereforeLabel(index, style)}
                labelIn={0.5}
                insetIn={1}
                style={{ textAlign: TEXT.textAlign }}
              >
                <Field edit={edit} path={["items", index]} list={{ path: ["items"], index, min: 1 }} />
              </LabelledLine>
            </Fragment>
          ))}
        </>
      )}
    </NodeViewWrapper>
  );
}
