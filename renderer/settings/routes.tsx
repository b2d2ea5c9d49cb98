/** The address of the settings, and the words by which the search finds them. */
import { type AreaPage, lazyPart } from "../platform/pages";

export const settingsPages: readonly AreaPage[] = [
  {
    path: "/settings",
    Page: lazyPart(() => import("./settings-screen"), "SettingsScreen"),
    found: { label: "Settings", icon: "settings", words: "profile voice appearance security" },
  },
];
