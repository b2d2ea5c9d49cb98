/** The one interview about how somebody works; Today and the settings open it. */
import { createContext, type ReactNode, useContext, useMemo, useState } from "react";
import { QuietBoundary } from "../../kit";
import { lazyPart } from "../../platform/pages";
import { useUser } from "../../platform/session/user";

const RUN_MESSAGE = "Run my personal setup";
const RERUN_MESSAGE =
  "Re-run my full personal setup interview — ask every section again (my details, role and focus, risk posture, voice, output preferences), prefilled from what you know, and rewrite my profile.";

const PersonalSetupModal = lazyPart(() => import("./setup-modal"), "PersonalSetupModal");

type PersonalSetup = { open: (options?: { rerun?: boolean }) => void };

const PersonalSetupContext = createContext<PersonalSetup | null>(null);

export function PersonalSetupProvider({ children }: { children: ReactNode }) {
  const { activeOrg } = useUser();
  const [initialMessage, setInitialMessage] = useState<string>();
  // An interview under way is not replaced by a second one.
  const value = useMemo<PersonalSetup>(
    () => ({ open: ({ rerun } = {}) => setInitialMessage((now) => now ?? (rerun ? RERUN_MESSAGE : RUN_MESSAGE)) }),
    [],
  );
  return (
    <PersonalSetupContext value={value}>
      {children}
      {initialMessage && activeOrg && (
        <QuietBoundary section="personal-setup">
          <PersonalSetupModal
            organizationId={activeOrg._id}
            initialMessage={initialMessage}
            onClose={() => setInitialMessage(undefined)}
          />
        </QuietBoundary>
      )}
    </PersonalSetupContext>
  );
}

export const usePersonalSetup = () => useContext(PersonalSetupContext);

/** Opens the interview; absent where there is no organisation to hold it. */
export function useRunPersonalSetup(): PersonalSetup["open"] | undefined {
  const { activeOrg } = useUser();
  const setup = usePersonalSetup();
  return activeOrg && setup ? setup.open : undefined;
}
