/** The words for kinds of numbers and addresses; a company has no home. */
import type { Client } from "../page/client-facts";

export type Phone = Client["phones"][number];
export type Address = Client["addresses"][number];

export const PHONE_KINDS = ["cell", "home", "work", "other"] as const satisfies readonly Phone["kind"][];
export const PHONE_LABEL: Record<Phone["kind"], string> = { cell: "Cell", home: "Home", work: "Work", other: "Other" };
export const COMPANY_PHONE_LABEL: Record<Phone["kind"], string> = {
  cell: "Mobile",
  home: "Other",
  work: "Main",
  other: "Other",
};

export const ADDRESS_KINDS = ["home", "work", "mailing", "other"] as const satisfies readonly Address["kind"][];
export const ADDRESS_LABEL: Record<Address["kind"], string> = {
  home: "Home",
  work: "Office",
  mailing: "Mailing",
  other: "Other",
};

/** The choices for one row; a stored home of a company stays what it is. */
export const kindOptions = <Kind extends string>(
  kinds: readonly Kind[],
  labels: Record<Kind, string>,
  { isCompany, current }: { isCompany: boolean; current: Kind },
) =>
  kinds
    .filter((kind) => !isCompany || kind !== "home" || kind === current)
    .map((kind) => ({ value: kind, label: labels[kind] }));
