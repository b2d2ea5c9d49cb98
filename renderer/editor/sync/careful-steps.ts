/** Steps that are taken back, or moved over those of others, must not remove what somebody else has written. */
import { type Mappable, type Mapping, ReplaceStep } from "@tiptap/pm/transform";
import { SwapMap } from "../../../shared/editor/swap-step";

const isStructural = (step: ReplaceStep): boolean =>
  // @ts-expect-error The flag is left out of the types.
  step.structure;

/**
 * Taking back a split joins the two halves again, and by itself removes whatever somebody else has put between them.
 * With its flag kept, such a step fails instead, and the history passes it over.
 */
ReplaceStep.prototype.invert = function (doc) {
  return new ReplaceStep(this.from, this.from + this.slice.size, doc.slice(this.from, this.to), isStructural(this));
};

const map = ReplaceStep.prototype.map;

/** Where blocks have traded places, the ends of a step may have come to stand around the text of others. */
ReplaceStep.prototype.map = function (mapping: Mappable) {
  const mapped = map.call(this, mapping);
  const hasSwaps = (mapping as Partial<Mapping>).maps?.some((each) => each instanceof SwapMap);
  if (!hasSwaps || !(mapped instanceof ReplaceStep) || mapped.to - mapped.from <= this.to - this.from) return mapped;
  // What only puts something in still does so; a removal that has grown is left out.
  return this.from === this.to ? new ReplaceStep(mapped.from, mapped.from, this.slice, isStructural(this)) : null;
};
