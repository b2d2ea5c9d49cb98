import { type KeyboardEvent, type ReactNode, type Ref, useImperativeHandle, useLayoutEffect, useRef } from "react";
import { Floating, type FloatingProps, useFloatingSurface, usePressOutside } from "./popover";

type MenuSurfaceProps = Pick<FloatingProps, "anchor" | "side" | "align" | "isAsWide" | "className"> & {
  "aria-label": string;
  onClose: () => void;
  menuRef?: Ref<HTMLDivElement>;
  children?: ReactNode;
};

/** The frame of a pop-up menu. */
export const MENU = "rounded-card border border-line-strong bg-surface p-1 text-ui shadow-menu outline-none";

/**
 * A menu that hangs on the element in which it is written. The first item has the focus at the start, arrows go between
 * them, and the button has it again at the end.
 */
export function MenuSurface({ onClose, menuRef, className = "", ...rest }: MenuSurfaceProps) {
  const menu = useRef<HTMLDivElement>(null);
  useImperativeHandle(menuRef, () => menu.current as HTMLDivElement);
  const opener = useFloatingSurface(menu, onClose);
  useLayoutEffect(() => {
    if (menu.current) menuItems(menu.current)[0]?.focus({ preventScroll: true });
  }, []);
  usePressOutside([menu, opener], onClose);
  return (
    <Floating
      {...rest}
      panelRef={menu}
      role="menu"
      tabIndex={-1}
      onKeyDown={(press) => moveInMenu(press, onClose)}
      className={`min-w-44 p-1 ${className}`}
    />
  );
}

const menuItems = (menu: HTMLElement) =>
  [...menu.querySelectorAll<HTMLElement>('[role^="menuitem"]')].filter((item) => !item.matches(":disabled"));

/** Arrows go round the items that can be used; Tab closes the menu and goes on from its button. */
export function moveInMenu(press: KeyboardEvent<HTMLElement>, onClose: () => void): void {
  if (press.key === "Tab") {
    onClose();
    return;
  }
  const items = menuItems(press.currentTarget);
  const now = items.indexOf(document.activeElement as HTMLElement);
  const next = {
    ArrowDown: (now + 1) % items.length,
    ArrowUp: (Math.max(now, 0) - 1 + items.length) % items.length,
    Home: 0,
    End: items.length - 1,
  }[press.key];
  if (next === undefined) return;
  press.preventDefault();
  items[next]?.focus();
}
