/** The ids and helpers that all parts of the example firm share, such as who leads a matter. */
import type { Id } from "../../../backend/_generated/dataModel";
import type { Objects } from "../storage/objects";
import type { Insert } from "./insert";
import type { PersonName, SeedMatter } from "./matters";
import type { PartyName } from "./parties";

export type Ids<Name extends string, Table extends "users" | "parties" | "projects"> = Record<Name, Id<Table>>;
/** What every part of the seed builds on. */
export type Firm = {
  insert: Insert;
  objects: Objects;
  /**
   * One moment for the whole seed, in milliseconds, so that dates counted from it fit together.
   */
  now: number;
  organizationId: Id<"organizations">;
  people: Ids<PersonName, "users">;
  parties: Ids<PartyName, "parties">;
};

export function leadOf(matter: SeedMatter): PersonName {
  // The first lead attorney listed wins; a team without one falls to the owner.
  return entries(matter.team).find(([, role]) => role === "lead_attorney")?.[0] ?? "owner";
}

export function entries<Key extends string, Value>(record: Partial<Record<Key, Value>>): [Key, Value][] {
  // The cast drops the "partial" from the type, so a key that is present with the value undefined
  // would slip through as a Value.
  return Object.entries(record) as [Key, Value][];
}

export function keys<Key extends string>(record: Record<Key, unknown>): Key[] {
  return Object.keys(record) as Key[];
}

export function named<Name extends string, Value>(names: readonly Name[], values: Value[]): Record<Name, Value> {
  // Pairs by position, so both lists need the same order and length. A missing value becomes
  // undefined, though the type denies it.
  return Object.fromEntries(names.map((name, i) => [name, values[i]])) as Record<Name, Value>;
}

export function pick<Item extends object, Key extends keyof Item>(item: Item, names: Key[]): Pick<Item, Key> {
  // Leaves a missing field out altogether instead of passing it on as undefined.
  return Object.fromEntries(names.flatMap((name) => (item[name] === undefined ? [] : [[name, item[name]]]))) as Pick<
    Item,
    Key
  >;
}
