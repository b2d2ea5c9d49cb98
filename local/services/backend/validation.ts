/** Checks values against the validators that functions and tables declare. */
import { compareValues, type JSONValue, jsonToConvex, type Value } from "convex/values";
import type { Ids } from "./ids";

type Field = { fieldType: Validator; optional: boolean };

export type Validator =
  | { type: "null" | "number" | "bigint" | "boolean" | "string" | "bytes" | "any" }
  | { type: "literal"; value: JSONValue }
  | { type: "id"; tableName: string }
  | { type: "array"; value: Validator }
  | { type: "union"; value: Validator[] }
  | { type: "record"; keys: Validator; values: Field }
  | { type: "object"; value: Record<string, Field> };

const MAX_LIST_LENGTH = 8192;

/** What is wrong with the value, in words, or undefined when it fits. */
export function findFault(ids: Ids, validator: Validator, value: Value | undefined, path = ""): string | undefined {
  const place = path === "" ? "" : ` at "${path}"`;
  const expected = (what: string) => `Expected ${what}${place}, got ${describe(value)}.`;
  switch (validator.type) {
    case "any":
      return value === undefined ? expected("a value") : undefined;
    case "null":
      return value === null ? undefined : expected("null");
    case "number":
    case "bigint":
    case "boolean":
    case "string":
      return typeof value === validator.type ? undefined : expected(`a ${validator.type}`);
    case "bytes":
      return value instanceof ArrayBuffer ? undefined : expected("bytes");
    case "literal":
      return compareValues(value, jsonToConvex(validator.value)) === 0
        ? undefined
        : expected(JSON.stringify(validator.value));
    case "id":
      return typeof value === "string" && ids.tableOf(value) === validator.tableName
        ? undefined
        : expected(`an id of the table "${validator.tableName}"`);
    case "array":
      if (!Array.isArray(value)) return expected("a list");
      if (value.length > MAX_LIST_LENGTH) return `The list${place} has more than ${MAX_LIST_LENGTH} elements.`;
      return firstFault(value, (item, at) => findFault(ids, validator.value, item, `${path}[${at}]`));
    case "union": {
      const faults: string[] = [];
      for (const option of validator.value) {
        const fault = findFault(ids, option, value, path);
        if (fault === undefined) return undefined;
        faults.push(fault);
      }
      return `No allowed form fits${place}: ${faults.join(" ")}`;
    }
    case "record":
      if (!isRecord(value)) return expected("a record");
      return firstFault(
        Object.entries(value),
        ([key, item]) =>
          findFault(ids, validator.keys, key, `${path}.${key}`) ??
          findFault(ids, validator.values.fieldType, item, `${path}.${key}`),
      );
    case "object":
      return isRecord(value) ? findFieldFault(ids, validator.value, value, path) : expected("a record");
  }
  throw new Error(`Unknown validator "${JSON.stringify(validator)}".`);
}

function findFieldFault(
  ids: Ids,
  fields: Record<string, Field>,
  value: Record<string, Value | undefined>,
  path: string,
): string | undefined {
  const place = path === "" ? "" : ` at "${path}"`;
  // Inherited fields, too: functions would read them, though nothing has checked them.
  for (const name in value) {
    const isKnown = Object.hasOwn(value, name) && (value[name] === undefined || Object.hasOwn(fields, name));
    if (!isKnown) return `There is no field "${name}"${place}.`;
  }
  return firstFault(Object.entries(fields), ([name, field]) => {
    const item = Object.hasOwn(value, name) ? value[name] : undefined;
    if (item !== undefined) return findFault(ids, field.fieldType, item, path === "" ? name : `${path}.${name}`);
    return field.optional ? undefined : `The field "${name}" is missing${place}.`;
  });
}

function firstFault<Item>(items: Item[], find: (item: Item, at: number) => string | undefined): string | undefined {
  for (const [at, item] of items.entries()) {
    const fault = find(item, at);
    if (fault !== undefined) return fault;
  }
  return undefined;
}

function isRecord(value: Value | undefined): value is Record<string, Value | undefined> {
  return typeof value === "object" && value !== null && !Array.isArray(value) && !(value instanceof ArrayBuffer);
}

/** Names the kind only: values may be confidential, and the text ends up in logs. */
function describe(value: Value | undefined): string {
  if (value === undefined) return "nothing";
  if (value === null) return "null";
  if (Array.isArray(value)) return "a list";
  if (value instanceof ArrayBuffer) return "bytes";
  return typeof value === "object" ? "a record" : `a ${typeof value}`;
}
