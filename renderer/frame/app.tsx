import type { ComponentType } from "react";
import { PassingNotices, QuietBoundary, TooltipHost } from "../kit";
import { AuthProvider } from "../platform/session/auth";
import { SyncClientProvider } from "../platform/session/sync-auth";
import { UserProvider } from "../platform/session/user";
import { AuthedApp } from "./authed-app";
import { ErrorBoundary } from "./error-screen";
import { UpdateScreens } from "./updates";

/** Everything the user sees. An update must be possible whatever fails below, so it stands beside the boundary. */
export const App = (props: { Gallery?: ComponentType }) => (
  <>
    <QuietBoundary section="tooltips">
      <TooltipHost />
    </QuietBoundary>
    <UpdateScreens />
    <QuietBoundary section="notices">
      <PassingNotices />
    </QuietBoundary>
    <ErrorBoundary>
      <AuthProvider>
        <SyncClientProvider>
          <UserProvider>
            <AuthedApp {...props} />
          </UserProvider>
        </SyncClientProvider>
      </AuthProvider>
    </ErrorBoundary>
  </>
);
