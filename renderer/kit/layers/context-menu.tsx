/*
 * Draws a menu at a point of the window, in a portal on the body, together with the items that go
 * into it. A press gives its point through menuPoint, the caller keeps that point and renders
 * ContextMenu with it, and the menu asks to be closed through onClose. The caller owns whether it
 * is open: nothing here hides the menu by itself. An item only runs its own onClick, so an action
 * that should also close the menu has to do that itself.
 */
import { type MouseEvent, type ReactNode, useContext, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { restoreFocus } from "../focus";
import { MENU, moveInMenu } from "./menu-surface";
import { LayerLevel } from "./overlay-stack";
import { useFloatingSurface } from "./popover";

type ContextMenuProps = {
  x: number;
  y: number;
  onClose: () => void;
  children: ReactNode;
  minWidth?: number;
  align?: "left" | "right";
};

/** A menu over the page at a point of the window, kept inside it. */
export function ContextMenu({ x, y, onClose, children, minWidth = 200, align = "left" }: ContextMenuProps) {
  const menu = useRef<HTMLDivElement>(null);
  const level = useContext(LayerLevel);
  // Zero until the menu has been measured; the layout effect sets it before the browser paints, so
  // the first guess at the place is not seen.
  const [height, setHeight] = useState(0);
  useFloatingSurface(menu, onClose);
  useLayoutEffect(() => {
    if (!menu.current) return;
    restoreFocus(menu.current);
    // The 2 px stand for the upper and lower border, which scrollHeight leaves out.
    setHeight(menu.current.scrollHeight + 2);
  }, []);

  // In a window 600 high with y at 550, a menu of 100 gets min(550, 400, 492) = 400, and one of
  // 400 gets 192. The outer 8 wins when the menu is taller than the window; maxHeight then makes
  // it scroll.
  const top = Math.max(8, Math.min(y, window.innerHeight - 200, window.innerHeight - 8 - height));
  // A distance from the edge that align names: x = 850 in a window of 900 gives right: 50, or
  // left: 680 with the default width of 200.
  const side =
    align === "right"
      ? Math.max(8, window.innerWidth - x)
      : Math.max(8, Math.min(x, window.innerWidth - minWidth - 20));
  const place = {
    top,
    [align]: side,
    minWidth,
    maxWidth: `calc(100vw - ${side + 8}px)`,
    maxHeight: `calc(100dvh - ${top + 8}px)`,
  };
  return createPortal(
    <section aria-label="Menu" className="fixed inset-0" style={{ zIndex: level }}>
      <div
        aria-hidden="true"
        className="absolute inset-0"
        onClick={onClose}
        onContextMenu={(press) => {
          // A second right click closes this menu and does not bring up the browser's own.
          press.preventDefault();
          onClose();
        }}
      />
      <div
        ref={menu}
        role="menu"
        tabIndex={-1}
        onKeyDown={(press) => moveInMenu(press, onClose)}
        style={place}
        className={`absolute animate-enter overflow-y-auto whitespace-nowrap ${MENU}`}
      >
        {children}
      </div>
    </section>,
    document.body,
  );
}

/** Where a menu opens for a press: at the pointer, or under the button when a key pressed it. */
export function menuPoint(press: MouseEvent): { x: number; y: number } {
  // A click made by a key carries the coordinates 0, 0, so exactly that point is read as the
  // keyboard.
  if (press.clientX !== 0 || press.clientY !== 0) return { x: press.clientX, y: press.clientY };
  const box = press.currentTarget.getBoundingClientRect();
  return { x: box.left, y: box.bottom + 4 };
}

/**
 * A disabled item is passed over by the arrow keys too, since moveInMenu leaves out what matches
 * :disabled.
 */
export function RowMenuItem(props: {
  label: ReactNode;
  onClick: () => void;
  tone?: "default" | "danger";
  disabled?: boolean;
  icon?: ReactNode;
}) {
  const tone =
    props.tone === "danger"
      ? "text-danger hover:bg-danger-soft focus-visible:bg-danger-soft"
      : "hover:bg-action-soft focus-visible:bg-action-soft [&_svg]:text-muted";
  return (
    <button
      type="button"
      role="menuitem"
      onClick={props.onClick}
      disabled={props.disabled}
      className={`flex h-8 w-full items-center gap-2.5 rounded-control px-2.5 text-left outline-none disabled:pointer-events-none disabled:opacity-50 ${tone}`}
    >
      {props.icon}
      {typeof props.label === "string" ? <span className="truncate">{props.label}</span> : props.label}
    </button>
  );
}

export function RailMenuItem(props: { onClick: () => void; danger?: boolean; children: ReactNode }) {
  return <RowMenuItem label={props.children} onClick={props.onClick} tone={props.danger ? "danger" : "default"} />;
}

export const MenuSeparator = () => <hr className="mx-2.5 my-1 border-line" />;
