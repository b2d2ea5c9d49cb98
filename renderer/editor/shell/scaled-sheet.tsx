/*
 * Renders its children and zooms the sheet among them with a CSS transform to fit the pane's
 * width, on mount and again whenever the pane or the sheet changes size.
 */
import { type ReactNode, useLayoutEffect, useRef } from "react";

const GUTTER_PX = 8;

/** Scales the sheet to the pane. It is never laid out narrower: its lines stay those of the Word file. */
export function Slate({ widthPx, children }: { widthPx: number; children: ReactNode }) {
  const slate = useRef<HTMLDivElement>(null);
  const wrap = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const [frame, holder] = [slate.current, wrap.current];
    const sheet = holder?.querySelector<HTMLElement>(".tde-sheet");
    if (!frame || !holder || !sheet) return;
    const scaleToPane = () => {
      // A 1000 px sheet in an 816 px pane gets (816 - 16) / 1000 = 0.8.
      const zoom = Math.min(1.6, Math.max(0.4, (frame.clientWidth - 2 * GUTTER_PX) / widthPx));
      sheet.style.transformOrigin = "0 0";
      sheet.style.transform = `scale(${zoom})`;
      sheet.style.marginLeft = `${Math.max(0, (frame.clientWidth - widthPx * zoom) / 2)}px`;
      sheet.dataset.scale = String(zoom);
      // A transform leaves the layout height as it was, so the wrapper takes the zoomed height
      // from here; offsetHeight is unzoomed, and repeated runs don't add up.
      holder.style.height = `${sheet.offsetHeight * zoom + 2 * GUTTER_PX}px`;
    };
    scaleToPane();
    const observer = new ResizeObserver(scaleToPane);
    observer.observe(frame);
    observer.observe(sheet);
    return () => observer.disconnect();
  }, [widthPx]);
  return (
    <div ref={slate} className="tde-slate">
      <div ref={wrap} className="tde-sheet-wrap">
        {children}
      </div>
    </div>
  );
}
