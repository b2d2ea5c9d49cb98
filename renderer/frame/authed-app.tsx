import type { ComponentType } from "react";
import { HashRouter } from "react-router";
import { PersonalSetupProvider } from "../home/personal-setup/provider";
import { useAuth } from "../platform/session/auth";
import { areDraftsBack } from "../platform/unsent-text";
import { FirstRunGate } from "./gates/first-run-gate";
import { LockedShell } from "./gates/locked-shell";
import { SignIn } from "./gates/sign-in";
import { GlobalHosts } from "./hosts";
import { AppRoutes } from "./routes";

/** Decides whether the user may enter, and opens the application once they may. */
export function AuthedApp({ Gallery }: { Gallery?: ComponentType }) {
  const { session, tokens } = useAuth();
  const isReady = areDraftsBack.use();
  if (session?.state === "locked") return <LockedShell />;
  if (!tokens) return <SignIn notice={session?.notice} />;
  return (
    <FirstRunGate>
      {isReady && (
        // Without transitions a change of address is drawn at once, so that the old and the new look can fade.
        <HashRouter useTransitions={false}>
          <GlobalHosts>
            <PersonalSetupProvider>
              <AppRoutes Gallery={Gallery} />
            </PersonalSetupProvider>
          </GlobalHosts>
        </HashRouter>
      )}
    </FirstRunGate>
  );
}
