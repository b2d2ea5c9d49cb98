/** The firm's directory of people and organisations, as the dialogs search it. */
import { useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { useEffect, useMemo } from "react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { prepareDirectory } from "./near-matches";

export type PartyRecord = FunctionReturnType<typeof backend.parties.list>[number];

/** Everybody on file, and those of them who can be picked; undefined while loading. */
export function useDirectory(organizationId: Id<"organizations">) {
  const directory = useQuery(backend.parties.list, { organizationId });
  const current = useMemo(() => directory?.filter(isCurrent), [directory]);
  useEffect(() => current && prepareDirectory(current), [current]);
  return { directory, current };
}

/** Neither closed nor merged into another record nor deleted, nor made for measurements. */
export const isCurrent = (party: PartyRecord): boolean =>
  !party.benchmark && !party.mergedInto && !party.deletedAt && !party.archivedAt;

type Named = Pick<PartyRecord, "name" | "aliases">;
const smallNames = new WeakMap<Named, string[]>();

/** Whether the party goes by a name that holds the text, which is in small letters. */
export function isNamed(party: Named, text: string): boolean {
  let names = smallNames.get(party);
  if (!names) {
    names = [party.name, ...party.aliases].map((name) => name.toLowerCase());
    smallNames.set(party, names);
  }
  return names.some((name) => name.includes(text));
}
