/** Scrolls a chat along with its newest words, and holds the reader's place when older messages come in. */
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import {
  contentSize,
  distanceFromBottom,
  followAfterScroll,
  glideDuration,
  newMessageRearms,
  scrollBox,
  showJumpControl,
  touchReleases,
  wheelReleases,
} from "./scroll-follow";

/** Less is rounding. */
const MOVED_PX = 0.5;
/** A key or a wheel moves the view over several frames. */
const GESTURE_MS = 200;
/** Of the height, as browsers do it: the last lines read stay in view. */
const PAGE = 0.875;

type Followed = { _id: string; role: string; authorUserId?: string; content: unknown };

export type ScrollFollow = {
  column: RefObject<HTMLDivElement | null>;
  showsJump: boolean;
  glideToBottom: () => void;
  /** Call before older messages come in above: the message under the reader's eye stays where it is. */
  holdPlace: () => void;
};

export function useScrollFollow(chatId: string, messages: Followed[], viewerId: string | undefined): ScrollFollow {
  const column = useRef<HTMLDivElement>(null);
  const [showsJump, setShowsJump] = useState(false);
  const [follow] = useState(() => createFollow(setShowsJump));
  const hasRows = messages.length > 0;
  const newest = messages.at(-1);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat, or its first rows, are another column
  useLayoutEffect(() => {
    follow.startChat();
    return column.current ? follow.attach(column.current) : undefined;
  }, [follow, chatId, hasRows]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only growth moves the view, not every change of a message
  useLayoutEffect(() => {
    if (newest) follow.afterGrowth(messages, viewerId);
  }, [follow, chatId, messages.length, contentSize(newest?.content)]);

  useEffect(() => follow.stopGlide, [follow]);
  return { column, showsJump, glideToBottom: follow.glideToBottom, holdPlace: follow.holdPlace };
}

function createFollow(setShowsJump: (shows: boolean) => void) {
  let scroller: HTMLElement | undefined;
  let column: HTMLElement | undefined;
  let isFollowing = true;
  let isFirstPinDone = false;
  let isGliding = false;
  let lastTop = 0;
  let seen = new Set<string>();
  /** What the reader looks at, innermost first, with its place in the window. */
  let eye: { element: Element; top: number }[] = [];
  let movedAt = Number.NEGATIVE_INFINITY;
  let isHeld = false;
  let isBoundForTop = false;
  let shownQuestion: Element | null = null;

  const setFollowing = (follows: boolean) => {
    isFollowing = follows;
    // The browser keeps the place of a reader who moves; a view that follows is moved here alone. On the way to the
    // top it would end the move as far below as the messages above have grown meanwhile.
    if (column) column.style.overflowAnchor = follows || isBoundForTop ? "none" : "auto";
  };
  const scrollTo = (top: number) => {
    if (!scroller) return;
    scroller.scrollTop = top;
    lastTop = scroller.scrollTop;
  };
  const pin = () => {
    scrollTo(scroller?.scrollHeight ?? 0);
    setFollowing(true);
    setShowsJump(false);
    showQuestionHead();
  };
  const noteEye = () => {
    const box = scroller?.getBoundingClientRect();
    if (!box) return;
    const looked = document.elementFromPoint(box.left + box.width / 2, box.top + box.height / 3);
    const row = looked?.closest("[data-thread-row]") ?? column?.querySelector("[data-thread-row]");
    const elements = looked && row?.contains(looked) ? [looked, row] : row ? [row] : [];
    eye = elements.map((element) => ({ element, top: element.getBoundingClientRect().top }));
  };
  /** Whatever grew or shrank above, the words under the reader's eye stay where they are. */
  const keepEye = () => {
    // To set the place now would end the move early; and who went to the top wants to see it.
    if (performance.now() - movedAt < GESTURE_MS || (scroller?.scrollTop === 0 && !isHeld)) return;
    const place = eye.find(({ element }) => element.isConnected);
    const moved = place ? place.element.getBoundingClientRect().top - place.top : 0;
    if (scroller && Math.abs(moved) > MOVED_PX) scrollTo(scroller.scrollTop + moved);
  };
  /** A question taller than the view opens at its first line, once; its end says nothing without it. */
  const showQuestionHead = () => {
    const question = column?.querySelector("[data-question]") ?? null;
    if (question === shownQuestion) return;
    shownQuestion = question;
    if (!question || !scroller) return;
    const hidden = scroller.getBoundingClientRect().top - question.getBoundingClientRect().top;
    if (hidden <= 0) return;
    setFollowing(false);
    scrollTo(scroller.scrollTop - hidden);
    noteEye();
  };
  /** Who changes an earlier message while an answer grows must not lose the field from view. */
  const isWritingHere = () => {
    const field = document.activeElement;
    // The answer to a question of Tolvo's is written at the end, where the view is anyway.
    return field?.matches("textarea, input") && column?.contains(field) && !field.closest("[data-question]");
  };
  const onFocus = () => {
    if (isWritingHere()) noteEye();
  };
  const release = (target: EventTarget | null) => {
    if (scroller && scrollsItself(target, scroller)) return;
    setFollowing(false);
    isGliding = false;
  };
  const onScroll = () => {
    if (!scroller) return;
    const box = scrollBox(scroller);
    const isMoved = Math.abs(box.scrollTop - lastTop) > MOVED_PX;
    if (isMoved) {
      movedAt = performance.now();
      isHeld = false;
    }
    setFollowing(followAfterScroll(isFollowing, lastTop, box));
    lastTop = box.scrollTop;
    // Of a move made here the event comes late: messages drawn meanwhile may have pushed the words away already.
    if (!isFollowing && isMoved) noteEye();
    if (!isGliding) setShowsJump(showJumpControl(isFollowing, box));
  };
  const onWheel = (event: WheelEvent) => {
    if (scroller && wheelReleases(event.deltaY, scroller)) release(event.target);
  };
  let touchY = 0;
  const onTouchStart = (event: TouchEvent) => {
    touchY = event.touches[0]?.clientY ?? 0;
  };
  const onTouchMove = (event: TouchEvent) => {
    if (scroller && touchReleases(touchY, event.touches[0]?.clientY ?? 0, scroller)) release(event.target);
  };
  /** After a question the keyboard is in the empty composer, and the reader in the answer. */
  const onKeyDown = (press: KeyboardEvent) => {
    const pages = press.key === "PageUp" ? -1 : press.key === "PageDown" ? 1 : 0;
    if (!scroller || pages === 0 || !(press.target instanceof HTMLTextAreaElement) || press.target.value) return;
    press.preventDefault();
    if (pages < 0 && scroller.scrollTop > 0) setFollowing(false);
    scroller.scrollBy({ top: pages * PAGE * scroller.clientHeight });
  };
  /** Until the next press or turn of the wheel, Home means the top. */
  const onAnyInput = (input: Event) => {
    const isHome = input instanceof KeyboardEvent && input.key === "Home";
    isBoundForTop = isHome && !(input.target instanceof HTMLTextAreaElement);
    setFollowing(isFollowing);
  };
  const onResize = () => {
    if (isGliding || !scroller) return;
    if (isFollowing && !isWritingHere()) return pin();
    keepEye();
    setShowsJump(showJumpControl(false, scroller));
  };

  return {
    startChat() {
      isFirstPinDone = false;
      isHeld = false;
      setFollowing(true);
      isGliding = false;
      seen = new Set();
      eye = [];
      setShowsJump(false);
    },

    attach(content: HTMLElement): () => void {
      column = content;
      setFollowing(isFollowing);
      scroller = findScroller(content.parentElement);
      const listeners = new AbortController();
      const options = { passive: true, signal: listeners.signal };
      scroller?.addEventListener("scroll", onScroll, options);
      scroller?.addEventListener("wheel", onWheel, options);
      scroller?.addEventListener("touchstart", onTouchStart, options);
      scroller?.addEventListener("touchmove", onTouchMove, options);
      content.addEventListener("focusin", onFocus, options);
      scroller?.parentElement?.addEventListener("keydown", onKeyDown, { signal: listeners.signal });
      // After a click on some text the keys move the chat, but reach only the whole page.
      for (const input of ["keydown", "pointerdown", "wheel"]) document.addEventListener(input, onAnyInput, options);
      const observer = typeof ResizeObserver === "undefined" ? undefined : new ResizeObserver(onResize);
      observer?.observe(content);
      // A long question makes the composer grow over the end of the answer that it is about.
      if (scroller) observer?.observe(scroller);
      return () => {
        listeners.abort();
        observer?.disconnect();
      };
    },

    afterGrowth(messages: readonly Followed[], viewerId: string | undefined) {
      // A question comes together with the beginning of its answer.
      const added = messages.slice(messages.findLastIndex(({ _id }) => seen.has(_id)) + 1);
      for (const { _id } of added) seen.add(_id);
      if (isGliding) return;
      const hasAsked = added.some(({ role, authorUserId }) => newMessageRearms(role, authorUserId, viewerId));
      if (!isFirstPinDone || hasAsked || (isFollowing && !isWritingHere())) {
        isFirstPinDone = true;
        pin();
      }
    },

    holdPlace() {
      setFollowing(false);
      isHeld = true;
      noteEye();
    },

    glideToBottom() {
      if (!scroller) return pin();
      setShowsJump(false);
      isGliding = true;
      const from = scroller.scrollTop;
      const startedAt = performance.now();
      const duration = glideDuration(distanceFromBottom(scroller));
      const onFrame = (now: number) => {
        if (!isGliding || !scroller) return;
        const t = Math.min(1, Math.max(0, now - startedAt) / duration);
        const target = scroller.scrollHeight - scroller.clientHeight; // text may arrive on the way
        scrollTo(from + (target - from) * (1 - (1 - t) ** 3));
        if (t < 1) return void requestAnimationFrame(onFrame);
        isGliding = false;
        pin();
      };
      requestAnimationFrame(onFrame);
    },

    stopGlide() {
      isGliding = false;
    },
  };
}

/** The nearest box around an element that scrolls up and down. */
export function findScroller(element: HTMLElement | null): HTMLElement | undefined {
  for (let box = element; box; box = box.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(box).overflowY)) return box;
  }
  return undefined;
}

/** A wide table or a long field under the pointer may take the gesture for itself. */
function scrollsItself(target: EventTarget | null, scroller: HTMLElement): boolean {
  for (let box = target instanceof Element ? target : null; box && box !== scroller; box = box.parentElement) {
    if (box.scrollTop > 0 && /auto|scroll/.test(getComputedStyle(box).overflowY)) return true;
  }
  return false;
}
