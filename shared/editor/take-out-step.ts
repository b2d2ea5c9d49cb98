/** Takes proposed words out, unless somebody has decided at the same moment that they stay, or has written between them. */
import { type Node, Slice } from "@tiptap/pm/model";
import { type Mappable, ReplaceStep, Step, StepResult } from "@tiptap/pm/transform";
import { isSuggestionMark } from "./text-marks";

export class TakeOutStep extends ReplaceStep {
  constructor(from: number, to: number) {
    super(from, to, Slice.empty);
  }

  override apply(doc: Node): StepResult {
    // The check reads the document that the step is applied to, so a decision that got there first
    // makes the step fail.
    if (!isProposed(doc, this.from, this.to)) return StepResult.fail("Somebody else has decided on these words.");
    return super.apply(doc);
  }

  override map(mapping: Mappable): ReplaceStep | null {
    const mapped = super.map(mapping);
    // The inherited mapping returns a plain `ReplaceStep`; wrapping it again keeps the check in
    // `apply` through rebasing. A range with nothing left in it drops the step.
    return mapped && mapped.from < mapped.to ? new TakeOutStep(mapped.from, mapped.to) : null;
  }

  override merge(): ReplaceStep | null {
    // Merged with its neighbour it would become a plain `ReplaceStep` and lose the check.
    return null;
  }

  override toJSON(): object {
    return { stepType: "takeOut", from: this.from, to: this.to };
  }

  static override fromJSON(_schema: unknown, { from, to }: Record<string, unknown>): TakeOutStep {
    if (typeof from !== "number" || typeof to !== "number")
      throw new RangeError("Invalid input for TakeOutStep.fromJSON");
    return new TakeOutStep(from, to);
  }
}

Step.jsonID("takeOut", TakeOutStep);

function isProposed(doc: Node, from: number, to: number): boolean {
  let first = doc.nodeAt(from);
  // A list or quotation is taken out with its only line.
  while (first?.childCount === 1 && !first.isTextblock && !first.attrs.suggestion) first = first.firstChild;
  // For anything but text the block's own attribute decides, whichever kind of suggestion it
  // names.
  if (!first?.isText) return Boolean(first?.attrs.suggestion);
  let isWhole = true;
  doc.nodesBetween(from, to, (node) => {
    // Blank text needs no mark, but a single unmarked word in the range is enough to refuse.
    isWhole &&= !node.text?.trim() || node.marks.some(isSuggestionMark);
  });
  return isWhole;
}
