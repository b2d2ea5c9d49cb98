/** The pages of a matter, in the order of their tabs, and which of them are closed to guests. */
import type { ComponentType } from "react";
import type { Section, SectionPageProps } from "../platform/matter/matter-view";
import { lazyPart } from "../platform/pages";
import { ChatsPage } from "./chats/chats-page";

export type SectionPage = {
  /** Its tab's name; a page without one is reached from "Details". */
  tab?: string;
  Page: ComponentType<SectionPageProps>;
  /** Of the whole page, of a list, of running text; a page without one draws its own frame. */
  width?: "table" | "list" | "reading";
  /** For pages that draw no head of their own. */
  title?: string;
  /** Stays with the firm: guests of the matter get no tab, and whoever comes by its address reads this. */
  firmOnly?: { eyebrow: string; title: string; note: string };
};

export const SECTION_PAGES: Readonly<Record<Section, SectionPage>> = {
  chats: { tab: "Chats", Page: ChatsPage },
  "work-product": {
    tab: "Drafts",
    Page: lazyPart(() => import("./drafts/work-product-page"), "WorkProductPage"),
  },
  documents: {
    tab: "Files",
    Page: lazyPart(() => import("../files/page/documents-page"), "DocumentsPage"),
  },
  search: {
    tab: "Search",
    width: "table",
    Page: lazyPart(() => import("../knowledge/web-search/search-page"), "SearchPage"),
    firmOnly: {
      eyebrow: "Research",
      title: "Search",
      note: "Web Search stays with the firm — you have shared access to this matter’s record and threads.",
    },
  },
  review: { tab: "Review", Page: lazyPart(() => import("../files/review/review-page"), "ReviewPage") },
  details: { tab: "Details", Page: lazyPart(() => import("./details/details-page"), "MatterDetailsPage") },
  related: {
    tab: "Knowledge",
    width: "table",
    Page: lazyPart(() => import("../knowledge/knowledge-page"), "RelatedMattersPage"),
  },
  settings: {
    tab: "Settings",
    Page: lazyPart(() => import("./settings/settings-page"), "MatterSettingsPage"),
    firmOnly: {
      eyebrow: "Setup",
      title: "Matter Settings",
      note: "Matter settings stay with the firm — you have shared access to this matter’s record and threads.",
    },
  },
  people: { Page: lazyPart(() => import("../people/page/people-page"), "PeoplePage") },
  tasks: { Page: lazyPart(() => import("./tasks/tasks-page"), "TasksPage") },
  calendar: { Page: lazyPart(() => import("./calendar/calendar-page"), "CalendarPage") },
  activity: { Page: lazyPart(() => import("./activity/activity-page"), "ActivityPage") },
};
