/** Support staff may have been let into single matters of a firm: the rest of it stays closed to them, and says so. */
import type { ReactNode } from "react";
import { Page, PrimaryButton, tellFailure } from "../kit";
import { usePlatform } from "./platform";
import { type UserOrganization, useEnterFirm, useUser } from "./session/user";

export const useHasWholeFirm = (): boolean => !useUser().activeOrg?.onlySomeMatters;

export function WholeFirm({ as: Room, children }: { as: "main" | "div"; children: ReactNode }) {
  const { activeOrg } = useUser();
  if (!activeOrg?.onlySomeMatters) return children;
  return (
    // A page that owns the window has no bar above it.
    <Room className={Room === "main" ? "pt-14" : ""}>
      <OnlySomeMatters firm={activeOrg} />
    </Room>
  );
}

export function OnlySomeMatters({ firm }: { firm: UserOrganization }) {
  const { navigate } = usePlatform();
  const workIn = useEnterFirm();
  // Whoever works in their own place just now would find their own matters there.
  const openMatters = () =>
    workIn({ organizationId: firm._id }).then(() => navigate("/matters"), tellFailure("firm-switcher"));
  return (
    <Page
      title="Your support access doesn’t cover this"
      facts={`${firm.name} let you into single matters. You find them under Matters.`}
    >
      <div>
        <PrimaryButton onClick={openMatters}>Open Matters</PrimaryButton>
      </div>
    </Page>
  );
}
