import { useEffect, useState } from "react";
import { OPEN_ASK_EVENT } from "../ask-button";
import { AskPalette } from "./ask-palette";

/** Opens the ask palette on its keys and for its button. */
export function AskHost() {
  const [isOpen, setIsOpen] = useState(false);
  useEffect(() => {
    const open = () => setIsOpen(true);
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
