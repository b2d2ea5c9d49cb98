/**
 * Index keys. A tuple of values becomes one text, so that comparing two texts compares the tuples
 * in the order the official API promises: absent, null, integers, numbers, booleans, texts, bytes, lists, objects.
 */
import type { Value } from "convex/values";

/** Half-open: from `low` up to, without, `high`. */
export type KeyRange = { low: string; high: string };

/** Above everything that can follow a complete value. */
const ABOVE = "\uffff";
const END = "\u0000";

export function encodeKey(values: (Value | undefined)[]): string {
  let key = "";
  for (const value of values) key += encodeValue(value);
  return key;
}

/** Everything that begins with the given complete values. */
export const rangeOf = (prefix: string): KeyRange => ({ low: prefix, high: prefix + ABOVE });

/** The smallest text after `key` that no key between the two can have. */
export const justAfter = (key: string): string => key + END;

export const isWithin = (key: string, range: KeyRange): boolean => range.low <= key && key < range.high;

function encodeValue(value: Value | undefined): string {
  if (value === undefined) return "\u0001";
  if (value === null) return "\u0002";
  switch (typeof value) {
    case "bigint":
      return `\u0003${encodeInteger(value)}`;
    case "number":
      return `\u0004${encodeNumber(value)}`;
    case "boolean":
      return value ? "\u0005\u0002" : "\u0005\u0001";
    case "string":
      return `\u0006${encodeText(value)}${END}`;
  }
  if (value instanceof ArrayBuffer) return `\u0007${encodeText(Buffer.from(value).toString("latin1"))}${END}`;
  if (Array.isArray(value)) return `\u0008${value.map(encodeValue).join("")}${END}`;
  const fields = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1));
  return `\u0009${fields.map(([name, field]) => encodeValue(name) + encodeValue(field)).join("")}${END}`;
}

const scratch = new DataView(new ArrayBuffer(8));

function encodeNumber(value: number): string {
  scratch.setFloat64(0, value);
  const high = scratch.getUint32(0);
  // Negative numbers grow downwards: turned over whole they sort below the positive ones and among themselves.
  return high >>> 31 ? eightBytes(~high, ~scratch.getUint32(4)) : eightBytes(high ^ 0x80000000, scratch.getUint32(4));
}

function encodeInteger(value: bigint): string {
  scratch.setBigInt64(0, value);
  return eightBytes(scratch.getUint32(0) ^ 0x80000000, scratch.getUint32(4));
}

function eightBytes(high: number, low: number): string {
  return String.fromCharCode(
    high >>> 24,
    (high >>> 16) & 255,
    (high >>> 8) & 255,
    high & 255,
    low >>> 24,
    (low >>> 16) & 255,
    (low >>> 8) & 255,
    low & 255,
  );
}

const NEEDS_ENCODING = /[\u0000\u0001\ud800-\uffff]/;

/** Keeps the end mark out of the text, and sorts emoji after all other characters as their UTF-8 bytes do. */
function encodeText(text: string): string {
  if (!NEEDS_ENCODING.test(text)) return text;
  let encoded = "";
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at);
    if (unit === 0) encoded += "\u0001\u0001";
    else if (unit === 1) encoded += "\u0001\u0002";
    else if (unit >= 0xe000) encoded += String.fromCharCode(unit - 0x800);
    else if (unit >= 0xd800) encoded += String.fromCharCode(unit + 0x2000);
    else encoded += text[at];
  }
  return encoded;
}
