import { isStaff } from "../../../shared/matters/roles";
import { useActiveFirm } from "../../platform/firm";
import { useUser } from "../../platform/session/user";

/** Whose usage is shown, and whether the viewer may see it: the firm's owners and admins, and the product's staff. */
export function useFirmBilling() {
  const { user: me } = useUser();
  const { firm, canManage } = useActiveFirm();
  return {
    firmOrg: firm ?? undefined,
    canViewBilling: isStaff(me) || canManage,
    loadingIdentity: firm === undefined,
  };
}
