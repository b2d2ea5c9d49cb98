/** The filter expressions of a query, as the official API writes them down. */
import { compareValues, type JSONValue, jsonToConvex, type Value } from "convex/values";
import { type Document, valueAt } from "./indexes";

/**
 * Only the first key of such an object is read, so each one holds a single operator, as in {"$eq":
 * [{"$field": "age"}, {"$literal": 3}]}.
 */
export type Expression = { [operator: string]: JSONValue };

type Computed = (document: Document) => Value | undefined;

type Numeric = (a: number, b: number) => number;

const COMPARISONS: Record<string, (order: number) => boolean> = {
  $eq: (order) => order === 0,
  $neq: (order) => order !== 0,
  $lt: (order) => order < 0,
  $lte: (order) => order <= 0,
  $gt: (order) => order > 0,
  $gte: (order) => order >= 0,
};

/** Integers and numbers alike: the operators mean the same for both. */
const ARITHMETIC: Record<string, Numeric> = {
  $add: (a, b) => a + b,
  $sub: (a, b) => a - b,
  $mul: (a, b) => a * b,
  $div: (a, b) => a / b,
  $mod: (a, b) => a % b,
};

/**
 * The expression is compiled once, and the result then runs for each document. Only an exact true
 * lets a document through: a filter that yields 1, null or undefined rejects it.
 */
export function compileFilter(expression: JSONValue): (document: Document) => boolean {
  const compute = compile(expression as Expression);
  return (document) => compute(document) === true;
}

function compile(expression: Expression): Computed {
  const [[operator, operand] = ["", null]] = Object.entries(expression);
  if (operator === "$field") {
    const path = String(operand).split(".");
    return (document) => valueAt(document, path);
  }
  if (operator === "$literal") {
    const value = literal(operand);
    return () => value;
  }
  // $field and $literal have to return before this, since their operands are not expressions. A
  // lone operand, as $not may have, becomes a list of one.
  const parts = (Array.isArray(operand) ? operand : [operand]).map((part) => compile(part as Expression));
  const [first = () => undefined, second = () => undefined] = parts;
  const comparison = COMPARISONS[operator];
  if (comparison) return (document) => comparison(compareValues(first(document), second(document)));
  const arithmetic = ARITHMETIC[operator];
  // The casts change nothing at run time, so bigints stay bigints: 7n / 2n gives 3n where 7 / 2
  // gives 3.5, and mixing the two kinds throws.
  if (arithmetic) return (document) => arithmetic(first(document) as number, second(document) as number);
  switch (operator) {
    case "$neg":
      return (document) => -(first(document) as number);
    case "$not":
      // An absent field is not true either, so $not of it gives true.
      return (document) => first(document) !== true;
    case "$and":
      // Stops at the first part that fails. With an empty list $and holds and $or does not.
      return (document) => parts.every((part) => part(document) === true);
    case "$or":
      return (document) => parts.some((part) => part(document) === true);
  }
  throw new Error(`Unknown filter operator "${operator}".`);
}

/** A value as queries write it down, where an absent field has a form of its own. */
export function literal(json: JSONValue): Value | undefined {
  const isAbsent = typeof json === "object" && json !== null && "$undefined" in json;
  return isAbsent ? undefined : jsonToConvex(json);
}
