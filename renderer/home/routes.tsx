import { type AreaPage, lazyPart } from "../platform/pages";

export const homePages: readonly AreaPage[] = [
  { path: "/today", Page: lazyPart(() => import("./today/today-screen"), "TodayScreen") },
  {
    path: "/desk",
    Page: lazyPart(() => import("./desk/desk-screen"), "DeskScreen"),
    ownsWindow: true,
    needsWholeFirm: true,
  },
  { path: "/deadlines", Page: lazyPart(() => import("./lists/deadlines-screen"), "DeadlinesScreen") },
  { path: "/work-product", Page: lazyPart(() => import("./lists/drafts-screen"), "WorkProductScreen") },
  { path: "/tasks", Page: lazyPart(() => import("./lists/tasks-screen"), "TasksScreen") },
  { path: "/activity", Page: lazyPart(() => import("./lists/activity-screen"), "ActivityScreen") },
  { path: "/tools", Page: lazyPart(() => import("./tools/tools-screen"), "ToolsScreen") },
  { path: "/tools/citecheck", Page: lazyPart(() => import("./cite-check/cite-check-screen"), "CiteCheckScreen") },
];
