import { Navigate, Route, Routes } from "react-router";
import { HOME_SCREENS, START_PATH } from "./screens";
import { MatterWorkspaceScreen } from "./screens/matter-workspace-screen";
import { TopBarProvider } from "./session/top-bar";
import { AppShell, MainLayout } from "./shell/app-shell";

const HomeShell = () => (
  <TopBarProvider>
    <MainLayout />
  </TopBarProvider>
);

/** Which screen an address shows. */
export const AppRoutes = () => (
  <Routes>
    <Route element={<AppShell />}>
      <Route element={<HomeShell />}>
        {HOME_SCREENS.map(({ path, Screen }) => (
          <Route key={path} path={path} element={<Screen />} />
        ))}
      </Route>
      <Route path="/matters/:matterId" element={<MatterWorkspaceScreen />} />
    </Route>
    <Route path="*" element={<Navigate to={START_PATH} replace />} />
  </Routes>
);
