import { TooltipHost } from "../kit";
import { AuthedApp } from "./authed-app";
import { ErrorBoundary } from "./error-screen";
import { AuthProvider } from "./session/auth";
import { SyncClientProvider } from "./session/sync-auth";
import { UserProvider } from "./session/user";
import { UpdateScreens } from "./updates";

/** Everything the user sees. */
export const App = () => (
  <ErrorBoundary>
    <TooltipHost />
    <UpdateScreens />
    <AuthProvider>
      <SyncClientProvider>
        <UserProvider>
          <AuthedApp />
        </UserProvider>
      </SyncClientProvider>
    </AuthProvider>
  </ErrorBoundary>
);
