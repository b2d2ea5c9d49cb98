/** How many drafts the list across all matters shows, the newest first: a firm has tens of thousands. */
export const MOST_DRAFTS = 1000;
