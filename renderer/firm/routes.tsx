/** The addresses of “Team”, of “Firm admin”, and of the statement that a client is billed from. */
import { type AreaPage, lazyPart } from "../platform/pages";

export const firmPages: readonly AreaPage[] = [
  {
    path: "/team",
    Page: lazyPart(() => import("./team/team-page"), "TeamPage"),
    found: { label: "Team", icon: "users", words: "firm people invite" },
  },
  {
    path: "/firm-admin",
    Page: lazyPart(() => import("./admin/firm-admin"), "FirmAdminScreen"),
    found: { label: "Firm admin", icon: "users", words: "firm settings usage letterhead playbook offices" },
  },
  {
    path: "/client-billing/statement/:partyId",
    Page: lazyPart(() => import("./billing/statement-page"), "StatementPage"),
  },
];
