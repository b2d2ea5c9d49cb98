/** Controls that keep to one line however many there are: what doesn't fit is scrolled to, and fades at the edge. */
import { type ReactNode, useEffect, useRef } from "react";

/** `current` names what the line has to show, such as the tab one is on. It cuts off rings, unless it has room for them (`-m-1 p-1`). */
export function OneLine(props: { children: ReactNode; className?: string; current?: string }) {
  const line = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const element = line.current;
    // Most mice have one wheel, which would scroll the page below.
    const turn = (wheel: WheelEvent) => {
      if (!element || wheel.deltaX !== 0) return;
      const before = element.scrollLeft;
      element.scrollLeft += wheel.deltaY;
      if (element.scrollLeft !== before) wheel.preventDefault();
    };
    element?.addEventListener("wheel", turn, { passive: false });
    return () => element?.removeEventListener("wheel", turn);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another one has to be shown now
  useEffect(() => {
    const element = line.current;
    const shown = element?.querySelector<HTMLElement>("[aria-current], [aria-pressed=true]");
    if (!element || !shown) return;
    const { left, right } = element.getBoundingClientRect();
    const place = shown.getBoundingClientRect();
    if (place.left < left) element.scrollLeft -= left - place.left + FADE_PX;
    else if (place.right > right) element.scrollLeft += place.right - right + FADE_PX;
  }, [props.current]);
  return (
    <div
      ref={line}
      className={`fades-beside flex min-w-0 overflow-x-auto overflow-y-clip [scrollbar-width:none] *:flex-none ${props.className ?? ""}`}
    >
      {props.children}
    </div>
  );
}

const FADE_PX = 28;
