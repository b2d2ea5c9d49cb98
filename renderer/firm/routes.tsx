import { type AreaPage, lazyPart } from "../platform/pages";

export const firmPages: readonly AreaPage[] = [
  { path: "/team", Page: lazyPart(() => import("./team/team-page"), "TeamPage") },
  { path: "/firm-admin", Page: lazyPart(() => import("./admin/firm-admin"), "FirmAdminScreen") },
];
