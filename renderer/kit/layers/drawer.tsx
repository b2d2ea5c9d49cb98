/** A panel that slides in from the right edge and stays in the page until it has slid out. */
import { type CSSProperties, type ReactNode, useEffect, useId, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { HeaderIconBtn } from "../buttons";
import { focusToReturnTo, useFocusTrap, useScrollStop } from "../focus";
import { useLatest } from "../held-values";
import { LayerLevel, useSurface } from "./overlay-stack";

/**
 * Has to agree with duration-300 in the classes of MountedDrawer: a shorter time would cut the
 * slide off, a longer one would leave an unseen drawer mounted.
 */
const DURATION = 300;

type DrawerProps = {
  open: boolean;
  onClose: () => void;
  title?: ReactNode;
  actions?: ReactNode;
  children?: ReactNode;
  footer?: ReactNode;
  onPrev?: () => void;
  onNext?: () => void;
  hasPrev?: boolean;
  hasNext?: boolean;
  zClassName?: string;
  maxWidthClassName?: string;
  widthPx?: number;
  anchorClassName?: string;
  /** A part of the page, such as its main column, that the drawer covers in place of the window. */
  within?: HTMLElement | null;
  dismissable?: boolean;
};

/**
 * Keeps the drawer mounted while it slides out. Opening mounts it at once; closing starts a timer
 * that unmounts it after DURATION.
 */
export function Drawer(props: DrawerProps) {
  const { open } = props;
  // False even if the drawer starts open, so that the first drawing also passes through the branch
  // below and notes where the focus returns.
  const [wasOpen, setWasOpen] = useState(false);
  const [isMounted, setIsMounted] = useState(open);
  const [returnTo, setReturnTo] = useState<HTMLElement>();
  const [shown, setShown] = useState(props);
  if (open !== wasOpen) {
    setWasOpen(open);
    if (open) {
      setIsMounted(true);
      // Asked while drawing, before the panel is mounted and its focus trap can move the focus.
      setReturnTo(focusToReturnTo());
    }
  }
  // Callers drop the record when they close it; it slides out as it was.
  if (open && shown !== props) setShown(props);

  useEffect(() => {
    if (open || !isMounted) return;
    // Opening again within the 300 ms clears this timer, and the same panel slides back in with
    // its state kept.
    const timer = setTimeout(() => setIsMounted(false), DURATION);
    return () => clearTimeout(timer);
  }, [open, isMounted]);

  if (!isMounted) return null;
  // The order matters: the held props come first, then open and onClose as they are now, so the
  // old content is shown with the present state.
  return <MountedDrawer {...shown} open={open} onClose={props.onClose} returnTo={returnTo} />;
}

/**
 * The drawer while it is in the page, open or sliding out. The hooks that need the panel rely on
 * it being mounted and unmounted as a whole.
 */
function MountedDrawer(props: DrawerProps & { returnTo: HTMLElement | undefined }) {
  const { open, onClose, dismissable = true, zClassName = "z-50", anchorClassName = "fixed inset-0" } = props;
  const panel = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const titleId = useId();
  const isShown = useShownAfterLayout(open);
  useScrollStop(body);
  useFocusTrap(panel, open);
  usePageHeldStill();
  // Takes the first number in the class: z-50 gives 50, z-[120] gives 120, and a class without
  // digits counts as 50. The stack and the children's layers thus use the level that the class
  // paints.
  const level = Number(/\d+/.exec(zClassName)?.[0] ?? 50);
  // One that covers a part of the window leaves the rest in use.
  const covers = open && props.anchorClassName === undefined && !props.within;
  const box = useBoxOf(props.within);
  // While it slides out covers is false, so the drawer no longer claims the whole window during
  // those 300 ms.
  const { isTopmost } = useSurface(panel, { level, covers, returnTo: props.returnTo });
  useDrawerKeys(props, dismissable, isTopmost);

  const slide = "duration-300 ease-out";
  const backdrop = `absolute inset-0 bg-backdrop transition-opacity ${slide} ${isShown ? "opacity-100" : "opacity-0"}`;
  // A width in pixels replaces the maxWidthClassName and never exceeds the container: 900 in one
  // of 600 gives 600.
  const width = props.widthPx === undefined ? undefined : { width: `min(${props.widthPx}px, 100%)` };
  return createPortal(
    <div className={`overflow-clip ${props.within ? "absolute" : anchorClassName} ${zClassName}`} style={box}>
      {dismissable ? (
        <button
          type="button"
          tabIndex={-1}
          aria-label="Close"
          onClick={onClose}
          className={`${backdrop} cursor-default`}
        />
      ) : (
        <div aria-hidden="true" onMouseDown={(press) => press.preventDefault()} className={backdrop} />
      )}
      <div
        ref={panel}
        role="dialog"
        aria-modal="true"
        aria-labelledby={titleId}
        tabIndex={-1}
        style={width}
        className={`absolute inset-y-0 right-0 flex flex-col border-l border-line bg-surface shadow-sheet outline-none transition-transform ${slide} ${
          width ? "" : `w-full ${props.maxWidthClassName ?? "max-w-[720px]"}`
        } ${isShown ? "" : "translate-x-full"}`}
      >
        <div className="flex h-14 flex-none items-center gap-1 border-b border-line pr-3 pl-6">
          <div id={titleId} className="min-w-0 flex-1">
            {typeof props.title === "string" ? (
              <h2 className="truncate text-head font-semibold" title={props.title}>
                {props.title}
              </h2>
            ) : (
              props.title
            )}
          </div>
          {(props.onPrev || props.onNext) && (
            <>
              <HeaderIconBtn label="Previous" onClick={() => props.onPrev?.()} disabled={!props.hasPrev}>
                <path d="m6 15 6-6 6 6" />
              </HeaderIconBtn>
              <HeaderIconBtn label="Next" onClick={() => props.onNext?.()} disabled={!props.hasNext}>
                <path d="m6 9 6 6 6-6" />
              </HeaderIconBtn>
            </>
          )}
          {props.actions}
          <HeaderIconBtn label="Close" title="Close · Esc" onClick={onClose}>
            <path d="M18 6 6 18M6 6l12 12" />
          </HeaderIconBtn>
        </div>
        <div ref={body} className="fades-below min-h-0 flex-1 overflow-y-auto">
          <LayerLevel value={level}>{props.children}</LayerLevel>
        </div>
        {props.footer && (
          <div className="flex flex-none items-center justify-end gap-2 border-t border-line px-6 py-3">
            {props.footer}
          </div>
        )}
      </div>
    </div>,
    // Beside the part that it covers, so that it goes out of sight with it.
    props.within?.parentElement ?? document.body,
  );
}

/** Where an element lies, for something that lies over it in the same parent. */
function useBoxOf(element: HTMLElement | null | undefined): CSSProperties | undefined {
  const [box, setBox] = useState<CSSProperties>();
  // A layout effect, so the box is known before the first paint and the drawer does not flash at a
  // wrong place.
  useLayoutEffect(() => {
    if (!element) return;
    const measure = () => {
      const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = element;
      setBox({ left, top, width, height });
    };
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [element]);
  // Without an element the last measured box is ignored, though the state still holds it.
  return element ? box : undefined;
}

/** True from the second frame on: the first one draws the panel outside, so that it has a place to slide from. */
function useShownAfterLayout(open: boolean): boolean {
  const [isShown, setIsShown] = useState(false);
  // Reset while drawing, so the closing render already carries translate-x-full and the slide out
  // begins at once.
  if (!open && isShown) setIsShown(false);
  useEffect(() => {
    if (!open) return;
    // The variable is reused for the inner frame, so the cleanup cancels whichever of the two is
    // still pending.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setIsShown(true));
    });
    return () => cancelAnimationFrame(frame);
  }, [open]);
  return isShown;
}

/**
 * Stops the page from scrolling for as long as the drawer is mounted, the slide out included.
 */
function usePageHeldStill() {
  useEffect(() => {
    const { style } = document.body;
    const { overflow, paddingRight } = style;
    // The width that the scroll bar takes: 1200 less 1185 gives 15 px of padding, which keeps the
    // page from jumping sideways when the bar goes.
    const scrollBar = window.innerWidth - document.documentElement.clientWidth;
    style.overflow = "hidden";
    if (scrollBar > 0) style.paddingRight = `${scrollBar}px`;
    return () => {
      // Puts back the inline values found at the start, not empty ones: a drawer opened over
      // another finds "hidden" and leaves "hidden" behind.
      style.overflow = overflow;
      style.paddingRight = paddingRight;
    };
  }, []);
}

function useDrawerKeys(props: DrawerProps, dismissable: boolean, isTopmost: (press: Event) => boolean) {
  // The resolved dismissable must come after the props, where it may be undefined. Reading through
  // latest lets one listener serve all drawings without being attached anew.
  const latest = useLatest({ ...props, dismissable });
  useEffect(() => {
    const listen = (press: KeyboardEvent) => {
      // With several layers open only the one on top answers, so one Escape does not close them
      // all.
      if (!isTopmost(press)) return;
      const now = latest.current;
      if (press.key === "Escape" && now.dismissable) now.onClose();
      // Down goes to the next record and Up to the previous, under the same conditions that enable
      // the two header buttons.
      if (press.key === "ArrowDown" && now.hasNext) now.onNext?.();
      if (press.key === "ArrowUp" && now.hasPrev) now.onPrev?.();
    };
    document.addEventListener("keydown", listen);
    return () => document.removeEventListener("keydown", listen);
  }, [isTopmost, latest]);
}
