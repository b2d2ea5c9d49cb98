import {
  type HTMLAttributes,
  type KeyboardEvent,
  type Ref,
  type RefObject,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { focusToReturnTo, restoreFocus, setOpener } from "./focus";
import { useLatest } from "./held-values";
import { useEscapeKey } from "./overlay-stack";

type MenuSurfaceProps = Omit<HTMLAttributes<HTMLDivElement>, "onKeyDown"> & {
  onClose: () => void;
  menuRef?: Ref<HTMLDivElement>;
};

/** The frame of a pop-up menu that hangs on its button; the caller places it. */
export const MENU = "rounded-card border border-line-strong bg-surface p-1 text-ui shadow-menu outline-none";

/** Focus and keys of a pop-up menu: the first item at the start, arrows between them, back to the button at the end. */
export function MenuSurface({ onClose, menuRef, ...rest }: MenuSurfaceProps) {
  const menu = useRef<HTMLDivElement>(null);
  const trigger = useMenuFocus(menu, (surface) => menuItems(surface)[0]?.focus({ preventScroll: true }));
  const close = useLatest(onClose);
  useImperativeHandle(menuRef, () => menu.current as HTMLDivElement);
  useEscapeKey(onClose);
  useEffect(() => {
    const pressOutside = ({ target }: PointerEvent) => {
      const isInside = [menu.current, trigger].some((part) => part?.contains(target as Node));
      if (!isInside) close.current();
    };
    document.addEventListener("pointerdown", pressOutside, true);
    return () => document.removeEventListener("pointerdown", pressOutside, true);
  }, [trigger, close]);
  return (
    <div {...rest} ref={menu} role="menu" tabIndex={-1} onKeyDown={(press) => moveInMenu(press, onClose)}>
      {rest.children}
    </div>
  );
}

/** Lets a menu take the focus, and gives it back to the control that opened the menu, which is returned. */
export function useMenuFocus(menu: RefObject<HTMLElement | null>, take: (menu: HTMLElement) => void) {
  const [opener] = useState(focusToReturnTo);
  const latest = useLatest(take);
  useEffect(() => {
    const element = menu.current;
    if (!element) return;
    if (opener) setOpener(element, opener);
    latest.current(element);
    return () => {
      // Focus that an item has moved elsewhere on purpose stays there.
      const active = document.activeElement;
      const isLost = active === null || active === document.body || element.contains(active);
      if (isLost && opener?.isConnected) restoreFocus(opener);
    };
  }, [menu, opener, latest]);
  return opener;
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
