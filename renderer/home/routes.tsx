/** The addresses of Today, the desk, the lists and the tools, and the words by which the search finds them. */
import { type AreaPage, lazyPart } from "../platform/pages";

/**
 * Each `import` sits in a function, so listing a page here does not load its screen by itself. The
 * second argument has to be the name the module exports, which may differ from the file's, as with
 * "WorkProductScreen" in drafts-screen. The lists and `/tools/citecheck` have no `found`; the
 * search words for cite-checking stand on `/tools` instead.
 */
export const homePages: readonly AreaPage[] = [
  {
    path: "/today",
    Page: lazyPart(() => import("./today/today-screen"), "TodayScreen"),
    found: { label: "Today", icon: "home" },
  },
  {
    path: "/desk",
    Page: lazyPart(() => import("./desk/desk-screen"), "DeskScreen"),
    found: { label: "Research", icon: "desk", words: "research desk quick work drafts" },
    ownsWindow: true,
    needsWholeFirm: true,
  },
  { path: "/deadlines", Page: lazyPart(() => import("./lists/deadlines-screen"), "DeadlinesScreen") },
  { path: "/work-product", Page: lazyPart(() => import("./lists/drafts-screen"), "WorkProductScreen") },
  { path: "/tasks", Page: lazyPart(() => import("./lists/tasks-screen"), "TasksScreen") },
  { path: "/activity", Page: lazyPart(() => import("./lists/activity-screen"), "ActivityScreen") },
  {
    path: "/tools",
    Page: lazyPart(() => import("./tools/tools-screen"), "ToolsScreen"),
    found: { label: "Tools — Cite-Check", icon: "tools", words: "citecheck citations verify" },
  },
  { path: "/tools/citecheck", Page: lazyPart(() => import("./cite-check/cite-check-screen"), "CiteCheckScreen") },
];
