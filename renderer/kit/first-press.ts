import type { MouseEvent } from "react";

/**
 * Ignores the second press of a double click where the first takes a row away, or adds one: it would fall on the row that
 * moves up, or take back what the first has done.
 */
export const ofFirstPress = (act: () => void) => (press: MouseEvent) => {
  if (press.detail < 2) act();
};
