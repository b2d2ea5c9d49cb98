/** The values on a client's card, of which an empty one is opened to be filled in. */
import { type ReactNode, useState } from "react";
import { Collapse } from "../../kit";
import { useSaveParty } from "../../people/conflicts/save-party";
import { type Client, isOrganization } from "../page/client-facts";

/** An empty value that has been opened to be filled in. */
export type Slot = "industry" | "aka" | "dob" | "legalName" | "form" | "state" | "primaryContact" | "email";
export type ClientFields = ReturnType<typeof useClientFields>;

export function useClientFields(client: Client, canEdit: boolean) {
  const { save, question } = useSaveParty(client._id);
  const [adding, setAdding] = useState<Slot>();
  return {
    client,
    canEdit,
    isOrg: isOrganization(client),
    aliases: client.aliases.filter((alias) => alias.trim() !== ""),
    addresses: client.addresses.filter(({ value }) => value.trim() !== ""),
    save,
    question,
    adding,
    setAdding,
    isOpen: (slot: Slot, value: string | undefined) => Boolean(value) || adding === slot,
    /** What the field of the value is given. */
    slot: (id: Slot, value: string | undefined) => ({
      value,
      canEdit,
      autoEdit: adding === id,
      onEditEnd: () => setAdding(undefined),
    }),
  };
}

/** The place of a value, which closes when the value is gone. */
export const Fold = (props: { open: boolean; children: ReactNode }) => (
  <Collapse openMs={300} closeMs={200} {...props} />
);
