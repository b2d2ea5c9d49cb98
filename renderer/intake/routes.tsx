import { type AreaPage, lazyPart } from "../platform/pages";

export const intakePages: readonly AreaPage[] = [
  {
    path: "/import",
    Page: lazyPart(() => import("./cases/import-screen"), "ImportScreen"),
    found: { label: "Import cases", icon: "folder", words: "migrate caseload" },
    needsWholeFirm: true,
  },
];
