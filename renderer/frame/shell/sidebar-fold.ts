/** Whether the sidebar is folded: as the user left it, and by itself where it would leave the page too little room. */
import { useState } from "react";
import { useDocumentWidth, useWindowWidth } from "../../kit";
import { readPrefs, writePrefs } from "../../platform/preferences";

const SIDEBAR_PX = 248;
const PAGE_MIN_PX = 500;

export const leavesTooLittle = (windowWidth: number, documentWidth: number): boolean =>
  windowWidth - SIDEBAR_PX - documentWidth < PAGE_MIN_PX;

export function useSidebarFold(): { min: boolean; toggleMin: () => void } {
  const [isChosen, setIsChosen] = useState(() => readPrefs().navMin === true);
  /** Opened all the same; it holds until there is room again, and is no choice for later. */
  const [isOpenedAnyway, setIsOpenedAnyway] = useState(false);
  const isTight = leavesTooLittle(useWindowWidth().windowWidth, useDocumentWidth());
  if (!isTight && isOpenedAnyway) setIsOpenedAnyway(false);
  if (isTight) return { min: !isOpenedAnyway, toggleMin: () => setIsOpenedAnyway(!isOpenedAnyway) };
  const toggleMin = () => {
    writePrefs({ navMin: !isChosen });
    setIsChosen(!isChosen);
  };
  return { min: isChosen, toggleMin };
}
