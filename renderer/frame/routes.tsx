import { lazy, Suspense } from "react";
import { Navigate, Route, Routes } from "react-router";
import { ScreenBoundary } from "./error-screen";
import { ClientDetailScreen, ClientsScreen, CompanyScreen } from "./screens/client-screens";
import { COMING_PAGES, START_PATH } from "./screens/coming-pages";
import { MatterWorkspaceScreen } from "./screens/matter-workspace-screen";
import { MattersList } from "./screens/matters-list";
import { ComingScreen } from "./screens/not-here-yet";
import { AppShell, MainLayout } from "./shell/app-shell";
import { TopBarProvider } from "./shell/top-bar-slots";

const HomeShell = () => (
  <TopBarProvider>
    <MainLayout />
  </TopBarProvider>
);

declare const __DEVELOPMENT_BUILD__: boolean;

// Written out here, so that the bundler sees the branch and leaves the page out of a packaged build.
const KitGallery = __DEVELOPMENT_BUILD__ ? lazy(() => import("../kit/gallery")) : undefined;

/** Which screen an address shows. */
export const AppRoutes = () => (
  <Routes>
    <Route element={<AppShell />}>
      <Route element={<HomeShell />}>
        <Route path="/matters" element={<MattersList />} />
        <Route path="/clients" element={<ClientsScreen />} />
        <Route path="/clients/:partyId" element={<ClientDetailScreen />} />
        <Route path="/clients/:partyId/websites" element={<ClientDetailScreen />} />
        <Route path="/company" element={<CompanyScreen />} />
        <Route path="/company/websites" element={<CompanyScreen />} />
        <Route path="/citecheck" element={<Navigate to="/tools/citecheck" replace />} />
        {COMING_PAGES.map((page) => (
          <Route key={page.path} path={page.path} element={<ComingScreen {...page} />} />
        ))}
      </Route>
      <Route
        path="/matters/:matterId"
        element={
          <ScreenBoundary>
            <MatterWorkspaceScreen />
          </ScreenBoundary>
        }
      />
    </Route>
    {KitGallery && (
      <Route
        path="/kit"
        element={
          <Suspense>
            <KitGallery />
          </Suspense>
        }
      />
    )}
    <Route path="*" element={<Navigate to={START_PATH} replace />} />
  </Routes>
);
