/** The pages of a matter. Whoever builds one gives it its `Page` here (`lazyPart`), and its tab appears. */
import type { ComponentType } from "react";
import type { Section, SectionPageProps } from "../platform/matter-view";
import { lazyPart } from "../platform/pages";
import { ChatsPage } from "./chats/chats-page";

export type SectionPage = {
  id: Section;
  /** Its tab's name; a page without one is reached from "Details". */
  tab?: string;
  Page?: ComponentType<SectionPageProps>;
  /** Of the whole page, of a list, of running text; a page without one draws its own frame. */
  width?: "table" | "list" | "reading";
  /** For pages that draw no head of their own. */
  title?: string;
};

export const SECTION_PAGES: readonly SectionPage[] = [
  { id: "chats", tab: "Chats", Page: ChatsPage },
  {
    id: "work-product",
    tab: "Drafts",
    Page: lazyPart(() => import("./drafts/work-product-page"), "WorkProductPage"),
  },
  {
    id: "documents",
    tab: "Files",
    Page: lazyPart(() => import("../files/page/documents-page"), "DocumentsPage"),
  },
  {
    id: "search",
    tab: "Search",
    width: "table",
    Page: lazyPart(() => import("../knowledge/search/search-page"), "SearchPage"),
  },
  { id: "review", tab: "Review", Page: lazyPart(() => import("../files/review/review-page"), "ReviewPage") },
  { id: "details", tab: "Details", Page: lazyPart(() => import("./details/details-page"), "MatterDetailsPage") },
  {
    id: "related",
    tab: "Knowledge",
    width: "table",
    Page: lazyPart(() => import("../knowledge/knowledge-page"), "RelatedMattersPage"),
  },
  {
    id: "settings",
    tab: "Settings",
    Page: lazyPart(() => import("./settings/settings-page"), "MatterSettingsPage"),
  },
  { id: "people", Page: lazyPart(() => import("../people/page/people-page"), "PeoplePage") },
  { id: "tasks", Page: lazyPart(() => import("./tasks/tasks-page"), "TasksPage") },
  { id: "calendar", Page: lazyPart(() => import("./calendar/calendar-page"), "CalendarPage") },
  { id: "activity", Page: lazyPart(() => import("./activity/activity-page"), "ActivityPage") },
];

export const sectionPage = (section: Section | undefined): SectionPage | undefined =>
  SECTION_PAGES.find(({ id }) => id === section);

/** Whether the matter has this page yet. */
export const hasPage = (section: Section): boolean => sectionPage(section)?.Page !== undefined;
