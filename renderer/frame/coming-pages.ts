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

export const COMING_PAGES: readonly ComingPage[] = [
  {
    path: "/import",
    title: "Import cases",
    icon: "folder",
    will: "how to bring in your caseload from the office drive.",
    parent: { label: "Tools", to: "/tools" },
  },
];
