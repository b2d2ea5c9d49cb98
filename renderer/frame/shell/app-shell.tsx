import { useEffect } from "react";
import { Outlet } from "react-router";
import { useWordsLeftBehind } from "../../editor/sync/words-left-behind";
import { FormGuard, QuietBoundary, useKeptPlace, useLatest } from "../../kit";
import { FormLeaveGuard } from "../../platform/leave-guard";
import { applyScale, readScale, useDisplayScale } from "../../platform/preferences";
import { useUser } from "../../platform/session/user";
import { shortcutOf } from "../../platform/shortcuts";
import { ScreenBoundary } from "../error-screen";
import { usePageArrival } from "./page-arrival";
import { AgentPermissionGate } from "./permission-gate";
import { ReconnectBanner } from "./reconnect-banner";
import { AppSidebar } from "./sidebar";
import { useSidebarFold } from "./sidebar-fold";
import { TopBar } from "./top-bar";

/** The frame of the signed-in window: the sidebar beside whatever the address shows. */
export function AppShell() {
  const { min, toggleMin } = useSidebarFold();
  useZoomKeys();
  usePageArrival();
  useKeptPlace();
  useWordsLeftBehind(useUser().user?._id);
  return (
    // Clipped and not hidden: what leads to a place in a list must not push the whole window away.
    <div data-appearance="light" className="relative flex h-dvh overflow-clip">
      <AppSidebar min={min} onToggleMin={toggleMin} />
      <FormGuard value={FormLeaveGuard}>
        <Outlet />
      </FormGuard>
      <QuietBoundary section="permission-gate">
        <AgentPermissionGate />
      </QuietBoundary>
      <QuietBoundary section="reconnect-banner">
        <ReconnectBanner />
      </QuietBoundary>
    </div>
  );
}

/** The layout of every screen but a matter's own: the top bar over the page. */
export const MainLayout = () => (
  <div className="relative flex min-w-0 flex-1 flex-col">
    <TopBar />
    {/* What the keyboard reaches stands above a bar at the page's foot. */}
    <main className="@container page-scroll min-h-0 flex-1 scroll-pb-16">
      <ScreenBoundary>
        <Outlet />
      </ScreenBoundary>
    </main>
  </div>
);

function useZoomKeys(): void {
  const { setScale } = useDisplayScale();
  const latest = useLatest(setScale);
  useEffect(() => {
    applyScale(readScale());
    const listen = (press: KeyboardEvent) => {
      const shortcut = shortcutOf(press);
      if (!shortcut || shortcut === "ask") return;
      press.preventDefault();
      latest.current({ larger: readScale() + 0.1, smaller: readScale() - 0.1, usualSize: 1 }[shortcut]);
    };
    window.addEventListener("keydown", listen);
    return () => window.removeEventListener("keydown", listen);
  }, [latest]);
}
