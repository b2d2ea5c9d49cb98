import { type AreaPage, lazyPart } from "../platform/pages";

export const intakePages: readonly AreaPage[] = [
  { path: "/import", Page: lazyPart(() => import("./cases/import-screen"), "ImportScreen"), needsWholeFirm: true },
];
