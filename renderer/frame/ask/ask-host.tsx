import { useEffect, useState } from "react";
import { OPEN_ASK_EVENT } from "../../platform/ask-button";
import { AskPalette } from "./ask-palette";

const LEVEL = 120; // where the palette's own dialog stands

/** Opens the ask palette on its keys and for its button. */
export function AskHost() {
  const [isOpen, setIsOpen] = useState(false);
  useEffect(() => {
    const open = () => !isCovered() && setIsOpen(true);
    const listen = (press: KeyboardEvent) => {
      if (!(press.metaKey || press.ctrlKey) || press.key.toLowerCase() !== "k") return;
      press.preventDefault();
      open();
    };
    window.addEventListener("keydown", listen);
    window.addEventListener(OPEN_ASK_EVENT, open);
    return () => {
      window.removeEventListener("keydown", listen);
      window.removeEventListener(OPEN_ASK_EVENT, open);
    };
  }, []);
  return isOpen ? <AskPalette onClose={() => setIsOpen(false)} /> : null;
}

/** Under terms to accept or a question to answer the palette could not be seen, and would still take what is typed. */
function isCovered(): boolean {
  const layers = [...document.querySelectorAll('[aria-modal="true"]')];
  return layers.some((layer) => Number(getComputedStyle(layer).zIndex) > LEVEL);
}
