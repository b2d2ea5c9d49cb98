/*
 * Turns the list of pages into the router's tree. Pages that own the window are placed directly in
 * AppShell, each with its own ScreenBoundary; the others go through HomeShell, whose MainLayout
 * supplies the top bar and a boundary. Unknown addresses are replaced by the start path.
 */
import type { ComponentType, ReactNode } from "react";
import { Navigate, Route, Routes } from "react-router";
import type { AreaPage } from "../platform/pages";
import { TopBarProvider } from "../platform/top-bar-slots";
import { WholeFirm } from "../platform/whole-firm";
import { ScreenBoundary } from "./error-screen";
import { PAGES, START_PATH } from "./pages";
import { AppShell, MainLayout } from "./shell/app-shell";

/**
 * The provider has to enclose the whole layout, because the top bar and the page below it share
 * its slots.
 */
const HomeShell = () => (
  <TopBarProvider>
    <MainLayout />
  </TopBarProvider>
);

/** Which screen an address shows. Only a development build has a gallery. */
export const AppRoutes = ({ Gallery }: { Gallery?: ComponentType }) => (
  <Routes>
    <Route element={<AppShell />}>
      <Route element={<HomeShell />}>
        {PAGES.filter(({ ownsWindow }) => !ownsWindow).map((page) => route(page.path, contentOf(page)))}
        <Route path="/citecheck" element={<Navigate to="/tools/citecheck" replace />} />
      </Route>
      {PAGES.filter(({ ownsWindow }) => ownsWindow).map((page) =>
        route(page.path, <ScreenBoundary>{contentOf(page)}</ScreenBoundary>),
      )}
    </Route>
    {Gallery && route("/kit", <Gallery />)}
    <Route path="*" element={<Navigate to={START_PATH} replace />} />
  </Routes>
);

/**
 * Called as a function and not used as a component: Routes accepts only Route elements and
 * fragments among its children.
 */
const route = (path: string, page: ReactNode) => <Route key={path} path={path} element={page} />;

/**
 * Wraps a page in WholeFirm only if it asks for that.
 */
function contentOf({ Page, ownsWindow, needsWholeFirm }: AreaPage) {
  if (!needsWholeFirm) return <Page />;
  // A page that owns the window is outside MainLayout and its main element, so the wrapper becomes
  // the main one; elsewhere a div avoids nesting two.
  return (
    <WholeFirm as={ownsWindow ? "main" : "div"}>
      <Page />
    </WholeFirm>
  );
}
