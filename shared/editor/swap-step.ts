/** Two neighbouring stretches of the paper trade places, with all that somebody types into them at the same moment. */
import { type Node, Slice } from "@tiptap/pm/model";
import { type Mappable, type MapResult, Step, StepMap, StepResult } from "@tiptap/pm/transform";

export class SwapStep extends Step {
  /** The first stretch begins at `from`, the second one at `middle`. */
  constructor(
    readonly from: number,
    readonly middle: number,
    readonly to: number,
  ) {
    super();
  }

  override apply(doc: Node): StepResult {
    const { from, middle, to } = this;
    // Only places between top-level blocks have depth 0. If another edit has left one of the three
    // inside a block, the step fails instead of cutting that block apart.
    if ([from, middle, to].some((place) => doc.resolve(place).depth > 0)) {
      return StepResult.fail("These blocks are no neighbours any more.");
    }
    const swapped = doc.slice(middle, to).content.append(doc.slice(from, middle).content);
    return StepResult.fromReplace(doc, from, to, new Slice(swapped, 0, 0));
  }

  override getMap(): StepMap {
    return new SwapMap(this.from, this.middle, this.to);
  }

  override invert(): Step {
    // With 0, 4 and 10 the stretches are 4 and 6 long. Once swapped, the longer one comes first,
    // so the way back splits at 0 + 10 - 4 = 6.
    return new SwapStep(this.from, this.from + this.to - this.middle, this.to);
  }

  override map(mapping: Mappable): Step | null {
    // What is inserted at the outer edges stays outside the swap; what is inserted at `middle`
    // goes with the first stretch.
    const [from, middle, to] = [mapping.map(this.from, 1), mapping.map(this.middle, 1), mapping.map(this.to, -1)];
    // With either stretch gone there is nothing left to swap.
    return from < middle && middle < to ? new SwapStep(from, middle, to) : null;
  }

  override toJSON(): object {
    const { from, middle, to } = this;
    return { stepType: "swapBlocks", from, middle, to };
  }

  static override fromJSON(_schema: unknown, { from, middle, to }: Record<string, unknown>): SwapStep {
    if (typeof from !== "number" || typeof middle !== "number" || typeof to !== "number") {
      throw new RangeError("Invalid input for SwapStep.fromJSON");
    }
    return new SwapStep(from, middle, to);
  }
}

// This name has to equal the `stepType` in `toJSON`, or a stored step cannot be read back.
Step.jsonID("swapBlocks", SwapStep);

export class SwapMap extends StepMap {
  constructor(
    readonly from: number,
    readonly middle: number,
    readonly to: number,
  ) {
    // Whoever asks what was touched hears of both stretches.
    super([from, to - from, to - from]);
  }

  override map(place: number, side = 1): number {
    const { from, middle, to } = this;
    if (place < from || place > to || (place === from && side < 0) || (place === to && side > 0)) return place;
    // With 0, 4 and 10, place 2 moves to 8 and place 7 to 3; `middle` itself goes with the second
    // stretch, to 0.
    return place < middle ? place + to - middle : place - middle + from;
  }

  override mapResult(place: number, side = 1): MapResult {
    // Nothing in a swap counts as deleted, though the ranges given to `super` cover both
    // stretches.
    return StepMap.empty.mapResult(this.map(place, side), side);
  }

  override invert(): StepMap {
    return new SwapMap(this.from, this.from + this.to - this.middle, this.to);
  }
}
