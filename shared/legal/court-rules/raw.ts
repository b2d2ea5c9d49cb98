/**
 * Takes texts, numbers and lists out of the court-format registry's answers; a value of the wrong kind counts as
 * missing.
 */
import { isRecord } from "../../is-record";

export type Raw = Record<string, unknown>;

/** The members that are records. */
export function listOf(value: unknown): Raw[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

/** Trimmed; a blank text counts as none. */
export function filledText(value: unknown): string | undefined {
  return typeof value === "string" && value.trim() !== "" ? value.trim() : undefined;
}

export function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.flatMap((text) => filledText(text) ?? []) : [];
}

export function numberOf(value: unknown): number | undefined {
  return typeof value === "number" && Number.isFinite(value) ? value : undefined;
}

/** Those of the members that are texts. */
export function texts<Key extends string>(raw: Raw, keys: readonly Key[]): Partial<Record<Key, string>> {
  return pick(raw, keys, filledText);
}

export function numbers<Key extends string>(raw: Raw, keys: readonly Key[]): Partial<Record<Key, number>> {
  return pick(raw, keys, numberOf);
}

/** Those of the members that are exactly true. */
export function flags<Key extends string>(raw: Raw, keys: readonly Key[]): Partial<Record<Key, true>> {
  return pick(raw, keys, (value) => value === true || undefined);
}

function pick<Key extends string, Value>(
  raw: Raw,
  keys: readonly Key[],
  read: (value: unknown) => Value | undefined,
): Partial<Record<Key, Value>> {
  const found: Partial<Record<Key, Value>> = {};
  for (const key of keys) {
    const value = read(raw[key]);
    if (value !== undefined) found[key] = value;
  }
  return found;
}
