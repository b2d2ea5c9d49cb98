/** The release notes: what is new in each version, for the web site and the application. */

export type ChangelogEntry = {
  id: string;
  date: string;
  tag: "New" | "Improved" | "Fixed";
  area?: string;
  version?: string;
  title: string;
  body: string;
};

/** Newest first: the application shows the first few since the version that ran last. */
export const changelog: ChangelogEntry[] = [
  {
    id: "first-release",
    date: "2026-01-05",
    tag: "New",
    version: "1.0.0",
    title: "Tolvo Law is here",
    body: "Matters, documents, calendar and tasks in one place, and an assistant that reads the matter's documents and drafts its papers.",
  },
];
