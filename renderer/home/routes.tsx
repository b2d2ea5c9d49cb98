import { type AreaPage, lazyPart } from "../platform/pages";

export const homePages: readonly AreaPage[] = [
  { path: "/today", Page: lazyPart(() => import("./today/today-screen"), "TodayScreen") },
];
