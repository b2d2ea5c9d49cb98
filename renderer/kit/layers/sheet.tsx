/** The sheet of paper under every dialog: how wide and high it gets, how it comes and goes, and what closes it. */
import {
  type ContextType,
  type CSSProperties,
  type FormEvent,
  type ReactNode,
  type RefObject,
  useCallback,
  useContext,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { useFocusTrap, useScrollStop } from "../focus";
import { CloseQuestion, FormGuard, useUnsaved } from "../unsaved";
import { LayerLevel, useEscapeOnTop, useSurface } from "./overlay-stack";

/**
 * The highest a sheet may grow, by its width; what does not fit scrolls in its body. `--room-above` is taken by whatever
 * floats over every dialog.
 */
export const SHEET_HEIGHT = {
  "max-w-md":
    "max-h-[min(100dvh-2rem-var(--room-above,0px),39rem)] sm:max-h-[min(100dvh-4rem-var(--room-above,0px),39rem)]",
  "max-w-lg":
    "max-h-[min(100dvh-2rem-var(--room-above,0px),45rem)] sm:max-h-[min(100dvh-4rem-var(--room-above,0px),45rem)]",
  "max-w-xl":
    "max-h-[min(100dvh-2rem-var(--room-above,0px),50rem)] sm:max-h-[min(100dvh-4rem-var(--room-above,0px),50rem)]",
  "max-w-2xl":
    "max-h-[min(100dvh-2rem-var(--room-above,0px),56rem)] sm:max-h-[min(100dvh-4rem-var(--room-above,0px),56rem)]",
  "max-w-3xl": "max-h-[calc(100dvh-2rem-var(--room-above,0px))] sm:max-h-[calc(100dvh-4rem-var(--room-above,0px))]",
  "max-w-5xl": "max-h-[calc(100dvh-2rem-var(--room-above,0px))] sm:max-h-[calc(100dvh-4rem-var(--room-above,0px))]",
} as const;

export type SheetWidth = keyof typeof SHEET_HEIGHT;

const GLIDE_MS = 300;

export type SheetProps = {
  title?: ReactNode;
  eyebrow?: ReactNode;
  description?: ReactNode;
  headerExtra?: ReactNode;
  /** Before the title: the way back to the dialog's step before. */
  headerStart?: ReactNode;
  ariaLabel?: string;
  /** Stands still between the head and the scrolling body. */
  top?: ReactNode;
  children?: ReactNode;
  footer?: ReactNode;
  onRequestClose: () => void;
  onSubmit?: (event: FormEvent<HTMLFormElement>) => void;
  isExiting?: boolean;
  /** 210 lies above whatever blocks the whole window. */
  zIndex?: 120 | 125 | 130 | 210;
  maxWidth?: SheetWidth;
  align?: "center" | "palette";
  rounded?: boolean;
  bodyClassName?: string;
  closeOnBackdrop?: boolean;
  height?: CSSProperties["height"];
  step?: string | number;
  turn?: "in" | "out";
  turnKey?: string | number;
  /** What comes with the dialog and stands outside of it: its own question whether to leave it. */
  beside?: ReactNode;
  /** A dialog about an update, which the restart for that update may take away. */
  isUpdaterSurface?: boolean;
};

/** The frame of every dialog: one layer over the window, its backdrop, and the paper in it. */
export function Sheet(props: SheetProps) {
  const { title, onRequestClose, isExiting = false, zIndex = 120, maxWidth = "max-w-md", align = "center" } = props;
  const titleId = useId();
  const sheet = useRef<HTMLElement>(null);
  // One way to hold either element: with `onSubmit` the sheet is a form.
  const keepSheet = useCallback((element: HTMLElement | null) => {
    sheet.current = element;
  }, []);
  // What a dialog opens must not lie unseen under it.
  const level = Math.max(zIndex, useContext(LayerLevel));
  // On its way out it leaves the keys to the page: what is typed then is meant for what comes next.
  const { isTopmost } = useSurface(sheet, { level, covers: !isExiting });
  useFocusTrap(sheet);
  const [question] = useState<ContextType<typeof CloseQuestion>>({});
  const { isWritten, note, hasMoreThanALine } = useWriting(props.onSubmit !== undefined);
  // A slip of the finger must not cost what took minutes to fill in. "Cancel" says what it does, and asks nothing.
  const close = () => (hasMoreThanALine() && question.ask ? question.ask(onRequestClose) : onRequestClose());
  useEscapeOnTop(isTopmost, close);
  useGlide(sheet, props.step === undefined ? undefined : props.turnKey);
  useFocusAfterTurn(sheet, props.turn, props.turnKey);
  // Without a form there is nothing to save, only words to look for or to ask.
  const isFilledIn = isWritten && props.onSubmit !== undefined && !isExiting;
  useUnsaved(isFilledIn);
  const Guard = useContext(FormGuard);

  const frame = {
    ref: keepSheet,
    tabIndex: -1,
    style: { height: props.height },
    onInput: note,
    className: [
      "relative flex w-full flex-col bg-surface shadow-sheet outline-none",
      props.rounded ? "overflow-hidden rounded-sheet" : "rounded-sheet",
      maxWidth,
      SHEET_HEIGHT[maxWidth],
      isExiting ? "animate-leave" : "animate-enter",
    ].join(" "),
    children: (
      <LayerLevel value={level}>
        <SheetContent {...props} titleId={titleId} />
      </LayerLevel>
    ),
  };
  const layer = createPortal(
    <div
      role="dialog"
      aria-modal="true"
      aria-labelledby={title ? titleId : undefined}
      aria-label={title ? undefined : props.ariaLabel}
      data-updater-surface={props.isUpdaterSurface ? "" : undefined}
      className="fixed inset-0 overflow-y-auto"
      style={{ zIndex: level }}
    >
      <div
        aria-hidden="true"
        className={`fixed inset-0 bg-backdrop backdrop-blur-[2px] ${isExiting ? "animate-fade-out" : "animate-fade-in"}`}
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only a pointer can press beside the sheet; keys have Escape */}
      <div
        role="presentation"
        className={`relative flex min-h-full justify-center p-4 sm:px-8 ${
          align === "palette"
            ? "items-start pt-[max(24px,50dvh-96px)]"
            : "items-center pt-[calc(1rem+var(--room-above,0px))]"
        }`}
        onMouseDown={(press) => {
          if (press.target !== press.currentTarget) return;
          press.preventDefault(); // focus stays in the sheet, so that Tab can't go on from the page behind it
          if (props.closeOnBackdrop) close();
        }}
      >
        {props.onSubmit ? <form {...frame} onSubmit={props.onSubmit} /> : <div {...frame} />}
      </div>
    </div>,
    document.body,
  );
  return (
    <>
      {layer}
      <LayerLevel value={level}>
        <CloseQuestion value={question}>
          {props.beside ?? (isWritten && !isExiting && Guard && <Guard on={isFilledIn} />)}
        </CloseQuestion>
      </LayerLevel>
    </>
  );
}

const LINE_LENGTH = 80;

/** What was typed into the dialog, over all its steps. */
function useWriting(isForm: boolean) {
  const [isWritten, setIsWritten] = useState(false);
  const fields = useRef(new Set<EventTarget>());
  // A dialog whose form has been sent, and that now tells of it, has nothing more to lose.
  useEffect(() => {
    if (isForm) return;
    fields.current.clear();
    setIsWritten(false);
  }, [isForm]);
  const note = ({ target }: FormEvent) => {
    setIsWritten(true);
    const isChoice = target instanceof HTMLInputElement && /^(checkbox|radio|range|file)$/.test(target.type);
    if (!isChoice) fields.current.add(target);
  };
  const hasMoreThanALine = () =>
    fields.current.size > 1 ||
    [...fields.current].some((field) => field instanceof HTMLTextAreaElement && field.value.length > LINE_LENGTH);
  return { isWritten, note, hasMoreThanALine };
}

function SheetContent(props: SheetProps & { titleId: string }) {
  const {
    title,
    eyebrow,
    description,
    headerExtra,
    footer,
    bodyClassName = "page-scroll grid grid-cols-[minmax(0,1fr)] content-start gap-4 px-(--page-edge) pt-4 pb-5",
  } = props;
  const turned = props.step === undefined ? "" : TURN[props.turn ?? "none"];
  const key = props.step === undefined ? undefined : props.turnKey;
  // The step on its way out can still be seen, but a second press on it must not act again.
  const isLeaving = props.turn === "out";
  const body = useRef<HTMLDivElement>(null);
  useScrollStop(body);
  return (
    <>
      {title && (
        <div key={`head ${key}`} className={`flex flex-none items-start gap-4 px-6 pt-5 ${turned}`} inert={isLeaving}>
          {props.headerStart}
          <div className="min-w-0 flex-1">
            {eyebrow && <p className="text-small text-muted">§ {eyebrow}</p>}
            <h2 id={props.titleId} className="text-head font-semibold wrap-anywhere">
              {title}
            </h2>
            {description && <p className="text-ui text-muted">{description}</p>}
          </div>
          {headerExtra}
        </div>
      )}
      {props.top && (
        <div key={`top ${key}`} className={`flex-none px-6 pt-4 ${turned}`} inert={isLeaving}>
          {props.top}
        </div>
      )}
      {/* The fade is an animation as well, and one element can't have both. */}
      <div
        key={`body ${key}`}
        className={`flex min-h-0 flex-col ${props.height === undefined ? "" : "flex-1"} ${turned}`}
        inert={isLeaving}
      >
        <div ref={body} className={`fades-below min-h-0 flex-auto overflow-y-auto ${bodyClassName}`}>
          {props.children}
        </div>
      </div>
      {footer && (
        <div className="flex-none border-t border-line px-6 py-3">
          <div key={`foot ${key}`} className={`flex items-center justify-end gap-2 ${turned}`} inert={isLeaving}>
            {footer}
          </div>
        </div>
      )}
    </>
  );
}

const TURN = { in: "animate-turn-in", out: "animate-turn-out", none: "" };

/** Lets a stepped sheet grow or shrink to its new step instead of jumping. */
function useGlide(sheet: RefObject<HTMLElement | null>, turnKey: string | number | undefined) {
  const size = useRef<{ width: number; height: number }>(undefined);
  useLayoutEffect(() => {
    const element = sheet.current;
    if (!element || turnKey === undefined) return;
    const before = size.current;
    const now = { width: element.offsetWidth, height: element.offsetHeight };
    const isStill = window.matchMedia("(prefers-reduced-motion: reduce)").matches;
    if (before && !isStill && (before.width !== now.width || before.height !== now.height)) {
      const frames = [before, now].map(({ width, height }) => ({
        width: `${width}px`,
        maxWidth: "none",
        height: `${height}px`,
        overflow: "hidden",
      }));
      element.animate(frames, { duration: GLIDE_MS, easing: "cubic-bezier(0.2, 0.7, 0.2, 1)" });
    }
    return () => {
      size.current = { width: element.offsetWidth, height: element.offsetHeight };
    };
  }, [sheet, turnKey]);
}

function useFocusAfterTurn(
  sheet: RefObject<HTMLElement | null>,
  turn: SheetProps["turn"],
  turnKey: SheetProps["turnKey"],
) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: every new step may have taken the focused control away
  useEffect(() => {
    const focused = document.activeElement;
    if (turn !== "in" || (focused !== document.body && focused !== sheet.current)) return;
    const first = sheet.current?.querySelector<HTMLElement>("[data-first-focus]");
    (first ?? sheet.current)?.focus({ preventScroll: true });
  }, [sheet, turn, turnKey]);
}
