/** Whether the user works in a law firm or in a company's legal department. */
import { useEdition } from "../platform/firm";
import { useUser } from "../platform/session/user";

export function useFirmEdition() {
  const { activeOrg } = useUser();
  return useEdition(activeOrg && !activeOrg.isPersonal ? activeOrg._id : undefined);
}
