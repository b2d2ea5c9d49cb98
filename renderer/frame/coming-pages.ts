import type { IconName } from "../kit";

/** A page that has its place in the window before it is built; its row here counts until an area has the page. */
export type ComingPage = {
  path: string;
  title: string;
  icon: IconName;
  /** Ends the sentence "It will show …". */
  will: string;
  /** The page that leads to it. */
  parent?: { label: string; to: string };
};

const TODAY = { label: "Today", to: "/today" };
const TOOLS = { label: "Tools", to: "/tools" };

export const COMING_PAGES: readonly ComingPage[] = [
  {
    path: "/today",
    title: "Today",
    icon: "home",
    will: "your day at a glance: deadlines, events, tasks and the matters you last worked on.",
  },
  {
    path: "/desk",
    title: "Research",
    icon: "desk",
    will: "questions that belong to no matter, with their sources and drafts.",
  },
  {
    path: "/deadlines",
    title: "Deadlines",
    icon: "calendar",
    will: "the deadlines of all your matters, the next one first.",
    parent: TODAY,
  },
  {
    path: "/work-product",
    title: "Drafts",
    icon: "doc",
    will: "what Tolvo drafted on all your matters.",
    parent: TODAY,
  },
  { path: "/tasks", title: "Tasks", icon: "checkSquare", will: "your open tasks on all matters.", parent: TODAY },
  { path: "/activity", title: "Activity", icon: "clock", will: "what happened on your matters.", parent: TODAY },
  { path: "/team", title: "Team", icon: "users", will: "the people of your firm, and the way to invite more." },
  {
    path: "/firm-admin",
    title: "Firm admin",
    icon: "shield",
    will: "your firm’s settings, letterhead, playbook and usage.",
  },
  {
    path: "/tools",
    title: "Tools",
    icon: "tools",
    will: "help with single jobs, such as checking the citations of any document.",
  },
  {
    path: "/tools/citecheck",
    title: "Cite-Check",
    icon: "check",
    will: "every citation of a document, checked against its source.",
    parent: TOOLS,
  },
  {
    path: "/import",
    title: "Import cases",
    icon: "folder",
    will: "how to bring in your caseload from the office drive.",
    parent: TOOLS,
  },
  { path: "/settings", title: "Settings", icon: "settings", will: "your profile, voice, updates and sign-in." },
];
