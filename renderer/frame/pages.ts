/** All pages of the application, and the one that the window starts with. */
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

/** Where the window starts, and where a path that leads nowhere ends. */
export const START_PATH = "/today";
