import type { ComponentType } from "react";
import { MattersList } from "./screens/matters-list";

/** The screens under the top bar. The window starts on the first one. */
export const HOME_SCREENS: readonly { path: string; Screen: ComponentType }[] = [
  { path: "/matters", Screen: MattersList },
];

export const START_PATH = HOME_SCREENS[0]?.path ?? "/matters";

export const hasScreen = (path: string): boolean => HOME_SCREENS.some((screen) => screen.path === path);
