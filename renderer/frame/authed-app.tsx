import { HashRouter } from "react-router";
import { FirstRunGate } from "./gates/first-run-gate";
import { LockedShell } from "./gates/locked-shell";
import { SignIn } from "./gates/sign-in";
import { GlobalHosts } from "./hosts";
import { AppRoutes } from "./routes";
import { useAuth } from "./session/auth";

/** Decides whether the user may enter, and opens the application once they may. */
export function AuthedApp() {
  const { session, tokens } = useAuth();
  if (session?.state === "locked") return <LockedShell />;
  if (!tokens) return <SignIn notice={session?.notice} />;
  return (
    <FirstRunGate>
      {/* Without transitions a change of address is drawn at once, so that the old and the new look can fade. */}
      <HashRouter useTransitions={false}>
        <GlobalHosts>
          <AppRoutes />
        </GlobalHosts>
      </HashRouter>
    </FirstRunGate>
  );
}
