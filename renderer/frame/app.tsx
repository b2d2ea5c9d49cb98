import type { ComponentType } from "react";
import { PassingNotices, TooltipHost } from "../kit";
import { AuthProvider } from "../platform/session/auth";
import { SyncClientProvider } from "../platform/session/sync-auth";
import { UserProvider } from "../platform/session/user";
import { AuthedApp } from "./authed-app";
import { ErrorBoundary } from "./error-screen";
import { UpdateScreens } from "./updates";

/** Everything the user sees. */
export const App = (props: { Gallery?: ComponentType }) => (
  <ErrorBoundary>
    <TooltipHost />
    <UpdateScreens />
    <PassingNotices />
    <AuthProvider>
      <SyncClientProvider>
        <UserProvider>
          <AuthedApp {...props} />
        </UserProvider>
      </SyncClientProvider>
    </AuthProvider>
  </ErrorBoundary>
);
