/*
 * Draws the spoken conversation in a portal on the document body, outside the DOM of its caller.
 * The label, lines and problem come from the view it is given. Its measured height goes back to
 * the page as a CSS variable on the root element, which is removed when the panel goes.
 */
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { CloseProblem, TalkLabel, TalkLines } from "./talk-lines";
import { useElementHeight } from "./use-element-height";
import type { VoiceBarView } from "./voice-bar";

/**
 * Has to agree with `top-4` in the class below, which is 1rem.
 */
const TOP_PX = 16;

/** The conversation above every dialog: what is asked there can be answered aloud. Dialogs make room for it. */
export function FloatingPanel(props: { view: VoiceBarView; waiting: string; children?: ReactNode }) {
  const { view } = props;
  const panel = useRef<HTMLDivElement>(null);
  const height = useElementHeight(panel);
  useLayoutEffect(() => {
    const { style } = document.documentElement;
    // A panel 84px tall gives 100px. A layout effect sets it before the browser paints, so the
    // page does not show the old room first.
    style.setProperty("--room-above", `${TOP_PX + height}px`);
    return () => void style.removeProperty("--room-above");
  }, [height]);
  return createPortal(
    <div
      ref={panel}
      role="dialog"
      aria-label="Talking with Tolvo"
      className={`fixed top-4 left-1/2 z-[250] w-[min(560px,100%-48px)] -translate-x-1/2 rounded-card border bg-surface px-4 py-2.5 shadow-sheet ${
        view.hot ? "border-accent ring-1 ring-accent" : "border-line-strong"
      }`}
    >
      <div className="flex min-h-6 items-center gap-3">
        <TalkLabel view={view} />
        {props.children}
        {view.problem && <CloseProblem problem={view.problem} />}
      </div>
      <TalkLines view={view} waiting={props.waiting} className="max-h-[min(160px,14dvh)]" />
    </div>,
    document.body,
  );
}
