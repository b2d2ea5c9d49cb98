/** Support staff may have been let into single matters of a firm: the rest of it stays closed to them, and says so. */
import type { ReactNode } from "react";
import { EmptyState, PrimaryButton } from "../kit";
import { usePlatform } from "./platform";
import { useUser } from "./session/user";

export const useHasWholeFirm = (): boolean => !useUser().activeOrg?.onlySomeMatters;

export function WholeFirm({ as: Room, children }: { as: "main" | "div"; children: ReactNode }) {
  const { activeOrg } = useUser();
  if (!activeOrg?.onlySomeMatters) return children;
  return (
    <Room>
      <OnlySomeMatters firmName={activeOrg.name} />
    </Room>
  );
}

export function OnlySomeMatters({ firmName }: { firmName: string }) {
  const { navigate } = usePlatform();
  return (
    <div className="grid min-h-80 place-items-center px-6">
      <EmptyState
        title="Your support access doesn’t cover this"
        sub={`${firmName} let you into single matters. You find them under Matters.`}
      >
        <PrimaryButton onClick={() => navigate("/matters")}>Open Matters</PrimaryButton>
      </EmptyState>
    </div>
  );
}
