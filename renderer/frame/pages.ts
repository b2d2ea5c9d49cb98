/** The pages of all areas. */
import { matchPath } from "react-router";
import { clientPages } from "../clients/routes";
import { firmPages } from "../firm/routes";
import { homePages } from "../home/routes";
import { intakePages } from "../intake/routes";
import { matterPages } from "../matter/routes";
import type { AreaPage } from "../platform/pages";
import { settingsPages } from "../settings/routes";

export const PAGES: readonly AreaPage[] = [
  ...homePages,
  ...clientPages,
  ...matterPages,
  ...intakePages,
  ...firmPages,
  ...settingsPages,
];

/** Whether there is more at this path than a note that it is not here yet. */
export const isBuilt = (path: string): boolean => PAGES.some((page) => matchPath(page.path, path));

/** Where the window starts, and where a path that leads nowhere ends: on Today, as soon as there is one. */
export const START_PATH = isBuilt("/today") ? "/today" : "/matters";
