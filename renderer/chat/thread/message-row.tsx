/**
 * One message's place in a long chat. Only places near the window hold their message; the others keep its height, so
 * a chat of thousands draws as fast as one of ten, and the reader never notices.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { ChatMessage } from "../message/message-text";
import { findScroller } from "./use-scroll-follow";

const NEAR_PX = 1500;

type Look = (isNear: boolean, height: number) => void;

type ThreadRowProps = {
  /** The likely height, until the message has been drawn once. */
  estimatedHeight: number;
  /** Always drawn: a running reply would begin to write anew each time it came back. */
  isKept: boolean;
  children: ReactNode;
};

export function ThreadRow({ estimatedHeight, isKept, children }: ThreadRowProps) {
  const row = useRef<HTMLDivElement>(null);
  const canWatch = typeof IntersectionObserver !== "undefined";
  const [heldHeight, setHeldHeight] = useState(canWatch && !isKept ? estimatedHeight : undefined);
  useEffect(() => {
    const element = row.current;
    if (!element || !canWatch) return;
    return watchRow(element, (isNear, height) => {
      if (isNear) setHeldHeight(undefined);
      else setHeldHeight((held) => held ?? (holdsUserState(element) ? undefined : height));
    });
  }, [canWatch]);
  const isDrawn = isKept || heldHeight === undefined;
  return (
    <div
      ref={row}
      data-thread-row=""
      className="flex flex-col first:*:mt-0"
      style={isDrawn ? undefined : { height: heldHeight }}
    >
      {isDrawn && children}
    </div>
  );
}

/** What the user typed, chose or marked in a message would be gone if it were drawn anew. */
function holdsUserState(element: HTMLElement): boolean {
  if (
    element.matches(":focus-within") ||
    element.querySelector("[data-draft-field], [data-kept], [aria-expanded=true]")
  )
    return true;
  const selection = document.getSelection();
  return selection !== null && !selection.isCollapsed && selection.containsNode(element, true);
}

const watchers = new WeakMap<Element, { observer: IntersectionObserver; looks: WeakMap<Element, Look> }>();

/** All rows of a chat share one observer. */
function watchRow(element: HTMLElement, look: Look): () => void {
  const root = findScroller(element) ?? document.documentElement;
  let watcher = watchers.get(root);
  if (!watcher) {
    const looks = new WeakMap<Element, Look>();
    const observer = new IntersectionObserver(
      (entries) => {
        for (const { target, isIntersecting, boundingClientRect } of entries) {
          looks.get(target)?.(isIntersecting, boundingClientRect.height);
        }
      },
      { root: root === document.documentElement ? null : root, rootMargin: `${NEAR_PX}px 0px` },
    );
    watcher = { observer, looks };
    watchers.set(root, watcher);
  }
  const { observer, looks } = watcher;
  looks.set(element, look);
  observer.observe(element);
  return () => {
    observer.unobserve(element);
    looks.delete(element);
  };
}

const LINE_PX = 24;
const LINE_CHARS = 90;

/** A guess for messages that were never drawn, good enough for the scroll bar. */
export function likelyHeight({ content, role }: ChatMessage): number {
  const blocks = typeof content === "string" ? [content] : content.map((b) => (b.type === "text" ? b.text : ""));
  const lines = blocks.reduce((sum, text) => sum + Math.max(1, Math.ceil(text.length / LINE_CHARS)), 0);
  return lines * LINE_PX + (role === "user" ? 50 : 24);
}
