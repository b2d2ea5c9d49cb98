import { type ReactNode, useEffect, useRef, useState } from "react";

type CollapseProps = {
  open: boolean;
  children: ReactNode;
  openMs?: number;
  closeMs?: number;
  appear?: boolean;
  keepMounted?: boolean;
};

/** Reveals or hides a block with its height. */
export function Collapse({ open, children, openMs = 450, closeMs = 300, appear, keepMounted }: CollapseProps) {
  const [isMounted, setIsMounted] = useState(open);
  const [isShown, setIsShown] = useState(open && !appear);
  const [isMoving, setIsMoving] = useState(false);
  if (open && !isMounted) setIsMounted(true);
  if (!open && isShown) setIsShown(false);

  const block = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (open) {
      // Reading the height lays the block out closed; without it there is nothing to grow from.
      void block.current?.offsetHeight;
      const frame = requestAnimationFrame(() => setIsShown(true));
      return () => cancelAnimationFrame(frame);
    }
    const timer = setTimeout(() => setIsMounted(false), closeMs);
    return () => clearTimeout(timer);
  }, [open, closeMs]);

  // Clipped only while it moves, so that menus and focus rings inside an open block are whole.
  const [wasShown, setWasShown] = useState(isShown);
  if (wasShown !== isShown) {
    setWasShown(isShown);
    setIsMoving(true);
  }
  useEffect(() => {
    if (!isMoving) return;
    const timer = setTimeout(() => setIsMoving(false), isShown ? openMs : closeMs);
    return () => clearTimeout(timer);
  }, [isMoving, isShown, openMs, closeMs]);

  if (!isMounted && !keepMounted) return null;
  return (
    <div
      ref={block}
      aria-hidden={!isShown}
      inert={!isShown && !open}
      className="grid ease-out"
      style={{
        gridTemplateRows: isShown ? "1fr" : "0fr",
        opacity: isShown ? 1 : 0,
        transitionProperty: "grid-template-rows, opacity",
        transitionDuration: `${isShown ? openMs : closeMs}ms`,
      }}
    >
      <div className={`min-h-0 min-w-0 ${isShown && !isMoving ? "" : "overflow-hidden"}`}>{children}</div>
    </div>
  );
}
