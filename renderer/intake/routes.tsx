/** The address of the import of cases, and the words by which the search finds it. */
import { type AreaPage, lazyPart } from "../platform/pages";

export const intakePages: readonly AreaPage[] = [
  {
    path: "/import",
    Page: lazyPart(() => import("./cases/import-screen"), "ImportScreen"),
    found: { label: "Import cases", icon: "folder", words: "migrate caseload" },
    needsWholeFirm: true,
  },
];
