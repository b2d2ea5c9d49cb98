/**
 * A change of one value inside a court block's record, or inside a list that a form block holds: a step like any other,
 * that leaves the other values alone.
 */
import { type Node, Slice } from "@tiptap/pm/model";
import { type Mappable, type MapResult, Step, StepMap, StepResult } from "@tiptap/pm/transform";
import { isRecord } from "../is-record";
import { isSameValue, mergeChange } from "./merge";

type Change = { path: string[]; before: unknown; after: unknown };

export class RecordStep extends Step {
  constructor(
    readonly position: number,
    readonly change: Change,
    /** Where the block keeps the record. */
    readonly attribute = "data",
  ) {
    super();
  }

  override apply(doc: Node): StepResult {
    const block = doc.nodeAt(this.position);
    if (!block?.isAtom || !(this.attribute in block.attrs)) return StepResult.fail("There is no such block any more.");
    const { path, before, after } = this.change;
    const value = changeAt(block.attrs[this.attribute], path, (current) => mergeChange(before, after, current));
    const changed = block.type.create({ ...block.attrs, [this.attribute]: value }, null, block.marks);
    const slice = new Slice(block.content.cut(0, 0).addToStart(changed), 0, 0);
    return StepResult.fromReplace(doc, this.position, this.position + block.nodeSize, slice);
  }

  override getMap(): StepMap {
    return new RecordMap(this.position);
  }

  /** Undoes what the step does to this very document, which may not be the one that it was made for. */
  override invert(doc: Node): Step {
    const { path, before, after } = this.change;
    const current = valueAt(doc.nodeAt(this.position)?.attrs[this.attribute], path);
    const undone = { path, before: mergeChange(before, after, current), after: current };
    return new RecordStep(this.position, undone, this.attribute);
  }

  override map(mapping: Mappable): Step | null {
    const { pos, deletedAfter } = mapping.mapResult(this.position, 1);
    return deletedAfter ? null : new RecordStep(pos, this.change, this.attribute);
  }

  /** Letters typed one after the other are one change, so that they are sent and undone together. */
  override merge(other: Step): Step | null {
    if (!(other instanceof RecordStep) || other.position !== this.position) return null;
    const isSamePlace = other.attribute === this.attribute && isSameValue(other.change.path, this.change.path);
    if (!isSamePlace || !isSameValue(this.change.after, other.change.before)) return null;
    return new RecordStep(this.position, { ...this.change, after: other.change.after }, this.attribute);
  }

  override toJSON(): object {
    const { path, before = null, after = null } = this.change;
    const { position, attribute } = this;
    return { stepType: "courtRecord", position, path, before, after, ...(attribute !== "data" && { attribute }) };
  }

  static override fromJSON(_schema: unknown, json: Record<string, unknown>): RecordStep {
    const { position, path, before, after, attribute = "data" } = json;
    const isPath = Array.isArray(path) && path.every((key) => typeof key === "string" && key !== "__proto__");
    if (typeof position !== "number" || !isPath || typeof attribute !== "string")
      throw new RangeError("Invalid input for RecordStep.fromJSON");
    // A missing value travels as null, which no record holds.
    return new RecordStep(position, { path, before: before ?? undefined, after: after ?? undefined }, attribute);
  }
}

Step.jsonID("courtRecord", RecordStep);

/** Moves nothing, and tells whoever removes the block at the same moment that somebody has written in it. */
export class RecordMap extends StepMap {
  constructor(readonly position: number) {
    super([position, 0, 0]);
  }

  override map(place: number): number {
    return place;
  }

  override mapResult(place: number, side = 1): MapResult {
    return StepMap.empty.mapResult(place, side);
  }

  override forEach(): void {}

  override invert(): StepMap {
    return this;
  }
}

/** The step that makes `after` of the record before it; nothing when they are alike. */
export function recordStep(
  position: number,
  before: unknown,
  after: unknown,
  attribute?: string,
): RecordStep | undefined {
  const change = smallestChange(before, after, []);
  return change && new RecordStep(position, change, attribute);
}

/** Only keys lead to a value: places in a list move when somebody else adds an item. */
function smallestChange(before: unknown, after: unknown, path: string[]): Change | undefined {
  if (isSameValue(before, after)) return undefined;
  if (!isRecord(before) || !isRecord(after)) return { path, before: before ?? undefined, after: after ?? undefined };
  const keys = [...new Set([...Object.keys(before), ...Object.keys(after)])];
  const [key, ...others] = keys.filter((each) => !isSameValue(before[each], after[each]));
  if (key === undefined || others.length > 0) return { path, before, after };
  return smallestChange(before[key], after[key], [...path, key]);
}

function valueAt(record: unknown, path: string[]): unknown {
  const found = path.reduce((value, key) => (isRecord(value) ? value[key] : undefined), record);
  return found ?? undefined;
}

function changeAt(value: unknown, path: string[], change: (current: unknown) => unknown): unknown {
  const [key, ...rest] = path;
  if (key === undefined) return change(value ?? undefined) ?? null;
  const record = isRecord(value) ? value : {};
  const changed = changeAt(record[key], rest, change);
  const { [key]: _old, ...others } = record;
  // In its old place, so that a record that is changed back is the same text again.
  if (changed === null || changed === undefined) return others;
  return { ...record, [key]: changed };
}
