/** A drop-down of the toolbar. A pointer leaves the focus in the editor, which keeps its selection; a key goes into the menu. */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { moveInMenu, useEscapeKey } from "../../kit";

/**
 * Opens a panel of items beside a toolbar button and keeps it inside the window. Opening first
 * renders the panel hidden, because its height must be measured before a place can be worked out;
 * once placed, it shows and may take the focus. A press elsewhere, Escape or a chosen item closes
 * it, and closing forgets the place so that the next opening measures again. Items reach the open
 * state through the context.
 */
const MENU_WIDTH = 208;
const GAP = 4;
const EDGE = 8;
const MIN_HEIGHT = 120;

/**
 * Undefined outside a Menu, where an item still runs its action and has nothing to close.
 */
const MenuCtx = createContext<{ open: boolean; setOpen: (open: boolean) => void } | undefined>(undefined);

type Place = { left: number; top: number; maxHeight: number };

/**
 * For a button from 670 to 700 in a window 800 high, 88 pixels are free below and 658 above. A
 * panel of 300 therefore opens upwards, with its top at 670 - 4 - 300 = 366.
 */
function menuPlace(trigger: DOMRect, contentHeight: number, room: { width: number; height: number }): Place {
  const below = room.height - trigger.bottom - GAP - EDGE;
  const above = trigger.top - GAP - EDGE;
  // Too little room below isn't enough to turn the panel round; there must also be more above.
  const opensUp = contentHeight > below && above > below;
  // The panel's right edge lines up with the button's, unless that would bring it closer than EDGE
  // to a side of the window.
  const left = Math.min(Math.max(EDGE, trigger.right - MENU_WIDTH), room.width - MENU_WIDTH - EDGE);
  // Content taller than the room above is cut to that room, which puts the top exactly at EDGE.
  const top = opensUp ? trigger.top - GAP - Math.min(contentHeight, above) : trigger.bottom + GAP;
  return { left, top, maxHeight: Math.max(MIN_HEIGHT, opensUp ? above : below) };
}

export function Menu({ trigger, title, children }: { trigger: ReactNode; title: string; children: ReactNode }) {
  const [open, setOpen] = useState(false);
  const [place, setPlace] = useState<Place>();
  const button = useRef<HTMLButtonElement>(null);
  const panel = useRef<HTMLDivElement>(null);
  // Reads only refs and the window, so it can stay the same function and the effects below don't
  // restart on every render.
  const placePanel = useCallback(() => {
    const box = button.current?.getBoundingClientRect();
    const room = { width: window.innerWidth, height: window.innerHeight };
    if (box && panel.current) setPlace(menuPlace(box, panel.current.scrollHeight, room));
  }, []);
  // A layout effect runs before the browser paints, so the panel isn't seen jumping from its first
  // place at 0, 0.
  useLayoutEffect(() => {
    if (open) placePanel();
    else setPlace(undefined);
  }, [open, placePanel]);
  useEffect(() => {
    if (!open) return;
    const frame = requestAnimationFrame(placePanel);
    const press = ({ target }: MouseEvent) => {
      // The button counts as inside. Otherwise its press would close the menu and the click that
      // follows would open it again.
      const isInside = [button, panel].some(({ current }) => current?.contains(target as Node));
      if (!isInside) setOpen(false);
    };
    window.addEventListener("resize", placePanel);
    // Scrolling doesn't bubble up from an inner element, so it is caught on the way down.
    window.addEventListener("scroll", placePanel, true);
    document.addEventListener("mousedown", press, true);
    return () => {
      cancelAnimationFrame(frame);
      window.removeEventListener("resize", placePanel);
      window.removeEventListener("scroll", placePanel, true);
      document.removeEventListener("mousedown", press, true);
    };
  }, [open, placePanel]);
  // Focus goes back to the button only if it was in the panel. After a pointer it is still in the
  // editor and stays there.
  const leave = () => {
    setOpen(false);
    if (panel.current?.contains(document.activeElement)) button.current?.focus();
  };
  // On the layers' stack, or the same press would close the paper as well.
  useEscapeKey(leave, open);
  const isPlaced = place !== undefined;
  // Focus on the button means that a key opened the menu, since a pointer's press is kept from
  // moving it. This waits for the place because a hidden item can't take focus.
  useEffect(() => {
    if (isPlaced && document.activeElement === button.current)
      panel.current?.querySelector<HTMLElement>("[role=menuitem]:not(:disabled)")?.focus({ preventScroll: true });
  }, [isPlaced]);
  return (
    <MenuCtx value={{ open, setOpen }}>
      <button
        ref={button}
        type="button"
        aria-label={title}
        data-tip={title}
        aria-haspopup="menu"
        aria-expanded={open}
        className="tde-bar-button"
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => setOpen(!open)}
      >
        {trigger}
      </button>
      {open && (
        <div
          ref={panel}
          role="menu"
          aria-label={title}
          tabIndex={-1}
          onKeyDown={(press) => moveInMenu(press, leave)}
          className="tde-menu fixed z-50 overflow-y-auto rounded-control border border-line-strong bg-surface p-1 shadow-menu"
          style={{ width: MENU_WIDTH, ...(place ?? { left: 0, top: 0, visibility: "hidden" }) }}
        >
          {children}
        </div>
      )}
    </MenuCtx>
  );
}

type ItemProps = { icon: ReactNode; label: string; disabled?: boolean; onSelect: () => void };

export function MenuItem({ icon, label, disabled, onSelect }: ItemProps) {
  const menu = useContext(MenuCtx);
  return (
    <button
      type="button"
      role="menuitem"
      disabled={disabled}
      className="flex w-full items-center gap-2 rounded-mark px-2 py-1.5 text-left text-ui text-ink not-disabled:hover:bg-hover disabled:text-faint [&_svg]:size-4 [&_svg]:text-muted"
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => {
        // The action runs before the menu closes. Closing goes through setOpen and not leave, so
        // the focus isn't sent to the button after an action that may have moved it.
        onSelect();
        menu?.setOpen(false);
      }}
    >
      {icon}
      {label}
    </button>
  );
}

export const MenuSeparator = () => <hr className="my-1 h-px border-0 bg-line" />;
