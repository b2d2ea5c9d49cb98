/** News that leaves by itself: what has just been done, and for a moment the way to undo it. */
import { CircleCheck, CircleX, Info, X } from "lucide-react";
import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import { createPortal } from "react-dom";
import { describeMutationError, extractError } from "../errors";
import type { ReportIds } from "../report";
import { SteadyLabel } from "../steady-label";

const SHOWN_MS = 6000;
/** Of those that leave by themselves. */
const PASSING_AT_ONCE = 3;

type Action = { label: string; run: () => unknown };
type PassingNotice = {
  id: number;
  text: string;
  /** What went wrong stays until it is closed. A hint is only about what was tried just now. */
  tone: "good" | "hint" | "bad";
  action: Action | undefined;
};

let notices: readonly PassingNotice[] = [];
let count = 0;
const listeners = new Set<() => void>();
const change = (next: readonly PassingNotice[]) => {
  notices = next;
  for (const listener of listeners) listener();
};
const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

/** What stays until it is closed may hold somebody's only copy of their words: only the same again takes its place. */
function add(notice: PassingNotice): void {
  const isReplaced = ({ id, text, action }: PassingNotice) => id === notice.id || (text === notice.text && !action);
  const all = [...notices.filter((one) => !isReplaced(one)), notice];
  const passing = all.filter(({ tone }) => tone !== "bad").slice(-PASSING_AT_ONCE);
  change(all.filter((one) => one.tone === "bad" || passing.includes(one)));
}

/** Says what has been done. `undo` takes it back; there must be another way to do so once the notice is gone. */
export function notify(
  text: string,
  options: { undo?: () => unknown; action?: Action; tone?: PassingNotice["tone"] } = {},
): void {
  const { undo, action = undo && { label: "Undo", run: undo }, tone = "good" } = options;
  count += 1;
  add({ id: count, text, tone, action });
}

/** A failure handler for a press in a row or a menu, beside which nothing can be written. */
export function tellFailure(area: string, ids?: ReportIds, fallback?: string): (error: unknown) => void {
  return (error) => notify(describeMutationError(area, error, ids, fallback), { tone: "bad" });
}

const leave = (id: number) => change(notices.filter((notice) => notice.id !== id));

/** Mounted once, for the whole window. */
export function PassingNotices() {
  const shown = useSyncExternalStore(subscribe, () => notices);
  return createPortal(
    <section
      aria-label="Notices"
      aria-live="polite"
      // Over a dialog they stand at the top, where they leave its buttons free.
      className="pointer-events-none fixed inset-x-0 bottom-4 z-(--z-notice) grid justify-items-center gap-2 px-16 print:hidden [#root[inert]~&]:top-4 [#root[inert]~&]:bottom-auto"
    >
      {shown.map((notice) => (
        <NoticeCard key={notice.id} notice={notice} />
      ))}
    </section>,
    document.body,
  );
}

const GLYPHS = {
  good: [CircleCheck, "text-success"],
  hint: [Info, "text-muted"],
  bad: [CircleX, "text-danger"],
} as const;

function NoticeCard({ notice }: { notice: PassingNotice }) {
  const { id, text, tone, action } = notice;
  const [isRunning, setIsRunning] = useState(false);
  const [isHeld, setIsHeld] = useState(false);
  const left = useRef(SHOWN_MS);
  const isBad = tone === "bad";
  const stays = isHeld || isRunning || isBad;
  useEffect(() => {
    if (stays) return;
    const start = Date.now();
    const timer = setTimeout(() => leave(id), left.current);
    return () => {
      clearTimeout(timer);
      left.current -= Date.now() - start;
    };
  }, [id, stays]);
  const run = async ({ run: act }: Action) => {
    setIsRunning(true);
    try {
      await act();
      leave(id);
    } catch (error) {
      const problem = extractError(error) ?? "That didn’t go through. Check your connection and try again.";
      add({ ...notice, text: problem, tone: "bad" });
      setIsRunning(false);
    }
  };
  const [Glyph, color] = GLYPHS[tone];
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: resting on it only gives more time to read
    <div
      onPointerEnter={() => setIsHeld(true)}
      onPointerLeave={() => setIsHeld(false)}
      onFocus={() => setIsHeld(true)}
      onBlur={() => setIsHeld(false)}
      className="pointer-events-auto flex max-w-120 animate-enter items-center gap-2.5 rounded-card border border-line-strong bg-surface py-2 pr-2 pl-3.5 text-ui shadow-menu"
    >
      <Glyph aria-hidden="true" className={`icon ${color}`} />
      <span className="min-w-0 py-0.5 wrap-anywhere">{text}</span>
      {action && (
        <button
          type="button"
          disabled={isRunning}
          onClick={() => void run(action)}
          className="h-7 flex-none rounded-control px-2 font-semibold text-action hover:bg-action-soft disabled:opacity-60"
        >
          <SteadyLabel show={isRunning ? "Working…" : action.label} labels={[action.label, "Working…"]} />
        </button>
      )}
      <button
        type="button"
        aria-label="Close notice"
        onClick={() => leave(id)}
        className="grid size-7 flex-none place-items-center rounded-control text-muted hover:bg-sunken hover:text-ink"
      >
        <X aria-hidden="true" className="icon icon-sm" />
      </button>
    </div>
  );
}
