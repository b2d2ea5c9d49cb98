import type { MouseEvent } from "react";

/** For what takes its row away: the second press of a double click would fall on the row that moves up. */
export const ofFirstPress = (act: () => void) => (press: MouseEvent) => {
  if (press.detail < 2) act();
};
