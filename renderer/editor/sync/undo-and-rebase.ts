/** Changes that are undone, or moved over those of others, must not remove what somebody else has written. */
import { type Mappable, Mapping, ReplaceStep, type StepMap } from "@tiptap/pm/transform";
import { RecordMap } from "../../../shared/editor/record-step";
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

/** A removal takes what its author has seen. Where others have written in that passage meanwhile, it is left out. */
ReplaceStep.prototype.map = function (mapping: Mappable) {
  const mapped = map.call(this, mapping);
  if (!(mapped instanceof ReplaceStep)) return mapped;
  const hasGrown = mapped.to - mapped.from > this.to - this.from;
  if (this.from < this.to && !hasGrown && !takesMore(this, mapping)) return mapped;
  // What it puts in has its place all the same. Where blocks have traded places, both ends of it may have come apart.
  const { from } = mapped;
  const isRemoval = this.slice.size === 0 || (isStructural(this) && this.from < this.to);
  return isRemoval ? null : new ReplaceStep(from, from, this.slice, isStructural(this));
};

function takesMore({ from, to }: ReplaceStep, mapping: Mappable): boolean {
  const { maps, from: first, to: last } = mapping instanceof Mapping ? mapping : new Mapping([mapping as StepMap]);
  let [start, end] = [from, to];
  for (let index = first; index < last; index++) {
    const each = maps[index] as StepMap;
    [start, end] = [each.map(start, 1), each.map(end, -1)];
    // It brings nothing new.
    if (each instanceof SwapMap) continue;
    let hasNew = each instanceof RecordMap && start <= each.position && each.position < end;
    each.forEach((_from, _to, newStart, newEnd) => {
      hasNew ||= newStart < newEnd && newStart < end && newEnd > start;
    });
    // One's own steps are taken back first and done again afterwards.
    if (hasNew && !isRepeated(mapping, index)) return true;
  }
  return false;
}

const isRepeated = (mapping: Mappable, index: number) =>
  mapping instanceof Mapping && mapping.getMirror(index) !== undefined;
