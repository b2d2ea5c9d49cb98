/** How many dates the list of a whole firm's deadlines shows, the earliest first. An answer can't hold many more. */
export const LISTED_DATES = 5000;
