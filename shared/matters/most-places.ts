/** How many matters a conflict check names for somebody in one role: an insurer may stand on thousands. */
export const MOST_PLACES = 50;
