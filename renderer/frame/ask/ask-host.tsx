import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { useLatest } from "../../kit";
import { ASK_CLOSED_EVENT, OPEN_ASK_EVENT } from "../../platform/ask-button";
import { shortcutOf } from "../../platform/shortcuts";
import { AskPalette } from "./ask-palette";

const LEVEL = 120; // where the palette's own dialog stands

/** Opens the ask palette on its keys and for its button. */
export function AskHost() {
  const { pathname } = useLocation();
  const page = useLatest(pathname);
  const [opened, setOpened] = useState<{ byVoice: boolean; on: string }>();
  useEffect(() => {
    const open = (byVoice = false) => !isCovered() && setOpened({ byVoice, on: page.current });
    const openForEvent = (event: Event) =>
      open((event as CustomEvent<{ voice?: boolean } | null>).detail?.voice === true);
    const listen = (press: KeyboardEvent) => {
      if (shortcutOf(press) !== "ask") return;
      press.preventDefault();
      open();
    };
    window.addEventListener("keydown", listen);
    window.addEventListener(OPEN_ASK_EVENT, openForEvent);
    return () => {
      window.removeEventListener("keydown", listen);
      window.removeEventListener(OPEN_ASK_EVENT, openForEvent);
    };
  }, [page]);
  const close = () => {
    setOpened(undefined);
    window.dispatchEvent(new Event(ASK_CLOSED_EVENT));
  };
  // What was asked for aloud has opened: it must not lie under the palette.
  const isLeft = opened !== undefined && opened.on !== pathname;
  const closeLatest = useLatest(close);
  useEffect(() => {
    if (isLeft) closeLatest.current();
  }, [isLeft, closeLatest]);
  return opened ? <AskPalette byVoice={opened.byVoice} onClose={close} /> : null;
}

/** Under terms to accept or a question to answer the palette could not be seen, and would still take what is typed. */
function isCovered(): boolean {
  const layers = [...document.querySelectorAll('[aria-modal="true"]')];
  return layers.some((layer) => Number(getComputedStyle(layer).zIndex) > LEVEL);
}
