/** Ctrl A beside an open document selects the document, and not the menus and lists around it. */
import { type RefObject, useEffect } from "react";
import { isWritingField } from "../focus";

export function useSelectDocument(pane: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const listen = (press: KeyboardEvent) => {
      const isAll =
        (press.ctrlKey || press.metaKey) && !press.shiftKey && !press.altKey && press.key.toLowerCase() === "a";
      const target = press.target instanceof Element ? press.target : null;
      // Returning before preventDefault leaves the browser's own Ctrl A to writing fields and
      // dialogs.
      if (!isAll || press.defaultPrevented || isWritingField(target) || target?.closest('[role="dialog"]')) return;
      // The element with the document role goes first; data-read, as on `Surround`, is the
      // fallback. With neither, the key keeps its usual effect.
      const read = pane.current?.querySelector('[role="document"]') ?? pane.current?.querySelector("[data-read]");
      if (!read) return;
      press.preventDefault();
      // Offsets in an element count its child nodes, so this range spans everything in it.
      document.getSelection()?.setBaseAndExtent(read, 0, read, read.childNodes.length);
    };
    document.addEventListener("keydown", listen);
    return () => document.removeEventListener("keydown", listen);
  }, [pane]);
}
