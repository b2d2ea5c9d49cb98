/** The firm's directory of people and organisations, as the dialogs search it. */
import { usePaginatedQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { useEffect, useMemo, useState } from "react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { plainLetters } from "../../shared/text/plain-letters";
import { prepareDirectory } from "./near-matches";

export type PartyRecord = FunctionReturnType<typeof backend.parties.list>[number];

const PAGE = 2000;
const BY_NAME = new Intl.Collator("en");

/** Everybody on file, and those of them who can be picked; undefined until all have come. */
export function useDirectory(organizationId: Id<"organizations">) {
  const { results, status, loadMore } = usePaginatedQuery(
    backend.parties.listPage,
    { organizationId },
    { initialNumItems: PAGE },
  );
  useEffect(() => {
    if (status === "CanLoadMore") loadMore(PAGE);
  }, [status, loadMore]);
  // While a change comes in, what was there stays: a list that is half read would make somebody known look new.
  const [whole, setWhole] = useState<{ organizationId: string; results: PartyRecord[] }>();
  if (status === "Exhausted" && whole?.results !== results) setWhole({ organizationId, results });
  const complete = whole?.organizationId === organizationId ? whole.results : undefined;
  const directory = useMemo(() => complete?.toSorted((a, b) => BY_NAME.compare(a.name, b.name)), [complete]);
  const current = useMemo(() => directory?.filter(isCurrent), [directory]);
  useEffect(() => current && prepareDirectory(current), [current]);
  return { directory, current };
}

/** Neither closed nor merged into another record nor deleted, nor made for measurements. */
export const isCurrent = (party: PartyRecord): boolean =>
  !party.benchmark && !party.mergedInto && !party.deletedAt && !party.archivedAt;

type ClientMarks = Pick<PartyRecord, "clientOfFirm" | "clientStatus" | "isOnMatterAsClient">;

/** Or was one; the others are known as opponents, witnesses and the like. */
export const isClient = ({ clientOfFirm, clientStatus, isOnMatterAsClient }: ClientMarks): boolean =>
  clientOfFirm !== undefined || clientStatus !== undefined || isOnMatterAsClient === true;

type Named = Pick<PartyRecord, "name" | "aliases">;
const plainNames = new WeakMap<Named, string[]>();

/** Whether the party goes by a name that holds the text, which is in plain letters. */
export function isNamed(party: Named, text: string): boolean {
  let names = plainNames.get(party);
  if (!names) {
    names = [party.name, ...party.aliases].map((name) => plainLetters(name));
    plainNames.set(party, names);
  }
  return names.some((name) => name.includes(text));
}
