/** Support staff may have been let into single matters of a firm: the rest of it stays closed to them, and says so. */
import type { ReactNode } from "react";
import { Page, PrimaryButton } from "../kit";
import { usePlatform } from "./platform";
import { useUser } from "./session/user";

export const useHasWholeFirm = (): boolean => !useUser().activeOrg?.onlySomeMatters;

export function WholeFirm({ as: Room, children }: { as: "main" | "div"; children: ReactNode }) {
  const { activeOrg } = useUser();
  if (!activeOrg?.onlySomeMatters) return children;
  return (
    // A page that owns the window has no bar above it.
    <Room className={Room === "main" ? "pt-14" : ""}>
      <OnlySomeMatters firmName={activeOrg.name} />
    </Room>
  );
}

export function OnlySomeMatters({ firmName }: { firmName: string }) {
  const { navigate } = usePlatform();
  return (
    <Page
      title="Your support access doesn’t cover this"
      facts={`${firmName} let you into single matters. You find them under Matters.`}
    >
      <div>
        <PrimaryButton onClick={() => navigate("/matters")}>Open Matters</PrimaryButton>
      </div>
    </Page>
  );
}
